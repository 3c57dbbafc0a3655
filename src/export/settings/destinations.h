// Where a film can go: into a file, a folder of pictures, onto a disc, to a web service. Each is a row of one table;
// the export menu, the wizard and the runner read it.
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

enum class MVExportStep { File, Pictures, Disc, Upload };  // what is done there, and which page asks for it

struct MVDestinationInfo {
    MVDestination destination;
    MVExportStep step;
    const char* name;  // in the export menu; null: it isn't in there
    int picture;
    const char* presetList;                                   // see presets.h; null: its settings come from elsewhere
    std::string (*preset)(const MVExportSettings& settings);  // the one that the user has chosen
    const std::string& (*path)(const MVExportSettings& settings);  // null: it has none
};

std::span<const MVDestinationInfo> ListDestinations();                // in the order of the menu
const MVDestinationInfo* FindDestination(MVDestination destination);  // null: a number that means nothing
