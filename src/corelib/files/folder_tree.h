// Lists folders, and copies or deletes whole trees. Links are never followed: they are copied and deleted as links.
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
    // Lists nothing if the folder can't be read. A pattern may have "*" and "?", and ignores the case of ASCII letters.
    // With a pattern, "__MACOSX" folders from archives are skipped.
    explicit LDirectoryIterator(const std::string& folder, std::string_view pattern = {});

    bool Next();  // entries are unsorted; "." and ".." are skipped

    const std::string& Name() const { return name_; }
    std::string Path() const { return entry_.path(); }
    bool IsFolder() const;  // false for links to folders
    bool IsLink() const;

private:
    std::string pattern_, name_;
    std::filesystem::directory_iterator next_;
    std::filesystem::directory_entry entry_;
};

// Also creates missing parent folders. Returns false if the folder existed already. The permissions are limited by the
// user's mask.
bool CreateFolderTree(const std::string& folder, int permissions = 0777);
bool DeleteFolderTree(const std::string& folder);  // true if everything was deleted
// Deletes the files in the folder, and the folder itself if it has no subfolders.
bool DeleteFolderFiles(const std::string& folder);
bool CopyFolderTree(const std::string& source, const std::string& destination);  // keeps other files in the destination
void MakeTreeWritable(const std::string& path);                                  // gives write permission to the owner

// Also searches subfolders. Keeps locked files, and folders that are newer.
LResult DeleteFilesOlderThan(LTaskContext& task, const std::string& folder, int64_t seconds);
