# Language level, warnings and instrumentation, the same for every target.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

find_program(CCACHE ccache)
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

add_compile_options(-Wall -Wextra -Wnon-virtual-dtor -Wno-missing-field-initializers
                    -Werror=unused-result -Werror=switch -ffunction-sections -fdata-sections)
# Results must not depend on whether the processor can fuse a multiplication and an addition.
add_compile_options(-ffp-contract=off -fno-math-errno)

if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
  # GCC 12 raises these inside std::string, std::vector and std::optional on correct code.
  add_compile_options(-Wno-restrict -Wno-maybe-uninitialized -Wno-array-bounds
                      -Wno-stringop-overflow -Wno-stringop-overread -Wno-free-nonheap-object)
elseif(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # GCC 14 still raises this one.
  add_compile_options(-Wno-maybe-uninitialized)
endif()

if(TAVORINE_JOIN_SOURCES AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # It takes the files that are joined for headers, and would inline less in a large one.
  add_compile_options(-Wno-subobject-linkage --param=large-unit-insns=1000000)
endif()

if(TAVORINE_SANITIZERS)
  add_compile_options(-fsanitize=${TAVORINE_SANITIZERS} -fno-sanitize-recover=all
                      -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${TAVORINE_SANITIZERS})
endif()
if(TAVORINE_FUZZERS)
  add_compile_options(-fsanitize=fuzzer-no-link)
endif()
