// Marks a function with a loop over pixels: it is compiled a second time for the wide registers of newer processors,
// and the program takes the version that the machine can run. Write plain loops without calls that can't be inlined.
// A function that is declared before it is defined needs the mark in both places.
#pragma once

#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define L_VECTORIZED __attribute__((target_clones("avx2", "default")))
#else
#define L_VECTORIZED
#endif
