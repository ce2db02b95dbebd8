# Tests of the build itself.

# Which headers a room finds.
get_property(rooms GLOBAL PROPERTY VELMORA_ROOMS)
foreach(room ${rooms})
  file(GENERATE OUTPUT ${VELMORA_BINARY_DIR}/rooms/${room}.includes
    CONTENT "$<TARGET_PROPERTY:${room},INTERFACE_INCLUDE_DIRECTORIES>")
endforeach()
add_test(NAME "rooms: each sees only those below it"
  COMMAND ${VELMORA_SOURCE_DIR}/tests/rooms/includes_test.sh ${CMAKE_CXX_COMPILER} ${VELMORA_BINARY_DIR}/rooms
  WORKING_DIRECTORY ${VELMORA_SOURCE_DIR})

# What runs only on newer processors stays by itself.
if(NOT VELMORA_SANITIZE)
  add_test(NAME "rooms: code for newer processors shares nothing"
    COMMAND ${VELMORA_SOURCE_DIR}/tests/rooms/instruction_sets_test.sh ${VELMORA_BINARY_DIR})
endif()

# A project elsewhere that takes this one in. That builds the instrument a second time, so only CI does it:
# ./test -C CI
if(NOT VELMORA_SANITIZE)
  set(folder ${VELMORA_BINARY_DIR}/outside_project)
  add_test(NAME "outside project: plays the instrument" CONFIGURATIONS CI
    COMMAND ${CMAKE_CTEST_COMMAND} --build-and-test ${VELMORA_SOURCE_DIR}/tests/outside_project ${folder}
      --build-generator Ninja --build-target outside --build-noclean
      --build-options -DVELMORA=${VELMORA_SOURCE_DIR} -DCMAKE_BUILD_TYPE= -DCMAKE_CXX_FLAGS=-O0
        "-DCMAKE_CXX_COMPILER_LAUNCHER=${CMAKE_CXX_COMPILER_LAUNCHER}"
      --test-command ${folder}/outside)
  set_tests_properties("outside project: plays the instrument" PROPERTIES
    TIMEOUT 1200 ENVIRONMENT VELMORA_DATA_ROOT=${folder}/data)
endif()

# What is installed runs from anywhere, without the sources or the build.
if(NOT VELMORA_SANITIZE)
  add_test(NAME "installed: runs wherever it lies" CONFIGURATIONS CI
    COMMAND ${VELMORA_SOURCE_DIR}/tests/installed/install_test.sh ${VELMORA_BINARY_DIR})
endif()

# The program that looks for saved sounds which the reader can't stand; see there.
if(VELMORA_SANITIZE MATCHES fuzzer)
  add_executable(fuzz_sound tests/instrument/core/fuzz_sound.cpp)
  target_include_directories(fuzz_sound PRIVATE tests)
  target_link_libraries(fuzz_sound PRIVATE velmora_instrument_core velmora_flags -fsanitize=fuzzer)
endif()
