# Turns every folder of src/ in layers.txt into a static library, its tests into `<folder>_tests` and its benchmarks
# into `<folder>_bench`. Sources are found by name, so a new file needs no line here.

# A folder that needs an external library links it in its own libraries.cmake, which can use `target`.
function(add_layer folder below out)
  set(target ${folder})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS src/${folder}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  add_library(${target} STATIC ${sources})
  target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${target} PUBLIC Threads::Threads ${below})
  include(src/${folder}/libraries.cmake OPTIONAL)
  use_precompiled(${target} standard_headers)
  set(${out} ${target} PARENT_SCOPE)

  file(GLOB_RECURSE tests CONFIGURE_DEPENDS tests/${folder}/*.cpp)
  if(tests AND PLATFORM_DRIVER)
    add_executable(${target}_tests ${tests})
    # Includes all of the folder: the linker fails if it needs something that only a folder above it defines.
    target_link_libraries(${target}_tests PRIVATE test_support $<LINK_LIBRARY:WHOLE_ARCHIVE,${target}>)
    include(tests/${folder}/libraries.cmake OPTIONAL)
    use_precompiled(${target}_tests test_support)
    add_suites(${target}_tests ${target})
  endif()

  file(GLOB_RECURSE benches CONFIGURE_DEPENDS bench/${folder}/*.cpp)
  if(benches AND benchmark_FOUND AND GTest_FOUND)
    add_executable(${target}_bench EXCLUDE_FROM_ALL ${benches})
    target_include_directories(${target}_bench PRIVATE ${PROJECT_SOURCE_DIR})
    target_link_libraries(${target}_bench PRIVATE benchmark::benchmark benchmark::benchmark_main ${target})
    target_compile_options(${target}_bench PRIVATE -Wno-unused-result)  # only the tests check results
    include(bench/${folder}/libraries.cmake OPTIONAL)  # external libraries for comparison
    add_dependencies(bench ${target}_bench)
  endif()
endfunction()

# Adds each suite of the test program to CTest, as `<folder>.<suite>`.
function(add_suites program folder)
  set(file ${PROJECT_BINARY_DIR}/${program}.cmake)
  if(NOT EXISTS ${file})
    file(WRITE ${file} "add_test(${program}_NOT_BUILT ${program}_NOT_BUILT)\n")
  endif()
  set_property(DIRECTORY APPEND PROPERTY TEST_INCLUDE_FILES ${file})
  add_custom_command(
    TARGET ${program} POST_BUILD
    COMMAND ${CMAKE_COMMAND} -D program=$<TARGET_FILE:${program}> -D folder=${folder} -D file=${file}
            -P ${PROJECT_SOURCE_DIR}/cmake/list_suites.cmake
    VERBATIM)
endfunction()

# The library that all tests share.
function(add_test_support)
  file(GLOB support CONFIGURE_DEPENDS tests/support/*.cpp)
  add_library(test_support STATIC ${support})
  target_include_directories(test_support PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(test_support PUBLIC GTest::gtest GTest::gmock)
  precompile(test_support ${standard_headers} <gmock/gmock.h> <gtest/gtest.h>)

  # Tests need a locale that writes numbers with commas. It may not be installed on this machine.
  set(locales ${PROJECT_BINARY_DIR}/locales)
  file(MAKE_DIRECTORY ${locales})
  add_custom_command(
    OUTPUT ${locales}/ru_RU.UTF-8/LC_NUMERIC
    COMMAND localedef -i ru_RU -f UTF-8 ${locales}/ru_RU.UTF-8
    VERBATIM)
  add_custom_target(test_locales DEPENDS ${locales}/ru_RU.UTF-8/LC_NUMERIC)
  add_dependencies(test_support test_locales)
  target_compile_definitions(test_support PRIVATE TEST_LOCALES="${locales}"
                             TEST_FONTS="${PROJECT_SOURCE_DIR}/tests/support/fonts.conf")

  add_test(NAME check_layers COMMAND tools/check_layers WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
  add_test(NAME check_numbers COMMAND tools/check_numbers WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
  add_test(NAME check_format COMMAND tools/format --check WORKING_DIRECTORY ${PROJECT_SOURCE_DIR})
endfunction()

function(add_layers)
  find_package(GTest QUIET)  # also for benchmarks, which use test helpers to create sounds
  find_package(benchmark QUIET)
  add_custom_target(bench)
  if(PLATFORM_DRIVER)
    add_test_support()
  endif()

  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/standard_headers.cpp CONTENT "")  # only written if it is missing
  add_library(standard_headers OBJECT ${PROJECT_BINARY_DIR}/standard_headers.cpp)
  precompile(standard_headers ${standard_headers})

  file(STRINGS cmake/layers.txt layers REGEX "^[a-z]")
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS cmake/layers.txt)
  set(below "")
  foreach(folder IN LISTS layers)
    add_layer(${folder} "${below}" below)
  endforeach()

  add_executable(morvane src/app/program/main.cpp)
  target_link_libraries(morvane PRIVATE ${below})
  add_dependencies(morvane resources)
endfunction()
