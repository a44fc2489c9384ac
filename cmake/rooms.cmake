# One library for each folder of src/, one test program for each folder of tests/, one benchmark for each of bench/.
# USES names rooms, LIBRARIES names packages; what is not named does not link.

add_library(lidvar_options INTERFACE)
target_compile_options(lidvar_options INTERFACE -Wall -Wextra -Wpedantic -Werror
  -Wno-restrict -Wno-maybe-uninitialized # both give false alarms in GCC 12
  -Wno-missing-field-initializers) # what a designated initializer leaves out keeps its default
target_compile_definitions(lidvar_options INTERFACE QT_NO_CAST_FROM_BYTEARRAY QT_NO_KEYWORDS)
target_include_directories(lidvar_options INTERFACE ${PROJECT_SOURCE_DIR}/src)

function(lidvar_link target)
  cmake_parse_arguments(ARG "" "" "USES;LIBRARIES" ${ARGN})
  target_link_libraries(${target} PUBLIC lidvar_options ${ARG_LIBRARIES})
  foreach(room ${ARG_USES})
    string(REPLACE "/" "_" room ${room})
    target_link_libraries(${target} PUBLIC lidvar_${room})
  endforeach()
endfunction()

# lidvar_room(contractors/windows USES ui contractors); FOLDERS names the folders of a room too large for one.
function(lidvar_room name)
  cmake_parse_arguments(ROOM "" "" "FOLDERS;USES;LIBRARIES" ${ARGN})
  string(REPLACE "/" "_" target lidvar_${name})
  list(TRANSFORM ROOM_FOLDERS APPEND "/*.cpp" OUTPUT_VARIABLE folder_sources)
  list(TRANSFORM ROOM_FOLDERS APPEND "/*.h" OUTPUT_VARIABLE folder_headers)
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h *.qrc ${folder_sources} ${folder_headers})
  add_library(${target} STATIC ${sources})
  lidvar_link(${target} USES ${ROOM_USES} LIBRARIES ${ROOM_LIBRARIES})
endfunction()

# lidvar_tests(base USES base): all tests of this folder in one program; GUI gives them a QApplication without a display,
# ALONE lets no other test run beside them.
function(lidvar_tests name)
  cmake_parse_arguments(ARG "GUI;ALONE" "" "" ${ARGN})
  string(REPLACE "/" "_" target test_${name})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
  add_executable(${target} ${sources})
  lidvar_link(${target} ${ARG_UNPARSED_ARGUMENTS} LIBRARIES GTest::gmock)
  target_include_directories(${target} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_compile_options(${target} PRIVATE -include ${PROJECT_SOURCE_DIR}/tests/support/print.h)
  target_link_libraries(${target} PRIVATE $<IF:$<BOOL:${ARG_GUI}>,test_main_gui,test_main>)
  gtest_discover_tests(${target} DISCOVERY_MODE PRE_TEST TEST_PREFIX ${name}/
    PROPERTIES TIMEOUT 300 RUN_SERIAL ${ARG_ALONE}) # no value may be a list: it would end what is set here
endfunction()

# lidvar_bench(engine USES engine): GUI gives it a QApplication without a display, and its main function.
function(lidvar_bench name)
  cmake_parse_arguments(ARG "GUI" "" "" ${ARGN})
  string(REPLACE "/" "_" target bench_${name})
  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
  add_executable(${target} ${sources})
  lidvar_link(${target} ${ARG_UNPARSED_ARGUMENTS} LIBRARIES benchmark::benchmark)
  target_link_libraries(${target} PRIVATE $<$<BOOL:${ARG_GUI}>:bench_main_gui>)
  target_include_directories(${target} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  set_target_properties(${target} PROPERTIES EXCLUDE_FROM_ALL ON)
endfunction()

# Adds every folder below this one that has a CMakeLists.txt, two levels deep.
function(lidvar_add_folders)
  file(GLOB lists RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS */CMakeLists.txt */*/CMakeLists.txt)
  foreach(list ${lists})
    get_filename_component(folder ${list} DIRECTORY)
    add_subdirectory(${folder})
  endforeach()
endfunction()
