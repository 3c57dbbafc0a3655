target_sources(${target}_tests PRIVATE tests/audio/sounds.cpp)
