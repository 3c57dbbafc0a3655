// The user's stored options for burning discs.
#pragma once

#include <string>

struct LDiscDriveOptions {
    static constexpr int kNoDrive = 255;

    bool eraseRewritable = false;  // erases rewritable discs that aren't empty
    bool overburn = false;         // writes without checking the free space
    int drive = kNoDrive;
    bool loadEject = true;  // closes the tray before burning, and opens it afterwards
    bool verify = true;
    int copies = 1;
    double speed = -1;      // a multiple of the disc's single speed; -1 for the highest speed
    double audioPause = 2;  // in seconds, between tracks
    bool sessionAtOnce = false, cdText = true, finalize = true;
    bool fullErase = false;  // erases the whole disc, which takes long
    bool bufferUnderrun = true;
    bool bootable = false;
    std::string bootImage;  // the path of a file

    void Load();
    void Save() const;
};
