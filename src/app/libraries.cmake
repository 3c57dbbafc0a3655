target_link_libraries(${target} PRIVATE backtrace)  # comes with the compiler
