// A hidden folder beside the place where many files will go, in which they are made until all are there. It is
// deleted with the object. What a killed program has left is deleted when the next one is made, or at the next start.
//
//   LUnfinishedFolder making(folder);
//   ... write to JoinPath(making.GetPath(), "00001.png"), then rename each file into `folder`
#pragma once

#include <string>

#include "corelib/files/file.h"

class LUnfinishedFolder {
public:
    explicit LUnfinishedFolder(const std::string& parent);
    ~LUnfinishedFolder() { Remove(); }
    LUnfinishedFolder(const LUnfinishedFolder&) = delete;
    LUnfinishedFolder& operator=(const LUnfinishedFolder&) = delete;

    const std::string& GetPath() const { return path_; }  // "" if it can't be created, or if it was removed
    void Remove();

private:
    std::string path_, notePath_;
    LFile note_;  // a file in the caches folder that contains the path, and is locked while the folder is in use
};

void RemoveForgottenFolders();
