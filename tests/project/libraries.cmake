add_dependencies(${target}_tests resources)  # thumbnails use some of the images
