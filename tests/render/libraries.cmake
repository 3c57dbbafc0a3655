set_source_files_properties(tests/render/samples_test.cpp PROPERTIES COMPILE_DEFINITIONS
                            "SAMPLES=\"${PROJECT_SOURCE_DIR}/samples\"")
target_sources(${target}_tests PRIVATE tests/project/full_composition.cpp tests/audio/sounds.cpp)
