# One room of the house: add_room(readers/pdf …) makes the static library readers_pdf
# and, with TESTS, the program readers_pdf_tests that links the room whole with nothing but its declared links.
#   WINDOWS   the room shows windows: its tests start a QApplication
function(add_room path)
  cmake_parse_arguments(ARG "WINDOWS" "" "SOURCES;LINKS;TESTS;TEST_LINKS" ${ARGN})
  string(REPLACE "/" "_" name ${path})
  add_library(${name} STATIC ${ARG_SOURCES})
  set_target_properties(${name} PROPERTIES
    POSITION_INDEPENDENT_CODE ON CXX_VISIBILITY_PRESET hidden VISIBILITY_INLINES_HIDDEN ON)
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC platform ${ARG_LINKS} PRIVATE house_warnings)
  if(name STREQUAL "windows_controls")
    target_precompile_headers(${name} PRIVATE <QApplication> <QCheckBox> <QComboBox> <QDialog> <QLabel> <QLineEdit> <QMenu> <QPointer>
      <QPushButton> <QTimer> <QTreeView> <QVBoxLayout> <algorithm> <filesystem> <functional> <map> <memory> <optional> <string> <vector>)
    target_compile_options(${name} PRIVATE -fpch-preprocess)
  elseif(ARG_WINDOWS)
    use_headers(${name} windows_controls)
  elseif(name STREQUAL "records")
    target_precompile_headers(${name} PRIVATE <algorithm> <filesystem> <functional> <map> <memory> <optional> <string> <vector>)
    target_compile_options(${name} PRIVATE -fpch-preprocess)
  elseif(TARGET records)
    use_headers(${name} records)
  endif()
  if(ARG_WINDOWS)
    set_target_properties(${name} PROPERTIES AUTOMOC ON)
    compile_quickly(${name})
  endif()
  if(ARG_TESTS)
    add_room_tests(${name} "${ARG_WINDOWS}" "${ARG_TESTS}" "${ARG_TEST_LINKS}")
  endif()
endfunction()

# Half of the time of a file would go into reading the same headers: what `owner` has precompiled is taken.
function(use_headers name owner)
  target_precompile_headers(${name} REUSE_FROM ${owner})
  # The compiler takes precompiled texts of the standard library for faults of ours.
  target_compile_options(${name} PRIVATE -fpch-preprocess
    "$<$<CXX_COMPILER_ID:GNU>:-Wno-array-bounds;-Wno-stringop-overread;-Wno-stringop-overflow>")
endfunction()

# Windows wait for people, and tests for what they test: a third of their compiling isn't worth its gain.
function(compile_quickly name)
  target_compile_options(${name} PRIVATE $<$<NOT:$<CONFIG:Debug>>:-O1>)
endfunction()

# The test program of a library. The folder of the tests' own sample files is given as TEST_FOLDER.
function(add_room_tests name windows sources links)
  get_target_property(type ${name} TYPE)
  add_executable(${name}_tests ${sources})
  target_compile_definitions(${name}_tests PRIVATE
    TEST_FOLDER="${CMAKE_CURRENT_SOURCE_DIR}/tests" SAMPLES_FOLDER="${PROJECT_SOURCE_DIR}/samples")
  if(NOT GTest_FOUND)
    set_target_properties(${name}_tests PROPERTIES EXCLUDE_FROM_ALL ON)
    return()
  endif()
  if(type STREQUAL "STATIC_LIBRARY")
    target_link_libraries(${name}_tests PRIVATE -Wl,--whole-archive ${name} -Wl,--no-whole-archive)
  else()
    target_link_libraries(${name}_tests PRIVATE ${name})
  endif()
  if(windows)
    set_target_properties(${name}_tests PROPERTIES AUTOMOC ON)
    target_link_libraries(${name}_tests PRIVATE test_main_windows)
    use_headers(${name}_tests test_main_windows)
  else()
    target_link_libraries(${name}_tests PRIVATE test_main)
    use_headers(${name}_tests test_main)
  endif()
  target_link_libraries(${name}_tests PRIVATE ${links} house_warnings)
  compile_quickly(${name}_tests)
  gtest_discover_tests(${name}_tests DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)
endfunction()
