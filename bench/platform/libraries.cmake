target_link_libraries(${target}_bench PRIVATE Qt6::Gui)  # the yardstick for painting
target_compile_definitions(${target}_bench PRIVATE QT_NO_KEYWORDS)
