/*
 * Loads, stores and applies the choices of the export wizard. The Visit functions pair each stored
 * key with its field, and loading, saving and moving to another folder all walk these lists, so
 * that a key is written in one place only. Flickr's secrets stay out of the lists and take their
 * own enciphered way. After loading, SetDefaultNames fits names and paths to the project. When an
 * export runs, ApplyDestinationPreset turns the choices into encoder settings and a video format.
 */
#include "export/settings/export_settings.h"

#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "editor/typed_duration.h"

namespace {

constexpr char kFolderKey[] = "DefaultFolder", kUntitled[] = "фильм";
constexpr double kNtscRate = 30000 / 1001.0;

// Visits all paths of the settings with their keys.
template <class Settings, class Field>
void VisitPaths(Settings& s, Field field) {
    // Settings may be const or not: saving passes a const object and loading a mutable one through
    // the same list. A path that is added here is also moved by RememberDefaultFolder.
    field("Computer_FilePath", s.computer.path);
    field("Portable_FilePath", s.portable.path);
    field("Disc_ImagePath", s.disc.imagePath);
    field("ImageSequence_FilePath", s.pictures.folder);
    field("Upload_FilePath", s.upload.path);
    field("Dropbox_FilePath", s.dropbox.path);
    field("GoogleDrive_FilePath", s.googleDrive.path);
    field("OneDrive_FilePath", s.oneDrive.path);
}

// Shared by both kinds of disc, which differ in the prefix: "Disc_DVD_" gives the key
// "Disc_DVD_NTSC", and "Disc_Bluray_" gives "Disc_Bluray_NTSC".
template <class Disc, class Field>
void VisitDiscVideo(const std::string& prefix, Disc& disc, Field field) {
    field(prefix + "NTSC", disc.ntsc);
    field(prefix + "Widescreen", disc.wideScreen);
    field(prefix + "AutoBitrate", disc.autoBitrate);
    field(prefix + "AverageBitrate", disc.averageBitrate);
    field(prefix + "MaximumBitrate", disc.maxBitrate);
    field(prefix + "AudioBitrate", disc.audioBitrate);
    field(prefix + "Data_Preset", disc.dataPreset);
}

// Visits all other stored values with their keys.
template <class Settings, class Field>
void VisitValues(Settings& s, Field field) {
    // A field that isn't listed here or in VisitPaths starts from its default at each export; the
    // Vimeo password is one. The type of a new field needs overloads of both ValueText and
    // SetValue.
    field("Computer_Preset", s.computer.preset);
    field("Portable_Preset", s.portable.preset);

    field("Disc_Name", s.disc.name);
    field("Disc_IDDrive", s.disc.drive);
    VisitDiscVideo("Disc_DVD_", s.disc.dvd, field);
    VisitDiscVideo("Disc_Bluray_", s.disc.bluray, field);

    field("ImageSequence_Format", s.pictures.format);
    field("ImageSequence_JPG_Quality", s.pictures.quality);
    field("ImageSequence_Width", s.pictures.width);
    field("ImageSequence_Height", s.pictures.height);
    field("ImageSequence_Shape", s.pictures.shape);

    field("Upload_DeleteFile", s.upload.deleteFile);
    field("Youtube_Title", s.youtube.title);
    field("Youtube_Description", s.youtube.description);
    field("YouTube_Preset", s.youtube.preset);
    field("YouTube_FrameRate", s.youtube.frameRate);
    field("Youtube_Keywords", s.youtube.keywords);
    field("Youtube_CategoryID", s.youtube.category);
    field("Youtube_Privacy", s.youtube.privacy);
    field("YouTube_ForceFixedFrameRate", s.youtube.fixedFrameRate);
    field("Flickr_Title", s.flickr.title);
    field("Flickr_Description", s.flickr.description);
    field("Flickr_Tags", s.flickr.tags);
    field("Flickr_Safety", s.flickr.safety);
    field("Flickr_Public", s.flickr.isPublic);
    field("Flickr_Friend", s.flickr.forFriends);
    field("Flickr_Family", s.flickr.forFamily);
    field("Flickr_Hidden", s.flickr.hidden);
    field("Vimeo_Title", s.vimeo.title);
    field("Vimeo_Resolution", s.vimeo.resolution);
    field("Vimeo_Description", s.vimeo.description);
    field("Vimeo_FrameRate", s.vimeo.frameRate);
    field("Vimeo_Privacy", s.vimeo.privacy);
    field("Vimeo_IsAutoDetectedFrameRate", s.vimeo.detectsFrameRate);
    field("Dropbox_Preset", s.dropbox.preset);
    field("GoogleDrive_Preset", s.googleDrive.preset);
    field("OneDrive_Preset", s.oneDrive.preset);
}

std::string ValueText(const std::string& value) { return value; }
std::string ValueText(int value) { return std::to_string(value); }
std::string ValueText(bool value) { return value ? "1" : "0"; }
// Sixteen decimals let a rate such as 29.97002997... come back as the same number.
std::string ValueText(double value) { return FormatString("%.16f", value); }

void SetValue(std::string& value, const std::string& text) { value = text; }
void SetValue(int& value, const std::string& text) { value = ParseInt(text); }
// Needs a text that isn't empty, which the caller ensures. Only the first character counts: "0" is
// false and "1" is true.
void SetValue(bool& value, const std::string& text) { value = text[0] != '0'; }
// A text that isn't a number leaves the default in place.
void SetValue(double& value, const std::string& text) { value = ParseNumber(text).value_or(value); }

// The account's secrets are stored encrypted.
void LoadSecrets(MVExportSettings::Flickr& flickr) {
    constexpr char kToken[] = "Flickr_AuthToken";
    flickr.token = ReadEncipheredSetting(kExportSection, kToken);
    flickr.tokenSecret = ReadEncipheredSetting(kExportSection, "Flickr_AuthTokenSecret");
    flickr.userId = ReadEncipheredSetting(kExportSection, "Flickr_UserID");
    const std::string plain = ReadSetting(kExportSection, kToken);  // older versions stored it unencrypted
    if (plain.empty()) return;
    // An enciphered token wins over a plain one. Otherwise the plain one is enciphered first and
    // deleted afterwards, so the sign-in survives the change; in both cases no plain copy remains
    // under this key.
    if (flickr.token.empty()) {
        flickr.token = plain;
        WriteEncipheredSetting(kExportSection, kToken, plain);
    }
    DeleteSetting(kExportSection, kToken);
}

LMediaVideoFormat MakeFormat(int width, int height, double frameRate) {
    return LMediaVideoFormat(LImageFormat(PixelBGRA32, width, height), frameRate);
}

void ApplyDvd(const MVExportSettings::DiscVideo& disc, LOutputSettings& output, LMediaVideoFormat& format) {
    output.SelectProfile(LOutputKind::Dvd, output.profile);
    // The size and rate of a DVD follow from its standard, so they are set in the format directly.
    // ApplyDestinationPreset returns right after this function, and its general steps for size and
    // frame rate don't run.
    output.resize = output.changeFrameRate = false;
    output.dvd.pal = !disc.ntsc;
    output.dvd.wideScreen = disc.wideScreen;
    output.dvd.channels = 2;
    output.dvd.videoCodec = LCodec::Mpeg2;
    output.dvd.averageBitrate = disc.averageBitrate;
    output.dvd.maxBitrate = disc.maxBitrate;
    output.dvd.audioBitrate = disc.audioBitrate;
    // Sizes are for square pixels: 480 lines at 16:9 make 853 pixels and at 4:3 make 640, while
    // 576 lines make 1024 and 768.
    format = disc.ntsc ? MakeFormat(disc.wideScreen ? 853 : 640, 480, kNtscRate)
                       : MakeFormat(disc.wideScreen ? 1024 : 768, 576, 25);
}

// Takes the quality from the disc page, if the user has changed it. The frame rate of the composition is kept, since
// that of the disc may be chosen by it.
void ApplyBluray(const LOutputSettings& chosen, LOutputSettings& output, LMediaVideoFormat& format) {
    output.SelectProfile(LOutputKind::M2ts, output.profile);
    output.resize = true;
    output.changeFrameRate = false;
    output.width = 1920;
    output.height = 1080;
    output.m2ts.bdav = output.m2ts.wideScreen = true;
    output.m2ts.videoCodec = LCodec::H264;
    output.m2ts.audioCodec = LCodec::BlurayPcm;
    output.m2ts.video.useQuality = false;
    output.m2ts.video.bitrate = 10000;
    output.m2ts.video.useKeyFrameInterval = true;
    output.m2ts.video.keyFrameInterval = 30;
    // Replaces the whole video part, so the bitrate and key frames set above hold only if the user
    // has chosen no M2TS settings.
    if (chosen.kind == LOutputKind::M2ts) {
        output.m2ts.video = chosen.m2ts.video;
        output.m2ts.frameRateIndex = chosen.m2ts.frameRateIndex;
    }
    format.SetSize({output.width, output.height});
}

}  // namespace

