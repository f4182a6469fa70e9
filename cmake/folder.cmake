# add_folder(player/image [REGISTERS] LINKS target...)
#
# Makes the library player_image of the folder's sources, and player_image_test of its *_test.cpp files.
# New files are picked up by themselves; platform's sources come from the folder of the system we build for.
# REGISTERS marks a folder whose objects enter themselves somewhere before main: every one of them is linked,
# also those that nothing refers to.
function(add_folder folder)
  cmake_parse_arguments(ARG "REGISTERS" "" "LINKS" ${ARGN})
  string(REPLACE "/" "_" name "${folder}")
  file(GLOB sources CONFIGURE_DEPENDS "${folder}/*.cpp" "${folder}/linux/*.cpp")
  set(tests ${sources})
  list(FILTER sources EXCLUDE REGEX "(_test|/main)\\.cpp$")
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")

  if(NOT sources)
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${ARG_LINKS})
    target_include_directories(${name} INTERFACE "${CMAKE_SOURCE_DIR}")
  elseif(ARG_REGISTERS)
    add_library(${name}_objects STATIC ${sources})
    target_link_libraries(${name}_objects PUBLIC ${ARG_LINKS})
    target_include_directories(${name}_objects PUBLIC "${CMAKE_SOURCE_DIR}")
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE "$<LINK_LIBRARY:WHOLE_ARCHIVE,${name}_objects>" ${ARG_LINKS})
    target_include_directories(${name} INTERFACE "${CMAKE_SOURCE_DIR}")
  else()
    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC ${ARG_LINKS})
    target_include_directories(${name} PUBLIC "${CMAKE_SOURCE_DIR}")
  endif()

  if(tests)
    add_tests(${name}_test ${name} ${tests})
  endif()
endfunction()

# One test program; each of its tests is a ctest entry of its own, so that they run side by side.
function(add_tests name library)
  find_package(GTest REQUIRED)
  include(GoogleTest)
  if(NOT TARGET unit_tests)
    add_library(unit_tests STATIC "${CMAKE_SOURCE_DIR}/tests/main.cpp" "${CMAKE_SOURCE_DIR}/tests/source_dir.cpp")
    target_link_libraries(unit_tests PUBLIC platform GTest::gtest)
    target_compile_definitions(unit_tests PRIVATE ZANTOR_SOURCE_DIR="${CMAKE_SOURCE_DIR}")
  endif()
  add_executable(${name} ${ARGN} ${sanitizer_defaults})
  target_link_libraries(${name} PRIVATE ${library} unit_tests GTest::gmock)
  gtest_discover_tests(${name} TEST_PREFIX "${name}." NO_PRETTY_VALUES DISCOVERY_MODE PRE_TEST
    DISCOVERY_TIMEOUT 60 PROPERTIES TIMEOUT 300)
endfunction()

# A program whose main file stands among the sources of its folder. It is built into bin/, beside its resources.
function(add_program name main library)
  add_executable(${name} ${main} ${sanitizer_defaults})
  target_link_libraries(${name} PRIVATE ${library})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY "${CMAKE_BINARY_DIR}/bin")
  add_dependencies(${name} resources)
endfunction()
