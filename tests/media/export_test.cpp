/*
 * Exports short test videos in many containers and picture formats and reads them back, mostly
 * with ffprobe, ffmpeg and ImageMagick, partly with the program's own reader. NumberedVideo puts
 * its frame number and known colours into each frame and Clicks sounds at known times, so
 * WrittenVideo can detect lost, repeated, discoloured or shifted content. A test fills
 * LOutputSettings, attaches sources to an LExportSession, opens the file with
 * BuildAudioConversionChain and runs EncodePump. Export does these steps for tests that need just
 * the finished file.
 */
#include "media/export.h"

#include <cmath>
#include <functional>
#include <random>
#include <span>
#include <sstream>

#include <gmock/gmock.h>

#include "audio/effects/effects.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/settings/settings.h"
#include "imagecodecs/codecs.h"
#include "media/open.h"
#include "media/output/video_plan.h"
#include "media/picture_writers.h"
#include "tests/media/videos.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"
#include "tests/support/videos.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

LPlainTaskContext task;

// Kind and profile are set before SetDefaults runs, and tests change single fields afterwards, so
// that the defaults don't overwrite them.
LOutputSettings Settings(LOutputKind kind) {
    LOutputSettings settings;
    settings.kind = kind;
    settings.profile = "ExportTest";
    settings.SetDefaults();
    return settings;
}

// A written file as FFmpeg's programs see it.
struct WrittenVideo {
    explicit WrittenVideo(const std::string& path);

    std::string video, sound;    // "h264,320,240,75" and "aac,44100,2"
    std::vector<int> numbers;    // of the frames
    int colorError = 0;          // the largest error of any colour
    std::vector<double> clicks;  // milliseconds after the first frame

private:
    void Probe(const std::string& path);
    void ReadPictures(std::string_view pixels);
    void FindClicks(const std::string& file);

    double pictureStart_ = 0;  // seconds, in the file's time
};

// Probe must run first: it finds out whether there is sound, on which the ffmpeg command depends,
// and where the pictures start, which FindClicks subtracts. One ffmpeg run returns the pictures as
// its output and writes the sound to a file beside the video.
WrittenVideo::WrittenVideo(const std::string& path) {
    Probe(path);
    const std::string samples = path + ".f32";
    // Each picture is shrunk to 8 x 2 pixels without averaging, and passthrough keeps ffmpeg from
    // adding or dropping frames. aresample fills a late start or gaps in the sound with silence,
    // so that a sample's position is its time in the file.
    ReadPictures(
        RunTool("ffmpeg -v error -i " + path +
                " -map 0:v -fps_mode passthrough"
                " -vf scale=8:2:flags=neighbor+accurate_rnd+full_chroma_int,format=rgb24 -f rawvideo -" +
                (sound.empty() ? "" : " -map 0:a -af aresample=48000:async=1:first_pts=0 -ac 1 -f f32le " + samples)));
    if (!sound.empty()) FindClicks(samples);
}

void WrittenVideo::Probe(const std::string& path) {
    // The leading line break lets value() find a key on the first line too, while the search still
    // can't match the middle of a longer key.
    const std::string text = "\n" + RunTool(
                                        "ffprobe -v error -count_frames -of flat -show_entries "
                                        "stream=codec_type,codec_name,width,height,nb_read_frames,"
                                        "sample_rate,channels,start_time:format=start_time " +
                                        path);
    // Returns the text after the key without ffprobe's quotation marks, or an empty string if the
    // key is absent.
    const auto value = [&](const std::string& key) {
        const size_t at = text.find("\n" + key + "=");
        const size_t start = at + key.size() + 2;
        std::string found = at == text.npos ? "" : text.substr(start, text.find('\n', start) - start);
        std::erase(found, '"');
        return found;
    };
    // Sound and video may come in either order. A stream number that doesn't exist has an empty
    // codec_type and is passed over.
    for (const std::string stream : {"streams.stream.0.", "streams.stream.1.", "streams.stream.2."}) {
        const auto join = [&](std::initializer_list<const char*> names) {
            std::string joined = value(stream + "codec_name");
            for (const char* const name : names) joined += "," + value(stream + name);
            return joined;
        };
        if (value(stream + "codec_type") == "audio") sound = join({"sample_rate", "channels"});
        if (value(stream + "codec_type") != "video") continue;
        video = join({"width", "height", "nb_read_frames"});
        // ffmpeg counts the decoded sound from the start of the file, so the clicks need the
        // distance from there to the first frame.
        pictureStart_ = std::atof(value(stream + "start_time").c_str()) - std::atof(value("format.start_time").c_str());
    }
}

void WrittenVideo::ReadPictures(std::string_view pixels) {
    // A frame is 8 x 2 pixels of 3 bytes, 48 in all; an incomplete rest is ignored.
    for (size_t frame = 0; frame + 48 <= pixels.size(); frame += 48) {
        const auto* const bytes = reinterpret_cast<const uint8_t*>(pixels.data()) + frame;
        numbers.push_back(0);
        for (int i = 0; i < 8; ++i) {
            // The upper row holds the number in binary, lowest bit on the left: bright cells 0 and
            // 2 give 1 + 4 = 5. Half brightness as the limit tolerates lossy encoding.
            if (bytes[3 * i] >= 128) numbers.back() |= 1 << i;
            for (int channel = 0; channel < 3; ++channel) {
                // The lower row, which starts at byte 24, holds the eight reference colours. They
                // are stored as RRGGBB, so red is shifted by 16, green by 8 and blue by 0.
                const int given = kColors[i] >> (16 - 8 * channel) & 255;
                colorError = std::max(colorError, std::abs(bytes[24 + 3 * i + channel] - given));
            }
        }
    }
}

