/*
 * Exercises the cache that keeps rendered sound in numbered files of one folder. An entry reserves
 * a number, a writer fills its files, and the sound is opened again through the same entry.
 * References decide how long files live: dropping the last one deletes them, unless a description
 * matches an unchanged source file. The fixture gives each test a scratch folder of its own, so
 * the tests can predict the numbers and see what is left over.
 */
#include "audio/cache/audio_cache.h"

#include <filesystem>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "audio/files/open.h"
#include "corelib/files/chunk_file.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "tests/audio/sounds.h"
#include "tests/support/scratch.h"

namespace {

class AudioCacheTest : public testing::Test {
protected:
    std::string Path(const std::string& name) const { return JoinPath(folder_, name); }
    void Touch(const std::string& name) const { ASSERT_TRUE(WriteWholeFile(Path(name), "x")); }

    LPlainTaskContext task_;
    // Has to stay before cache_, which is constructed from it.
    const std::string folder_ = ScratchFolder();
    LAudioCache cache_{folder_};
};

TEST_F(AudioCacheTest, OnlyItsOwnFilesAreTouched) {
    // 0 and 2 are taken, so the new entries get 1 and 3. The names with letters, a leading zero,
    // too large a number or another ending don't belong to the cache and must survive.
    for (const char* name : {"0.aud", "2.aud", "2.grf", "notes.aud", "017.aud", "70000.aud", "9.txt"}) Touch(name);
    LAudioCacheEntryRef first = cache_.AllocateEntry(), second = cache_.AllocateEntry();
    EXPECT_EQ(first->GetFileName(".aud"), Path("1.aud"));
    EXPECT_EQ(second->GetFileName(".aud"), Path("3.aud"));
    Touch("1.aud");
    Touch("1.audinfo");  // incomplete, but kept because it is in use

    cache_.CleanUpUnused();
    for (const char* name : {"notes.aud", "017.aud", "70000.aud", "9.txt", "1.aud", "1.audinfo"})
        EXPECT_TRUE(FileExists(Path(name))) << name;
    for (const char* name : {"0.aud", "2.aud", "2.grf"}) EXPECT_FALSE(FileExists(Path(name))) << name;

    const LAudioCacheEntryRef shared = first;
    // `shared` still holds the entry, so its file stays.
    first = nullptr;
    EXPECT_TRUE(FileExists(Path("1.aud")));
    // The cleanup has freed number 0, so it is handed out again.
    EXPECT_EQ(cache_.AllocateEntry()->GetFileName(""), Path("0"));
}

TEST_F(AudioCacheTest, AnEntryIsWhatWasWritten) {
    const LAudioCacheEntryRef entry = cache_.AllocateEntry();
    Samples samples = Noise(300, 2, 4 * kFullScale);
    // 256 consecutive values let the low byte run through its whole range, apart from the first
    // sample, which the next line replaces.
    for (int i = 0; i < 256; i++) samples[2 * i] = 1000 + i;
    samples[0] = kFullScale;
    const LSoundWriterRef writer = MakeAudioCacheWriter(48000, 2, entry);
    writer->Write(samples.data(), 100);
    // The count is in frames but the pointer moves by samples: 100 frames of two channels are 200
    // samples.
    writer->Write(samples.data() + 200, 200);
    ASSERT_TRUE(writer->Finish());

    const LSoundSource sound = OpenAudioCacheEntry(entry);
    EXPECT_EQ(sound->GetSampleRate(), 48000);
    EXPECT_EQ(sound->GetLength(), 300);
    // The noise goes up to four times full scale and must come back exactly, so nothing may clip
    // it on the way.
    EXPECT_TRUE(ReadSamples(sound, 300) == samples);
    // Reading past the end gives silence.
    EXPECT_THAT(ReadSamples(sound, 2), testing::Each(0));
    EXPECT_EQ(ReadSamples(OpenAudioCacheEntry(entry, kUnityGain / 2), 1)[0], kFullScale / 2);
    const std::string waveform = *ReadWholeFile(entry->GetFileName(".grf"));
    ASSERT_EQ(waveform.size(), 8u);
    EXPECT_EQ(waveform.substr(0, 2), std::string("\xFF\0", 2));

    EXPECT_EQ(OpenSoundFile(entry->GetFileName(".aud"))->GetLength(), 300);
    EXPECT_EQ(OpenAudioCacheFile(Path("none.aud"))->GetStatus(), LSoundStatus::NoDescription);
    // The description is still there and just the sound is gone, so the status differs from that
    // of a file without any description.
    std::filesystem::remove(entry->GetFileName(".aud"));
    EXPECT_EQ(OpenAudioCacheEntry(entry)->GetStatus(), LSoundStatus::CannotOpen);
}

TEST_F(AudioCacheTest, EntriesOfUnchangedFilesAreKept) {
    Touch("video.mp4");
    // The first pass describes the video as it is; the second claims one byte more, as if the file
    // had changed since.
    for (const int wrong : {0, 1}) {
        LAudioCacheEntryRef entry = cache_.AllocateEntry();
        struct stat video;
        ASSERT_EQ(stat(Path("video.mp4").c_str(), &video), 0);
        LChunkFile info(43, 1);
        info.WriteContainer(80, [&] {
            info.WriteString(81, Path("video.mp4"));
            info.WriteInt64(83, video.st_size + wrong);
            info.WriteInt64(86, video.st_mtime);
        });
        const std::string path = entry->GetFileName(".audinfo");
        ASSERT_TRUE(info.Save(path));
        // Dropping the last reference is the moment of the decision, so the description must have
        // been saved by now.
        entry = nullptr;
        EXPECT_EQ(FileExists(path), !wrong);
    }
}

TEST_F(AudioCacheTest, AClipIsRenderedOrFails) {
    LAudioClip clip;
    ASSERT_EQ(CacheClip(task_, MakeSound(Samples(20000, 3 * kFullScale)), clip, cache_), LResult::Done);
    EXPECT_EQ(clip.length, 20000);
    // The source is at three times full scale, and rendering brings it down to the 16-bit peak.
    EXPECT_LE(ReadSamples(OpenAudioCacheEntry(clip.entry), 20000)[10000], kPeak16Bit);
    {
        // Leaves less room than the sound needs, until the end of this block.
        const FullDisk full(30000);
        EXPECT_EQ(CacheClip(task_, MakeSound(Noise(20000)), clip, cache_), LResult::Failed);
    }
    EXPECT_EQ(CacheClip(task_, MakeFailedSoundSource(LSoundStatus::Malformed), clip, cache_), LResult::Failed);
    // Both failures have left the earlier clip in place: it is replaced on success alone.
    EXPECT_EQ(clip.length, 20000);
    clip = {};
    // With the clip released nothing remains, which also shows that the failed renderings left no
    // files.
    EXPECT_TRUE(std::filesystem::is_empty(folder_));
}

}  // namespace
