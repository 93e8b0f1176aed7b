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

.PHONY: build demo test test-cpp bench fuzz wheel format check-format tidy clean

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

wheel:
	@tools/install-packages build wheel
	$(PYTHON) -m build --wheel --no-isolation

format:
	@clang-format-16 -i $(SOURCES)

check-format:
	@tools/install-packages test
	@clang-format-16 --dry-run --Werror $(SOURCES)

tidy:
	@tools/install-packages build fuzz
	@$(call compile,release,_native,-DTAVORINE_TESTS=OFF)
	run-clang-tidy-16 -quiet -p build/release -extra-arg=-Wno-unknown-warning-option '/src/'

clean:
	rm -rf build dist _skbuild python/*.egg-info
