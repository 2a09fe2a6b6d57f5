// What the programs cost that a benchmark has started and waited for.
#pragma once

#include <sys/resource.h>

// Seconds.
inline double ProcessorTimeOfChildren() {
    rusage usage;
    getrusage(RUSAGE_CHILDREN, &usage);
    return static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}
