add_dependencies(${target}_tests resources)  # files for Blu-ray discs
target_sources(${target}_tests PRIVATE tests/audio/sounds.cpp)
target_link_libraries(${target}_tests PRIVATE dvdnav)  # plays our discs
