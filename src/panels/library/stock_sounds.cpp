/*
 * Gets stock sounds in two steps: the library downloads an encoded file, and DecodeStockFile
 * writes a playable one under another name in the local folder. Once the playable file exists,
 * nothing is downloaded again. Sounds for projects keep their encoded file, previews don't.
 */
#include "panels/library/stock_sounds.h"

#include <cstdio>
#include <cstdlib>

#include "audio/files/stock_file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"

namespace {

LResult FetchDecoded(LTaskContext& task, const LAssetLibrary& library, const std::string& file,
                     const std::string& path) {
    if (FileExists(path)) return LResult::Done;
    task.SetStatusLine("Загрузка..", 0);
    task.SetStatusLine(FileTitle(file), 1);
    std::string encoded;
    const LResult result = library.FetchFile(task, file, encoded);
    // Covers two cases: a download that didn't finish, and a decoding that succeeded, where result
    // is Done.
    if (result != LResult::Done || DecodeStockFile(encoded, path)) return result;
    std::remove(encoded.c_str());  // so that the next attempt downloads it again
    return LResult::Failed;
}

}  // namespace

LAssetLibrary GetStockLibrary() {
    const std::string usual = JoinPath(GetAppDataFolder(), "Stock/Audio");
    // Writes the default once, so that the key is there to be changed. From then on the stored
    // folder counts.
    if (!SettingExists("StockData", "CacheLocation")) WriteSetting("StockData", "CacheLocation", usual);
    return {ReadSetting("StockData", "CacheLocation", usual), "/stock/audio", ".snd", IsStockFile};
}

std::string GetStockSoundPath(const LAssetLibrary& library, const std::string& folder, const std::string& name) {
    return library.GetLocalPath(JoinPath(folder, name, ".wav"));
}

LResult FetchStockSound(LTaskContext& task, const LAssetLibrary& library, const std::string& folder,
                        const std::string& name, std::string& path) {
    path = GetStockSoundPath(library, folder, name);
    return FetchDecoded(task, library, library.GetFileName(folder, name), path);
}

LResult FetchStockPreview(LTaskContext& task, const LAssetLibrary& library, const std::string& folder,
                          const std::string& name, std::string& path) {
    const std::string file = library.GetPreviewName(folder, name);
    path = library.GetLocalPath(JoinPath(folder, "preview_" + name, ".mp3"));
    const LResult result = FetchDecoded(task, library, file, path);
    // Removed after a failure as well; if there is no such file, the call has no effect.
    std::remove(library.GetLocalPath(file).c_str());
    return result;
}

std::string FormatDurationTenths(int64_t milliseconds) {
    // Adding 50 rounds to the nearest tenth, with the carry: 59960 becomes 60010 and gives
    // "0:01:00.0".
    const int64_t time = std::abs(milliseconds) + 50;
    return FormatString("%s%lld:%.2d:%.2d.%.1d", milliseconds < 0 ? "-" : "", time / 3'600'000, time / 60'000 % 60,
                        time / 1000 % 60, time / 100 % 10);
}
