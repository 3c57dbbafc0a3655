// The stock sounds. Each has one file for preview and one for use in projects, which is decoded once (stock_file.h).
#pragma once

#include <string>

#include "panels/library/asset_library.h"

// The settings may name another local folder: section "StockData", key "CacheLocation".
LAssetLibrary GetStockLibrary();

// Downloads a sound for use in projects, or its preview.
LResult FetchStockSound(LTaskContext& task, const LAssetLibrary& library, const std::string& folder,
                        const std::string& name, std::string& path);
LResult FetchStockPreview(LTaskContext& task, const LAssetLibrary& library, const std::string& folder,
                          const std::string& name, std::string& path);

std::string GetStockSoundPath(const LAssetLibrary& library, const std::string& folder, const std::string& name);

std::string FormatDurationTenths(int64_t milliseconds);  // "0:01:05.3"
