/*
 * Checks that video decoded through a graphics card looks exactly as the processor decodes it,
 * even when the card fails midway. Functions in the global FFmpeg table are replaced: the real
 * decoder still works in software, its frames are relabelled as lying in the card's memory, and
 * fetching rearranges their planes as a card would. The hooks for packets and frames share one
 * global card, which tells which step fails and after how many fetched frames. Each test first
 * watches a video with the setting off and compares later viewings with that.
 */
#include <atomic>
#include <thread>

#include <gtest/gtest.h>

#include "corelib/settings/settings.h"
#include "media/ffmpeg/library.h"
#include "media/open.h"
#include "tests/support/scratch.h"

namespace {

// How a graphics card may fail.
enum class Fault { None, Fetching, Decoding, SwitchingToTheProcessor };

// Stands in for a card. FFmpeg decodes without it, but the frames have to be fetched as from its memory.
struct Card {
    // Changes only between viewings, after Watch has joined its thread, so it is a plain field
    // beside the atomic counters.
    Fault fault = Fault::None;
    // FetchFrame lowers this even while no fault is set, so it can sink below zero and must be set
    // anew for each fault.
    std::atomic<int> framesLeft = 0;  // until the fault
    std::atomic<int> fetched = 0;

    // A fault lasts once it has begun: with framesLeft at 1 the first fetch succeeds and lowers it
    // to 0, and from then on this is true for the chosen fault.
    bool Fails(Fault now) { return fault == now && framesLeft <= 0; }
} card;

// Keeps the function table as it was after loading. The copy is made on the first call, which must
// come before InsertCard replaces anything; otherwise SendPacket and ReceiveFrame would call
// themselves without end.
const LFFmpegLibrary& RealLibrary() {
    static const LFFmpegLibrary real = (LoadFFmpeg(), ffmpeg);
    return real;
}

// Refuses VAAPI, so a caller gets a device only if it goes on to another type.
int OpenDevice(AVBufferRef** device, AVHWDeviceType type, const char*, AVDictionary*, int) {
    if (type == AV_HWDEVICE_TYPE_VAAPI) return AVERROR(ENODEV);
    const LFFmpegPtr<AVFrame> memory(ffmpeg.av_frame_alloc());
    memory->format = AV_PIX_FMT_GRAY8;
    memory->width = memory->height = 64;
    EXPECT_EQ(ffmpeg.av_frame_get_buffer(memory.get(), 0), 0);
    std::fill_n(memory->buf[0]->data, memory->buf[0]->size, 0);  // an AVHWDeviceContext without a type
    *device = ffmpeg.av_buffer_ref(memory->buf[0]);
    return 0;
}

int SendPacket(AVCodecContext* codec, const AVPacket* packet) {
    // A decoder without a device context passes even during the fault, so decoding on the
    // processor can take over.
    if (codec->hw_device_ctx && card.Fails(Fault::Decoding)) return AVERROR_EXTERNAL;
    return RealLibrary().avcodec_send_packet(codec, packet);
}

int ReceiveFrame(AVCodecContext* codec, AVFrame* frame) {
    const int result = RealLibrary().avcodec_receive_frame(codec, frame);
    // Under the switching fault a frame keeps its ordinary format although the codec has a device,
    // so the reader meets both kinds of frames in one stream.
    if (result == 0 && codec->hw_device_ctx && !card.Fails(Fault::SwitchingToTheProcessor)) {
        // The true format must be saved before CUDA overwrites it: FetchFrame reads it back to
        // learn the size of a sample.
        frame->opaque = reinterpret_cast<void*>(intptr_t{frame->format});
        frame->format = AV_PIX_FMT_CUDA;
        frame->hw_frames_ctx = ffmpeg.av_buffer_ref(codec->hw_device_ctx);
    }
    return result;
}

// Turns three planes into two, with Cb and Cr interleaved. Each chroma row serves two luma rows,
// so it is written twice with the same values.
template <class T>
void JoinPlanes(const AVFrame& from, const AVFrame& to, int shift) {
    const auto row = [](const AVFrame& frame, int plane, int y) {
        return reinterpret_cast<T*>(frame.data[plane] + ptrdiff_t{y} * frame.linesize[plane]);
    };
    for (int y = 0; y < to.height; ++y) {
        const T *const luma = row(from, 0, y), *const cb = row(from, 1, y / 2), *const cr = row(from, 2, y / 2);
        T *const joinedLuma = row(to, 0, y), *const pairs = row(to, 1, y / 2);
        for (int x = 0; x < to.width; ++x) {
            joinedLuma[x] = static_cast<T>(luma[x] << shift);
            // Columns 0, 1, 2, 3 take cb[0], cr[0], cb[1], cr[1]. P010 keeps its ten bits at the
            // top of 16, hence the shift by 6: 1023 becomes 65472.
            pairs[x] = static_cast<T>((x % 2 ? cr : cb)[x / 2] << shift);
        }
    }
}

int FetchFrame(AVFrame* to, const AVFrame* from, int) {
    EXPECT_TRUE(from->hw_frames_ctx) << "FFmpeg would crash";
    if (!from->hw_frames_ctx) return AVERROR(EINVAL);
    if (card.Fails(Fault::Fetching)) return AVERROR(EIO);
    --card.framesLeft;
    ++card.fetched;
    const bool hasBytes = reinterpret_cast<intptr_t>(from->opaque) == AV_PIX_FMT_YUV420P;
    // Format and size must be set before av_frame_get_buffer, which derives the planes from them.
    to->format = hasBytes ? AV_PIX_FMT_NV12 : AV_PIX_FMT_P010;
    to->width = from->width;
    to->height = from->height;
    const int result = ffmpeg.av_frame_get_buffer(to, 0);
    hasBytes ? JoinPlanes<uint8_t>(*from, *to, 0) : JoinPlanes<uint16_t>(*from, *to, 6);
    return result;
}

void InsertCard() {
    RealLibrary();
    auto& library = const_cast<LFFmpegLibrary&>(ffmpeg);
    library.av_hwdevice_ctx_create = OpenDevice;
    library.avcodec_send_packet = SendPacket;
    library.avcodec_receive_frame = ReceiveFrame;
    library.av_hwframe_transfer_data = FetchFrame;
}

struct Seen {
    int64_t time, duration;
    size_t pixels;
    bool operator==(const Seen&) const = default;
};

// Plays the video, with some jumps.
std::vector<Seen> Watch(const std::string& path) {
    std::vector<Seen> all;
    std::thread([&] {  // the main thread doesn't use the card
        LPlainTaskContext task;
        const LMediaSourceRef video = OpenMediaSource(path);
        // The video has 15 frames, so the last round stops at its end, not at the limit of 100.
        // The other rounds leave the decoder in the middle, and one of them jumps back.
        for (const auto [start, frames] : {std::pair(0, 7), {400, 2}, {110, 3}, {250, 100}}) {
            EXPECT_TRUE(video->Seek(start));
            LVideoFrame frame;
            for (int i = 0; i < frames && video->ReadFrame(task, frame); ++i) {
                std::string pixels;
                const LImageFormat& format = frame.image.GetFormat();
                for (int plane = 0; plane < format.PlaneCount(); ++plane)
                    for (int y = 0; y < format.PlaneHeight(plane); ++y)
                        pixels.append(frame.image.Row<char>(y, plane), format.PlaneRowBytes(plane));
                all.push_back({frame.time, frame.duration, std::hash<std::string>()(pixels)});
            }
        }
        EXPECT_TRUE(video->IsAtEnd());
    })
        .join();
    return all;
}

// The picture shows its time in hundredths of a second, so neighbouring frames differ and a
// repeated or skipped one changes the hashes. The quotes around the path are needed for names with
// spaces.
std::string MakeVideo(const std::string& name, const std::string& options) {
    const std::string path = ScratchFolder() + "/" + name;
    RunTool("ffmpeg -v error -f lavfi -i testsrc=s=2560x1440:r=30:d=0.5:decimals=2 -preset ultrafast " + options +
            " '" + path + "'");
    return path;
}

}  // namespace

