// WebP pictures, which two programs turn into PNG files and back.
#include <algorithm>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/files/temporary.h"
#include "corelib/os/components.h"
#include "corelib/os/process.h"
#include "corelib/text/format.h"
#include "imagecodecs/formats.h"

namespace {

constexpr int kLongestRunMs = 3'600'000;
constexpr size_t kLargePicture = 30'000'000;  // as PNG: then the encoder gets less to remember

struct Workplace {
    const std::string folder = MakeTemporaryFolder();
    ~Workplace() {
        if (!folder.empty()) DeleteFolderTree(folder);
    }
};

// Hands a file to one of the programs and gives back what it makes of it.
LResult Convert(LTaskContext& task, std::string_view program, const LCommand& options, std::string_view from,
                std::string& to) {
    const std::string found = FindComponent("webp");
    if (found.empty()) return LResult::Failed;
    const Workplace place;
    const std::string input = JoinPath(place.folder, "in"), output = JoinPath(place.folder, "out");
    if (place.folder.empty() || !WriteWholeFile(input, from, 0600, false)) return LResult::Failed;

    LCommand command = {JoinPath(GetParentFolder(found), program), "-quiet", input, "-o", output};
    command.insert(command.end(), options.begin(), options.end());
    const LRunResult run = RunProgram(task, command, kLongestRunMs);
    if (run.result == LResult::Cancelled) return run.result;
    std::optional<std::string> made = run.Succeeded() ? ReadWholeFile(output) : std::nullopt;
    if (!made || made->empty()) return LResult::Failed;
    to = std::move(*made);
    return LResult::Done;
}

}  // namespace

LResult DecodeWebpImage(LTaskContext& task, std::string_view file, LImageBuffer& image) {
    task.SetStatusLine("Декодирования изображения WebP");
    std::string png;
    const LResult result = Convert(task, "dwebp", {"-mt"}, file, png);
    return result == LResult::Done ? DecodeImageData(task, png, image) : result;
}

LResult EncodeWebp(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings& settings,
                   std::string& file) {
    task.SetStatusLine("Кодирования изображения WebP");
    std::string png;
    const LResult result = EncodePng(task, image, settings, png);
    if (result != LResult::Done) return result;
    LCommand options = {"-q", FormatString("%d", std::clamp(settings.webpQuality, 1, 100))};
    if (png.size() > kLargePicture) options.insert(options.end(), {"-segments", "1"});
    return Convert(task, "cwebp", options, png, file);
}
