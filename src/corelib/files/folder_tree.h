// What folders hold, and whole trees of them. Links are never followed out of a tree: they are deleted and copied as
// links.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

//   for (LDirectoryIterator entry(folder, "*.apj"); entry.Next();) Show(entry.Path());
class LDirectoryIterator {
public:
    // Nothing at all for a folder that can't be read. With a pattern ("*" and "?", the case of ASCII letters doesn't
    // matter) the "__MACOSX" leftovers of archives are skipped.
    explicit LDirectoryIterator(const std::string& folder, std::string_view pattern = {});

    bool Next();  // entries come in no special order, and without "." and ".."

    const std::string& Name() const { return name_; }
    std::string Path() const { return entry_.path(); }
    bool IsFolder() const;  // itself, not through a link
    bool IsLink() const;

private:
    std::string pattern_, name_;
    std::filesystem::directory_iterator next_;
    std::filesystem::directory_entry entry_;
};

// Also makes the parents. False also when the folder was there already. The user's mask applies.
bool CreateFolderTree(const std::string& folder, int permissions = 0777);
bool DeleteFolderTree(const std::string& folder);   // true when nothing of it is left
bool DeleteFolderFiles(const std::string& folder);  // the files in it; without folders below also the folder itself
bool CopyFolderTree(const std::string& source, const std::string& destination);  // adds to what is there already
void MakeTreeWritable(const std::string& path);                                  // for its owner

// Looks into folders below, too. Spares locked files, and folders that aren't older themselves.
LResult DeleteFilesOlderThan(LTaskContext& task, const std::string& folder, int64_t seconds);
