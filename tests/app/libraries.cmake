add_dependencies(${target}_tests resources morvane)  # tests look at the pictures, and start the program
