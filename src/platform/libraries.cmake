# Only this folder links the libraries of the desktop. Its headers don't expose them to other folders.
find_package(Qt6 REQUIRED COMPONENTS Widgets DBus)
find_package(OpenSSL REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(EGL REQUIRED IMPORTED_TARGET egl)
pkg_check_modules(SDL2 REQUIRED IMPORTED_TARGET sdl2)
pkg_check_modules(WAYLAND REQUIRED IMPORTED_TARGET wayland-client)
pkg_check_modules(X11 REQUIRED IMPORTED_TARGET x11)
target_link_libraries(${target} PRIVATE Qt6::Widgets Qt6::GuiPrivate Qt6::DBus OpenSSL::SSL PkgConfig::EGL
                                        PkgConfig::SDL2 PkgConfig::WAYLAND PkgConfig::X11)
target_compile_definitions(${target} PRIVATE QT_NO_KEYWORDS)  # allows names such as "slots" and "emit"
set(moc ${PROJECT_BINARY_DIR}/moc)
qt_generate_moc(src/platform/system/portal.cpp ${moc}/portal.moc)
set_source_files_properties(src/platform/system/portal.cpp PROPERTIES OBJECT_DEPENDS ${moc}/portal.moc
                                                                      INCLUDE_DIRECTORIES ${moc})
precompile(${target} ${standard_headers} ${qt_headers})

# Optional libraries for image formats. If one is missing, its format can't be read, or Qt writes it instead.
foreach(library IN ITEMS libheif libjpeg libopenjp2 libraw libtiff-4 lcms2)
  string(REPLACE "-4" "" name ${library})
  string(TOUPPER ${name} name)
  pkg_check_modules(${name} IMPORTED_TARGET ${library})
  if(${name}_FOUND)
    set_target_properties(PkgConfig::${name} PROPERTIES INTERFACE_LINK_OPTIONS "")  # removes LibRaw's -fopenmp
    target_link_libraries(${target} PRIVATE PkgConfig::${name})
    target_compile_definitions(${target} PRIVATE HAVE_${name})
  endif()
endforeach()

# These files contain loops over pixels, which are vectorized. Functions that take vectors are always inlined, so
# warnings about their ABI don't matter.
set_source_files_properties(
  src/platform/raster/blend.cpp src/platform/raster/coverage.cpp src/platform/raster/edges.cpp
  src/platform/raster/gradient_ink.cpp src/platform/raster/image_ink.cpp src/platform/raster/prepared_path.cpp
  src/platform/raster/short_lines.cpp PROPERTIES
  COMPILE_OPTIONS "-O3;-fno-trapping-math;-Wno-psabi")
