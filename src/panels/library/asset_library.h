// The collections of clipart and stock sounds. Each is a folder on the download host, with a list of files in every
// folder. Downloaded files are kept in a folder of the user with the same layout, and aren't downloaded again.
//
//   const LAssetLibrary clipart = GetClipartLibrary();
//   LAssetCatalogue nature;
//   if (clipart.LoadCatalogue(task, "Природа", nature) != LResult::Done) ...
//   std::string image;
//   clipart.FetchFile(task, "Природа/Солнце.png", image);
//
// The lists come from the network: names that would lead out of the user's folder are ignored.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

struct LAssetCatalogue {
    std::vector<std::string> folders;  // subfolders; one name may span several levels: "Природа/Зима"
    // A row for each file: the name without extension, then further columns of the list.
    std::vector<std::vector<std::string>> rows;
};

// Parses a text file "index.csv". Its lines are "Природа/index.csv" for a folder, or "Солнце,2048" for a file.
LAssetCatalogue ParseCatalogue(std::string_view text);

class LAssetLibrary {
public:
    // `server` is the library's folder on the host. `isGood` checks downloaded files.
    LAssetLibrary(std::string root, std::string server, std::string extension,
                  std::function<bool(const std::string& file)> isGood)
        : root_(std::move(root)),
          server_(std::move(server)),
          extension_(std::move(extension)),
          isGood_(std::move(isGood)) {}

    // Folders are named relative to the library's root, which is "".
    LResult LoadCatalogue(LTaskContext& task, const std::string& folder, LAssetCatalogue& catalogue) const;
    LResult FetchFile(LTaskContext& task, const std::string& file, std::string& path) const;

    std::string GetLocalPath(const std::string& file) const;
    std::string GetFileName(const std::string& folder, const std::string& name) const;  // "Природа/Солнце.png"
    std::string GetPreviewName(const std::string& folder, const std::string& name) const;
    bool IsFetched(const std::string& file) const;

private:
    LResult Fetch(LTaskContext& task, const std::string& file, const std::function<bool(const std::string&)>& isGood,
                  std::string& path) const;

    std::string root_, server_, extension_;
    std::function<bool(const std::string&)> isGood_;
};

LAssetLibrary GetClipartLibrary();
