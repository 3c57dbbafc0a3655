# resources/pictures/312_new_project.svg becomes resources/png/312.png, 312@2x.png and 312@3x.png beside the program.
# A file without a number keeps its name.
file(GLOB pictures CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/resources/pictures/*.svg)
find_program(RSVG_CONVERT rsvg-convert REQUIRED)
set(made "")
foreach(picture IN LISTS pictures)
  get_filename_component(stem ${picture} NAME_WE)
  string(REGEX REPLACE "^([0-9]+)_.*" "\\1" stem ${stem})
  set(png ${PROJECT_BINARY_DIR}/resources/png/${stem})
  add_custom_command(
    OUTPUT ${png}.png ${png}@2x.png ${png}@3x.png
    COMMAND ${RSVG_CONVERT} -o ${png}.png ${picture}
    COMMAND ${RSVG_CONVERT} --zoom 2 -o ${png}@2x.png ${picture}
    COMMAND ${RSVG_CONVERT} --zoom 3 -o ${png}@3x.png ${picture}
    DEPENDS ${picture}
    COMMENT "Painting ${stem}.svg"
    VERBATIM)
  list(APPEND made ${png}.png)
endforeach()
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/resources/png)

# Larger images for videos. Drawings in resources/library become JPEG files in folders with the same names; drawings in
# resources/gif become GIF files.
find_program(IMAGE_CONVERT convert REQUIRED)
file(GLOB_RECURSE photos CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/resources
     ${PROJECT_SOURCE_DIR}/resources/library/*.svg ${PROJECT_SOURCE_DIR}/resources/gif/*.svg)
list(FILTER photos EXCLUDE REGEX "/(particlesprites|clipart)/")
foreach(photo IN LISTS photos)
  set(extension jpg)
  set(options -quality 92)
  if(photo MATCHES "^gif/")
    set(extension gif)
    set(options +dither)
  endif()
  string(REGEX REPLACE "(gif/[0-9]+)_.*" "\\1.svg" stem ${photo})
  string(REGEX REPLACE "svg$" ${extension} target ${PROJECT_BINARY_DIR}/resources/${stem})
  get_filename_component(folder ${target} DIRECTORY)
  file(MAKE_DIRECTORY ${folder})
  add_custom_command(
    OUTPUT ${target}
    COMMAND ${RSVG_CONVERT} -o ${target}.png ${PROJECT_SOURCE_DIR}/resources/${photo}
    COMMAND ${IMAGE_CONVERT} ${target}.png ${options} ${target}
    COMMAND ${CMAKE_COMMAND} -E rm ${target}.png
    DEPENDS ${PROJECT_SOURCE_DIR}/resources/${photo}
    COMMENT "Painting ${photo}"
    VERBATIM)
  list(APPEND made ${target})
endforeach()

# Particles become PNG files with alpha. Flakes are also rendered with each style sheet in their folder, which makes
# them look farther away: flake01.svg and flake-dof1.css make flake01-dof1.png.
set(sprites resources/library/components/particlesprites)
file(GLOB drawings CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${sprites}/*.svg)
file(GLOB styles CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${sprites}/*.css)
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/${sprites})
function(paint_sprite drawing name)
  set(target ${PROJECT_BINARY_DIR}/${sprites}/${name}.png)
  add_custom_command(
    OUTPUT ${target}
    COMMAND ${RSVG_CONVERT} ${ARGN} -o ${target} ${drawing}
    DEPENDS ${drawing} ${styles}
    COMMENT "Painting ${name}.png"
    VERBATIM)
  set(made ${made} ${target} PARENT_SCOPE)
endfunction()
foreach(drawing IN LISTS drawings)
  get_filename_component(stem ${drawing} NAME_WE)
  paint_sprite(${drawing} ${stem})
  if(stem MATCHES "^flake")
    foreach(style IN LISTS styles)
      string(REGEX REPLACE ".*/flake|.css$" "" suffix ${style})
      paint_sprite(${drawing} ${stem}${suffix} --stylesheet ${style})
    endforeach()
  endif()
endforeach()

# Sample projects for the dialog that offers them. Each line of manifest.txt ends with the project's name in samples/.
set(templates resources/library/components/morvanetemplates)
file(STRINGS ${PROJECT_SOURCE_DIR}/${templates}/manifest.txt manifest ENCODING UTF-8)
configure_file(${PROJECT_SOURCE_DIR}/${templates}/manifest.txt ${PROJECT_BINARY_DIR}/${templates}/manifest.txt COPYONLY)
foreach(line IN LISTS manifest)
  string(REGEX MATCH "^[^,]*,([^,]*),([^,]*)$" line ${line})
  set(name ${CMAKE_MATCH_1})
  set(sample ${PROJECT_SOURCE_DIR}/samples/${CMAKE_MATCH_2})
  configure_file(${sample}.apj "${PROJECT_BINARY_DIR}/${templates}/projects/${name}.apj" COPYONLY)
  configure_file(${sample}.jpg "${PROJECT_BINARY_DIR}/${templates}/thumbnails/${name}.jpg" COPYONLY)
endforeach()
configure_file(${PROJECT_SOURCE_DIR}/samples/dance.mp3 ${PROJECT_BINARY_DIR}/${templates}/resources/dance.mp3 COPYONLY)

# The player of exported web pages, and the manual.
file(GLOB copied CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR}/resources
     ${PROJECT_SOURCE_DIR}/resources/js/*.js ${PROJECT_SOURCE_DIR}/resources/help/*)
foreach(file IN LISTS copied)
  configure_file(${PROJECT_SOURCE_DIR}/resources/${file} ${PROJECT_BINARY_DIR}/resources/${file} COPYONLY)
endforeach()

# Files that players need to start a Blu-ray disc.
set(bdmv ${PROJECT_BINARY_DIR}/resources/bdmv)
file(MAKE_DIRECTORY ${bdmv})
add_executable(make_bdmv resources/bdmv/make_bdmv.cpp)
target_link_libraries(make_bdmv PRIVATE corelib)
add_custom_command(
  OUTPUT ${bdmv}/index.bdmv ${bdmv}/MovieObject.bdmv
  COMMAND make_bdmv ${bdmv}
  VERBATIM)
list(APPEND made ${bdmv}/index.bdmv)

add_custom_target(resources ALL DEPENDS ${made})
