# The factory presets and samples are made by a program, with every build that changes the instrument. Velmora
# finds them beside itself; programs with other names, as the tests, start without them.
velmora_program(factory_content resources/factory SEES instrument/core)
set(made ${VELMORA_BINARY_DIR}/factory_content.made)
add_custom_command(OUTPUT ${made}
  COMMAND factory_content ${VELMORA_BINARY_DIR}/velmora.resources
  COMMAND ${CMAKE_COMMAND} -E touch ${made}
  DEPENDS factory_content
  COMMENT "Making the factory presets" VERBATIM)
add_custom_target(factory_presets ALL DEPENDS ${made})
add_dependencies(velmora factory_presets)

# Whoever builds gets the same sounds.
set(again ${VELMORA_BINARY_DIR}/factory_content_again)
add_test(NAME "resources/factory: equal bytes every time" CONFIGURATIONS CI
  COMMAND sh -c "rm -rf ${again} && $<TARGET_FILE:factory_content> ${again} && diff -r ${again} ${VELMORA_BINARY_DIR}/velmora.resources")

velmora_tests(resources/factory velmora_instrument_core)
add_dependencies(test_resources_factory factory_presets)
add_dependencies(test_editor factory_presets)
# Only these know the build's folder: the others' objects then serve every worktree.
set_property(SOURCE tests/editor/linked_rows_test.cpp tests/editor/song_on_any_sound_test.cpp
  tests/editor/song_sitting_test.cpp tests/resources/factory/factory_content_test.cpp
  APPEND PROPERTY COMPILE_DEFINITIONS FACTORY_CONTENT="${VELMORA_BINARY_DIR}/velmora.resources")
