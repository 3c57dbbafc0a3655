# Loops over pixels gain several times their speed from the optimiser's vectors.
target_compile_options(${target} PRIVATE $<$<CONFIG:Release>:-O3>)
