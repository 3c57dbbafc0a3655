// What every test program gets: a home and settings folder of its own, gone when it ends.
#pragma once

#include <string>
#include <vector>

// A fresh, empty folder for this test; removed at the end of the program.
std::string ScratchFolder();

// The names of what lies in a folder, sorted.
std::vector<std::string> FilesIn(const std::string& folder);

// Where a picture for people goes: into the folder that GALLERY names, else into a scratch one.
std::string GalleryPath(const std::string& name);

// Runs a program with its arguments and gives back its standard output; fails the test when it can't run or
// its exit code isn't 0. For judging our files with independent readers.
std::string RunTool(const std::string& commandLine);

// Numbers with commas, whatever this machine has installed; back to "C" when it goes out of scope.
class RussianLocale {
public:
    RussianLocale();
    ~RussianLocale();
};

// While it lives, no file of this process can grow beyond so many bytes: as on a full disk.
class FullDisk {
public:
    explicit FullDisk(size_t bytes);
    ~FullDisk();
};

// A disk of a few bytes, for the calling thread and those that it starts. Only the system's administrator can have one.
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
