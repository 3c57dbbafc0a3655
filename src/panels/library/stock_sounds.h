// The stock sounds: each comes as one file to be listened to and one to be used, and is decoded once (stock_file.h).
#pragma once

#include <string>

#include "panels/library/asset_library.h"

LAssetLibrary GetStockLibrary();  // where it is kept, the settings may say: section "StockData", key "CacheLocation"

// A sound that projects can use, or the one that tells what it is like.
LResult FetchStockSound(LTaskContext& task, const LAssetLibrary& library, const std::string& folder,
                        const std::string& name, std::string& path);
LResult FetchStockPreview(LTaskContext& task, const LAssetLibrary& library, const std::string& folder,
                          const std::string& name, std::string& path);

std::string GetStockSoundPath(const LAssetLibrary& library, const std::string& folder, const std::string& name);

std::string FormatDurationTenths(int64_t milliseconds);  // "0:01:05.3"
