# Files that make the program known to the desktop: its menu entry, its icon, and the type of its project files. The
# program installs them for the user from its resources; packages install them for the whole system.
set(desktop ${PROJECT_BINARY_DIR}/resources/desktop)
configure_file(resources/desktop/morvane.desktop ${desktop}/morvane.desktop COPYONLY)
configure_file(resources/desktop/morvane.xml ${desktop}/morvane.xml COPYONLY)
configure_file(resources/pictures/614_program_icon.svg ${desktop}/morvane.svg COPYONLY)
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/resources/version.txt CONTENT "${PROJECT_VERSION}\n")

include(GNUInstallDirs)
install(TARGETS morvane)
install(DIRECTORY ${PROJECT_BINARY_DIR}/resources/ DESTINATION ${CMAKE_INSTALL_DATADIR}/morvane)
install(FILES ${desktop}/morvane.desktop DESTINATION ${CMAKE_INSTALL_DATADIR}/applications)
install(FILES ${desktop}/morvane.xml DESTINATION ${CMAKE_INSTALL_DATADIR}/mime/packages)
install(FILES ${desktop}/morvane.svg DESTINATION ${CMAKE_INSTALL_DATADIR}/icons/hicolor/scalable/apps)
