// One pool of workers for all loops over pixels, so that nested and simultaneous ones share the cores.
#pragma once

#include <functional>

// Runs `band(first, last)` for bands that make up 0..rows, on all cores and the calling thread; returns when all are
// done. Bands have at least `minRows` rows. May be called from any thread, also from within a band. If the caller has
// to wait long for the other threads, it calls `wait` every 50 ms.
void ParallelRows(int rows, const std::function<void(int first, int last)>& band, int minRows = 16,
                  const std::function<void()>& wait = {});

int ParallelThreads();  // how many bands run at once, the caller's included
