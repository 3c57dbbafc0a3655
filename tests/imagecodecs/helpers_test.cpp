// Codecs that use other programs or a thread.
#include <gmock/gmock.h>
#include <stdlib.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/os/folders.h"
#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "tests/imagecodecs/images.h"
#include "tests/support/scratch.h"

namespace {

// Lets a load run up to its first wait, then cancels it: WaitAny returns at once and ShouldStop is
// true from then on. Nothing resets waited, so each load needs a new object.
class Impatient : public LPlainTaskContext {
public:
    bool ShouldStop() override { return waited; }
    LWait WaitAny(const LWaitSet&, int) override {
        waited = true;
        return LWait::Stopped;
    }
    void SetStatusLine(const std::string& text, unsigned) override { last = text; }

    bool waited = false;
    std::string last;
};

class CodecHelpers : public testing::Test {
protected:
    CodecHelpers() {
        RegisterImageCodecs();
        EncodeImageMemory(MakeTestImage(20, 10, Content::Noise, false), png, "png");
    }
    // Runs after the test's body, so temporary files of cancelled and failed loads count too. The
    // caches folder must be empty before the test as well.
    ~CodecHelpers() override { EXPECT_FALSE(LDirectoryIterator(GetCachesFolder()).Next()) << "something was left"; }

    const std::string folder = ScratchFolder() + "/";
    std::string png;
    LImageBuffer image;
};

}  // namespace

TEST_F(CodecHelpers, PhotosAreDevelopedBesideTheMainThread) {
    ASSERT_TRUE(WriteWholeFile(folder + "a.dng", png));  // the decoder recognises the content, whatever the file's name
    EXPECT_TRUE(LoadImageFile(image, folder + "a.dng"));
    EXPECT_EQ(image.GetWidth(), 20);
    Impatient task;
    EXPECT_EQ(LoadImageFileWithTask(task, image, folder + "a.dng"), LResult::Cancelled);
    // The text must be the last one set, so the load told the user that it was waiting for the
    // work to end.
    EXPECT_EQ(task.last, "Ожидание остановки процесса");
}

TEST_F(CodecHelpers, FailingProgramsAreNoticed) {
    EXPECT_FALSE(DecodeImageMemory(image, "RIFF????WEBP nothing", "webp"));
    EXPECT_FALSE(DecodeImageMemory(image, "", "webp"));
    std::string file;
    EXPECT_FALSE(EncodeImageMemory(LImageBuffer(PixelBGRA32, 20000, 1), file, "webp")) << "too wide for the format";

    ASSERT_TRUE(EncodeImageMemory(MakeTestImage(20, 10, Content::Noise, true), file, "webp"));
    ASSERT_TRUE(WriteWholeFile(folder + "a.webp", file));
    // The file is valid, so Cancelled can't be confused with a failed load.
    Impatient task;
    EXPECT_EQ(LoadImageFileWithTask(task, image, folder + "a.webp"), LResult::Cancelled);

    // Copied to a string, since setenv may invalidate the pointer that getenv returns.
    const std::string path = getenv("PATH");
    setenv("PATH", folder.c_str(), 1);
    // EXPECT and not ASSERT: returning here would leave the changed PATH to the tests that follow.
    EXPECT_FALSE(LoadImageFile(image, folder + "a.webp")) << "without the programs";
    setenv("PATH", path.c_str(), 1);
    EXPECT_TRUE(LoadImageFile(image, folder + "a.webp"));
}
