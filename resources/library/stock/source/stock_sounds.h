// The sounds of the stock library, by their folders. Names are what users read.
#pragma once

#include <functional>
#include <span>

#include "synth.h"

struct StockSound {
    const char* folder;
    const char* name;
    std::function<Sound()> make;
};

std::span<const StockSound> GetStockEffects();
std::span<const StockSound> GetStockLoops();
