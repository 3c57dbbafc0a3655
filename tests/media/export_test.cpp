#include "media/export.h"

#include <gtest/gtest.h>

#include "tests/support/scratch.h"

namespace {

LPlainTaskContext task;

constexpr int64_t kLength = 3000;

// Its pictures carry their numbers as stripes: white where a bit is set.
class NumberedFilm : public LMediaSource {
public:
    NumberedFilm(LSize size, double rate) {
        format_ = LMediaVideoFormat(LImageFormat(PixelBGRA32, size.width, size.height), rate);
        duration_ = kLength;
    }
    bool ReadFrame(LTaskContext&, LVideoFrame& frame, uint32_t) override {
        if (IsAtEnd() || !frame.image.Create(format_)) return false;
        for (int y = 0; y < format_.GetHeight(); ++y)
            for (int x = 0; x < format_.GetWidth(); ++x)
                frame.image.Row<uint32_t>(y)[x] = number_ >> (x * 8 / format_.GetWidth()) & 1 ? 0xFFFFFFFF : 0xFF000000;
        frame.time = TimeOf(number_++);
        frame.duration = TimeOf(number_) - frame.time;
        return true;
    }
    bool Seek(int64_t time) override {
        number_ = static_cast<int64_t>(static_cast<double>(time) * format_.frameRate / 1000);
        return true;
    }
    bool IsAtEnd() const override { return TimeOf(number_) >= duration_; }

private:
    int64_t TimeOf(int64_t number) const { return static_cast<int64_t>(number * 1000 / format_.frameRate); }
    int64_t number_ = 0;
};

// A click each second.
class Clicks : public LSoundSourceBase {
public:
    Clicks() : LSoundSourceBase(44100, 2, kPeak16Bit) {}
    void Read(int32_t* samples, int64_t frames) override {
        for (int64_t i = 0; i < frames; ++i, ++position_)
            samples[2 * i] = samples[2 * i + 1] = position_ > 0 && position_ % 44100 < 40 ? kPeak16Bit : 0;
    }
    int64_t GetPosition() const override { return position_; }
    int64_t GetLength() const override { return kLength * 441 / 10; }
    void SetPosition(int64_t frame) override { position_ = frame; }

private:
    int64_t position_ = 0;
};

LOutputSettings settings(LOutputKind kind) {
    LOutputSettings settings;
    settings.kind = kind;
    settings.profile = "ExportTest";
    settings.SetDefaults();
    return settings;
}

}  // namespace

TEST(Export, Mp4) {
    const std::string path = ScratchFolder() + "/film.mp4";
    LExportSession session;
    session.video = MakeCounted<NumberedFilm>(LSize{320, 240}, 25);
    ASSERT_TRUE(BuildAudioConversionChain(task, session, MakeCounted<Clicks>(), path, settings(LOutputKind::Mp4)));
    EXPECT_EQ(EncodePump(task, session), LResult::Done);
    EXPECT_EQ(session.writtenLength, kLength);
    const std::string streams = RunTool(
        "ffprobe -v error -count_frames -of csv=p=0 -show_entries stream=codec_name,nb_read_frames,duration " + path);
    EXPECT_EQ(streams, "h264,3.000000,75\naac,3.000000,130\n");
}
