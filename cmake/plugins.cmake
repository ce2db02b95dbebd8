# Plug-ins that a host loads.

include_guard(GLOBAL)

# The declarations of the interface between plug-ins and hosts lie among the sources of a Debian package. Nothing
# else of it is used.
find_path(VST3_INTERFACE travesty/component.h PATHS /usr/share/dpf/distrho/src REQUIRED)
add_library(vst3_interface INTERFACE)
target_include_directories(vst3_interface SYSTEM INTERFACE ${VST3_INTERFACE})

include(${CMAKE_CURRENT_LIST_DIR}/notices.cmake)

#   velmora_plugin(NAME FOLDER SEES ROOM... [RESOURCES FOLDER...] [PROGRAMS TARGET...])
#
# makes NAME.vst3 in the build folder, the bundle that goes into ~/.vst3. Its resources lie in the bundle, and so
# do programs that it starts.
function(velmora_plugin NAME FOLDER)
  cmake_parse_arguments(PLUGIN "" "" "SEES;RESOURCES;PROGRAMS" ${ARGN})
  velmora_sources(${FOLDER} sources)
  velmora_room_targets(seen ${PLUGIN_SEES})
  add_library(${NAME} MODULE ${sources})
  target_link_libraries(${NAME} PRIVATE ${seen} velmora_flags)
  velmora_precompile(${NAME})

  set(contents ${VELMORA_BINARY_DIR}/${NAME}.vst3/Contents)
  set_target_properties(${NAME} PROPERTIES PREFIX ""
    LIBRARY_OUTPUT_DIRECTORY ${contents}/${CMAKE_SYSTEM_PROCESSOR}-linux)

  # The process belongs to the host and to other plug-ins: they see three functions and nothing else, and no
  # library comes along that exists once in a process.
  set(exports ${VELMORA_SOURCE_DIR}/cmake/plugin_exports.map)
  target_link_options(${NAME} PRIVATE -Wl,--version-script=${exports} -Wl,--as-needed -Wl,-Bsymbolic)
  set_property(TARGET ${NAME} APPEND PROPERTY LINK_DEPENDS ${exports} ${VELMORA_SOURCE_DIR}/cmake/check_plugin.sh)
  add_custom_command(TARGET ${NAME} POST_BUILD VERBATIM
    COMMAND ${VELMORA_SOURCE_DIR}/cmake/check_plugin.sh $<TARGET_FILE:${NAME}> ${VELMORA_SANITIZE})

  file(MAKE_DIRECTORY ${contents}/Resources)
  configure_file(${VELMORA_NOTICES} ${contents}/Resources/notice.txt COPYONLY)
  foreach(folder ${PLUGIN_RESOURCES})
    add_custom_command(TARGET ${NAME} POST_BUILD VERBATIM
      COMMAND ${CMAKE_COMMAND} -E copy_directory ${VELMORA_SOURCE_DIR}/resources/${folder} ${contents}/Resources/${folder})
  endforeach()
  foreach(program ${PLUGIN_PROGRAMS})
    add_dependencies(${NAME} ${program})
    add_custom_command(TARGET ${NAME} POST_BUILD VERBATIM
      COMMAND ${CMAKE_COMMAND} -E copy_if_different $<TARGET_FILE:${program}> ${contents}/Resources/${program})
  endforeach()
endfunction()

# The tests and benchmarks of this folder load these plug-ins from the folder PLUGINS.
function(velmora_hosted_tests FOLDER)
  string(REPLACE "/" "_" name ${FOLDER})
  foreach(program test_${name} bench_${name})
    if(TARGET ${program})
      target_compile_definitions(${program} PRIVATE PLUGINS="${VELMORA_BINARY_DIR}")
      add_dependencies(${program} ${ARGN})
    endif()
  endforeach()
endfunction()
