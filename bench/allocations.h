// Counts what a benchmark allocates. A program that lists allocations.cpp among its sources has its
// operator new replaced; the count is right only while a single thread runs.
#pragma once

#include <cstdint>

extern int64_t allocations;
