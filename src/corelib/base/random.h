#pragma once

#include <cstdlib>
#include <random>

// Makes std::rand start somewhere else than the last time.
inline void SeedRandom() { std::srand(std::random_device()()); }
