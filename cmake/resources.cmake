# Every resources/pictures/N.svg becomes resources/png/N.png and N@2x.png beside the program.
# A number can be a name, too: what loads the picture asks for it by the file's stem.
file(GLOB pictures CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/resources/pictures/*.svg)
find_program(RSVG_CONVERT rsvg-convert REQUIRED)
set(made "")
foreach(picture IN LISTS pictures)
  get_filename_component(stem ${picture} NAME_WE)
  set(png ${PROJECT_BINARY_DIR}/resources/png/${stem})
  add_custom_command(
    OUTPUT ${png}.png ${png}@2x.png
    COMMAND ${RSVG_CONVERT} -o ${png}.png ${picture}
    COMMAND ${RSVG_CONVERT} --zoom 2 -o ${png}@2x.png ${picture}
    DEPENDS ${picture}
    COMMENT "Painting ${stem}.svg"
    VERBATIM)
  list(APPEND made ${png}.png)
endforeach()
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/resources/png)
add_custom_target(resources ALL DEPENDS ${made})
