// All settings of an export. The pages of the wizard edit them, and they are stored for the next time.
//
//   MVExportSettings settings;
//   settings.LoadRemembered(projectTitle);
//   if (RunExportWizard(window, settings, source)) settings.SaveRemembered();
#pragma once

#include <cstdint>
#include <string>

#include "export/settings/destinations.h"
#include "export/settings/presets.h"
#include "imaging/core/video_format.h"
#include "media/output/output_settings.h"

// The format of the mixed sound.
inline constexpr int kExportSampleRate = 44100, kExportChannels = 2;

inline constexpr char kExportSection[] = "ExportDialog";  // the section of the settings for exports

struct MVExportSettings {
    MVDestination destination = MVDestination::Computer;

    // The encoding chosen on the video page. Without a kind, the destination's preset is used.
    LOutputSettings output{.profile = kOutputProfile};
    int lossless = 0;           // copies the video without encoding: 0 if possible, 1 always, 2 never
    bool losslessMode = false;  // true if only copying without encoding is offered

    struct File {
        std::string path, preset;
    };
    File computer{.preset = "Widescreen TV"}, portable{.preset = "iPhone 4 / iPad"};

    struct Pictures {
        std::string folder;
        int format = 0;  // as in LImageSequenceSettings
        int quality = 85;
        int width = 1024, height = 576;
        int shape = 1;  // of the composition for which the size was chosen: wide, 0 if square, -1 if upright
        bool folderExists = false;  // the folder existed before the export
    } pictures;

    struct DiscVideo {
        bool ntsc = false, wideScreen = true, autoBitrate = true;
        int averageBitrate = 4000, maxBitrate = 9000, audioBitrate = 96;  // kbit/s
        std::string dataPreset = "Widescreen TV";                         // of data discs
    };
    static constexpr int kNoDrive = 255;  // the drive number that stands for an image file
    struct Disc {
        std::string name, imagePath;
        int drive = kNoDrive;
        std::string videoPath;  // the temporary video file for a data disc
        DiscVideo dvd, bluray;
    } disc;

    struct Upload {
        std::string path;  // the local copy for the upload
        std::string defaultPath;
        bool deleteFile = true;  // deletes it after the upload
    } upload;

    struct YouTube {
        std::string title, description, keywords, category, preset = "YouTube 720p";
        std::string proposedTitle;  // the project's name; not remembered, since other projects have other names
        int privacy = 0;
        int width = 0, height = 0;  // of the preset "Custom"
        double frameRate = 30;
        bool fixedFrameRate = false;
    } youtube;

    struct Flickr {
        std::string token, tokenSecret, userId;
        std::string title, description, tags;
        int safety = 1;
        bool isPublic = true, forFriends = true, forFamily = true, hidden = false;
    } flickr;

    struct Vimeo {
        std::string title, description, resolution;
        int width = 0, height = 0, videoBitrate = 0, audioBitrate = 0;  // kbit/s
        double frameRate = 30;
        int privacy = 0;
        std::string password;  // for viewers; never stored
        bool detectsFrameRate = true;
    } vimeo;

    struct Cloud {
        std::string path, preset = "720p", title;
    } dropbox, googleDrive, oneDrive;

    void Reset(const std::string& projectName);
    void LoadRemembered(const std::string& projectName);
    void SaveRemembered() const;
    void SetDefaultNames(const std::string& projectName);  // `projectName` is "" if the project was never saved

    // Makes `folder` the default folder, and moves all stored paths there.
    void RememberDefaultFolder(const std::string& folder);

    std::string GetDestinationPath() const;  // "" if the destination has no path

    // Fills in the settings and the format of the export. Keeps the size and the frame rate if the preset doesn't set
    // them.
    void ApplyDestinationPreset(LOutputSettings& settings, LMediaVideoFormat& format) const;
};

void MoveIntoFolder(std::string& path, const std::string& folder);  // the file name stays the same
std::string GetDefaultExportFolder();