void WrittenVideo::FindClicks(const std::string& file) {
    const std::string bytes = ReadWholeFile(file).value_or("");
    const std::span<const float> samples(reinterpret_cast<const float*>(bytes.data()), bytes.size() / 4);
    // At 48000 samples a second, i / 48 is in milliseconds. Skipping 4800 samples, 0.1 s, after a
    // hit keeps the rest of the same click from counting again.
    for (size_t i = 0; i < samples.size(); ++i) {
        if (std::abs(samples[i]) < 0.4) continue;
        clicks.push_back(static_cast<double>(i) / 48 - pictureStart_ * 1000);
        i += 4800;
    }
}

// Opens the export without running it, so that tests can change the session before they call
// EncodePump, or drop it. Returns false if the file can't be opened.
bool Open(LExportSession& session, LOutputKind kind, const std::string& path) {
    session.video = MakeCounted<NumberedVideo>(kSize);
    return BuildAudioConversionChain(task, session, MakeCounted<Clicks>(), path, Settings(kind));
}

struct Video {
    LMediaSourceRef pictures = MakeCounted<NumberedVideo>(kSize);
    LSoundSource sound = MakeCounted<Clicks>();
    // Milliseconds; 0 exports the whole length.
    int64_t lengthLimit = 0;
};

// Returns the file's path.
std::string Export(const LOutputSettings& settings, const Video& video = {}) {
    // The name has no extension, so the container must follow from the settings.
    const std::string path = ScratchFolder() + "/video";
    LExportSession session;
    session.video = video.pictures;
    session.lengthLimit = video.lengthLimit;
    EXPECT_TRUE(BuildAudioConversionChain(task, session, video.sound, path, settings));
    EXPECT_EQ(EncodePump(task, session), LResult::Done);
    return path;
}

}  // namespace

// Every kind of file with its default settings.
TEST(ExportKinds, AreReadBack) {
    const struct {
        LOutputKind kind;
        const char *extension, *video, *sound;
        // Rows without a rate keep that of the source. DVD and DV run at 30000 / 1001, so 3 s
        // become 90 frames instead of 75, and AMV at 15 gets 45.
        double rate = kRate;
        int colorError = 2;
    } kinds[] = {
        {LOutputKind::Avi, "avi", "h264,320,240,75", "mp3,44100,2"},
        {LOutputKind::WindowsMedia, "wmv", "wmv2,320,240,75", "wmav2,44100,2"},
        {LOutputKind::Mpeg, "mpg", "mpeg2video,320,240,75", "mp2,48000,2"},
        {LOutputKind::ThreeGp, "3gp", "h263,704,576,75", "aac,44100,1"},
        {LOutputKind::Mp4, "mp4", "h264,320,240,75", "aac,44100,2"},
        {LOutputKind::Mov, "mov", "h264,320,240,75", "aac,44100,2"},
        {LOutputKind::Flv, "flv", "h264,320,240,75", "aac,44100,2"},
        {LOutputKind::Dvd, "vob", "mpeg2video,720,480,90", "ac3,48000,2", 30000 / 1001.0},
        {LOutputKind::Dpg, "dpg", "mpeg1video,320,240,75", "mp2,44100,2"},
        {LOutputKind::Swf, "swf", "flv1,320,240,75", "mp3,44100,2"},
        {LOutputKind::RealMedia, "rm", "rv20,320,240,75", "ac3,44100,2"},
        {LOutputKind::Gif, "gif", "gif,320,240,75", ""},
        {LOutputKind::Dv, "dv", "dvvideo,720,480,90", "pcm_s16le,48000,2", 30000 / 1001.0},
        {LOutputKind::M2ts, "m2ts", "h264,320,240,75", "pcm_bluray,48000,2"},
        {LOutputKind::Hls, "m3u8", "h264,320,240,75", "aac,22050,2"},
        {LOutputKind::Mkv, "mkv", "vp8,320,240,75", "aac,44100,2"},
        {LOutputKind::Ogg, "ogv", "theora,320,240,75", "vorbis,44100,2"},
        {LOutputKind::WebM, "webm", "vp8,320,240,75", "vorbis,44100,2"},
        {LOutputKind::M4v, "m4v", "h264,320,240,75", "aac,44100,2"},
        {LOutputKind::Divx, "divx", "mpeg4,320,240,75", "ac3,44100,2"},
        {LOutputKind::Xvid, "xvid", "mpeg4,320,240,75", "ac3,44100,2"},
        {LOutputKind::Amv, "amv", "amv,128,128,45", "adpcm_ima_amv,22050,1", 15, 4},
        {LOutputKind::Apng, "apng", "apng,320,240,75", ""},
    };
    EXPECT_EQ(std::size(kinds), std::size(kVideoKinds)) << "a kind has no row here";
    for (const auto& [kind, extension, video, sound, rate, colorError] : kinds) {
        SCOPED_TRACE(extension);
        const std::string path = ScratchFolder() + "/video." + extension;
        LExportSession session;
        EXPECT_TRUE(Open(session, kind, path));
        EXPECT_EQ(EncodePump(task, session), LResult::Done);
        EXPECT_NEAR(session.writtenLength, kLength, 3);

        const WrittenVideo written(path);
        EXPECT_EQ(written.video, video);
        EXPECT_EQ(written.sound, sound);
        EXPECT_LE(written.colorError, colorError);
        // The source frame expected in each written frame. The added millisecond keeps a time just
        // short of a frame's start from falling into the frame before: 200 ms give 201 * 25 / 1000
        // = 5, the frame that begins at 200.
        std::vector<int> shown;
        for (int i = 0; TimeOf(i, rate) < kLength; ++i)
            shown.push_back(static_cast<int>((TimeOf(i, rate) + 1) * kRate / 1000));
        EXPECT_EQ(written.numbers, shown);
        const bool isReadable = kind != LOutputKind::Hls;  // HLS files only list others
        // The program's own reader must find the same numbers as ffmpeg.
        EXPECT_EQ(ReadNumbers(OpenMediaSource(path)), isReadable ? shown : std::vector<int>());
        const LMediaSourceRef read = OpenMediaSource(path);
        LVideoFrame picture;
        // Reads two frames on purpose: the time of the second is the length of one frame, since
        // the first begins at 0.
        if (read->ReadFrame(task, picture) && read->ReadFrame(task, picture))
            EXPECT_NEAR(static_cast<double>(picture.time), 1000 / rate, 7);  // GIF counts in hundredths of a second
        if (written.sound.empty()) continue;
        EXPECT_THAT(written.clicks, ElementsAre(DoubleNear(1000, 1), DoubleNear(2000, 1)));
    }
}

