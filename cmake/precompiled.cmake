# Precompiles system headers, which halves the build time. Sources still include every header that they use. The
# precompiled files must not contain paths of this checkout, since ccache shares them with other checkouts.
set(standard_headers <algorithm> <array> <atomic> <charconv> <chrono> <cmath> <condition_variable> <deque> <filesystem>
    <fstream> <functional> <map> <memory> <mutex> <numeric> <optional> <random> <set> <span> <sstream> <string> <thread>
    <unordered_map> <unordered_set> <variant> <vector>)
set(qt_headers <QApplication> <QImage> <QMouseEvent> <QPainter> <QScreen> <QWidget> <QWindow>)

if(CMAKE_CXX_COMPILER_ID MATCHES "Clang")
  add_compile_options("SHELL:-Xclang -fno-pch-timestamp")  # lets new checkouts take the file from ccache
  set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -include-pch <PCH_FILE>)  # ccache supports only this form
else()
  add_compile_options(-fpch-preprocess)  # required by ccache
endif()

# Precompiles these headers with the options of `target`. Others with the same options can REUSE_FROM it.
function(precompile target)
  target_precompile_headers(${target} PRIVATE ${ARGN})

  # ccache compares this text instead of the precompiled file, which differs between checkouts.
  list(GET CMAKE_CXX_IMPLICIT_INCLUDE_DIRECTORIES 0 standard)
  file(TIMESTAMP ${standard}/vector changed)
  set(sum ${PROJECT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx${CMAKE_PCH_EXTENSION}.sum)
  file(CONFIGURE OUTPUT ${sum} CONTENT "${ARGN} ${changed} ${GTest_VERSION} ${Qt6_VERSION}\n")
endfunction()

# Lets `target` use the precompiled headers of `other`, unless it has its own ones.
function(use_precompiled target other)
  get_target_property(own ${target} PRECOMPILE_HEADERS)
  if(NOT own)
    target_precompile_headers(${target} REUSE_FROM ${other})
  endif()
endfunction()