void MoveIntoFolder(std::string& path, const std::string& folder) {
    // Keeps the file name: "/A/film.mp4" moved to "/B" becomes "/B/film.mp4". Empty paths stay
    // empty, so that SetDefaultNames can still fill them.
    if (!path.empty() && !folder.empty() && GetParentFolder(path) != folder) path = JoinPath(folder, GetFileName(path));
}

std::string GetDefaultExportFolder() {
    const std::string folder = ReadSetting(kExportSection, kFolderKey);
    return folder.empty() ? GetUserFolder(LUserFolder::Movies) : folder;
}

// Remembering

void MVExportSettings::Reset(const std::string& projectName) {
    *this = {};
    // Comes after the assignment, which clears the account along with everything else. Thus a
    // reset forgets the choices but not the sign-in.
    LoadSecrets(flickr);
    SetDefaultNames(projectName);
}

void MVExportSettings::LoadRemembered(const std::string& projectName) {
    *this = {};
    LoadSecrets(flickr);
    const auto load = [](const std::string& key, auto& value) {
        const std::string text = ReadSetting(kExportSection, key);
        // A missing value and one stored as empty look the same here, and both keep the default.
        if (!text.empty()) SetValue(value, text);
    };
    VisitPaths(*this, load);
    VisitValues(*this, load);
    const auto stored =
        static_cast<MVDestination>(ReadSettingInt(kExportSection, "Type", static_cast<int>(MVDestination::Computer)));
    // A number without a row in the table is ignored, so the destination stays at its default and
    // later lookups find a row.
    if (FindDestination(stored)) destination = stored;
    SetDefaultNames(projectName);
}