TEST(Export, Discs) {
    // Discs' playlists tell when each of their streams begins.
    LOutputSettings bluray = Settings(LOutputKind::M2ts);
    // Milliseconds, added to a start at 600 s: 600 + 61.25 = 661.25 for both streams.
    bluray.m2ts.ptsOffset = 61'250;
    LOutputSettings dvd = Settings(LOutputKind::Dvd);
    dvd.dvd.pal = dvd.dvd.wideScreen = true;
    const std::tuple<LOutputSettings, const char*, const char*> discs[] = {
        {bluray, "stream=id,start_time", "0x1011,661.250000 0x1100,661.250000 "},
        {dvd, "stream=codec_name,width,height,display_aspect_ratio", "mpeg2video,720,576,16:9,"}};
    for (const auto& [settings, what, expected] : discs) {
        std::string found = ProbeVideo(Export(settings), what);
        std::ranges::replace(found, '\n', ' ');
        EXPECT_THAT(found, testing::HasSubstr(expected));
    }
}

// The first pass must not write anything into the file.
TEST(Export, TwoPasses) {
    LOutputSettings settings = Settings(LOutputKind::Dvd);
    settings.dvd.twoPass = true;
    const WrittenVideo video(Export(settings));
    // 3 s at 30000 / 1001 a second. Frames written by the first pass would raise the count.
    EXPECT_EQ(video.video, "mpeg2video,720,480,90");
    EXPECT_EQ(video.numbers.back(), 74);
    EXPECT_THAT(video.clicks, ElementsAre(DoubleNear(1000, 1), DoubleNear(2000, 1)));
}

// Players that play while loading need sound and frames of the same time close together.
TEST(Export, SoundStaysWithItsPictures) {
    for (const LOutputKind kind : {LOutputKind::Mkv, LOutputKind::Flv, LOutputKind::Mpeg, LOutputKind::Avi}) {
        // The packets come in file order, with their decoding times in seconds.
        std::istringstream packets(ProbeVideo(Export(Settings(kind)), "packet=codec_type,dts_time"));
        double picture = 0, ahead = 0;
        for (std::string packet; std::getline(packets, packet);) {
            const double time = std::atof(packet.c_str() + packet.find(',') + 1);
            if (packet.starts_with("video")) picture = time;
            // Compares with the latest video packet before it in the file. A player that has
            // loaded this much has pictures just up to that time, so a larger lead means more
            // sound to hold back.
            if (packet.starts_with("audio")) ahead = std::max(ahead, time - picture);
        }
        EXPECT_LT(ahead, 0.7) << static_cast<int>(kind);
    }
}

TEST(Export, OneChannelIsAsLoudAsTwo) {
    // Reads the converted sound from the session without encoding it, which allows an exact
    // comparison. Two seconds include the click at 1000 ms.
    const auto findLoudest = [](int channels) {
        LOutputSettings settings = Settings(LOutputKind::Mkv);
        settings.container.keepChannels = false;
        settings.container.channels = channels;
        LExportSession session;
        session.video = MakeCounted<NumberedVideo>(kSize);
        // With sound near the peak, clipping could hide a mix that is too loud.
        const LSoundSource quiet = LSoundAmplifyEffect(25).Apply(MakeCounted<Clicks>());
        EXPECT_TRUE(BuildAudioConversionChain(task, session, quiet, ScratchFolder() + "/loud.mkv", settings));
        EXPECT_EQ(session.sound->GetChannels(), channels);
        std::vector<int32_t> samples(static_cast<size_t>(2 * 44100 * channels));
        session.sound->Read(samples.data(), 2 * 44100);
        return std::ranges::max(samples);
    };
    EXPECT_EQ(findLoudest(1), findLoudest(2));
}

// An export that fails or is cancelled leaves no file, and doesn't change an older one.
TEST(Export, StoppedAndFailed) {
    for (const LOutputKind kind : {LOutputKind::Mp4, LOutputKind::Mkv, LOutputKind::Mpeg, LOutputKind::Gif,
                                   LOutputKind::Hls, LOutputKind::Apng}) {
        // Puts an older file in place, runs one export over it and checks that nothing has
        // changed. An export that reports Done is let go, since it has replaced the file as it
        // should.
        const auto expectUntouched = [&](const char* what, const std::function<LResult(LExportSession&)>& write) {
            const std::string folder = ScratchFolder(), path = folder + "/video";
            ASSERT_TRUE(WriteWholeFile(path, "older"));
            {
                // Lives in its own block so that the session is destroyed before the folder is
                // listed. Whatever it leaves behind would show up there.
                LExportSession session;
                if (Open(session, kind, path) && write(session) == LResult::Done) return;
            }
            EXPECT_THAT(FilesIn(folder), ElementsAre("video")) << what << static_cast<int>(kind);
            EXPECT_EQ(ReadWholeFile(path), "older") << what << static_cast<int>(kind);
        };
        // How often the task may be asked before it stops, from right at the start to late in the
        // encoding. Kinds that ask less often may finish first, which the check below allows.
        for (const int questions : {0, 1, 20, 100, 300}) {
            expectUntouched("stopped", [&](LExportSession& session) {
                StoppedTask stopped(questions);
                const LResult result = EncodePump(stopped, session);
                // The file may have been finished before the task was asked for the last time.
                EXPECT_TRUE(result == LResult::Done || (result == LResult::Cancelled && stopped.WasStopped()));
                return result;
            });
        }
        // The file is opened but nothing is encoded, so destroying the session alone must remove
        // what was begun.
        expectUntouched("dropped", [](LExportSession&) { return LResult::Cancelled; });
        // Limits the disk from here to the end of the round, so the cases above run without it.
        const FullDisk full(3000);
        expectUntouched("full", [](LExportSession& session) {
            const LResult result = EncodePump(task, session);
            EXPECT_EQ(result, LResult::Failed);
            EXPECT_EQ(session.videoWriter->GetStatus(), LMediaStatus::DiskFull);
            return result;
        });
    }
    // A device that reports a full disk, a missing folder, and a folder instead of a file. Opening
    // fails, and EncodePump must then report a failure for such a session too.
    for (const char* const path : {"/dev/full", "/nowhere/video.mp4", "/"}) {
        LExportSession session;
        EXPECT_FALSE(Open(session, LOutputKind::Mp4, path)) << path;
        EXPECT_EQ(EncodePump(task, session), LResult::Failed);
    }
}

