target_sources(${target}_bench PRIVATE tests/audio/sounds.cpp)  # tones and noise
target_link_libraries(${target}_bench PRIVATE GTest::gtest)
