// The user's stored options for burning discs.
#pragma once

#include <string>

struct LDiscDriveOptions {
    static constexpr int kNoDrive = 255;

    bool eraseRewritable = false;  // if they aren't empty
    bool overburn = false;         // write without checking the free space
    int drive = kNoDrive;
    bool loadEject = false;  // closes the tray before burning, and opens it afterwards
    bool verify = true;
    int copies = 1;
    double speed = -1;      // a multiple of the disc's single speed; -1: as fast as possible
    double audioPause = 2;  // seconds between tracks
    bool sessionAtOnce = false, cdText = true, finalize = true;
    bool fullErase = false;  // takes long
    bool bufferUnderrun = true;
    bool bootable = false;
    std::string bootImage;  // path

    void Load();
    void Save() const;
};
