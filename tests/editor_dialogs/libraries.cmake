add_dependencies(${target}_tests resources)  # the dialogs show some of the images
