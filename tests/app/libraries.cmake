add_dependencies(${target}_tests resources)  # the tests look at some of the pictures
