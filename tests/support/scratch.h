// For every test program: home and settings folders of its own, which are deleted at its end.
#pragma once

#include <string>
#include <vector>

// Creates an empty folder, which is deleted when the program ends.
std::string ScratchFolder();

// The names of a folder's entries, sorted.
std::vector<std::string> FilesIn(const std::string& folder);

// Returns the path for an image that people look at: in the folder that GALLERY names, or else in a scratch folder.
std::string GalleryPath(const std::string& name);

// Runs a program and returns its standard output. The test fails if the program can't run or its exit code isn't 0.
// For checking our files with independent readers.
std::string RunTool(const std::string& commandLine);

// Numbers with commas, even if no such locale is installed. The destructor restores the locale "C".
class RussianLocale {
public:
    RussianLocale();
    ~RussianLocale();
};

// Simulates a full disk: while it lives, this process can't write files larger than that.
class FullDisk {
public:
    explicit FullDisk(size_t bytes);
    ~FullDisk();
};

// A disk of the given size, for the calling thread and for threads that it starts. Needs administrator rights.
class SmallDisk {
public:
    explicit SmallDisk(size_t bytes);
    ~SmallDisk();
    bool IsThere() const { return isThere_; }
    const std::string& Folder() const { return folder_; }

private:
    const std::string folder_ = ScratchFolder();
    bool isThere_ = false;
};
