# tavorine_component(<name> [USES <component>...] [LIBRARIES <target>...] [SOURCES <file>...]
#                    [TEST_USES <component or target>...] [EXCLUDE <regex>])
#
# Declares the component in the current folder. Files are found by their place and name:
#
#   **/*.cpp              the static library <name>, together with the generated SOURCES
#   **/*_test.cpp         the test program <name>_test
#   **/testing/*.cpp      code shared by its tests, benchmarks and fuzzers
#   bench/<name>/*.cpp    the benchmark program <name>_bench
#   fuzz/<name>/<x>.cpp   the fuzzer fuzz_<name>_<x>
#
# USES names the components it stands on, LIBRARIES the third-party code that stays behind its
# headers, and TEST_USES whatever else its tests, benchmarks and fuzzers need.
function(tavorine_component name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "EXCLUDE" "USES;LIBRARIES;SOURCES;TEST_USES")

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp)
  if(arg_EXCLUDE)
    list(FILTER sources EXCLUDE REGEX ${arg_EXCLUDE})
  endif()
  set(tests ${sources})
  set(testing ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER testing INCLUDE REGEX "(^|/)testing/")
  list(FILTER testing EXCLUDE REGEX "_test\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "_test\\.cpp$|(^|/)testing/")

  add_library(${name} STATIC ${sources} ${arg_SOURCES})
  set_target_properties(${name} PROPERTIES
    UNITY_BUILD ${TAVORINE_JOIN_SOURCES} UNITY_BUILD_BATCH_SIZE 12)
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src ${TAVORINE_GENERATED_DIR})
  target_link_libraries(${name} PUBLIC ${arg_USES} PRIVATE ${arg_LIBRARIES})
  set_target_properties(${name} PROPERTIES
    TAVORINE_LAYER ${TAVORINE_CURRENT_LAYER} TAVORINE_USES "${arg_USES}")
  set_property(GLOBAL APPEND PROPERTY TAVORINE_COMPONENTS ${name})
  string(JOIN " " uses ${name} ${arg_USES})
  string(JOIN " " test_uses ${name}_testing ${name} fixtures ${arg_TEST_USES})
  set_property(GLOBAL APPEND_STRING PROPERTY TAVORINE_USES "${uses}\n${test_uses}\n")

  if(NOT TAVORINE_TESTS AND NOT TAVORINE_FUZZERS)
    return()
  endif()

  if(testing)
    add_library(${name}_testing STATIC EXCLUDE_FROM_ALL ${testing})
    target_link_libraries(${name}_testing PUBLIC ${name} fixtures ${arg_TEST_USES})
  else()
    add_library(${name}_testing INTERFACE)
    target_link_libraries(${name}_testing INTERFACE ${name} fixtures ${arg_TEST_USES})
  endif()

  if(TAVORINE_TESTS AND tests)
    _tavorine_program(${name}_test tests ${tests})
    target_link_libraries(${name}_test PRIVATE ${name}_testing GTest::gmock GTest::gtest_main)
    target_compile_options(${name}_test PRIVATE -O0)  # compiles several times as fast
    add_test(NAME ${name} COMMAND ${name}_test --gtest_brief=1)
    # TSan's memmem would go over the whole haystack at every call.
    set(sanitizers TSAN_OPTIONS=intercept_memmem=0 ASAN_OPTIONS=detect_stack_use_after_return=1)
    set_tests_properties(${name} PROPERTIES TIMEOUT 600
      ENVIRONMENT "PYTHON=${Python_EXECUTABLE};${sanitizers}")
  endif()

  file(GLOB benchmarks CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/bench/${name}/*.cpp)
  if(TAVORINE_TESTS AND benchmarks)
    _tavorine_program(${name}_bench benchmarks ${benchmarks})
    target_link_libraries(${name}_bench PRIVATE ${name}_testing bench-driver)
  endif()

  file(GLOB fuzzers CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/fuzz/${name}/*.cpp)
  if(TAVORINE_FUZZERS)
    foreach(source IN LISTS fuzzers)
      cmake_path(GET source STEM stem)
      _tavorine_program(fuzz_${name}_${stem} fuzzers ${source})
      target_link_libraries(fuzz_${name}_${stem} PRIVATE ${name}_testing fuzz-driver)
    endforeach()
  elseif(fuzzers)
    # Only clang links them, but any compiler can tell whether they still fit.
    add_library(fuzz_${name} OBJECT EXCLUDE_FROM_ALL ${fuzzers})
    target_link_libraries(fuzz_${name} PRIVATE ${name}_testing)
    add_dependencies(all_fuzzers fuzz_${name})
  endif()
endfunction()

# A program in <build>/<group>/, built by the target all_<group>.
function(_tavorine_program name group)
  add_executable(${name} EXCLUDE_FROM_ALL ${ARGN})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/${group})
  add_dependencies(all_${group} ${name})
endfunction()

add_custom_target(all_tests)
add_custom_target(all_benchmarks)
add_custom_target(all_fuzzers)

if(TAVORINE_TESTS)
  add_library(bench-driver OBJECT EXCLUDE_FROM_ALL ${PROJECT_SOURCE_DIR}/bench/main.cpp)
  target_link_libraries(bench-driver PUBLIC support benchmark::benchmark)
endif()

add_library(fuzz-driver OBJECT EXCLUDE_FROM_ALL
  ${PROJECT_SOURCE_DIR}/fuzz/entry.cpp ${PROJECT_SOURCE_DIR}/fuzz/mutator.cpp)
target_link_libraries(fuzz-driver PUBLIC support)
target_compile_options(fuzz-driver PRIVATE -O2 -fno-sanitize=all)
target_link_options(fuzz-driver INTERFACE -fsanitize=fuzzer)
add_dependencies(all_fuzzers fuzz-driver)

# Adds every component of src/<layer>/, and refuses one that uses a layer named after its own.
function(tavorine_add_layers)
  set(TAVORINE_CURRENT_LAYER 0)
  foreach(layer IN LISTS ARGN)
    file(GLOB declarations CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/src/${layer}/*/CMakeLists.txt)
    foreach(declaration IN LISTS declarations)
      cmake_path(GET declaration PARENT_PATH folder)
      add_subdirectory(${folder})
    endforeach()
    math(EXPR TAVORINE_CURRENT_LAYER "${TAVORINE_CURRENT_LAYER} + 1")
  endforeach()

  get_property(components GLOBAL PROPERTY TAVORINE_COMPONENTS)
  foreach(component IN LISTS components)
    get_target_property(layer ${component} TAVORINE_LAYER)
    get_target_property(uses ${component} TAVORINE_USES)
    foreach(used IN LISTS uses)
      get_target_property(used_layer ${used} TAVORINE_LAYER)
      if(used_layer GREATER layer)
        message(FATAL_ERROR "${component} may not use ${used}, which lies in a later layer")
      endif()
    endforeach()
  endforeach()
  _tavorine_check_includes()
endfunction()

# Fails the build where a component includes one that it does not use. All share one include root, so
# the compiler would find it.
function(_tavorine_check_includes)
  set(script ${PROJECT_SOURCE_DIR}/tools/check_includes.py)
  set(table ${PROJECT_BINARY_DIR}/uses.txt)
  set(checked ${PROJECT_BINARY_DIR}/includes.checked)
  get_property(uses GLOBAL PROPERTY TAVORINE_USES)
  file(CONFIGURE OUTPUT ${table} CONTENT "${uses}")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS
       ${PROJECT_SOURCE_DIR}/src/*.cpp ${PROJECT_SOURCE_DIR}/src/*.h)
  add_custom_command(
    OUTPUT ${checked}
    COMMAND Python::Interpreter -B ${script} ${PROJECT_SOURCE_DIR}/src ${table}
    COMMAND ${CMAKE_COMMAND} -E touch ${checked}
    DEPENDS ${script} ${table} ${sources}
    VERBATIM)
  add_custom_target(check_includes DEPENDS ${checked})
  add_dependencies(support check_includes)
endfunction()
