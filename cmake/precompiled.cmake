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

# The packages of these headers. An update leaves files with old dates, which a build takes for unchanged.
set(header_packages libc6-dev linux-libc-dev libstdc++-12-dev qt6-base-dev)
if(CMAKE_CXX_COMPILER_ID MATCHES "Clang")
  list(APPEND header_packages libclang-common-19-dev libgtest-dev libgmock-dev)
endif()
execute_process(COMMAND dpkg-query -W -f "\${Package} \${Version}\n" ${header_packages} OUTPUT_VARIABLE header_versions
                ERROR_QUIET)

# Precompiles these headers with the options of `target`. Others with the same options can REUSE_FROM it.
function(precompile target)
  target_precompile_headers(${target} PRIVATE ${ARGN})

  # ccache compares this text instead of the precompiled file, which differs between checkouts.
  set(precompiled ${PROJECT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx${CMAKE_PCH_EXTENSION})
  set(sum "${ARGN}\n${header_versions}")
  if(EXISTS ${precompiled}.sum)
    file(READ ${precompiled}.sum former)
    if(NOT former STREQUAL sum)
      file(REMOVE ${precompiled})
    endif()
  endif()
  file(CONFIGURE OUTPUT ${precompiled}.sum CONTENT "${sum}" @ONLY)
endfunction()

# Lets `target` use the precompiled headers of `other`, unless it has its own ones.
function(use_precompiled target other)
  get_target_property(own ${target} PRECOMPILE_HEADERS)
  if(NOT own)
    target_precompile_headers(${target} REUSE_FROM ${other})
  endif()
endfunction()
