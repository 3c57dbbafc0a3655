// Functions for paths. Both "/" and "\" are accepted as separators in existing paths. Only the functions at the end
// access the disk.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

std::string JoinPath(std::string_view folder, std::string_view name, std::string_view suffix = {});
std::string ChangeFileExtension(std::string_view path, std::string_view extension);  // `extension` includes the dot
std::string PathExtension(std::string_view path);  // includes the dot; "" if there is none
std::string FileTitle(std::string_view path);      // the file name without its extension
std::string GetFileName(std::string_view path);
std::string GetParentFolder(std::string_view path);  // "/" for "/x", "" for "x"
std::string GetTopFolder(std::string_view path);     // "/media" for "/media/disk/x"

std::string MakeRelativePath(std::string_view baseFolder, std::string_view target);
std::string ResolveRelativePath(std::string_view baseFolder, std::string_view path, std::string_view suffix = {});

bool WildcardMatch(std::string_view pattern, std::string_view name);  // supports "*" and "?"; case-sensitive

// For names that users type.
std::string SanitizeFileName(std::string_view text);
std::string CheckFileNameMessage(std::string_view name);  // "" if the name is valid

// These access the disk.
bool FileExists(const std::string& path);  // also true for folders
bool IsFolder(const std::string& path);
std::string MakeUniquePath(std::string_view folder, std::string_view name,
                           std::string_view suffix);  // tries name_0, name_1 and so on
std::string GetVolumeRoot(const std::string& path);
// The space that the user may use; 0 if the folder can't be reached.
int64_t GetFreeMegabytes(const std::string& folder);
