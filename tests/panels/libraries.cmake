target_sources(${target}_tests PRIVATE tests/audio/sounds.cpp)
add_dependencies(${target}_tests resources)  # the dialogs show some of the images
