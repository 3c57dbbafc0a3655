# libbacktrace belongs to GCC. Other compilers don't search GCC's folder for its header.
execute_process(COMMAND g++ -print-file-name=include OUTPUT_VARIABLE headers OUTPUT_STRIP_TRAILING_WHITESPACE)
set_source_files_properties(src/app/program/crash_log.cpp PROPERTIES COMPILE_OPTIONS "-idirafter;${headers}")
target_link_libraries(${target} PRIVATE backtrace)
