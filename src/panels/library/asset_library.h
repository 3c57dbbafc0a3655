// The collections of clipart and of stock sounds: folders on the download host, each with a list of what is in it. What
// was fetched once is kept in a folder of the user that is laid out in the same way, and isn't asked for again.
//
//   const LAssetLibrary clipart = GetClipartLibrary();
//   LAssetCatalogue nature;
//   if (clipart.LoadCatalogue(task, "Природа", nature) != LResult::Done) ...
//   std::string image;
//   clipart.FetchFile(task, "Природа/Солнце.png", image);
//
// Lists come from strangers: a name in one that could lead out of the user's folder is passed over.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

struct LAssetCatalogue {
    std::vector<std::string> folders;  // below this one; a name may lead through several: "Природа/Зима"
    std::vector<std::vector<std::string>> rows;  // what the list tells of each file; first its name, without extension
};

// A text file "index.csv": a line is "Природа/index.csv" for a folder, or "Солнце,2048" for a file.
LAssetCatalogue ParseCatalogue(std::string_view text);

class LAssetLibrary {
public:
    // `server`: its folder on the host. `isGood`: that a file is what it should be.
    LAssetLibrary(std::string root, std::string server, std::string extension,
                  std::function<bool(const std::string& file)> isGood)
        : root_(std::move(root)),
          server_(std::move(server)),
          extension_(std::move(extension)),
          isGood_(std::move(isGood)) {}

    // Folders are named as from the library's own, which is "".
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
