# How every target of this project is built, tested and installed.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)

# Programs and libraries lie together with the resources folder, built as well as installed.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR})
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR})
set(CMAKE_INSTALL_RPATH "$ORIGIN")
# The path that is written for the build folder otherwise has an empty part at its end, which means the current folder.
set(CMAKE_BUILD_WITH_INSTALL_RPATH ON)
set(VEMO_INSTALL_DIR lib/vemo)
set(CMAKE_INSTALL_MESSAGE NEVER)
# Every user can start what was installed, whatever the mask of who did. Folders that are only made on the way to a file
# would still have that mask, so they are made first.
set(CMAKE_INSTALL_DEFAULT_DIRECTORY_PERMISSIONS OWNER_READ OWNER_WRITE OWNER_EXECUTE GROUP_READ GROUP_EXECUTE
    WORLD_READ WORLD_EXECUTE)
install(CODE [[
  set(icons share/icons share/icons/hicolor share/icons/hicolor/scalable share/icons/hicolor/scalable/apps)
  foreach(folder . bin lib lib/vemo share share/applications ${icons})
    set(folder "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/${folder}")
    if(NOT EXISTS "${folder}")
      file(MAKE_DIRECTORY "${folder}")
      file(CHMOD "${folder}" PERMISSIONS ${CMAKE_INSTALL_DEFAULT_DIRECTORY_PERMISSIONS})
    endif()
  endforeach()]])
if(NOT EXISTS ${CMAKE_BINARY_DIR}/resources)
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/resources ${CMAKE_BINARY_DIR}/resources SYMBOLIC)
endif()

option(VEMO_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
option(VEMO_WARNINGS_AS_ERRORS "Stop at the first warning" OFF)
option(VEMO_TESTS "Build the tests, the benchmarks and the toolkit's gallery too" ON)
option(VEMO_PRECOMPILE "Precompile the headers that are heavy to read" ON)

find_program(CCACHE ccache)
if(CCACHE)
  set(launcher env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=true
      CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
endif()

# Some forty programs link the client's library.
find_program(MOLD mold)
if(MOLD)
  add_link_options(-fuse-ld=mold)
endif()

add_library(vemo-options INTERFACE)
target_include_directories(vemo-options INTERFACE ${CMAKE_SOURCE_DIR})
configure_file(${CMAKE_SOURCE_DIR}/cmake/version.cpp.in ${CMAKE_BINARY_DIR}/version.cpp @ONLY)
target_sources(vemo-options INTERFACE ${CMAKE_BINARY_DIR}/version.cpp)
target_compile_options(vemo-options INTERFACE -Wall -Wextra -Wno-missing-field-initializers)
# Where each optimized variable lies at each line takes a fifth of the time. Without it a debugger knows fewer of them.
target_compile_options(vemo-options INTERFACE $<$<CONFIG:RelWithDebInfo>:-fno-var-tracking-assignments>)
if(VEMO_WARNINGS_AS_ERRORS)
  target_compile_options(vemo-options INTERFACE -Werror)
endif()
if(VEMO_SANITIZE)
  # A null pointer ends a test without a check of its own too, and any alignment works here. With these two checks,
  # which come with every access to a member, programs are four times as large and take twice as long to build.
  target_compile_options(vemo-options INTERFACE -fsanitize=address,undefined -fno-sanitize=null,alignment
                         -fno-omit-frame-pointer -Wno-stringop-overflow) # which newer compilers suspect then
  target_link_options(vemo-options INTERFACE -fsanitize=address,undefined)
endif()

# vemo_precompile(TARGET HEADER...): reads heavy headers once for the whole target.
function(vemo_precompile target)
  if(VEMO_PRECOMPILE)
    target_precompile_headers(${target} PRIVATE ${ARGN})
    target_compile_options(${target} PRIVATE -fpch-preprocess)
  endif()
endfunction()

# vemo_room(TARGET KIND LIBRARY...): the target of one room, made of all sources below its folder.
# KIND is SHARED, STATIC or PROGRAM. Shared libraries and programs are installed together, unless the room
# names a VEMO_COMPONENT of its own.
function(vemo_room target kind)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  if(kind STREQUAL "PROGRAM")
    add_executable(${target} ${sources})
  else()
    add_library(${target} ${kind} ${sources})
  endif()
  target_link_libraries(${target} PUBLIC vemo-options ${ARGN})
  if(VEMO_COMPONENT)
    install(TARGETS ${target} DESTINATION ${VEMO_INSTALL_DIR} COMPONENT ${VEMO_COMPONENT} EXCLUDE_FROM_ALL)
  elseif(NOT kind STREQUAL "STATIC")
    install(TARGETS ${target} DESTINATION ${VEMO_INSTALL_DIR})
  endif()
endfunction()

# vemo_tests(ROOM LIBRARY...): one test program of all sources in tests/ROOM; every file is a test of
# its own, named ROOM.File, which runs in a process and with user folders of its own. Tests with a desktop get
# room for it, those that play films set VEMO_TEST_CORES to get more.
function(vemo_tests room)
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  set(cores 1)
  if("desktop" IN_LIST ARGN)
    set(cores 2)
  endif()
  if(VEMO_TEST_CORES)
    set(cores ${VEMO_TEST_CORES})
  endif()
  add_executable(tests-${room} ${sources})
  target_link_libraries(tests-${room} PRIVATE vemo-options test-support ${ARGN})
  foreach(source ${sources})
    get_filename_component(file ${source} NAME_WE)
    vemo_test(${room}.${file} ${room} ${file} PROCESSORS ${cores})
  endforeach()
endfunction()

# vemo_test(NAME ROOM FILE PROPERTY VALUE...): the cases of tests/ROOM/FILE.cpp. It is skipped when it has none of those
# that are asked for.
function(vemo_test name room file)
  add_test(NAME ${name} COMMAND tests-${room} --source-file=*/${file}.cpp)
  set_tests_properties(${name} PROPERTIES TIMEOUT 600 SKIP_REGULAR_EXPRESSION "test cases: +0 " ${ARGN})
endfunction()
