# Vectorized loops over samples are several times faster. We don't use floating-point exceptions or errno, which would
# prevent the vectorization. With -O3, GCC 12 wrongly warns that joined strings overlap.
target_compile_options(${target} PRIVATE $<$<CONFIG:Release>:-O3 -fno-trapping-math -fno-math-errno -Wno-restrict>)
