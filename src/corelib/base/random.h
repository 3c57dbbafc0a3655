#pragma once

#include <cstdlib>
#include <random>

// Makes std::rand return other numbers in each run of the program.
inline void SeedRandom() { std::srand(std::random_device()()); }
