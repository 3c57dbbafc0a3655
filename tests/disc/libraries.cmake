add_dependencies(${target}_tests resources)  # the files with which Blu-ray discs begin