// Without a suitable graphics card the processor encodes.
TEST(Export, HardwareIsTried) {
    // A stored setting outlasts this test and would affect later ones, so it is deleted at the
    // end. The checks in between use EXPECT, which doesn't leave the test early.
    WriteSetting("Settings", "HardwareEncoder", "1");
    for (const int codec : {LCodec::H264, LCodec::H265}) {
        LOutputSettings settings = Settings(LOutputKind::Mp4);
        settings.container.videoCodec = codec;
        EXPECT_EQ(WrittenVideo(Export(settings, {.sound = {}})).numbers.size(), 75u);
    }
    DeleteSetting("Settings", "HardwareEncoder");
}

// Stored numbers are those of old FFmpeg versions. Today some of them stand for other codecs.
TEST(Export, StoredCodecs) {
    const std::pair<int, const char*> codecs[] = {
        {1, "mpeg1video"}, {2, "mpeg2video"}, {5, "h263"},    {7, "rv20"},       {13, "mpeg4"},  {22, "flv1"},
        {28, "h264"},      {31, "theora"},    {108, "amv"},   {141, "vp8"},      {169, "vp9"},   {1211250229, "hevc"},
        {86017, "mp3"},    {86018, "aac"},    {86019, "ac3"}, {86021, "vorbis"}, {86016, "mp2"}, {65560, "pcm_bluray"}};
    const std::string encoders = RunTool("ffmpeg -hide_banner -encoders");
    for (const auto& [number, name] : codecs) {
        EXPECT_TRUE(CanEncode(number)) << name;
        const std::string encoder = GetEncoderName(number);
        const size_t line = encoders.find(" " + encoder + " ");
        const std::string told = encoders.substr(line, encoders.find('\n', line) - line);
        // ffmpeg lists an encoder with its codec in brackets, as in libx264 with (codec h264), but
        // leaves that out where both names are equal. So either the name or the note must match.
        EXPECT_TRUE(encoder == name || told.find("(codec " + std::string(name) + ")") != told.npos) << told;
    }
    EXPECT_FALSE(CanEncode(0) || CanEncode(4711));
}

TEST(Export, ImageSequences) {
    RegisterImageCodecs();
    // A row's position is its format number, so the order matters. PNG appears as 1 and 5; the
    // Transparency test shows that the first drops alpha and the second keeps it.
    const std::pair<std::string, const char*> formats[] = {{"00075.jpg", "JPEG"}, {"00075.png", "PNG"},
                                                           {"00075.jp2", "JP2"},  {"00075.gif", "GIF"},
                                                           {"00075.tif", "TIFF"}, {"00075.png", "PNG"}};
    int format = 0;
    for (const auto& [last, type] : formats) {
        const LImageSequenceSettings settings = {.format = format++, .size = {160, 120}};
        const std::string folder = ScratchFolder();
        // Occupies the name of the last of the 75 pictures. The cancelled run must leave this file
        // in place, and the finished one must replace it, which its type and size prove.
        ASSERT_TRUE(WriteWholeFile(folder + "/" + last, "older"));
        const auto write = [&](LTaskContext& context) {
            LExportSession session;
            session.video = MakeCounted<NumberedVideo>(kSize);
            EXPECT_TRUE(OpenImageSequence(session, folder, settings));
            return EncodePump(context, session);
        };
        // Stops before all pictures are done; those written so far must be gone again.
        StoppedTask stopped(40);
        EXPECT_EQ(write(stopped), LResult::Cancelled);
        EXPECT_THAT(FilesIn(folder), ElementsAre(last));
        EXPECT_EQ(write(task), LResult::Done);
        EXPECT_EQ(FilesIn(folder).size(), 75u);
        EXPECT_EQ(RunTool("identify -format '%m %w %h' " + folder + "/" + last), type + std::string(" 160 120"));
    }
}

