set_source_files_properties(bench/net/transfer_bench.cpp PROPERTIES COMPILE_DEFINITIONS
                            "SERVERS=\"${PROJECT_SOURCE_DIR}/tests/net\"")
