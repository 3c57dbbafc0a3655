/*
 * Pairs each working folder with a locked note that holds its path. A killed program loses the
 * lock but leaves the note, from which RemoveForgottenFolders finds and deletes the folder.
 */
#include "corelib/files/unfinished_folder.h"

#include <stdlib.h>
#include <unistd.h>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"

namespace {

constexpr char kName[] = ".unfinished-";

std::string GetNotesFolder() { return JoinPath(GetCachesFolder(), "Unfinished"); }

}  // namespace

LUnfinishedFolder::LUnfinishedFolder(const std::string& parent) {
    RemoveForgottenFolders();
    CreateFolderTree(GetNotesFolder(), 0700);
    notePath_ = note_.OpenUnique(JoinPath(GetNotesFolder(), "0"), {});
    note_.Lock(true, 0);
    path_ = JoinPath(parent, std::string(kName) + "XXXXXX");
    if (!mkdtemp(path_.data())) path_.clear();
    if (note_.IsOpen() && !note_.WriteText(path_)) Remove();  // the disk is full
}

void LUnfinishedFolder::Remove() {
    // The folder goes before its note, so that if the program is killed between the two, the note
    // still leads to what is left.
    if (!path_.empty()) DeleteFolderTree(path_);
    if (!notePath_.empty()) unlink(notePath_.c_str());
    path_.clear();
    notePath_.clear();
    note_.Close();
}

void RemoveForgottenFolders() {
    for (LDirectoryIterator entry(GetNotesFolder()); entry.Next();) {
        LFile note;
        std::string folder;
        if (!note.Open(entry.Path(), LFile::Read) || !note.Lock(true, 0)) continue;  // the folder is still in use
        // The name test keeps a damaged note from deleting some other folder.
        if (note.ReadLine(folder) && GetFileName(folder).starts_with(kName)) DeleteFolderTree(folder);
        unlink(entry.Path().c_str());
    }
}
