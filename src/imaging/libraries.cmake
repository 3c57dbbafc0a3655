# Vectorized loops over pixels are several times faster. We don't use floating-point exceptions, which would prevent the
# vectorization of most loops with floats.
target_compile_options(${target} PRIVATE $<$<CONFIG:Release>:-O3 -fno-trapping-math>)

# This warning is about functions that take or return vectors. They are always inlined, so the ABI doesn't matter.
target_compile_options(${target} PRIVATE -Wno-psabi)
