target_link_libraries(${target}_bench PRIVATE Qt6::Gui)  # for comparison with its painter
target_compile_definitions(${target}_bench PRIVATE QT_NO_KEYWORDS)
