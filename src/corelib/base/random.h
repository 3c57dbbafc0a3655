#pragma once

#include <cstdlib>
#include <random>

// Makes std::rand return different numbers each time the program runs.
inline void SeedRandom() { std::srand(std::random_device()()); }