void MVExportSettings::SaveRemembered() const {
    LParamMap values;
    const auto save = [&](const std::string& key, const auto& value) { values.Set(key, ValueText(value)); };
    values.SetInt("Type", static_cast<int>(destination));
    VisitPaths(*this, save);
    VisitValues(*this, save);
    // Must follow VisitValues, which has just set the title. An untouched proposal is stored as
    // empty, so the next project gets its own name as the title instead of this one's.
    if (youtube.title == youtube.proposedTitle) values.Set("Youtube_Title", "");
    WriteSettings(kExportSection, values);
    WriteEncipheredSetting(kExportSection, "Flickr_AuthToken", flickr.token);
    WriteEncipheredSetting(kExportSection, "Flickr_AuthTokenSecret", flickr.tokenSecret);
    WriteEncipheredSetting(kExportSection, "Flickr_UserID", flickr.userId);
}

// Works on freshly loaded settings: it must know which paths are still empty and which come from
// an earlier export.
void MVExportSettings::SetDefaultNames(const std::string& projectName) {
    const std::string folder = GetDefaultExportFolder(), title = projectName.empty() ? kUntitled : projectName;
    const auto name = [&](std::string& path, const char* extension, const std::string& untitled = kUntitled) {
        // An earlier path keeps its folder but takes the project's name and the standard
        // extension: "/V/old.mov" with the project "Trip" becomes "/V/Trip.mp4". Without a project
        // name it stays as it is, and only empty paths get the untitled name.
        if (path.empty()) {
            path = JoinPath(folder, projectName.empty() ? untitled : projectName, extension);
        } else if (!projectName.empty()) {
            path = JoinPath(GetParentFolder(path), projectName, extension);
        }
    };
    name(computer.path, ".mp4");
    name(portable.path, ".mp4");
    name(disc.imagePath, ".iso", "MyDisc");
    name(pictures.folder, "");
    name(upload.path, ".flv");
    if (disc.name.empty()) disc.name = projectName.empty() ? "Имя диска" : projectName;

    upload.defaultPath = JoinPath(folder, title, ".flv");
    // Kept beside the title so that SaveRemembered can tell a proposal from a title the user has
    // typed.
    youtube.proposedTitle = projectName;
    if (youtube.title.empty()) youtube.title = projectName;
    for (Cloud* const cloud : {&dropbox, &googleDrive, &oneDrive}) {
        // Unlike the paths above, a stored one is left whole, its file name included. Only the
        // title follows the project.
        if (cloud->path.empty()) cloud->path = upload.defaultPath;
        if (!projectName.empty()) cloud->title = projectName;
    }
}

