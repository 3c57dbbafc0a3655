# Some benchmarks compare with libswscale. They are left out if libswscale-dev is missing.
find_package(PkgConfig REQUIRED)
pkg_check_modules(SWSCALE IMPORTED_TARGET libswscale libavutil)
if(SWSCALE_FOUND)
  target_link_libraries(${target}_bench PRIVATE PkgConfig::SWSCALE)
  target_compile_definitions(${target}_bench PRIVATE HAVE_SWSCALE)
endif()
