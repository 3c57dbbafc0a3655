/*
 * Writes disc images from trees of files and has them read by 7z, isoinfo and udfinfo, or compares
 * them byte by byte in memory. PlanDiscImage() first lays out the sectors, giving a head, the
 * places of the files and a tail; WriteDiscImage() then sends them to an LBlockSink, either an
 * image file or MemoryDisc. The same call with `true` at the end compares a written disc with the
 * files instead. Other tests spoil files, fill the disk or stop the task, and check what is left
 * behind.
 */
#include <filesystem>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "disc/image/image_file.h"
#include "disc/image/image_writer.h"
#include "disc/image/sectors.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"

using namespace testing;
namespace fs = std::filesystem;

namespace {

// 74 characters, more than Joliet holds, while UDF keeps them all.
const std::string kLongName = std::string(70, 'n') + ".mov";

// Returns nothing because ASSERT_TRUE can only be used in functions without a result.
void WriteFile(const fs::path& path, const std::string& bytes) {
    fs::create_directories(path.parent_path());
    ASSERT_TRUE(WriteWholeFile(path, bytes));
}

// Bytes that look random, so that a misplaced sector shows, but depend only on the size: equal
// sizes give equal bytes. The state is meant to wrap around at 32 bits.
std::string Noise(size_t size) {
    std::string bytes(size, '\0');
    uint32_t state = static_cast<uint32_t>(size);
    for (char& byte : bytes) byte = static_cast<char>((state = state * 1'664'525 + 1'013'904'223) >> 24);
    return bytes;
}

void AddFolder(LDiscFileNode& to, const fs::path& folder) {
    for (const auto& entry : fs::directory_iterator(folder)) {
        if (entry.is_directory()) {
            // The node for the folder is made first and then filled by the same function, so empty
            // folders get into the tree as well.
            AddFolder(*to.AddFolder(entry.path().filename().string()), entry.path());
        } else {
            to.AddFile(entry.path());
        }
    }
}

// Makes a folder with everything that may be difficult on a data disc.
fs::path MakeTree() {
    const fs::path root = fs::path(ScratchFolder()) / "tree";
    WriteFile(root / "Отпуск на море.mp4", Noise(100'000));
    WriteFile(root / "empty.txt", "");
    // Exactly one sector, beside a file that needs none and one that ends within a sector.
    WriteFile(root / "sector.bin", Noise(2048));
    WriteFile(root / kLongName, "long");
    fs::path deep = root;
    // With the root as the first level, the seventh folder is on the eighth, the last that ISO
    // 9660 allows.
    for (int i = 1; i <= 7; ++i) deep /= FormatString("Папка %d", i);
    WriteFile(deep / "на дне.txt", "deep");
    // Cut to eight letters, these names are all the same, so the short names need numbers to
    // differ.
    for (int i = 0; i < 200; ++i) WriteFile(root / "many" / FormatString("photo number %d.jpeg", i), std::to_string(i));
    fs::create_directories(root / "nothing");
    return root;
}

// Plans before the image file is opened, so a failed plan doesn't touch a file that is already at
// `path`. The image is only written here, not compared.
LBurnStatus WriteImage(const LDiscCompilation& disc, LDiscType type, const std::string& path) {
    LPlainTaskContext task;
    LDiscImagePlan plan;
    const LBurnCode planned = PlanDiscImage(task, disc, type, {}, plan);
    if (planned != LBurnCode::Done) return {planned};
    LImageFile file;
    return file.Open(path) ? WriteDiscImage(task, plan, file, false) : LBurnStatus{LBurnCode::WriteFailed};
}

// A disc in memory.
class MemoryDisc : public LBlockSink {
public:
    // Copies are therefore filled up to a multiple of 16 sectors.
    uint32_t SectorsPerWrite() const override { return 16; }
    LBurnStatus WriteBlocks(LTaskContext&, uint32_t sector, const void* data, uint32_t sectors) override {
        PutAtSector(bytes, sector, {static_cast<const char*>(data), size_t{sectors} * kDiscSector});
        return {};
    }
    LBurnStatus ReadBlocks(LTaskContext&, uint32_t sector, void* data, uint32_t sectors) override {
        // copy() takes no more than there is and leaves the rest of the buffer as it was; a sector
        // beyond the end makes it throw.
        bytes.copy(static_cast<char*>(data), size_t{sectors} * kDiscSector, size_t{sector} * kDiscSector);
        return {};
    }
    LBurnStatus Finish(LTaskContext&) override { return {}; }

    std::string bytes;
};

class DiscImage : public Test {
protected:
    LPlainTaskContext task;
    LDiscCompilation disc{"Лето 2024"};
    LDiscImagePlan plan;
    const std::string folder = ScratchFolder();
};

class DiscImageOfType : public TestWithParam<LDiscType> {};

}  // namespace

TEST_P(DiscImageOfType, IsReadByOthers) {
    const fs::path tree = MakeTree();
    LDiscCompilation disc("Лето 2024");
    AddFolder(disc.Root(), tree);
    const std::string image = ScratchFolder() + "/disc.iso", out = ScratchFolder();
    ASSERT_EQ(WriteImage(disc, GetParam(), image).code, LBurnCode::Done);

    const std::string log = RunTool("7z x -y -o'" + out + "' '" + image + "' 2>&1");
    EXPECT_THAT(log, Not(HasSubstr("ERROR")));
    EXPECT_THAT(log, Not(HasSubstr("WARNING")));
    const LDiscTypeInfo& info = GetDiscTypeInfo(GetParam());
    // Done only after the image was written: the tree takes on the shortened name, 63 characters
    // with its extension, so that diff finds the same names on both sides.
    if (!info.udf) fs::rename(tree / kLongName, tree / (std::string(59, 'n') + ".mov"));  // Joliet's longest names
    EXPECT_EQ(RunTool("diff -r '" + tree.string() + "' '" + out + "' 2>&1 || true"), "");

    if (info.iso) {
        const std::string files = RunTool("isoinfo -f -i '" + image + "' 2>&1");
        // "photo number ..." becomes PHOTONUM, and the number that tells the files apart displaces
        // its last letters. Of the Cyrillic name nothing remains but the extension, so "_" stands
        // in for it.
        EXPECT_THAT(files, AllOf(HasSubstr("/MANY/PHOTON99.JPE;1"), HasSubstr("/EMPTY.TXT;1"), HasSubstr("/_.MP4;1")));
    }
    if (info.udf) {
        const std::string volume = RunTool("udfinfo '" + image + "' 2>&1");
        // 200 photos and the five other files of MakeTree(); folders don't count.
        EXPECT_THAT(volume, AllOf(HasSubstr("label=Лето 2024"), HasSubstr("numfiles=205"),
                                  HasSubstr("integrity=closed"), Not(HasSubstr("Warning")), Not(HasSubstr("Error"))));
    }
}

INSTANTIATE_TEST_SUITE_P(DiscImage, DiscImageOfType,
                         Values(LDiscType::JolietDvd, LDiscType::HybridDvd, LDiscType::UdfDvd, LDiscType::UdfBluray));

TEST_F(DiscImage, HoldsFilesOfMoreThanFourGigabytes) {
    const std::string video = folder + "/video.mp4", after = folder + "/после.txt", path = folder + "/disc.iso";
    WriteFile(video, "");
    // More than the 4,294,967,296 bytes that a size of 32 bits can express. The file is only
    // stretched, so nothing has to be written for it.
    fs::resize_file(video, 5'000'000'000);
    WriteFile(after, "behind it");
    disc.Root().AddFile(video);
    disc.Root().AddFile(after);
    for (const LDiscType type : {LDiscType::JolietDvd, LDiscType::UdfDvd, LDiscType::UdfBluray}) {
        ASSERT_EQ(PlanDiscImage(task, disc, type, {}, plan), LBurnCode::Done);
        // Blocks are written in whole sectors, so the nine bytes are filled up to 2048. The text
        // lies behind the video, and 7z finds it only if the sectors after 4 GB are right.
        std::string smallFile = "behind it";
        PadToSector(smallFile);
        LImageFile image;  // the video itself is left out, since it contains only zeros
        ASSERT_TRUE(image.Open(path));
        (void)image.WriteBlocks(task, 0, plan.head.data(), static_cast<uint32_t>(plan.head.size() / kDiscSector));
        (void)image.WriteBlocks(task, plan.files[1].sector, smallFile.data(), 1);
        (void)image.WriteBlocks(task, plan.tailSector, plan.tail.data(), plan.sectors - plan.tailSector);
        ASSERT_TRUE(image.Finish(task).IsDone());
        const std::string list = RunTool("7z l -slt '" + path + "' 2>&1");
        EXPECT_THAT(list, AllOf(HasSubstr("Size = 5000000000"), Not(HasSubstr("ERROR")), Not(HasSubstr("WARNING"))));
        EXPECT_EQ(RunTool("7z x -so '" + path + "' 'после.txt'"), "behind it");
    }
}

// Windows can't open files with some characters in their names, and ";" separates a file's version number.
TEST_F(DiscImage, KeepsNamesAsFarAsJolietAllows) {
    const std::string path = folder + "/disc.iso";
    // The first two have characters that must become "_"; the third has 38 and must stay whole.
    for (const char* const name : {"Кто там?.txt", "a;1: *.txt", "Наш отпуск в Крыму летом 2026 года.txt"}) {
        WriteFile(folder + "/" + name, name);
        disc.Root().AddFile(folder + "/" + name);
    }
    ASSERT_TRUE(WriteImage(disc, LDiscType::JolietDvd, path).IsDone());
    EXPECT_THAT(RunTool("7z l -ba -slt '" + path + "' 2>&1"),
                AllOf(HasSubstr("Path = Кто там_.txt\n"), HasSubstr("Path = a_1_ _.txt\n"),
                      HasSubstr("Path = Наш отпуск в Крыму летом 2026 года.txt\n")));
}

// Players find the parts of a video by their distance from its first file.
TEST_F(DiscImage, OfAVideoHasItsFilesInPlayOrder) {
    LDiscFileNode& videos = *disc.Root().AddFolder("VIDEO_TS");
    disc.Root().AddFolder("AUDIO_TS");
    const std::vector<std::string> order = {"VIDEO_TS.IFO", "VIDEO_TS.VOB", "VIDEO_TS.BUP", "VTS_01_0.IFO",
                                            "VTS_01_0.VOB", "VTS_01_1.VOB", "VTS_01_0.BUP", "VTS_02_0.IFO",
                                            "VTS_02_1.VOB", "VTS_02_0.BUP"};
    // Size and time are given, so the files need not exist. 5000 bytes take three sectors, which
    // is why the places below are three apart. Sorting by name would put the BUP files first.
    for (const std::string& name : order) videos.AddFile("/video/" + name, 5000, 0);
    ASSERT_EQ(PlanDiscImage(task, disc, LDiscType::DvdVideo, {}, plan), LBurnCode::Done);
    std::vector<std::string> planned;
    uint32_t next = plan.files[0].sector;
    for (const LDiscFilePlace& place : plan.files) {
        planned.push_back(place.file->name);
        EXPECT_EQ(place.sector, std::exchange(next, next + 3));
    }
    EXPECT_EQ(planned, order);
}

TEST_F(DiscImage, NeverSucceedsWithoutAllOfItsFiles) {
    const std::string video = folder + "/video.mp4", path = folder + "/disc.iso";
    const std::pair<const char*, std::function<void()>> faults[] = {
        {"gone", [&] { fs::remove(video); }},
        {"shorter", [&] { fs::resize_file(video, 100); }},
        {"longer", [&] { fs::resize_file(video, 100'000); }},
    };
    for (const auto& [name, spoil] : faults) {
        SCOPED_TRACE(name);
        WriteFile(video, Noise(50'000));
        WriteFile(path, "the old image");
        // Otherwise the video of the round before would still be in the tree, and the new one
        // would get a number.
        disc.ResetTree();
        disc.Root().AddFile(video);
        // Only now, after the tree has taken the size of 50,000 bytes, does the file change. All
        // three faults must be noticed, and the old image must survive them.
        spoil();
        const LBurnStatus status = WriteImage(disc, LDiscType::JolietDvd, path);
        EXPECT_EQ(status.code, LBurnCode::FileMissing);
        EXPECT_EQ(status.Result(), LResult::Failed);
        EXPECT_EQ(status.text, video);
        EXPECT_EQ(ReadWholeFile(path), "the old image");
    }
}

TEST_F(DiscImage, TellsOfAFullDisk) {
    WriteFile(folder + "/video.mp4", Noise(5'000'000));
    disc.Root().AddFile(folder + "/video.mp4");
    // Made after the video was written, so the limit applies to the image alone.
    const FullDisk full(2'000'000);
    EXPECT_EQ(WriteImage(disc, LDiscType::JolietDvd, folder + "/disc.iso").code, LBurnCode::NoSpace);
    EXPECT_FALSE(fs::exists(folder + "/disc.iso"));
}

TEST_F(DiscImage, CanBeCancelledAtEveryStage) {
    WriteFile(folder + "/video.mp4", Noise(3'000'000));
    disc.Root().AddFile(folder + "/video.mp4");
    const std::string path = folder + "/disc.iso";
    for (int calls = 0;; ++calls) {
        // Each round lets the task go on for one call more before it is stopped, until a round
        // gets through without a stop. That way the stop comes once at each place where the task
        // is asked.
        StoppedTask stopping(calls);
        LBurnStatus status{PlanDiscImage(stopping, disc, LDiscType::HybridDvd, {}, plan)};
        LImageFile image;
        ASSERT_TRUE(image.Open(path));
        if (status.IsDone()) status = WriteDiscImage(stopping, plan, image, false);
        if (!stopping.WasStopped()) break;
        EXPECT_EQ(status.Result(), LResult::Cancelled) << calls;
        // The image was opened but not finished, and until then nothing may appear under its name.
        EXPECT_FALSE(fs::exists(path));
        // Ends the test if the work never gets through.
        ASSERT_LT(calls, 100);
    }
    EXPECT_TRUE(fs::exists(path));
}

TEST_F(DiscImage, IsCopiedInWholeBlocks) {
    const std::string bytes = Noise(70'000);
    WriteFile(folder + "/disc.iso", bytes);
    LFile image;
    ASSERT_TRUE(image.Open(folder + "/disc.iso", LFile::Read));
    MemoryDisc written;
    ASSERT_TRUE(WriteImageFile(task, image, written, false).IsDone());
    // 70,000 bytes reach into the 35th sector, and the next multiple of 16 is 48. The rest is
    // zeros.
    EXPECT_EQ(written.bytes, bytes + std::string(48 * kDiscSector - bytes.size(), '\0'));
    EXPECT_TRUE(WriteImageFile(task, image, written, true).IsDone());
    // The last byte of the image, so the comparison has to go all the way to the end.
    written.bytes[69'999] ^= 1;
    EXPECT_EQ(WriteImageFile(task, image, written, true).code, LBurnCode::VerifyFailed);
}

TEST_F(DiscImage, IsComparedFileByFile) {
    for (const char* const name : {"a", "b", "c", "d"}) {
        WriteFile(folder + "/" + name, Noise(100'000));
        disc.Root().AddFile(folder + "/" + name);
    }
    MemoryDisc written;
    ASSERT_EQ(PlanDiscImage(task, disc, LDiscType::JolietDvd, {}, plan), LBurnCode::Done);
    ASSERT_TRUE(WriteDiscImage(task, plan, written, false).IsDone());
    EXPECT_EQ(written.bytes.size(), size_t{plan.sectors} * kDiscSector);
    EXPECT_TRUE(WriteDiscImage(task, plan, written, true).IsDone());

    // Damages "b" well behind its beginning. As "c" is also gone, the comparison must go on after
    // the first fault to report both.
    written.bytes[size_t{plan.files[1].sector} * kDiscSector + 70'000] ^= 1;
    fs::remove(folder + "/c");
    const LBurnStatus status = WriteDiscImage(task, plan, written, true);
    // The overall code is that of the first fault; the details keep the order of the files.
    EXPECT_EQ(status.code, LBurnCode::VerifyFailed);
    ASSERT_EQ(status.details.size(), 2U);
    EXPECT_THAT(status.details[0].text, HasSubstr(folder + "/b"));
    EXPECT_EQ(status.details[1].code, LBurnCode::FileMissing);
}