// A half transparent red video. Formats without alpha show it on black.
TEST(Export, Transparency) {
    RegisterImageCodecs();
    // Both kinds of alpha describe the same picture, so the same pixel is expected from either.
    // Colours already multiplied by their alpha would come out too dark if they were multiplied
    // once more.
    const auto video = [](bool premultiplied) {
        LImageBuffer red(PixelBGRA32, 64, 64, premultiplied ? LAlpha::Premultiplied : LAlpha::Straight);
        red.Fill(0x80FF0000);
        return MakeStillImageSource(std::move(red), 100);
    };
    // Prints red, green and alpha of one pixel of the first frame, scaled to 0 to 255 and rounded.
    // Blue is left out.
    const auto pixelOf = [](const std::string& path) {
        return RunTool("ffmpeg -v error -i " + path +
                       " -frames:v 1 -c:v png -f image2pipe - | convert - "
                       "-depth 8 -format '%[fx:int(255*p{9,9}.r+.5)] %[fx:int(255*p{9,9}.g+.5)] "
                       "%[fx:int(255*p{9,9}.a+.5)]' info:");
    };
    for (const int format : {1, 5}) {
        const std::string folder = ScratchFolder();
        LExportSession session;
        session.video = video(false);
        ASSERT_TRUE(OpenImageSequence(session, folder, {.format = format, .size = {64, 64}}));
        EXPECT_EQ(EncodePump(task, session), LResult::Done);
        // On black, 255 * 128 / 255 leaves a red of 128 with full alpha. With alpha kept, red
        // stays 255 beside an alpha of 128.
        EXPECT_EQ(pixelOf(folder + "/00001.png"), format == 1 ? "128 0 255" : "255 0 128");
    }
    const struct {
        LOutputKind kind;
        // GIF pixels are either opaque or transparent, so half transparent red becomes fully
        // opaque red. The 127 of MKV instead of 128 comes from the conversion to YUV and back.
        const char* pixel;
    } videos[] = {{LOutputKind::Apng, "255 0 128"}, {LOutputKind::Mkv, "127 0 255"}, {LOutputKind::Gif, "255 0 255"}};
    for (const auto& [kind, pixel] : videos) {
        for (const bool premultiplied : {false, true}) {
            const std::string path = Export(Settings(kind), {.pictures = video(premultiplied), .sound = {}});
            EXPECT_EQ(pixelOf(path), pixel) << static_cast<int>(kind);
        }
    }
}

// Players expect the colour matrix that belongs to the format, or the one that the file names.
TEST(Export, LargeVideosKeepTheirColors) {
    const std::pair<LOutputKind, int> videos[] = {
        {LOutputKind::Mp4, LCodec::H264},   {LOutputKind::Mp4, LCodec::Mpeg4},
        {LOutputKind::Avi, LCodec::Mpeg4},  {LOutputKind::ThreeGp, LCodec::H263},
        {LOutputKind::Mpeg, LCodec::Mpeg1}, {LOutputKind::WebM, LCodec::Vp8},
        {LOutputKind::Ogg, LCodec::Theora}, {LOutputKind::Swf, LCodec::FlashVideo},
        {LOutputKind::WindowsMedia, 0},     {LOutputKind::RealMedia, LCodec::RealVideo},
    };
    for (const auto& [kind, codec] : videos) {
        SCOPED_TRACE(testing::Message() << "kind " << static_cast<int>(kind) << ", codec " << codec);
        LOutputSettings settings = Settings(kind);
        // The kinds keep their codec in different fields, so it is written to both and the kind
        // decides which one counts. In avi.videoCodec 0 gives MPEG-4, as the streams expected in
        // ReachTheFile show.
        settings.container.videoCodec = settings.mpeg.videoCodec = codec;
        settings.avi.videoCodec = 0;
        // The largest of the standard frame sizes of H.263, which don't include 1280 x 720.
        settings.threeGp.width = 1408;
        settings.threeGp.height = 1152;
        const Video video = {.pictures = MakeCounted<NumberedVideo>(LSize{1280, 720}), .lengthLimit = 100};
        const std::string path = Export(settings, video);
        EXPECT_LE(WrittenVideo(path).colorError, 3);

        LVideoFrame frame;
        // The check above used ffmpeg's conversion to RGB. This one repeats it with the program's
        // own reader, which has to choose the matrix itself.
        ASSERT_TRUE(MakePixelFormatNode(OpenMediaSource(path), PixelBGRA32)->ReadFrame(task, frame));
        // Column 3/16 is the middle of the second of eight cells, 240 at a width of 1280. Row 600
        // lies in the lower half with 720 rows as well as with 1152, so the pixel shows
        // kColors[1].
        const uint32_t green = frame.image.Row<uint32_t>(600)[frame.image.GetWidth() * 3 / 16];
        EXPECT_NEAR(green >> 8 & 255, kColors[1] >> 8 & 255, 3);
    }
}

TEST(Export, AGifShowsWhatStandsStillInOneFrame) {
    LImageBuffer red(PixelBGRA32, 64, 64);
    red.Fill(0xFFFF0000);
    const LMediaSourceRef still = MakeStillImageSource(std::move(red), 2980);  // 90 frames
    const std::string path = Export(Settings(LOutputKind::Gif), {.pictures = still, .sound = {}});
    // One number is printed per frame, so a second frame would add another. 90 frames of 1/30 s
    // are 3 s.
    EXPECT_EQ(RunTool("identify -format '%T ' " + path), "300 ") << "hundredths of a second";
}

