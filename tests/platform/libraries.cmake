add_dependencies(${target}_tests resources)  # the desktop gets the entry and icon of the program
# Some tests send events that can only be created with Qt's classes.
target_link_libraries(${target}_tests PRIVATE Qt6::Widgets Qt6::DBus xcb)
target_compile_definitions(${target}_tests PRIVATE QT_NO_KEYWORDS)
precompile(${target}_tests ${standard_headers} ${qt_headers} <gmock/gmock.h> <gtest/gtest.h>)
