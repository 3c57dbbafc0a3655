add_dependencies(${target}_tests resources morvane)  # tests look at the pictures, and start the program
target_sources(${target}_tests PRIVATE tests/net/server.cpp tests/net/service_test.cpp)  # the maker's, and clouds
