# Loops over samples gain several times their speed from the optimiser's vectors. Nobody looks at floating-point
# exceptions or at errno. At this level GCC 12 takes joined strings for overlapping ones.
target_compile_options(${target} PRIVATE $<$<CONFIG:Release>:-O3 -fno-trapping-math -fno-math-errno -Wno-restrict>)
