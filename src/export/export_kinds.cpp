/*
 * Keeps one constant table of the kinds of exported video, with their texts, dialogs and size
 * estimates, and gives out two views of it. ListExportKinds hands over the whole table in row
 * order, while FindExportKind looks up one kind and falls back to a general entry. Both refer to
 * static data, so what they return stays valid while the program runs and needs no copy.
 */
#include "export/export_kinds.h"

#include <algorithm>

namespace {

using enum LOutputKind;

// The order of the rows matters twice: it is the order of the list of formats, and of two rows
// with the same kind FindExportKind sees just the first. WindowsMedia therefore has its full row
// first, and its second row adds nothing but another entry in the list. Fields that a row leaves
// out keep the defaults of MVExportKind, so a row without isOffered is offered. A size without a
// codec counts for all codecs: 0.005 bytes per pixel make 10,368 bytes for 1920 x 1080 pixels.
constexpr MVExportKind kKinds[] = {
    {.kind = ThreeGp,
     .counter = "exp3gp",
     .encoderText = "Настройки 3GP / пользовательские",
     .dialog = {"Настройки 3GP", ListThreeGpRows, 10086, true},
     .sizes = {{0.01, LCodec::Mpeg4}, {0.02, LCodec::H263}},
     .highestBitrate = 2500},
    {.kind = WindowsMedia,
     .extension = ".asf",
     .counter = "asfwmv",
     .encoderText = "Настройки Windows Media",
     .dialog = {"Настройки Windows Media", ListWindowsMediaRows, 10069, true},
     .sizes = {{0.005}}},
    {.kind = Avi,
     .counter = "expavi",
     .encoderText = "Настройки AVI / пользовательские",
     .dialog = {"Настройки AVI", ListAviRows, 10249, true},
     .sizes = {{0.015}},
     .highestBitrate = 50'000,
     .hasConstantRateOnly = true,
     .canCopy = true},
    {.kind = Dv,
     .counter = "expdv",
     .dialog = {"Настройки кодирования DV", ListDvRows, 10255, true},
     .sizes = {{0.38}}},
    {.kind = Flv,
     .counter = "expflv",
     .encoderText = "Настройки FLV / пользовательские",
     .dialog = {"Настройки FLV"},
     .sizes = {{0.012, LCodec::FlashVideo}, {0.015, LCodec::H264}},
     .highestBitrate = 9000},
    {.kind = Gif,
     .counter = "expgif",
     .encoderText = "Настройки GIF",
     .dialog = {"Настройки кодирования GIF", ListGifRows, 0},
     .sizes = {{0.55}}},
    {.kind = Apng, .counter = "expapng", .dialog = {.listRows = ListFrameRows, .article = 10070}, .sizes = {{0.5}}},
    {.kind = Mkv,
     .counter = "expmkv",
     .encoderText = "Настройки MKV / пользовательские",
     .dialog = {"Настройки MKV"},
     .sizes = {{0.025, LCodec::Vp8}, {0.018, LCodec::H264}, {0.015, LCodec::Mpeg4}},
     .highestBitrate = 50'000,
     .canCopy = true},
    {.kind = Mov,
     .counter = "expmov",
     .encoderText = "Настройки MOV / пользовательские",
     .dialog = {"Настройки MOV кодирования"},
     .sizes = {{0.018, LCodec::H264}, {0.008, LCodec::Mpeg4}},
     .highestBitrate = 50'000,
     .canCopy = true},
    {.kind = Mp4,
     .counter = "expmp4",
     .encoderText = "Настройки MP4 / пользовательские",
     .dialog = {"Настройки MP4 кодирования"},
     .sizes = {{0.0065, LCodec::H265}, {0.02, LCodec::H264}, {0.008, LCodec::Mpeg4}},
     .highestBitrate = 50'000,
     .canCopy = true},
    {.kind = Mpeg,
     .counter = "expmpg",
     .encoderText = "Настройки MPEG",
     .dialog = {"Настройки MPEG", ListMpegRows, 10080, true},
     .sizes = {{0.02, LCodec::Mpeg2}, {0.018, LCodec::Mpeg1}},
     .highestBitrate = 9000,
     .hasConstantRateOnly = true},
    {.kind = Ogg,
     .counter = "expogg",
     .encoderText = "Настройки OGG / пользовательские",
     .dialog = {"Настройки Ogv"},
     .sizes = {{0.025}}},
    {.kind = RealMedia,
     .counter = "exprm",
     .encoderText = "Настройки RM / пользовательские",
     .dialog = {"Настройки RM"},
     .sizes = {{0.025}},
     .highestBitrate = 9000},
    {.kind = Swf,
     .counter = "expswf",
     .encoderText = "Настройки SWF / пользовательские",
     .dialog = {"Настройки SWF"},
     .sizes = {{0.012}},
     .highestBitrate = 9000},
    {.kind = WebM,
     .counter = "expwebm",
     .encoderText = "WEBM, настройки кодирования / пользовательские",
     .dialog = {"Настройки WebM"},
     .sizes = {{0.03, LCodec::Vp8}, {0.06, LCodec::Vp9}}},
    {.kind = WindowsMedia},  // only lists ".wmv"; the rest is in the row above

    // Kinds for discs, and for settings of older versions
    {.kind = M4v, .isOffered = false, .dialog = {"Настройки M4V"}},
    {.kind = Divx, .isOffered = false, .dialog = {"Настройки кодирования DIVX", ListDivxRows, 10282, true}},
    {.kind = Xvid, .isOffered = false, .dialog = {"Настройки кодирования XVID", ListDivxRows, 10283, true}},
    {.kind = Dvd, .isOffered = false, .dialog = {"Настройки DVD видео", ListDvdRows, 10166, true}},
    {.kind = M2ts, .isOffered = false, .dialog = {"Настройки кодирования видео Blu-ray", ListM2tsRows, 10258, true}},
    {.kind = Dpg, .isOffered = false, .dialog = {"Настройки DPG", ListDpgRows, 0, true}},
    {.kind = Amv, .isOffered = false, .dialog = {"Настройки кодирования AMV", ListAmvRows, 10261, true}},
    {.kind = Hls, .isOffered = false, .dialog = {.listRows = ListFrameRows, .article = 10070}},
};

}  // namespace

// The span also contains the rows that aren't offered and both rows of WindowsMedia, so callers
// have to check isOffered themselves and can't treat the kind as a unique key.
std::span<const MVExportKind> ListExportKinds() { return kKinds; }

const MVExportKind& FindExportKind(LOutputKind kind) {
    // It is static because a reference to it is returned. Its kind stays None, by which callers
    // can tell that nothing was found.
    static constexpr MVExportKind kNone{.dialog = {.listRows = ListFrameRows, .article = 10070}};
    const MVExportKind* const found = std::ranges::find(kKinds, kind, &MVExportKind::kind);
    // No row has the kind None, so a search for None ends with the general entry too.
    return found == std::end(kKinds) ? kNone : *found;
}
