add_dependencies(${target}_tests resources)  # the dialogs show some of the pictures
target_sources(${target}_tests PRIVATE tests/net/server.cpp tests/net/service_test.cpp)  # services to upload to