void MVExportSettings::RememberDefaultFolder(const std::string& folder) {
    // With an unchanged folder nothing is moved, so paths that the user has placed elsewhere stay
    // there until the default really changes.
    if (folder.empty() || folder == ReadSetting(kExportSection, kFolderKey)) return;
    LParamMap values;
    values.Set(kFolderKey, folder);
    // Writes just the folder and the paths. The other choices of an open wizard aren't stored by
    // this.
    VisitPaths(*this, [&](const char* key, std::string& path) {
        MoveIntoFolder(path, folder);
        values.Set(key, path);
    });
    WriteSettings(kExportSection, values);
}

// Running

std::string MVExportSettings::GetDestinationPath() const {
    const MVDestinationInfo* const info = FindDestination(destination);
    // Empty for DvdVideo and BlurayVideo, whose rows have no path, and for unknown numbers.
    return info && info->path ? info->path(*this) : "";
}

// Both arguments are read and changed: the format comes in with the caller's values, and only what
// the destination demands is replaced. Settings come from the user's own output if it has a kind,
// otherwise from the preset; then the destination's page overrides single values, and the format
// is derived last.
void MVExportSettings::ApplyDestinationPreset(LOutputSettings& settings, LMediaVideoFormat& format) const {
    // The two video discs ignore the presets and fill in the format themselves, so they leave
    // before the general steps.
    if (destination == MVDestination::DvdVideo) return ApplyDvd(disc.dvd, settings, format);
    if (destination == MVDestination::BlurayVideo) return ApplyBluray(output, settings, format);

    const MVDestinationInfo* const info = FindDestination(destination);
    if (output.kind != LOutputKind::None) {
        settings = output;
    } else if (info && info->presetList) {
        const std::string preset = info->preset(*this);
        LoadPreset(info->presetList, preset, settings);
        if (preset != kCustomPreset) settings.fixedFrameRate = true;  // standard presets don't set it
    }
    switch (destination) {
        case MVDestination::ImageSequence:
            // Without this flag the size from the page would not reach the format below.
            settings.resize = true;
            settings.width = pictures.width;
            settings.height = pictures.height;
            break;
        case MVDestination::YouTube:
            // Standard presets bring their own size; only the custom one takes it from the page.
            // The frame rate comes from the page in both cases, but reaches the format only if
            // changeFrameRate is set.
            if (youtube.preset == kCustomPreset) {
                settings.width = youtube.width;
                settings.height = youtube.height;
            }
            settings.fixedFrameRate = youtube.fixedFrameRate;
            settings.frameRate = youtube.frameRate;
            break;
        // If users type the frame rate of the composition themselves, the video keeps it.
        case MVDestination::Flickr: settings.changeFrameRate = !AreTimesTyped(); break;
        case MVDestination::Vimeo:
            settings.width = vimeo.width;
            settings.height = vimeo.height;
            // Switches from quality to bitrates, so that the two values from the page take effect.
            // The maximum equals the video bitrate, which leaves no room for peaks above it.
            settings.container.video.useQuality = settings.container.useAudioQuality = false;
            settings.container.video.bitrate = settings.container.maxBitrate = vimeo.videoBitrate;
            settings.container.audioBitrate = vimeo.audioBitrate;
            settings.frameRate = vimeo.frameRate;
            settings.fixedFrameRate = true;
            break;
        default: break;
    }

    // Must follow the switch, which may still change the flags, size and rate. With resize off the
    // format keeps the size it came with.
    if (settings.resize) format.SetSize({settings.width, settings.height});
    if (settings.changeFrameRate) format.frameRate = format.variableRate = settings.frameRate;
    format.variable = !settings.fixedFrameRate;
    // Comes last because this codec has its own size, which replaces the one set above even if
    // resize is on.
    if (settings.kind == LOutputKind::ThreeGp && settings.threeGp.videoCodec == LCodec::H263)
        format.SetSize({settings.threeGp.width, settings.threeGp.height});
}
