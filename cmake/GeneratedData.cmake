# Built-in data is generated during the build, into a folder that is an include root:
# `#include "generated/<file>"`.

set(TAVORINE_GENERATED_DIR ${PROJECT_BINARY_DIR}/include)
file(MAKE_DIRECTORY ${TAVORINE_GENERATED_DIR}/generated)

# tavorine_generate(<sources> SCRIPT <tools/x.py> OUTPUT <file>... [ARGS <arg>...]
#                   [DEPENDS <file>...])
#
# Runs a script of tools/ inside the generated folder, where it writes each OUTPUT. Their full
# paths are appended to the list variable <sources>, for the SOURCES of a component.
function(tavorine_generate sources)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "SCRIPT" "OUTPUT;ARGS;DEPENDS")
  list(TRANSFORM arg_OUTPUT PREPEND ${TAVORINE_GENERATED_DIR}/generated/)
  add_custom_command(
    OUTPUT ${arg_OUTPUT}
    COMMAND Python::Interpreter -B ${PROJECT_SOURCE_DIR}/${arg_SCRIPT} ${arg_ARGS}
    DEPENDS ${PROJECT_SOURCE_DIR}/${arg_SCRIPT} ${arg_DEPENDS}
    WORKING_DIRECTORY ${TAVORINE_GENERATED_DIR}/generated
    VERBATIM)
  set(${sources} ${${sources}} ${arg_OUTPUT} PARENT_SCOPE)
endfunction()

# tavorine_embed(<sources> <name> <file>)
#
# Compiles a file (relative to the generated folder) into the program. The header
# "generated/<name>.h" declares `support::Bytes generated::<name>()`.
function(tavorine_embed sources name file)
  cmake_path(ABSOLUTE_PATH file BASE_DIRECTORY ${TAVORINE_GENERATED_DIR}/generated)
  tavorine_generate(${sources} SCRIPT tools/embed.py OUTPUT ${name}.h ${name}.cpp
                    ARGS ${name} ${file} DEPENDS ${file})
  set(${sources} ${${sources}} PARENT_SCOPE)
endfunction()
