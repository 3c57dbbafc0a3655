/*
 * Encodes subtitles as pictures or text, depending on what the container accepts. The constructor
 * chooses and opens an encoder, and the status becomes Working if that succeeds, which Encode
 * relies on. Encode then turns each entry into at most one packet: DVD subtitles are built by
 * EncodeSubpictureUnit, while text is wrapped in an ASS event and passed to FFmpeg. Times are in
 * milliseconds throughout.
 */
#include "media/ffmpeg/subtitle_encoder.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "corelib/text/format.h"
#include "media/subpicture.h"

namespace {

constexpr const char* kPictureEncoders[] = {"dvdsub"};
// The order is the order of preference, as FindEncoderFor returns the first encoder that the
// container accepts.
constexpr const char* kTextEncoders[] = {"subrip", "mov_text", "webvtt", "ass"};
constexpr const char* kStyledTextEncoders[] = {"ass", "mov_text", "webvtt"};

// All text encoders of FFmpeg need this ASS header.
constexpr char kTextHeader[] =
    "[Script Info]\r\nScriptType: v4.00+\r\nPlayResX: 384\r\nPlayResY: 288\r\n\r\n"
    "[V4+ Styles]\r\nFormat: Name, Fontname, Fontsize, PrimaryColour, SecondaryColour, OutlineColour, BackColour, "
    "Bold, Italic, Underline, StrikeOut, ScaleX, ScaleY, Spacing, Angle, BorderStyle, Outline, Shadow, Alignment, "
    "MarginL, MarginR, MarginV, Encoding\r\n"
    "Style: Default,Arial,16,&Hffffff,&Hffffff,&H0,&H0,0,0,0,0,100,100,0,0,1,1,0,2,10,10,10,0\r\n\r\n"
    "[Events]\r\nFormat: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\r\n";

LFFmpegPtr<AVCodecContext> FindEncoderFor(std::span<const char* const> names, const AVOutputFormat& container) {
    for (const char* const name : names) {
        // A context that isn't returned is freed at the end of its round.
        LFFmpegPtr<AVCodecContext> encoder = FindEncoder(name);
        if (!encoder) continue;
        // The answer is negative if the container can't tell. Such containers only support images.
        const int answer = ffmpeg.avformat_query_codec(&container, encoder->codec_id, FF_COMPLIANCE_NORMAL);
        if (answer > 0 || (answer < 0 && encoder->codec_id == AV_CODEC_ID_DVD_SUBTITLE)) return encoder;
    }
    return nullptr;
}

}  // namespace

LSubtitleEncoder::LSubtitleEncoder(const LSubtitleEncoding& encoding, const AVOutputFormat& container)
    : encoding_(encoding) {
    if (encoding.kind == LSubtitleEncoding::Text) encoder_ = FindEncoderFor(kTextEncoders, container);
    if (encoding.kind == LSubtitleEncoding::StyledText) encoder_ = FindEncoderFor(kStyledTextEncoders, container);
    // Also reached if the container takes none of the text formats. Entries then need an image to
    // be written.
    if (!encoder_) encoder_ = FindEncoderFor(kPictureEncoders, container);
    if (!encoder_) return;
    encoder_->time_base = {1, 1000};
    if (encoder_->codec_id != AV_CODEC_ID_DVD_SUBTITLE) {
        // The memory must come from av_malloc because FFmpeg frees it together with the context.
        auto* const header = static_cast<uint8_t*>(ffmpeg.av_malloc(sizeof(kTextHeader)));
        if (!header) return;
        std::memcpy(header, kTextHeader, sizeof(kTextHeader));
        encoder_->subtitle_header = header;
        // The size leaves out the terminating zero, although it is copied, too.
        encoder_->subtitle_header_size = sizeof(kTextHeader) - 1;
    }
    // Opening comes after the header is set, since the text encoders parse it while they are
    // opened.
    if (OpenEncoder(*encoder_, "", container)) status_ = LMediaStatus::Working;
}

bool LSubtitleEncoder::Encode(const LSubtitleEntry& entry, const LTakePacket& take) {
    // Entries that are left out, here or for lack of content, return true so that the caller goes
    // on with the next one.
    if (entry.duration < 0) return true;
    std::string bytes = encoder_->codec_id == AV_CODEC_ID_DVD_SUBTITLE ? EncodePicture(entry) : EncodeText(entry);
    if (bytes.empty()) return true;
    const LFFmpegPtr<AVPacket> packet(ffmpeg.av_packet_alloc());
    if (!packet) return false;
    // The packet merely points into the local string and has no buffer of its own. `take` must
    // therefore write or copy the data before it returns.
    packet->data = reinterpret_cast<uint8_t*>(bytes.data());
    packet->size = static_cast<int>(bytes.size());
    packet->pts = packet->dts = entry.start;
    packet->duration = entry.duration;
    packet->flags = AV_PKT_FLAG_KEY;
    return take(*packet);
}

std::string LSubtitleEncoder::EncodePicture(const LSubtitleEntry& entry) const {
    // Menus pass a duration of 0 in place of their own. Without an image the result is empty, and
    // Encode skips the entry.
    return entry.image ? EncodeSubpictureUnit(*entry.image, entry.position, encoding_.isMenu ? 0 : entry.duration) : "";
}

std::string LSubtitleEncoder::EncodeText(const LSubtitleEntry& entry) {
    if (entry.text.empty()) return {};
    // Builds the fields of an ASS event up to its text, so the first entry "Hello" becomes
    // "0,0,Default,,0,0,0,,Hello". The leading number counts the events.
    std::string line = FormatString("%d,0,Default,,0,0,0,,", order_++);
    for (const char letter : entry.text) {
        // An event has to stay on one line, so breaks are written as the ASS code \N. Dropping the
        // carriage return turns "a\r\nb" into "a\Nb".
        if (letter == '\n')
            line += "\\N";
        else if (letter != '\r')
            line += letter;
    }
    AVSubtitleRect rectangle = {};
    rectangle.type = SUBTITLE_ASS;
    rectangle.ass = line.data();
    AVSubtitleRect* rectangles[] = {&rectangle};
    AVSubtitle subtitle = {};
    // The start time stays 0, as FFmpeg demands; the real start is in the packet.
    subtitle.end_display_time = static_cast<uint32_t>(entry.duration);
    subtitle.num_rects = 1;
    subtitle.rects = rectangles;
    // Leaves room for markup that the encoder adds: a line of 50 bytes gets 1124.
    std::string bytes(2 * line.size() + 1024, '\0');
    const int size = ffmpeg.avcodec_encode_subtitle(encoder_.get(), reinterpret_cast<uint8_t*>(bytes.data()),
                                                    static_cast<int>(bytes.size()), &subtitle);
    // A negative size is an error code. It becomes an empty string, which Encode treats like an
    // entry without text.
    bytes.resize(static_cast<size_t>(std::max(size, 0)));
    return bytes;
}
