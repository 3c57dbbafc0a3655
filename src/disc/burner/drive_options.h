// What the user has chosen for burning discs, as it is remembered.
#pragma once

#include <string>

struct LDiscDriveOptions {
    static constexpr int kNoDrive = 255;

    bool eraseRewritable = false;  // discs that hold something
    bool overburn = false;         // write without asking whether there is room
    int drive = kNoDrive;
    bool loadEject = false;  // the tray, before and after
    bool verify = true;
    int copies = 1;
    double speed = -1;      // times the disc's own; -1: as fast as possible
    double audioPause = 2;  // seconds between tracks
    bool sessionAtOnce = false, cdText = true, finalize = true;
    bool fullErase = false;  // takes long
    bool bufferUnderrun = true;
    bool bootable = false;
    std::string bootImage;  // path

    void Load();
    void Save() const;
};
