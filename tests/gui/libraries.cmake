add_dependencies(${target}_tests resources)  # the tests use some of the images
