# Loops over pixels gain several times their speed from the optimiser's vectors. Nobody looks at floating-point
# exceptions, which would keep it from most loops with floats.
target_compile_options(${target} PRIVATE $<$<CONFIG:Release>:-O3 -fno-trapping-math>)

# Functions that take or return vectors are always inlined, so nobody depends on how they are passed.
target_compile_options(${target} PRIVATE -Wno-psabi)
