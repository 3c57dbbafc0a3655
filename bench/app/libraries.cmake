target_sources(${target}_bench PRIVATE tests/app/running_program.cpp)
add_dependencies(${target}_bench morvane)
