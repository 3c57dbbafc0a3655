// Makes the stock sounds and their lists, as the download host has them: make_stock_sounds FOLDER
#include <cmath>
#include <cstdio>
#include <map>

#include "audio/files/stock_file.h"
#include "audio/files/wave.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/text/format.h"
#include "media/mp3_writer.h"
#include "stock_sounds.h"

namespace {

// A sample of 0.8, the highest peak that Finish leaves, becomes 419430 in the writer's whole
// numbers.
constexpr double kFullScale = 1 << 19;

bool Write(const LSoundWriterRef& writer, const Sound& sound) {
    std::vector<int32_t> samples;
    for (size_t i = 0; i < sound.Left().size(); ++i) {
        // Left and right alternate, as the writer takes them in one row.
        for (const double sample : {sound.Left()[i], sound.Right()[i]}) {
            samples.push_back(static_cast<int32_t>(std::lround(sample * kFullScale)));
        }
    }
    // The count is of left and right pairs, half of what `samples` holds.
    writer->Write(samples.data(), static_cast<int64_t>(sound.Left().size()));
    return writer->Finish();
}

bool Encode(const std::string& plain, const std::string& to) {
    const bool isEncoded = EncodeStockFile(plain, to);
    // The plain file is only a step on the way, so it goes whether or not the encoding worked.
    std::remove(plain.c_str());
    return isEncoded;
}

// The sound itself, and a smaller one to listen to before.
bool WriteFiles(const std::string& folder, const std::string& name, const Sound& sound) {
    const std::string wave = JoinPath(folder, name, ".wav"), mp3 = JoinPath(folder, name, ".mp3");
    const LMp3EncoderSettings settings{.bitrate = 128};
    // The order matters: Encode reads the plain file that Write has just finished, then removes
    // it. The first step that fails stops the rest, and files made before it stay on the disk.
    return Write(CreatePcmFileWriter(wave, kSampleRate, 2, 16), sound) &&
           Encode(wave, JoinPath(folder, name, ".snd")) &&
           Write(OpenMp3FileWriter(mp3, settings, kSampleRate, 2), sound) &&
           Encode(mp3, JoinPath(folder, "preview_" + name, ".snd"));
}

std::string Describe(const StockSound& stock, const Sound& sound) {
    // Four bytes for each moment: two channels of 16 bits. A loop of 8.57 s gives 1.51 megabytes.
    const double megabytes = sound.GetLength() * kSampleRate * 4 / 1e6;
    // Rounded up, so that a sound of 0.3 s is listed as 0:01 and not as 0:00.
    const int seconds = static_cast<int>(std::ceil(sound.GetLength()));
    return FormatString("%s,%d:%02d,%.2f,Morvane,Tessaly\n", stock.name, seconds / 60, seconds % 60, megabytes);
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 2) return 2;
    const std::string root = arguments[1];
    // Keyed by folder, so effects and loops that share a folder end up in one list, and the
    // folders come out sorted.
    std::map<std::string, std::string> lists;
    for (const auto& group : {GetStockEffects(), GetStockLoops()}) {
        for (const StockSound& stock : group) {
            const std::string folder = JoinPath(root, stock.folder);
            CreateFolderTree(folder);
            Sound sound = stock.make();
            // Has to come before the files are written, since it brings the sum of the voices down
            // to the common loudness.
            sound.Finish();
            if (!WriteFiles(folder, stock.name, sound)) {
                std::fprintf(stderr, "%s can't be written\n", stock.name);
                return 1;
            }
            lists[stock.folder] += Describe(stock, sound);
        }
    }
    // The list of folders is written last, after each list that it names is on the disk.
    std::string folders;
    for (const auto& [folder, list] : lists) {
        if (!WriteWholeFile(JoinPath(root, folder) + "/index.csv", list)) return 1;
        folders += folder + "/index.csv\n";
    }
    return WriteWholeFile(JoinPath(root, "index.csv"), folders) ? 0 : 1;
}
