add_dependencies(${target}_tests resources morvane)  # tests use the images, and start the program
target_sources(${target}_tests PRIVATE tests/net/server.cpp tests/net/service_test.cpp)  # fake web services
set_source_files_properties(
  tests/app/journeys/puppet_show_test.cpp
  PROPERTIES COMPILE_DEFINITIONS "BROWSER=\"${PROJECT_SOURCE_DIR}/tests/support/browser.py\"")
