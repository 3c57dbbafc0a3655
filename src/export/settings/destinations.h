// The destinations of exports: files, numbered images, discs and web services. Each is a row of one table, which the
// export menu, the wizard and the runner use.
#pragma once

#include <span>
#include <string>

struct MVExportSettings;

// The numbers are stored. The command of a destination is kCmdFirstExportKind plus its number.
enum class MVDestination : int {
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
    const char* name;  // in the export menu; null if it isn't listed there
    int picture;
    const char* presetList;  // its list of presets (see presets.h); null if it has none
    std::string (*preset)(const MVExportSettings& settings);       // returns the preset that the user has chosen
    const std::string& (*path)(const MVExportSettings& settings);  // null if it has no path
};

std::span<const MVDestinationInfo> ListDestinations();                // in the order of the menu
const MVDestinationInfo* FindDestination(MVDestination destination);  // null if the number is unknown
