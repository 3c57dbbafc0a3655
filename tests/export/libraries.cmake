add_dependencies(${target}_tests resources)  # the dialogs show some of the images
target_sources(${target}_tests PRIVATE tests/net/server.cpp tests/net/service_test.cpp)  # fake services for uploads
target_sources(${target}_tests PRIVATE tests/project/full_composition.cpp)
set_source_files_properties(
  tests/export/html5_player_test.cpp
  PROPERTIES COMPILE_DEFINITIONS
             "SAMPLES=\"${PROJECT_SOURCE_DIR}/samples\";BROWSER=\"${PROJECT_SOURCE_DIR}/tests/support/browser.py\"")
