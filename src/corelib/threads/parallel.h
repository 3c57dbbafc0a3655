// Divides loops over pixels among all cores. All loops share one pool of threads, even nested ones.
#pragma once

#include <functional>

// Calls `band(first, last)` for parts of the range from 0 to `rows`, on all cores including the calling thread, and
// returns when all are done. Each part has at least `minRows` rows. It may be called on any thread, even within a band.
// While waiting for other threads, it calls `wait` every 50 ms.
void ParallelRows(int rows, const std::function<void(int first, int last)>& band, int minRows = 16,
                  const std::function<void()>& wait = {});

int ParallelThreads();  // the number of threads, including the caller's
