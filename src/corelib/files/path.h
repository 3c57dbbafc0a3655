// Paths as text: "/" separates, "\" is accepted where paths are taken apart. Only the operations at the end touch the
// disk.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

std::string JoinPath(std::string_view folder, std::string_view name, std::string_view suffix = {});
std::string ChangeFileExtension(std::string_view path, std::string_view extension);  // extension: ".txt"
std::string PathExtension(std::string_view path);                                    // with its dot, or ""
std::string FileTitle(std::string_view path);                                        // name without extension
std::string GetFileName(std::string_view path);
std::string GetParentFolder(std::string_view path);  // "/" for "/x", "" for "x"
std::string GetTopFolder(std::string_view path);     // "/media" for "/media/disk/x"

std::string MakeRelativePath(std::string_view baseFolder, std::string_view target);
std::string ResolveRelativePath(std::string_view baseFolder, std::string_view path, std::string_view suffix = {});

bool WildcardMatch(std::string_view pattern, std::string_view name);  // "*" and "?", bytes compared exactly

// What a person may call a file.
std::string SanitizeFileName(std::string_view text);
std::string CheckFileNameMessage(std::string_view name);  // "" when the name is good

// These touch the disk.
bool FileExists(const std::string& path);  // a folder is a file, too
bool IsFolder(const std::string& path);
std::string MakeUniquePath(std::string_view folder, std::string_view name,
                           std::string_view suffix);  // name_0, name_1 ...
std::string GetVolumeRoot(const std::string& path);
int64_t GetFreeMegabytes(const std::string& folder);  // for the user; 0: the folder can't be reached
