# Makes the libraries that come with the program. Their folder, resources/library, has the same structure as the
# download host. Users see the names of these files: clipart is named after the title in its drawing, and folders are
# named as in folders.csv.
set(clipart ${PROJECT_SOURCE_DIR}/resources/library/components/clipart)
set(clipart_made ${PROJECT_BINARY_DIR}/resources/library/components/clipart)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${clipart}/folders.csv)
file(STRINGS ${clipart}/folders.csv folders ENCODING UTF-8)
set(lists "")
set(root_list "")
foreach(line IN LISTS folders)
  string(REPLACE "," ";" line "${line}")
  list(GET line 0 folder)
  list(GET line 1 folder_title)
  set(target ${clipart_made}/${folder_title})
  file(MAKE_DIRECTORY ${target})
  file(GLOB drawings CONFIGURE_DEPENDS ${clipart}/${folder}/*.svg)
  set(pictures "")
  foreach(drawing IN LISTS drawings)
    file(STRINGS ${drawing} title REGEX "<title>" LIMIT_COUNT 1 ENCODING UTF-8)
    string(REGEX REPLACE ".*<title>(.*)</title>.*" "\\1" title "${title}")
    add_custom_command(
      OUTPUT ${target}/${title}.png
      COMMAND ${RSVG_CONVERT} --zoom 2 -o ${target}/${title}.png ${drawing}
      COMMAND ${RSVG_CONVERT} --zoom 0.5 -o ${target}/preview_${title}.png ${drawing}
      DEPENDS ${drawing}
      COMMENT "Painting ${folder_title}/${title}"
      VERBATIM)
    list(APPEND pictures ${target}/${title}.png)
  endforeach()
  add_custom_command(
    OUTPUT ${target}/index.csv
    COMMAND ${CMAKE_COMMAND} -D folder=${target} -P ${PROJECT_SOURCE_DIR}/cmake/list_clipart.cmake
    DEPENDS ${pictures} cmake/list_clipart.cmake
    VERBATIM)
  list(APPEND lists ${target}/index.csv)
  string(APPEND root_list "${folder_title}/index.csv\n")
endforeach()
file(CONFIGURE OUTPUT ${clipart_made}/index.csv CONTENT "${root_list}" @ONLY)

# A program generates the stock sounds.
set(stock ${PROJECT_BINARY_DIR}/resources/library/stock/audio)
file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/resources/library/stock/source/*.cpp)
add_executable(make_stock_sounds ${sources})
target_link_libraries(make_stock_sounds PRIVATE media)
add_custom_command(
  OUTPUT ${stock}/index.csv
  COMMAND ${CMAKE_COMMAND} -E env QT_QPA_PLATFORM=offscreen $<TARGET_FILE:make_stock_sounds> ${stock}
  DEPENDS make_stock_sounds
  COMMENT "Making the stock sounds"
  VERBATIM)

add_custom_target(library ALL DEPENDS ${lists} ${stock}/index.csv)
add_dependencies(resources library)