TEST(Export, AGifHoldsOnlyWhatChanges) {
    // Hides the kSize of the other tests within this function.
    constexpr LSize kSize{64, 48};
    const std::string path = ScratchFolder() + "/changes.gif";
    const LVideoWriterRef gif =
        CreateGifFile(path, LMediaVideoFormat(LImageFormat(PixelBGRA32, kSize.width, kSize.height), 10), 0);
    std::string expected;
    for (int i = 0; i < 12; ++i) {
        LImageBuffer image(PixelBGRA32, kSize.width, kSize.height);
        for (int y = 0; y < kSize.height; ++y) {
            for (int x = 0; x < kSize.width; ++x) {
                // The left 48 columns hold opaque dark blues, and the rest is transparent. With
                // red that is at most 92 colours, which fits the 256 of a GIF, so the pixels can
                // be compared exactly.
                const uint32_t behind = x < 48 ? 0xFF000000 | static_cast<uint32_t>(x * y % 90) : 0;
                // The square moves 8 pixels a frame. At places 6 and 7 it covers transparent
                // ground, which must become transparent again afterwards, and drawing new pixels
                // over it can't do that.
                const bool isSquare = y < 8 && x / 8 == i % 8;  // the last two places are transparent without it
                image.Row<uint32_t>(y)[x] = isSquare ? 0xFFFF0000 : behind;
            }
        }
        // Must come before WriteFrame, because the image is moved away there.
        for (int y = 0; y < kSize.height; ++y) expected.append(image.Row<char>(y), size_t{4} * kSize.width);
        ASSERT_TRUE(gif->WriteFrame(task, {std::move(image), i * 100, 100}));
    }
    ASSERT_EQ(gif->Finish(task), LResult::Done);
    // coalesce rebuilds the full pictures from the stored changes. Comparing inside EXPECT_TRUE
    // keeps a failure from printing 147456 bytes.
    EXPECT_TRUE(RunTool("convert " + path + " -coalesce -depth 8 bgra:-") == expected);
    // The 12 pictures have 36864 pixels together. Storing the unchanged background again each time
    // would show in the size.
    EXPECT_LT(ReadWholeFile(path)->size(), 12'000);
}

TEST(Export, NoPictureOfAGifComesLate) {
    LOutputSettings settings = Settings(LOutputKind::Gif);
    settings.changeFrameRate = true;
    settings.frameRate = 24;
    const LMediaSourceRef gif = OpenMediaSource(Export(settings));
    int number = 0;
    // A GIF counts in hundredths: frame 1 of 24 a second is due at 41.7 ms, so it must start at 40
    // and not at 50. The count checked afterwards keeps an empty file from passing.
    for (LVideoFrame picture; gif->ReadFrame(task, picture); ++number) EXPECT_LE(picture.time, TimeOf(number, 24));
    EXPECT_GT(number, 2);
}

TEST(Export, AFastGifKeepsItsLength) {
    LOutputSettings settings = Settings(LOutputKind::Gif);
    settings.changeFrameRate = true;
    // A frame lasts 16.7 ms, between one and two hundredths. Rounding all 180 the same way would
    // turn 3 s into 1.8 or 3.6 s.
    settings.frameRate = 60;
    EXPECT_NEAR(std::stod(ProbeVideo(Export(settings), "format=duration")), kLength / 1000.0, 0.03);
}

TEST(Export, FrameRatesAreExact) {
    // Rounded rates must find their exact fraction: 23.98 stands for 24000 / 1001 = 23.976.
    // 30.0001 must go to 30 and not to 30000 / 1001, and 12.5 needs a denominator of 2.
    const std::tuple<double, int, int> rates[] = {{25, 25, 1},          {29.97, 30000, 1001}, {23.98, 24000, 1001},
                                                  {59.94, 60000, 1001}, {30.0001, 30, 1},     {12.5, 25, 2}};
    for (const auto& [rate, numerator, denominator] : rates)
        EXPECT_EQ(GetExactFrameRate(rate), (LRational{numerator, denominator})) << rate;
}

// 0.4 s of a video with an odd size.
TEST(ExportSettings, ReachTheFile) {
    // Each row changes some settings and gives the codec, size, rate, frame count and channels
    // that ffprobe must then report. 400 ms are 10 frames at 25 a second and 5 at 12.5. The source
    // has 321 x 241 pixels: rows that expect 320 x 240 lose the odd column and row, while APNG
    // keeps them.
    const struct {
        LOutputKind kind;
        // A plain function pointer, to which lambdas without captures convert.
        void (*change)(LOutputSettings&);
        const char* streams;
    } videos[] = {
        {LOutputKind::Mp4, [](auto& s) { s.container.videoCodec = LCodec::H265; }, "hevc,320,240,25/1,10 aac,2"},
        {LOutputKind::Mp4, [](auto& s) { s.container.pspMuxer = true; }, "h264,320,240,25/1,10 aac,2"},
        {LOutputKind::Mp4,
         [](auto& s) { s.resize = s.changeFrameRate = true, s.width = 200, s.height = 100, s.frameRate = 12.5; },
         "h264,200,100,25/2,5 aac,2"},
        {LOutputKind::Mkv, [](auto& s) { s.container.videoCodec = LCodec::Vp9; }, "vp9,320,240,25/1,10 aac,2"},
        {LOutputKind::Mp4, [](auto& s) { s.container.keepChannels = false, s.container.channels = 6; },
         "h264,320,240,25/1,10 aac,6"},
        {LOutputKind::Mov,
         [](auto& s) { s.container.keepChannels = s.container.video.useQuality = false, s.container.channels = 1; },
         "h264,320,240,25/1,10 aac,1"},
        {LOutputKind::Flv,
         [](auto& s) { s.container.videoCodec = LCodec::FlashVideo, s.container.audioCodec = LCodec::Mp3; },
         "flv1,320,240,25/1,10 mp3,2"},
        {LOutputKind::Avi, [](auto& s) { s.avi.videoCodec = 0, s.avi.channels = 1; }, "mpeg4,320,240,25/1,10 mp3,1"},
        {LOutputKind::WebM, [](auto& s) { s.container.useAudioQuality = false, s.container.audioBitrate = 32; },
         "vp8,320,240,25/1,10 vorbis,2"},
        {LOutputKind::RealMedia,
         [](auto& s) {
             s.container.useAudioQuality = s.container.keepChannels = false;
             s.container.audioBitrate = 32, s.container.channels = 6;
         },
         "rv20,320,240,25/1,10 ac3,6"},
        {LOutputKind::Avi, [](auto& s) { s.avi.mpeg4.useQuality = false, s.avi.videoCodec = 0; },
         "mpeg4,320,240,25/1,10 mp3,2"},
        {LOutputKind::Mpeg, [](auto& s) { s.mpeg.videoCodec = LCodec::Mpeg1, s.mpeg.audioBitrate = 100; },
         "mpeg1video,320,240,25/1,10 mp2,2"},
        {LOutputKind::ThreeGp,
         [](auto& s) { s.threeGp.videoCodec = LCodec::Mpeg4, s.threeGp.audioCodec = LCodec::Aac; },
         "mpeg4,320,240,25/1,10 aac,2"},
        {LOutputKind::ThreeGp,
         [](auto& s) { s.threeGp.customBitrate = true, s.threeGp.width = 176, s.threeGp.height = 144; },
         "h263,176,144,25/1,10 aac,1"},
        {LOutputKind::Divx, [](auto& s) { s.divx.profile = 0; }, "mpeg4,320,240,25/1,10 ac3,2"},
        {LOutputKind::Apng, [](auto&) {}, "apng,321,241,25/1,10 "},
        {LOutputKind::Gif, [](auto& s) { s.resize = true, s.width = 101, s.height = 75; }, "gif,101,75,25/1,10 "},
    };
    for (const auto& [kind, change, streams] : videos) {
        SCOPED_TRACE(streams);
        LOutputSettings settings = Settings(kind);
        change(settings);
        const std::string path =
            Export(settings, {.pictures = MakeCounted<NumberedVideo>(LSize{321, 241}), .lengthLimit = 400});
        std::string found = ProbeVideo(path, "stream=codec_name,width,height,r_frame_rate,nb_read_frames",
                                       "-count_frames -select_streams v");
        // Asked for separately and appended, so the expected text has the video first whatever the
        // order of streams in the file. Kinds without sound add nothing.
        found += ProbeVideo(path, "stream=codec_name,channels", "-select_streams a");
        std::ranges::replace(found, '\n', ' ');
        EXPECT_THAT(found, testing::StartsWith(streams));
    }
}

// The last frame ends between two milliseconds.
TEST(ExportSettings, DvKeepsItsLastFrame) {
    // At 30000 / 1001 a second, 45 frames last 1501.5 ms. The last one begins at 1468 ms, before
    // the limit of 1500, and must be written.
    const std::string path = Export(Settings(LOutputKind::Dv), {.lengthLimit = 1500});
    EXPECT_EQ(std::stoi(ProbeVideo(path, "stream=nb_read_frames", "-count_frames -select_streams v")), 45);
}

// A square wave that is loud from its first sample, unlike Clicks, whose first click comes after 1
// s. It changes sign every 80 values, which are 40 stereo frames, and so gives about 551 Hz at
// 44100.
class Tone : public Clicks {
public:
    void Read(int32_t* samples, int64_t frames) override {
        for (int64_t i = 0; i < 2 * frames; ++i) samples[i] = i / 80 % 2 ? kPeak16Bit / 2 : -kPeak16Bit / 2;
    }
};

// AVI files can't store the delay of the encoder, which is longest at low rates.
TEST(ExportSettings, SoundBeginsWithTheVideo) {
    for (const int rate : {8000, 11025, 44100}) {
        LOutputSettings settings = Settings(LOutputKind::Avi);
        settings.avi.sampleRate = rate;
        settings.avi.audioBitrate = 64;
        const std::string path = Export(settings, {.sound = MakeCounted<Tone>(), .lengthLimit = 1000});
        RunTool("ffmpeg -v error -i " + path + " -ac 1 -ar 8000 -f f32le " + path + ".f32");
        const std::string bytes = ReadWholeFile(path + ".f32").value_or("");
        const std::span<const float> samples(reinterpret_cast<const float*>(bytes.data()), bytes.size() / 4);
        const auto loud = std::ranges::find_if(samples, [](float sample) { return std::abs(sample) > 0.2; });
        // The allowed delay is 600 samples at the file's rate: 75 ms at 8000 and 13 at 44100. A
        // silent file fails as well, since loud is then the end, near 1000 ms.
        EXPECT_LT((loud - samples.begin()) * 1000 / 8000, 600'000 / rate) << "milliseconds at " << rate;
    }
}

// Frames in which nothing moves may be left out, but never two in a row.
TEST(ExportSettings, VariableFrameRates) {
    for (const LOutputKind kind : {LOutputKind::Mp4, LOutputKind::Mov, LOutputKind::Mkv, LOutputKind::WebM,
                                   LOutputKind::Flv, LOutputKind::Avi}) {
        SCOPED_TRACE(static_cast<int>(kind));
        const std::string path = ScratchFolder() + "/video";
        LImageBuffer image;
        ASSERT_TRUE(image.Create(LImageFormat(PixelBGRA32, 64, 48)));
        LExportSession session;
        session.video = MapFrameRate(MakeStillImageSource(std::move(image), 1000), 25);
        session.isVariable = true;
        ASSERT_TRUE(BuildAudioConversionChain(task, session, MakeCounted<Clicks>(), path, Settings(kind)));
        ASSERT_EQ(EncodePump(task, session), LResult::Done);
        const std::string frames = ProbeVideo(path, "stream=nb_read_frames", "-count_frames -select_streams v");
        // Of 25 equal frames, numbers 0, 2 and so on up to 24 remain if every second one is left
        // out, which makes 13. AVI keeps them all, because it stores one fixed rate instead of a
        // time for each frame.
        EXPECT_EQ(std::stoi(frames), kind == LOutputKind::Avi ? 25 : 13);
        EXPECT_NEAR(std::stod(ProbeVideo(path, "format=duration")), 1, 0.2);  // FLV adds the encoder's delay
    }
}

// Noise, which no codec can compress, so that each frame takes all the room it may.
class NoisyVideo : public NumberedVideo {
public:
    using NumberedVideo::NumberedVideo;
    // Adds noise to the frame of the base class and passes on its end or failure. Flipping the
    // lower five bits changes a channel by at most 31 and leaves alpha alone. The generator keeps
    // its default seed, so runs can be repeated.
    bool ReadFrame(LTaskContext& context, LVideoFrame& frame, uint32_t timeoutMs) override {
        if (!NumberedVideo::ReadFrame(context, frame, timeoutMs)) return false;
        for (int y = 0; y < format_.GetHeight(); ++y) {
            for (int x = 0; x < format_.GetWidth(); ++x) frame.image.Row<uint32_t>(y)[x] ^= random_() & 0x1F1F1F;
        }
        return true;
    }

private:
    std::minstd_rand random_;
};

// Computed from the packets, since containers only repeat what the encoder was asked for.
TEST(ExportSettings, BitratesAndKeyFrames) {
    // Static, so that the lambdas below can use it without a capture and still convert to function
    // pointers. With a key frame every 20 pictures, 75 pictures have them at 0, 20, 40 and 60.
    static constexpr LVideoQuality kTyped = {.useQuality = false, .bitrate = 900, .keyFrameInterval = 20};
    const struct {
        LOutputKind kind;
        void (*change)(LOutputSettings&);
        // The rates are in kbit/s, and a sound rate of 0 isn't checked.
        int video, sound, keyFrames;
    } videos[] = {
        {LOutputKind::Mp4, [](auto& s) { s.container.video = kTyped; }, 900, 0, 4},
        {LOutputKind::Avi, [](auto& s) { s.avi.mpeg4 = kTyped, s.avi.videoCodec = 0, s.avi.audioBitrate = 96; }, 900,
         96, 4},
        {LOutputKind::Mpeg, [](auto& s) { s.mpeg.averageBitrate = 2000, s.mpeg.audioBitrate = 64; }, 2000, 64, 7},
        {LOutputKind::Dvd, [](auto& s) { s.dvd.averageBitrate = 3000, s.dvd.audioBitrate = 224; }, 3000, 224, 5},
    };
    for (const auto& [kind, change, video, sound, keyFrames] : videos) {
        SCOPED_TRACE(static_cast<int>(kind));
        LOutputSettings settings = Settings(kind);
        change(settings);
        const std::string path = Export(settings, {.pictures = MakeCounted<NoisyVideo>(kSize)});
        std::istringstream packets(ProbeVideo(path, "packet=codec_type,size,flags"));
        double videoBits = 0, soundBits = 0;
        int keys = 0;
        for (std::string packet; std::getline(packets, packet);) {
            const size_t comma = packet.find(',');
            if (comma == packet.npos) continue;
            // The size follows the first comma, and atof stops at the next one.
            const double bits = 8 * std::atof(packet.c_str() + comma + 1);
            (packet.starts_with("video") ? videoBits : soundBits) += bits;
            // ffprobe marks key frames with a K among the flags.
            keys += packet.starts_with("video") && packet.find('K') != packet.npos;
        }
        // Bits per millisecond are kbit/s: 2,700,000 bits in 3000 ms are 900. The sound must keep
        // closer to its rate than the video.
        EXPECT_NEAR(videoBits / kLength, video, video * 0.2);
        if (sound > 0) EXPECT_NEAR(soundBits / kLength, sound, sound * 0.05);
        EXPECT_EQ(keys, keyFrames);
    }
}

TEST(ExportSettings, HalfOfTheRowsAtATime) {
    const struct {
        LOutputKind kind;
        void (*change)(LOutputSettings&);
        // The order of the fields and the frame rate. Here tt means interlaced with the top field
        // first, which isn't expected at the film rate of 24000 / 1001.
        const char* stream;
    } videos[] = {
        {LOutputKind::Dvd, [](auto& s) { s.dvd.interlaced = true; }, "tt,30000/1001"},
        {LOutputKind::M2ts, [](auto& s) { s.m2ts.frameRateIndex = 1; }, "progressive,24000/1001"},
        {LOutputKind::M2ts, [](auto& s) { s.m2ts.frameRateIndex = 4; }, "tt,30000/1001"},
    };
    for (const auto& [kind, change, stream] : videos) {
        LOutputSettings settings = Settings(kind);
        change(settings);
        const std::string path = Export(settings, {.sound = {}, .lengthLimit = 400});
        EXPECT_THAT(ProbeVideo(path, "stream=field_order,r_frame_rate", "-select_streams v"),
                    testing::StartsWith(stream));
    }
}

// The sound may be longer than the video.
TEST(Export, SoundOutlastsThePictures) {
    const std::string path = ScratchFolder() + "/video.mkv";
    LExportSession session;
    ASSERT_TRUE(Open(session, LOutputKind::Mkv, path));
    // Otherwise the export stops with the pictures after 3 s. The 10 s expected below are the
    // length of the sound.
    session.endWithVideo = false;
    EXPECT_EQ(EncodePump(task, session), LResult::Done);
    EXPECT_NEAR(std::stod(ProbeVideo(path, "format=duration")), 10, 0.1);
}

// Frames that are stored bottom-up.
TEST(Export, BottomUpPictures) {
    LImageFormat format(PixelBGRA32, 64, 64);
    format.SetBottomUp(true);
    LImageBuffer image(format);
    // In a bottom-up image row 0 is the lowest, so the white half is at the bottom when shown.
    for (int y = 0; y < 64; ++y) std::fill_n(image.Row<uint32_t>(y), 64, y < 32 ? 0xFFFFFFFF : 0xFF000000);
    const std::string path =
        Export(Settings(LOutputKind::Mkv), {.pictures = MakeStillImageSource(std::move(image), 100), .sound = {}});
    // Shrinks the frame to one gray byte for each half. The upper one must be dark and the lower
    // one bright; a video turned upside down would swap them.
    const std::string pixels =
        RunTool("ffmpeg -v error -i " + path + " -frames:v 1 -vf scale=1:2:flags=area,format=gray -f rawvideo -");
    EXPECT_TRUE(pixels.size() == 2 && !(pixels[0] & 0x80) && pixels[1] & 0x80);
}
