// Processor time in seconds, to compare our work with that of other programs.
#pragma once

#include <ctime>

#include <sys/resource.h>

inline double OwnSeconds() { return double(std::clock()) / CLOCKS_PER_SEC; }

inline double SecondsOfChildren() {
    rusage usage;
    getrusage(RUSAGE_CHILDREN, &usage);
    return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) * 1e-6;
}
