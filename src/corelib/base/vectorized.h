// Marks a function with a loop over pixels: it is compiled a second time for the wide registers of newer processors,
// and the program takes the version that the machine can run. Write plain loops without calls that can't be inlined.
// A function that is declared before it is defined needs the mark in both places.
// Only GCC does so, which compiles the released program. Clang, which compiles the tests, can't do it with templates.
#pragma once

#if defined(__x86_64__) && !defined(__clang__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define L_VECTORIZED __attribute__((target_clones("avx2", "default")))
#else
#define L_VECTORIZED
#endif

// Marks a function that works with vectors of 64 bytes. Call it only if HasWideVectors().
#ifdef __x86_64__
#define L_WIDE_VECTORS __attribute__((target("avx512f,avx512bw,avx512dq,avx512vl")))
inline bool HasWideVectors() {
    return __builtin_cpu_supports("avx512bw") && __builtin_cpu_supports("avx512dq") &&
           __builtin_cpu_supports("avx512vl");
}
#else
#define L_WIDE_VECTORS
inline bool HasWideVectors() { return false; }
#endif

// Returns the elements of the vector, or of two vectors in a row, at these indices.
#ifdef __clang__
template <class Vector>
__attribute__((always_inline)) inline Vector ShuffleVector(Vector elements, Vector order) {
    return __builtin_shufflevector(elements, order);
}
template <class Vector>
__attribute__((always_inline)) inline Vector ShuffleVector(Vector first, Vector second, Vector order) {
    constexpr int kCount = sizeof(Vector) / sizeof(first[0]);
    return (order & kCount) != 0 ? ShuffleVector(second, order) : ShuffleVector(first, order);
}
#else
#define ShuffleVector __builtin_shuffle  // a macro, since GCC can't inline a function into every vectorized one
#endif