// Whatever the card does, the video looks as the processor decodes it.
TEST(HardwareDecoder, FailsUnnoticed) {
    InsertCard();
    const struct {
        std::string path;
        std::vector<std::pair<Fault, int>> faults;  // and the number of frames before them
    } videos[] = {
        {MakeVideo("video.mp4", "-pix_fmt yuv420p -g 6 -bf 2"),
         {{Fault::Fetching, 0},
          {Fault::Fetching, 1},
          {Fault::Fetching, 10},
          {Fault::Decoding, 0},
          {Fault::Decoding, 5},
          {Fault::SwitchingToTheProcessor, 0},
          {Fault::SwitchingToTheProcessor, 12}}},
        {MakeVideo("video.ts", "-c:v libx264 -pix_fmt yuv420p -g 6 -bf 2"), {{Fault::Fetching, 6}}},
        {MakeVideo("ten bits.mkv", "-c:v libx265 -x265-params log-level=0:keyint=6 -pix_fmt yuv420p10"),
         {{Fault::Fetching, 6}}},
    };
    for (const auto& [path, faults] : videos) {
        SCOPED_TRACE(path);
        card.fetched = 0;
        const std::vector<Seen> expected = Watch(path);
        EXPECT_EQ(card.fetched, 0) << "the user hasn't enabled it";
        WriteSetting("Settings", "HardwareDecoder", "1");
        EXPECT_EQ(Watch(path), expected);
        // More frames may be fetched than shown, since a jump can decode frames that lie before
        // its target.
        EXPECT_GE(card.fetched, int(expected.size()));
        for (const auto& [fault, frames] : faults) {
            card.fault = fault;
            card.framesLeft = frames;
            EXPECT_EQ(Watch(path), expected) << "fault " << int(fault) << " after " << frames << " frames";
            // Shows that the viewing got as far as the fault; otherwise equal pictures would prove
            // nothing about it.
            EXPECT_LE(card.framesLeft, 0);
        }
        // Both resets are needed before the next video, whose first viewing must run without the
        // card.
        card.fault = Fault::None;
        DeleteSetting("Settings", "HardwareDecoder");
    }
}

// If this machine has a card, it is really used.
TEST(GraphicsCard, DecodesLikeTheProcessor) {
    // This viewing has to come before the setting is written, as it supplies the processor's
    // pictures.
    const std::string path = MakeVideo("video.mp4", "-pix_fmt yuv420p -g 6 -bf 2");
    const std::vector<Seen> expected = Watch(path);
    WriteSetting("Settings", "HardwareDecoder", "1");
    EXPECT_EQ(Watch(path), expected);
    DeleteSetting("Settings", "HardwareDecoder");
}
