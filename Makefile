# Debian's interpreter has the packages that the build and the tests need; the first python3 on
# PATH may not.
PYTHON ?= /usr/bin/python3
PRESET ?= release
FUZZ_SECONDS ?= 60

BUILD = build/$(PRESET)
RUN_PYTHON = PYTHONPATH=$(BUILD)/python $(PYTHON) -B
SOURCES = $(shell find src bench fuzz tools -name '*.h' -o -name '*.cpp' 2>/dev/null)

# $(call compile,preset,targets,options)
compile = cmake --preset $(1) --log-level=WARNING -DPython_EXECUTABLE=$(PYTHON) $(3) >/dev/null && \
          cmake --build build/$(1) --target $(2)

.PHONY: build demo test test-cpp bench fuzz wheel format lint tidy clean \
        check-compiles check-wheel

build:
	@tools/install-packages build
	@$(call compile,$(PRESET),_native,-DTAVORINE_TESTS=OFF)

demo:
	@tools/install-packages demo
	@$(MAKE) --no-print-directory build
	@$(RUN_PYTHON) examples/tour.py $(if $(PDF),"$(PDF)")

test: test-cpp
	@cmake --build $(BUILD) --target _native
	$(RUN_PYTHON) -m pytest -q tests

test-cpp:
	@tools/install-packages build demo test
	@$(call compile,$(PRESET),all_tests,-DTAVORINE_TESTS=ON)
	ctest --test-dir $(BUILD) --output-on-failure --parallel $$(nproc)

bench:
	@tools/install-packages build demo test
	@$(call compile,release,all_benchmarks _native,-DTAVORINE_TESTS=ON)
	@for program in build/release/benchmarks/*; do $$program || exit; done
	@PYTHONPATH=build/release/python $(PYTHON) -B bench/peer.py

# SEEDS names folders of PDF files to start from.
fuzz:
	@tools/install-packages build fuzz $(if $(SEEDS),test)
	@$(call compile,fuzz,all_fuzzers)
	PYTHON=$(PYTHON) fuzz/run build/fuzz $(FUZZ_SECONDS) $(SEEDS)

# What no test runs, and the vector code for ARM.
check-compiles:
	@tools/install-packages build demo test arm
	@$(call compile,release,all_benchmarks all_fuzzers,-DTAVORINE_TESTS=ON)
	@for file in $$(grep -rl --include='*.cpp' '<hwy/' src); do \
	  aarch64-linux-gnu-g++ -std=c++20 -fsyntax-only -Isrc -idirafter /usr/include $$file || exit; \
	done

wheel:
	@tools/install-packages build wheel
	rm -f dist/*.whl
	$(PYTHON) -m build --wheel --no-isolation
	$(PYTHON) tools/bundle-libraries dist/*.whl

check-wheel: wheel
	$(PYTHON) -m venv --clear build/venv
	build/venv/bin/pip install --quiet --no-index --pre --find-links dist tavorine
	build/venv/bin/python -I tools/check-imports

format:
	@tools/install-packages lint
	@clang-format-16 -i $(SOURCES)

# Of the Python files it minds all but the spacing and the length of lines.
lint:
	@tools/install-packages lint
	@clang-format-16 --dry-run --Werror $(SOURCES)
	@flake8 --extend-ignore E203,E501 setup.py bench examples fuzz python tests tools

tidy:
	@tools/install-packages build fuzz
	@$(call compile,debug,_native,-DTAVORINE_TESTS=OFF)
	run-clang-tidy-16 -quiet -p build/debug -extra-arg=-Wno-unknown-warning-option '/src/'

clean:
	rm -rf build dist _skbuild python/*.egg-info
