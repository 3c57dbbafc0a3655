// Projects of a sound editor (".aup"): an XML file that refers to thousands of small files in a folder beside it.
#include <algorithm>

#include "audio/cache/clip_track.h"
#include "audio/core/combine.h"
#include "audio/core/convert.h"
#include "audio/files/imports.h"
#include "audio/files/readers.h"
#include "corelib/files/path.h"
#include "corelib/parsers/xml.h"

namespace {

constexpr int kUsualRate = 44100, kLowestRate = 100, kHighestRate = 1'000'000;  // others could take hours to convert
constexpr int64_t kLongestTrack = 24 * 3600;  // in seconds; longer tracks indicate a damaged file

// Calls `call` for the direct children with this name, in order, and stops at the first false.
// Without such children the result is true. In nested calls, one false therefore ends the whole
// walk.
template <class Call>
bool ForEachChild(const LXmlNode& node, std::string_view name, Call call) {
    return std::ranges::all_of(node.children, [&](const LXmlNode& child) { return child.name != name || call(child); });
}

// For example, "e0a1b2c3.au" is in "e0a/d1b". Names with folders are rejected, so that no other files can be read.
std::string FindBlockFile(const std::string& folder, const std::string& name) {
    // The folders are named after the first five characters, so shorter names can't be located.
    if (name.size() < 5 || GetFileName(name) != name) return {};
    return JoinPath(JoinPath(JoinPath(folder, name.substr(0, 3)), "d" + name.substr(3, 2)), name);
}

// Walks down from a track through waveclip, sequence and waveblock to simpleblockfile, and puts
// the blocks that it can read into the track as clips.
class ProjectReader {
public:
    ProjectReader(LTaskContext& task, std::string folder) : task_(task), folder_(std::move(folder)) {}

    // Returns false if the task was stopped, or the disk has no space for the sound.
    bool ReadTrack(const LXmlNode& element, LAudioTrackData& track) {
        const int rate = element.attributes.GetInt("rate", kUsualRate);
        track.sampleRate = rate >= kLowestRate && rate <= kHighestRate ? rate : kUsualRate;
        return ForEachChild(element, "waveclip", [&](const LXmlNode& clip) {
            const double offset = clip.attributes.GetNumber("offset");  // in seconds
            return ForEachChild(clip, "sequence", [&](const LXmlNode& sequence) {
                return ForEachChild(sequence, "waveblock", [&](const LXmlNode& block) {
                    // The offset is in seconds, but the start is in samples. At 44100 Hz, 1.5 and
                    // 1000 give 66150 + 1000 = 67150.
                    const double start = offset * track.sampleRate + block.attributes.GetNumber("start");
                    // Written as a negation so that NaN is rejected too. Returning true skips just
                    // this block and continues with the next.
                    if (!(start >= 0 && start <= static_cast<double>(kLongestTrack * track.sampleRate))) return true;
                    return ReadBlock(block, static_cast<int64_t>(start + 0.5), track);
                });
            });
        });
    }

private:
    bool ReadBlock(const LXmlNode& block, int64_t start, LAudioTrackData& track) {
        return ForEachChild(block, "simpleblockfile", [&](const LXmlNode& file) {
            if (task_.ShouldStop()) return false;
            const std::string path = FindBlockFile(folder_, file.attributes.GetString("filename"));
            LSoundSource sound = path.empty() ? LSoundSource() : OpenAuReader(path);
            if (!sound->IsUsable()) return true;  // a missing block is replaced by silence
            // Passing the sound's own rate leaves the rate as it is and changes just the number of
            // channels.
            ConvertSoundSource(sound->GetSampleRate(), 1, sound);
            LAudioClip clip;
            if (CacheClip(task_, sound, clip) != LResult::Done) return false;
            InsertClips(track, start, {clip});
            return true;
        });
    }

    LTaskContext& task_;
    const std::string folder_;
};

std::string GetSoundFolder(const LXmlNode& document, const std::string& path) {
    const LXmlNode* const project = document.FindChild("project");
    const std::string name = project ? project->attributes.GetString("projname") : "";
    // The name must be that of a folder right beside the project. One such as ".." or with a path
    // could lead elsewhere, so it gives an empty result.
    const bool isBeside = !name.empty() && !name.starts_with('.') && GetFileName(name) == name;
    return isBeside ? JoinPath(GetParentFolder(path), name) : "";
}

}  // namespace

std::string FindMultitrackFolder(const std::string& path) {
    LXmlNode document;
    LPlainTaskContext task;
    std::string message;
    return LoadXmlFile(document, task, path, message) == LResult::Done ? GetSoundFolder(document, path) : "";
}

LSoundSource ImportMultitrackProject(LTaskContext& task, const std::string& path) {
    LXmlNode document;
    std::string message;
    if (LoadXmlFile(document, task, path, message) != LResult::Done)
        return MakeFailedSoundSource(LSoundStatus::CannotOpen);
    const std::string folder = GetSoundFolder(document, path);
    if (folder.empty()) return MakeFailedSoundSource(LSoundStatus::Malformed);

    task.BeginIndeterminateProgress();
    ProjectReader reader(task, folder);
    LSoundSource mix;
    // The project element exists here, because GetSoundFolder returns an empty folder without it.
    const bool isWhole = ForEachChild(*document.FindChild("project"), "wavetrack", [&](const LXmlNode& element) {
        LAudioTrackData track;
        if (!reader.ReadTrack(element, track)) return false;
        const LSoundSource sound = MakeTrackSource(track);
        // A track without usable sound is left out and doesn't end the import.
        if (!sound->IsUsable()) return true;
        if (mix->IsUsable()) {
            // The mix so far and the new track become two channels, and then one again. Three
            // tracks are thus added as (A + B) + C.
            mix = MakeStereoSound(mix, sound);
            ConvertSoundSource(mix->GetSampleRate(), 1, mix);  // adds both sounds
        } else {
            mix = sound;
        }
        return true;
    });
    // Reached after a stop too, because the returns above leave just the lambda.
    task.EndIndeterminateProgress();
    // After a stop, the tracks mixed so far are dropped. A project without usable tracks also
    // gives an empty source.
    return isWhole ? mix : LSoundSource();
}
