target_compile_definitions(${target}_bench PRIVATE "SAMPLES=\"${PROJECT_SOURCE_DIR}/samples\"")
