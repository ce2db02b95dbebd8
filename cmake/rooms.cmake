# How a folder becomes a room: one library that sees its own headers and those of the rooms it names.
#
#   velmora_room(FOLDER [SEES ROOM...] [USES LIBRARY...] [PRIVATELY LIBRARY...]
#                [TESTS_SEE ROOM...] [TESTS_USE LIBRARY...])
#   velmora_program(NAME FOLDER SEES ROOM... [USES LIBRARY...])
#
# SEES       rooms whose headers this one may include; what they see is seen too.
# USES       libraries that appear in the room's headers, as targets or "pkg:NAME".
# PRIVATELY  libraries that only its sources use.
#
# Headers are included by the path of their room ("support/dsp/fft.h"). The build tree holds one folder for each
# room with nothing but a link to that room, and this folder is the include path. So a header from a room
# that isn't named isn't found, even though all rooms lie in one source tree.
#
# tests/FOLDER and benchmarks/FOLDER belong to the room: if they exist, they become the programs
# test_<room> and bench_<room>. Tests run in the source folder.

include_guard(GLOBAL)

set(VELMORA_SOURCE_DIR ${CMAKE_CURRENT_LIST_DIR}/.. CACHE INTERNAL "")
get_filename_component(VELMORA_SOURCE_DIR ${VELMORA_SOURCE_DIR} ABSOLUTE)
set(VELMORA_BINARY_DIR ${CMAKE_CURRENT_BINARY_DIR})
if(CMAKE_SOURCE_DIR STREQUAL VELMORA_SOURCE_DIR)
  set(VELMORA_TOP_LEVEL ON)
else()
  set(VELMORA_TOP_LEVEL OFF)
endif()

option(VELMORA_PCH "Precompile the standard headers" ON)
set(VELMORA_SANITIZE "" CACHE STRING "Sanitizers for every room, as for -fsanitize=")

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

# Flags of this project's own targets. A project that takes this one in keeps its own.
add_library(velmora_flags INTERFACE)
target_compile_features(velmora_flags INTERFACE cxx_std_20)
target_compile_options(velmora_flags INTERFACE
  -Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers
  # Safe for non-finite numbers, unlike -ffast-math; the last one gives equal sums on nearly every processor.
  -fno-math-errno -fno-trapping-math -ffp-contract=off)
if(CMAKE_CXX_COMPILER_ID MATCHES Clang)
  target_link_libraries(velmora_flags INTERFACE atomic)  # where it calls functions that GCC writes out
