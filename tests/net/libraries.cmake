set_source_files_properties(tests/net/server.cpp PROPERTIES COMPILE_DEFINITIONS "SERVERS=\"${PROJECT_SOURCE_DIR}/tests/net\"")
