// The destinations of exports: files, numbered images, discs and web services. Each is a row of one table, which the
// export menu, the wizard and the runner use.
#pragma once

#include <span>
#include <string>

struct MVExportSettings;

enum class MVDestination : int {  // as stored. The commands from kCmdFirstExportKind on count them, too
    DvdVideo,
    DvdData,
    Computer,
    Portable,
    ImageSequence,
    YouTube,
    Flickr = 9,
    BlurayVideo,
    BlurayData,
    Dropbox,
    GoogleDrive,
    Vimeo = 15,
    OneDrive,
};

enum class MVExportStep { File, Pictures, Disc, Upload };  // the kind of export, and its page in the wizard

struct MVDestinationInfo {
    MVDestination destination;
    MVExportStep step;
    const char* name;  // in the export menu; null: it isn't in there
    int picture;
    const char* presetList;                                   // see presets.h; null: its settings come from elsewhere
    std::string (*preset)(const MVExportSettings& settings);  // the one that the user has chosen
    const std::string& (*path)(const MVExportSettings& settings);  // null: no path
};

std::span<const MVDestinationInfo> ListDestinations();                // in the order of the menu
const MVDestinationInfo* FindDestination(MVDestination destination);  // null: unknown number