endif()
# What musicians get is optimised as one whole. Other projects may link its libraries in their own way: for them
# these hold ordinary code, too.
if(CMAKE_BUILD_TYPE STREQUAL Release OR CMAKE_CONFIGURATION_TYPES)
  include(CheckIPOSupported)
  check_ipo_supported(RESULT together OUTPUT unused LANGUAGES CXX)
  set(CMAKE_INTERPROCEDURAL_OPTIMIZATION_RELEASE ${together})
  target_compile_options(velmora_flags INTERFACE $<$<CONFIG:Release>:-fno-semantic-interposition>)
  if(together AND NOT VELMORA_TOP_LEVEL AND CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    target_compile_options(velmora_flags INTERFACE $<$<CONFIG:Release>:-ffat-lto-objects>)
  endif()
endif()
if(VELMORA_SANITIZE)
  target_compile_options(velmora_flags INTERFACE -fsanitize=${VELMORA_SANITIZE} -fno-omit-frame-pointer
    -fno-sanitize-recover=all)
  target_link_options(velmora_flags INTERFACE -fsanitize=${VELMORA_SANITIZE})
endif()

if(VELMORA_TOP_LEVEL)
  find_program(VELMORA_CCACHE ccache)
  if(VELMORA_CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    # Serves all worktrees, and precompiled headers too.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${VELMORA_SOURCE_DIR} CCACHE_NOHASHDIR=1
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${VELMORA_CCACHE})
  endif()
  enable_testing()
  find_package(GTest REQUIRED)
  include(GoogleTest)
endif()

function(velmora_room_target FOLDER OUT)
  string(REPLACE "/" "_" name ${FOLDER})
  set(${OUT} velmora_${name} PARENT_SCOPE)
endfunction()

# Turns "pkg:cairo" into an imported target.
function(velmora_libraries OUT)
  set(result)
  foreach(library ${ARGN})
    if(library MATCHES "^pkg:(.+)$")
      string(MAKE_C_IDENTIFIER ${CMAKE_MATCH_1} id)
      if(NOT TARGET PkgConfig::${id})
        pkg_check_modules(${id} REQUIRED IMPORTED_TARGET GLOBAL ${CMAKE_MATCH_1})
        # Every room has threads already, and with this flag the precompiled headers don't fit.
        get_target_property(options PkgConfig::${id} INTERFACE_COMPILE_OPTIONS)
        if(options)
          list(REMOVE_ITEM options -pthread)
          set_property(TARGET PkgConfig::${id} PROPERTY INTERFACE_COMPILE_OPTIONS ${options})
        endif()
      endif()
      list(APPEND result PkgConfig::${id})
    else()
      list(APPEND result ${library})
    endif()
  endforeach()
  set(${OUT} ${result} PARENT_SCOPE)
endfunction()

function(velmora_room_targets OUT)
  set(result)
  foreach(folder ${ARGN})
    velmora_room_target(${folder} target)
    list(APPEND result ${target})
  endforeach()
  set(${OUT} ${result} PARENT_SCOPE)
endfunction()

# The folder's sources, without those of rooms that lie inside it.
function(velmora_sources FOLDER OUT)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${VELMORA_SOURCE_DIR} ${VELMORA_SOURCE_DIR}/${FOLDER}/*.cpp)
  get_property(inner GLOBAL PROPERTY VELMORA_INNER_ROOMS)
  foreach(room ${inner})
    string(FIND "${room}/" "${FOLDER}/" at)
    if(at EQUAL 0 AND NOT room STREQUAL FOLDER)
      list(FILTER sources EXCLUDE REGEX "^${room}/")
    endif()
  endforeach()
  list(TRANSFORM sources PREPEND ${VELMORA_SOURCE_DIR}/)
  set(${OUT} ${sources} PARENT_SCOPE)
endfunction()

# Names rooms that lie inside the folder of another one, before that one is declared.
function(velmora_inner_rooms)
  foreach(room ${ARGN})
    set_property(GLOBAL APPEND PROPERTY VELMORA_INNER_ROOMS ${room} tests/${room} benchmarks/${room})
  endforeach()
endfunction()

function(velmora_precompile TARGET)
  if(NOT VELMORA_PCH)
    return()
  endif()
  if(NOT TARGET velmora_pch)
    file(GENERATE OUTPUT ${VELMORA_BINARY_DIR}/pch/pch.cpp CONTENT "// Carries the precompiled standard headers.\n")
    add_library(velmora_pch OBJECT ${VELMORA_BINARY_DIR}/pch/pch.cpp)
    set_target_properties(velmora_pch PROPERTIES POSITION_INDEPENDENT_CODE ON)
    target_link_libraries(velmora_pch PRIVATE velmora_flags)
    target_precompile_headers(velmora_pch PRIVATE <algorithm> <array> <atomic> <chrono> <cmath> <cstdint> <cstring>
      <functional> <map> <memory> <mutex> <optional> <span> <string> <string_view> <utility> <vector>)
  endif()
  target_compile_options(${TARGET} PRIVATE -fPIC)  # programs too, or the precompiled headers don't fit them
  target_precompile_headers(${TARGET} REUSE_FROM velmora_pch)
endfunction()

# Kernels that exist once per instruction set (support/dsp/lanes.h), as *_baseline.cpp, *_avx2.cpp and
# *_avx512.cpp. All but the first get no precompiled headers: these would share compiled functions with
# ordinary code.
function(velmora_instruction_sets)
  foreach(source ${ARGN})
    if(source MATCHES "_(baseline|avx2|avx512)[.]cpp$" AND NOT VELMORA_SANITIZE)
      set_property(SOURCE ${source} APPEND PROPERTY COMPILE_OPTIONS -O3)
    endif()
    if(source MATCHES "_(avx2|avx512)[.]cpp$" AND CMAKE_SYSTEM_PROCESSOR MATCHES "x86_64|AMD64")
      set(instructions -mavx2)
      if(source MATCHES "_avx512[.]cpp$")
        list(APPEND instructions -mavx512f -mavx512dq)
      endif()
      # Most of a voice: what is multiplied and added there at once costs half.
      if(source MATCHES "/(filter|wave|row_math)_avx[0-9]+[.]cpp$")
        list(APPEND instructions -mfma -ffp-contract=fast)
      endif()
      set_property(SOURCE ${source} APPEND PROPERTY COMPILE_OPTIONS ${instructions})
      set_property(SOURCE ${source} PROPERTY SKIP_PRECOMPILE_HEADERS ON)
    endif()
    # They hold a function for AVX2 of their own, which does the same.
    if(source MATCHES "/units/(reverb|mod_delay)[.]cpp$" AND CMAKE_SYSTEM_PROCESSOR MATCHES "x86_64|AMD64")
      set_property(SOURCE ${source} APPEND PROPERTY COMPILE_OPTIONS -ffp-contract=fast)
      set_property(SOURCE ${source} PROPERTY SKIP_PRECOMPILE_HEADERS ON)
    endif()
  endforeach()
endfunction()

function(velmora_room FOLDER)
  cmake_parse_arguments(ROOM "" "" "SEES;USES;PRIVATELY;TESTS_SEE;TESTS_USE" ${ARGN})
  if(ROOM_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "velmora_room(${FOLDER}): what is ${ROOM_UNPARSED_ARGUMENTS}?")
  endif()
  velmora_room_target(${FOLDER} target)
  velmora_sources(${FOLDER} sources)
  velmora_room_targets(seen ${ROOM_SEES})
  velmora_libraries(used ${ROOM_USES})
  velmora_libraries(private ${ROOM_PRIVATELY})

  set_property(GLOBAL APPEND PROPERTY VELMORA_ROOMS ${target})

  set(door ${VELMORA_BINARY_DIR}/rooms/${target})
  get_filename_component(parent ${door}/${FOLDER} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${VELMORA_SOURCE_DIR}/${FOLDER} ${door}/${FOLDER} SYMBOLIC)

  if(sources)
    velmora_instruction_sets(${sources})
    add_library(${target} STATIC ${sources})
    set_target_properties(${target} PROPERTIES POSITION_INDEPENDENT_CODE ON)
    target_include_directories(${target} PUBLIC ${door})
    target_link_libraries(${target} PUBLIC ${seen} ${used} Threads::Threads PRIVATE ${private} velmora_flags)
    target_compile_features(${target} PUBLIC cxx_std_20)
    velmora_precompile(${target})
  else()
    add_library(${target} INTERFACE)
    target_include_directories(${target} INTERFACE ${door})
    target_link_libraries(${target} INTERFACE ${seen} ${used})
    target_compile_features(${target} INTERFACE cxx_std_20)
  endif()

  if(VELMORA_TOP_LEVEL)
    velmora_libraries(test_libraries ${ROOM_TESTS_USE})
    velmora_room_targets(test_rooms ${ROOM_TESTS_SEE})
    velmora_tests(${FOLDER} ${target} ${test_rooms} ${test_libraries})
    velmora_benchmarks(${FOLDER} ${target} ${test_rooms} ${test_libraries})
  endif()
endfunction()

# tests/FOLDER as one program; each of its tests is known to ctest by name.
function(velmora_tests FOLDER)
  velmora_sources(tests/${FOLDER} sources)
  if(NOT sources)
    return()
  endif()
  string(REPLACE "/" "_" name ${FOLDER})
  add_executable(test_${name} ${sources})
  target_include_directories(test_${name} PRIVATE ${VELMORA_SOURCE_DIR}/tests)
  target_link_libraries(test_${name} PRIVATE ${ARGN} velmora_flags GTest::gtest_main)
  velmora_precompile(test_${name})
  gtest_discover_tests(test_${name} DISCOVERY_MODE PRE_TEST TEST_PREFIX "${FOLDER}: "
    WORKING_DIRECTORY ${VELMORA_SOURCE_DIR}
    PROPERTIES TIMEOUT 600 LABELS ${FOLDER} ENVIRONMENT VELMORA_EQUAL_THREADS=1)
endfunction()

function(velmora_benchmarks FOLDER)
  velmora_sources(benchmarks/${FOLDER} sources)
  if(NOT sources)
    return()
  endif()
  string(REPLACE "/" "_" name ${FOLDER})
  add_executable(bench_${name} ${sources})
  target_include_directories(bench_${name} PRIVATE ${VELMORA_SOURCE_DIR}/benchmarks)
  target_link_libraries(bench_${name} PRIVATE ${ARGN} velmora_flags)
  velmora_precompile(bench_${name})
endfunction()

function(velmora_program NAME FOLDER)
  cmake_parse_arguments(PROGRAM "" "" "SEES;USES" ${ARGN})
  velmora_sources(${FOLDER} sources)
  velmora_room_targets(seen ${PROGRAM_SEES})
  velmora_libraries(used ${PROGRAM_USES})
  add_executable(${NAME} ${sources})
  target_link_libraries(${NAME} PRIVATE ${seen} ${used} velmora_flags)
  velmora_precompile(${NAME})
endfunction()
