# What `cmake --install` puts where, and the Debian package of the same files. The programs find their content from
# where they are, so the folder can be moved.

set(CMAKE_SKIP_INSTALL_ALL_DEPENDENCY ON)  # tests aren't needed for it

set(share share/Velmora)
# Hosts look there, whatever the system's own folder for libraries is called. What was built is named here and comes
# first: an install without it stops before it copies anything.
set(bundle VelmoraFX.vst3/Contents)
install(TARGETS VelmoraFX velmora velmora_fetch velmora_picture
  LIBRARY DESTINATION lib/vst3/${bundle}/${CMAKE_SYSTEM_PROCESSOR}-linux RUNTIME DESTINATION bin)
install(DIRECTORY ${VELMORA_BINARY_DIR}/${bundle}/Resources DESTINATION lib/vst3/${bundle} USE_SOURCE_PERMISSIONS)
install(DIRECTORY ${VELMORA_BINARY_DIR}/velmora.resources/ resources/fonts DESTINATION ${share})
install(FILES resources/icon.png DESTINATION ${share})

install(FILES resources/desktop/velmora.desktop DESTINATION share/applications)
install(FILES resources/desktop/velmora.xml DESTINATION share/mime/packages)
install(FILES resources/icon.png DESTINATION share/icons/hicolor/256x256/apps RENAME velmora.png)
install(FILES ${VELMORA_NOTICES} DESTINATION share/doc/velmora RENAME copyright)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME velmora)
set(CPACK_PACKAGE_CONTACT Dovrane)  # as in the instrument's Config
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Synthesizer with eight oscillators that shape each other")
set(CPACK_PACKAGE_DESCRIPTION "Plays samples, pictures and films too, with effects, arpeggiators and a sequencer.
VelmoraFX brings its effects into hosts for VST3 plug-ins.")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
# A mended version replaces the one before, though both have the same number: what was committed later is newer. The
# file's name stays the same, so that only the newest one lies there.
execute_process(COMMAND git status --porcelain WORKING_DIRECTORY ${VELMORA_SOURCE_DIR}
  RESULT_VARIABLE has_no_commit OUTPUT_VARIABLE changes ERROR_QUIET)
execute_process(COMMAND git log -1 --format=%ct WORKING_DIRECTORY ${VELMORA_SOURCE_DIR}
  OUTPUT_VARIABLE CPACK_DEBIAN_PACKAGE_RELEASE OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
if(has_no_commit OR changes OR NOT CPACK_DEBIAN_PACKAGE_RELEASE)
  string(TIMESTAMP CPACK_DEBIAN_PACKAGE_RELEASE %s)
endif()
execute_process(COMMAND dpkg --print-architecture
  OUTPUT_VARIABLE architecture OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
set(CPACK_DEBIAN_FILE_NAME velmora_${PROJECT_VERSION}_${architecture}.deb)
set(CPACK_DEBIAN_PACKAGE_SECTION sound)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_CONTROL_STRICT_PERMISSION ON)
include(CPack)
