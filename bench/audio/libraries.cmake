target_sources(${target}_bench PRIVATE tests/audio/sounds.cpp)
target_link_libraries(${target}_bench PRIVATE test_support)
