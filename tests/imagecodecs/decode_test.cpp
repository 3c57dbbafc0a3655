// Image files written by ImageMagick and netpbm, in every variant of each format. We must read the same pixels as
// ImageMagick.
#include <fstream>

#include <gmock/gmock.h>
#include <sys/resource.h>

#include "corelib/files/bytes.h"
#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/text/format.h"
#include "imagecodecs/codecs.h"
#include "imagecodecs/webp_frames.h"
#include "imaging/files/image_file.h"
#include "imaging/ops/scale.h"
#include "tests/imagecodecs/images.h"
#include "tests/support/images.h"
#include "tests/support/scratch.h"

namespace {

// Limits the memory to half a gigabyte more than is in use.
class LittleMemory {
public:
    LittleMemory() {
        getrlimit(RLIMIT_AS, &before_);
        // The first number in statm is the process's total size in pages, the same address space
        // that RLIMIT_AS limits. With pages of 4096 bytes, a process of 100,000 pages gets
        // 409,600,000 + 536,870,912 bytes.
        rlim_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        // Only the soft limit goes down. The hard one stays, because an ordinary process couldn't
        // raise it again and the destructor could then not restore the old limits.
        const rlimit limit = {pages * 4096 + (512 << 20), before_.rlim_max};
        setrlimit(RLIMIT_AS, &limit);
    }
    ~LittleMemory() { setrlimit(RLIMIT_AS, &before_); }

private:
    rlimit before_;
};

struct WrittenFile {
    const char *how, *name;  // arguments of ImageMagick, or a command of netpbm
    // The largest difference from the expected pixels that is accepted; 0 asks for the same
    // pixels.
    int tolerance = 0;
};
// A prefix such as bmp3: picks the format that ImageMagick writes and isn't part of the file's
// name. Several of these files are also the sources of the netpbm commands below.
constexpr WrittenFile kByImageMagick[] = {
    {"-type TrueColor", "color.pcx"},
    {"", "alpha.pcx"},
    {"+dither -colors 40 -type Palette", "palette.pcx"},
    {"-colorspace gray -compress none", "text.pgm"},
    {"-compress none", "text.ppm"},
    {"-colorspace gray", "bytes.pgm"},
    {"", "bytes.ppm"},
    {"+dither -colors 14", "few.ppm"},
    {"+dither -colors 7", "seven.ppm"},
    {"-depth 16 -blur 3", "deep.ppm", 1},
    {"-depth 16 -colorspace gray", "deep.pgm", 1},
    {"-depth 16 -compress none", "deeptext.pnm", 1},
    {"-type TrueColor", "color.ras"},
    {"+dither -colors 40 -type Palette", "palette.ras"},
    {"-type TrueColor -compress none", "color.tga"},
    {"-type TrueColor -compress RLE", "packed.tga"},
    {"", "alpha.tga"},
    {"+dither -colors 40 -type Palette", "palette.tga"},
    {"-colorspace gray", "grey.tga"},
    {"-type TrueColor", "color.psd"},
    {"-type TrueColor -compress none", "plain.psd"},
    {"", "alpha.psd"},
    {"-colorspace gray", "grey.psd"},
    {"-colorspace CMYK", "cmyk.psd", 2},
    {"-depth 16", "deep.psd", 1},
    {"-type TrueColor", "bmp2:core.bmp"},
    {"-type TrueColor", "bmp3:color.bmp"},
    {"", "alpha.bmp"},
    {"+dither -colors 200 -type Palette", "bmp3:palette.bmp"},
    {"+dither -colors 14 -type Palette", "bmp3:few.bmp"},
    {"+dither -colors 40 -type Palette -compress RLE", "bmp3:packed.bmp"},
    {"-define bmp:subtype=RGB565", "565.bmp", 1},
    {"-define bmp:subtype=RGB555", "555.bmp", 1},
    {"-define webp:lossless=true -define webp:exact=true", "alpha.webp"},
    {"-colorspace RGB", "light.png", 1},
};
// The order matters, as a command may read what an earlier one wrote: bytes.pgm becomes bytes.pbm,
// and that becomes text.pbm and mono.wbmp.
constexpr WrittenFile kByNetpbm[] = {
    {"pgmtopbm bytes.pgm", "bytes.pbm"},
    {"pnmtoplainpnm bytes.pbm", "text.pbm"},
    {"pamdepth 100 bytes.ppm", "hundred.ppm", 1},
    {"ppmtopcx -24bit bytes.ppm", "netpbm.pcx"},
    {"ppmtopcx bytes.pbm", "mono.pcx"},
    {"ppmtopcx few.ppm", "planes.pcx"},
    {"ppmtopcx seven.ppm", "seven.pcx"},
    {"ppmtopcx -packed few.ppm", "few.pcx"},
    {"pnmtorast -rle bytes.ppm", "packed.ras"},
    {"pnmtorast -rle bytes.pgm", "packedgrey.ras"},
    {"pnmtorast -rle bytes.pbm", "packedmono.ras"},
    {"pnmtorast -standard bytes.pbm", "mono.ras"},
    {"pamtotga -cmap -name=x few.ppm", "netpbm.tga"},
    {"pamtotga -mono bytes.pgm", "netpbmgrey.tga"},
    {"ppmtobmp -os2 few.ppm", "os2.bmp"},
    {"ppmtobmp -bpp 1 bytes.pbm", "mono.bmp"},
    {"pbmtowbmp bytes.pbm", "mono.wbmp"},
};

class Decode : public testing::Test {
protected:
    static void SetUpTestSuite() { RegisterImageCodecs(); }

    const std::string folder = ScratchFolder() + "/";
};

}  // namespace

TEST_F(Decode, WhatOthersWrote) {
    std::vector<std::pair<std::string, std::string>> wanted;
    std::vector<std::pair<std::string, int>> files;
    std::string commands = "cd " + folder + " && exec 2>/dev/null";
    for (const WrittenFile& file : kByImageMagick) {
        wanted.emplace_back(file.how, file.name);
        const std::string name = file.name;
        // Without a colon find returns npos, and npos + 1 wraps to 0, so the whole name stays. For
        // bmp3:few.bmp it's 5, which leaves few.bmp.
        files.emplace_back(name.substr(name.find(':') + 1), file.tolerance);
    }
    for (const WrittenFile& file : kByNetpbm) {
        commands += FormatString(" && %s >%s", file.how, file.name);
        files.emplace_back(file.name, file.tolerance);
    }
    // These files have to exist before the netpbm commands run, since those read bytes.ppm,
    // bytes.pgm, few.ppm and seven.ppm.
    WriteImages("37x23", folder, wanted);
    RunTool(commands);

    // ImageMagick has faults of its own here: it loses the end of packed raster files, swaps black and white,
    // and expects a white background below merged images, which it writes without.
    std::vector<std::string> readable;
    commands = "exec 2>/dev/null; cd " + folder;
    for (const auto& [name, tolerance] : files) {
        const std::string reader = name.ends_with(".ras") ? "rasttopnm " : name == "mono.pcx" ? "pcxtoppm " : "";
        if (!reader.empty()) commands += " && " + reader + name + " >" + name + ".pnm";
        readable.push_back(folder + name + (!reader.empty() ? ".pnm" : name == "alpha.psd" ? "[1]" : "[0]"));
    }
    RunTool(commands);
    const std::string expected = ReadImages(readable);
    constexpr size_t kImageBytes = 37 * 23 * 4;
    // The pixels of all files come back as one string, 37 × 23 × 4 = 3404 bytes for each, in the
    // order of files. A single missing image would shift all later ones, so the length is checked
    // before the string is cut up.
    ASSERT_EQ(expected.size(), files.size() * kImageBytes);
    for (size_t i = 0; i < files.size(); ++i) {
        const auto& [name, tolerance] = files[i];
        LImageBuffer image;
        EXPECT_TRUE(LoadImageFile(image, folder + name)) << name;
        EXPECT_EQ(image.GetWidth(), 37) << name;
        EXPECT_LE(LargestDifference(Pixels(image), expected.substr(i * kImageBytes, kImageBytes)), tolerance) << name;
    }
}

TEST_F(Decode, PhotosStandUpright) {
    WriteImages("8x4", folder, {{"-quality 100", "a.webp"}});
    const char facts[] =
        "MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\5\0\0\0\0\0";  // orientation: mirrored and turned by 90 degrees
    // The bytes contain zeros, so the length is given. sizeof also counts the zero that ends the
    // literal, which makes it part of the file.
    ASSERT_TRUE(WriteWholeFile(folder + "facts", std::string(facts, sizeof facts)));
    RunTool("webpmux -set exif " + folder + "facts " + folder + "a.webp -o " + folder + "b.webp 2>&1");
    LImageBuffer image;
    ASSERT_TRUE(LoadImageFile(image, folder + "b.webp"));
    // -transpose swaps rows and columns, so the 8x4 picture must come out as 4x8.
    EXPECT_LE(LargestDifference(Pixels(image), ReadImages({folder + "a.webp -transpose"})), 1);
}

// Photos that are shown small are decoded to a smaller image.
TEST_F(Decode, SmallerPhotos) {
    WriteImages("640x480", folder, {{"-blur 0x4 -quality 95", "a.jpg"}});
    const std::string photo = *ReadWholeFile(folder + "a.jpg");
    const char turned[] =
        "\xFF\xE1\0\x22"
        "Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0";
    // The block goes right behind the first two bytes, the marker that starts a JPEG file. Here
    // the literal's closing zero is left out.
    ASSERT_TRUE(WriteWholeFile(folder + "turned.jpg",
                               photo.substr(0, 2) + std::string(turned, sizeof turned - 1) + photo.substr(2)));
    // A JPEG can be decoded at a half, a quarter or an eighth of its size, and the smallest one
    // that still covers shown is wanted. 640x480 halves to 320x240, enough for 320x200 but not for
    // a width of 321, which takes the whole photo. An eighth, 80x60, is the least even for 1x1.
    // The turned photo counts as 480x640: for 110x150 a quarter, 120x160, is enough, and an
    // eighth, 60x80, isn't.
    const struct {
        const char* name;
        LSize shown, decoded, whole;
    } cases[] = {{"a.jpg", {320, 200}, {320, 240}, {640, 480}},
                 {"a.jpg", {321, 200}, {640, 480}, {640, 480}},
                 {"a.jpg", {1, 1}, {80, 60}, {640, 480}},
                 {"turned.jpg", {110, 150}, {120, 160}, {480, 640}}};
    for (const auto& c : cases) {
        LPlainTaskContext task;
        LImageBuffer image, all, scaled;
        LSize whole;
        ASSERT_EQ(LoadSmallerImageFile(task, image, folder + c.name, c.shown, whole), LResult::Done);
        EXPECT_EQ(image.GetSize(), c.decoded);
        EXPECT_EQ(whole, c.whole);
        ASSERT_TRUE(LoadImageFile(all, folder + c.name) && ScaleTo(all, scaled, c.decoded, false));
        EXPECT_LE(LargestDifference(Pixels(image), Pixels(scaled)), 12) << c.name << " " << c.shown.width;
    }
}

TEST_F(Decode, MovingWebpShowsItsFirstFrame) {
    // The second image is the negative of the first, so showing the wrong frame would give a large
    // difference.
    const std::string lossless = "-define webp:lossless=true '(' +clone -negate ')'";
    for (const std::string name : {"a.webp", "alpha.webp"}) {
        WriteImages("8x4", folder, {{lossless, name}});
        LImageBuffer image;
        ASSERT_TRUE(LoadImageFile(image, folder + name));
        EXPECT_LE(LargestDifference(Pixels(image), ReadImages({folder + name + "[0]"})), 1);
    }
    WriteImages("8x4", folder, {{"-define webp:lossless=true", "still.webp"}});
    // The first frame lies 2 to the right and 4 down, so the 8x4 picture needs a canvas of 10x8.
    // -splice adds the same two columns and four rows, transparent, to the expected picture.
    RunTool("cd " + folder + " && webpmux -frame still.webp +9+2+4 -frame still.webp +9 -o part.webp 2>&1");
    LImageBuffer image;
    ASSERT_TRUE(LoadImageFile(image, folder + "part.webp"));
    EXPECT_LE(LargestDifference(Pixels(image), ReadImages({folder + "still.webp -background none -splice 2x4"})), 1);

    std::string wide = *ReadWholeFile(folder + "part.webp");
    // The width is stored in three bytes with the lowest first, so 0x20 here adds 0x200000 =
    // 2,097,152 columns. Such an image must be refused.
    wide[26] = 0x20;  // the highest byte of its width
    ASSERT_TRUE(WriteWholeFile(folder + "wide.webp", wide));
    EXPECT_FALSE(LoadImageFile(image, folder + "wide.webp"));
}

// The profile of phones with strong colours.
TEST_F(Decode, ProfilesAreFollowedInAllFormats) {
    const struct {
        const char* name;
        std::vector<int> values;  // as fractions of 65536, but for the curve
    } tags[] = {{"wtpt", {63190, 65536, 54061}},
                {"rXYZ", {33759, 15807, -69}},
                {"gXYZ", {19135, 45367, 2746}},
                {"bXYZ", {10296, 4363, 51385}},
                {"rTRC", {}},
                {"gTRC", {}},
                {"bTRC", {}}};
    std::string list, content;
    // Tags begin behind the header of 128 bytes, the count of 4 and 7 entries of 12, at 128 + 4 +
    // 84 = 216. Each entry holds a name, an offset and a size.
    const auto start = static_cast<uint32_t>(128 + 4 + std::size(tags) * 12);
    for (const auto& [name, values] : tags) {
        // An empty list of values marks a curve, which is complete with its 16 bytes. An XYZ tag
        // gets 8 bytes here and 3 × 4 from the loop, 20 in all. Both sizes are multiples of four,
        // so each tag starts at one.
        std::string tag(values.empty() ? "curv\0\0\0\0\0\0\0\1\2\x33\0\0" : "XYZ \0\0\0\0", values.empty() ? 16 : 8);
        for (const int value : values) AppendBig(tag, static_cast<uint32_t>(value), 4);
        list += name;
        // The offset has to be taken before the tag is added to content. The first four tags are
        // at 216, 236, 256 and 276, and the first curve is at 296.
        AppendBig(list, start + static_cast<uint32_t>(content.size()), 4);
        AppendBig(list, static_cast<uint32_t>(tag.size()), 4);
        content += tag;
    }
    std::string profile;
    AppendBig(profile, start + static_cast<uint32_t>(content.size()), 4);
    profile +=
        std::string("\0\0\0\0\2\x10\0\0mntrRGB XYZ ", 20) + std::string(12, '\0') + "acsp" + std::string(28, '\0');
    for (const uint32_t value : {63190u, 65536u, 54061u}) AppendBig(profile, value, 4);
    // 80 bytes are filled so far. The rest of the header is zeros, and the count must begin at
    // exactly 128, or the offsets are wrong.
    profile.resize(128);
    AppendBig(profile, static_cast<uint32_t>(std::size(tags)), 4);
    ASSERT_TRUE(WriteWholeFile(folder + "phone.icc", profile + list + content));

    const std::string with = "-define webp:lossless=true -profile " + folder + "phone.icc";
    WriteImages("24x16", folder, {{"", "plain.png"}, {with, "a.png"}, {with, "a.psd"}, {with, "a.webp"}});
    LImageBuffer plain, image;
    ASSERT_TRUE(LoadImageFile(plain, folder + "plain.png") && LoadImageFile(image, folder + "a.png"));
    const std::string expected = Pixels(image);
    // A clear difference from the plain picture shows that the profile had an effect. If it were
    // ignored in all formats, the comparisons below would pass as well.
    EXPECT_GT(LargestDifference(expected, Pixels(plain)), 20);
    for (const char* name : {"a.psd", "a.webp"}) {
        ASSERT_TRUE(LoadImageFile(image, folder + name));
        EXPECT_LE(LargestDifference(Pixels(image), expected), 1) << name;
    }

    // The profile is set for the whole file after its frames were joined, so a frame has to be
    // decoded with a profile that lies outside it.
    RunTool("cd " + folder + " && webpmux -frame a.webp +99 -frame a.webp +99 -o b.webp 2>&1 && " +
            "webpmux -set icc phone.icc b.webp -o moving.webp 2>&1");
    const std::string moving = *ReadWholeFile(folder + "moving.webp");
    const std::vector<LWebpFrame> frames = ListWebpFrames(moving);
    ASSERT_EQ(frames.size(), 2u);
    LPlainTaskContext task;
    ASSERT_EQ(DecodeWebpFrame(task, frames[1], image), LResult::Done);
    EXPECT_LE(LargestDifference(Pixels(image), expected), 1) << "frames mustn't change their colours";
}

// The profile describes a printer with four black inks.
TEST_F(Decode, PrintsLookLikeTheirInks) {
    const auto number = [](uint32_t value) {
        std::string text;
        for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(value >> shift);
        return text;
    };
    std::string table("mft1\0\0\0\0\4\3\2\0", 12), curve;  // from 4 inks to 3 values, with 2 steps for each ink
    // The nine numbers are a 3x3 matrix, with 0x10000 = 1.0 at 0, 4 and 8, which changes nothing.
    // The curves are straight as well: 256 bytes with each value at its own place.
    for (int i = 0; i < 9; ++i) table += number(i % 4 == 0 ? 0x10000 : 0);
    for (int i = 0; i < 256; ++i) curve += static_cast<char>(i);
    for (int i = 0; i < 4; ++i) table += curve;
    // Two steps for each of 4 inks make 2^4 = 16 entries of three bytes. Only paper without ink is
    // light; every ink and every full mixture gives the same dark grey.
    for (int inks = 0; inks < 16; ++inks) table += inks == 0 ? "\xFF\x80\x80" : "\x40\x80\x80";  // lightness, no hue
    table += curve + curve + curve;
    constexpr uint32_t start = 128 + 4 + 2 * 12, whiteBytes = 20;
    std::string profile =
        number(start + whiteBytes + static_cast<uint32_t>(table.size())) + number(0) + number(2 << 24);
    profile += "prtrCMYKLab " + std::string(12, '\0') + "acsp" + std::string(28, '\0');
    const std::string white = number(63190) + number(65536) + number(54061);
    profile += white;
    profile.resize(128);
    profile += number(2) + "wtpt" + number(start) + number(whiteBytes) + "A2B0" + number(start + whiteBytes) +
               number(static_cast<uint32_t>(table.size())) + "XYZ " + number(0) + white + table;

    ASSERT_TRUE(WriteWholeFile(folder + "inks.icc", profile));
    const std::string print = "-colorspace CMYK -quality 95 -profile " + folder + "inks.icc ";
    const std::string names[] = {"a.jpg", "a.tiff", "planes.tiff", "a.psd"};
    for (const std::string& name : names) {
        WriteImages("24x16", folder, {{print + (name == "planes.tiff" ? "-interlace plane" : ""), name}});
        LImageBuffer image;
        ASSERT_TRUE(LoadImageFile(image, folder + name)) << name;
        int mostHue = 0;
        for (const uint32_t color : std::span(image.Row<uint32_t>(0), 24 * 16)) {
            // The distance between the greatest and the least channel is 0 for grey. Colours
            // converted without the profile would keep their hue and show a larger distance.
            const auto [least, most] = std::minmax({color >> 16 & 255, color >> 8 & 255, color & 255});
            mostHue = std::max(mostHue, static_cast<int>(most - least));
        }
        EXPECT_LE(mostHue, 4) << name;
    }
}

TEST_F(Decode, WrongExtensions) {
    // The prefix sets the real format and the extension names a different one, so the format has
    // to be found from the contents.
    WriteImages("8x4", folder,
                {{"-define webp:lossless=true", "webp:a.jpg"},
                 {"", "png:a.bmp"},
                 {"", "jpg:a.webp"},
                 {"", "avif:b.webp"},
                 {"", "psd:b.jpg"},
                 {"-type TrueColor", "sun:a.abc"}});
    for (const std::string name : {"a.jpg", "a.bmp", "a.webp", "b.webp", "b.jpg", "a.abc"}) {
        LImageBuffer image;
        EXPECT_TRUE(LoadImageFile(image, folder + name)) << name;
        EXPECT_EQ(image.GetWidth(), 8) << name;
    }
}

// Files that no program here writes, and files that must be refused.
TEST_F(Decode, FilesByHand) {
    const auto ras = [](int width, int depth, int type, const std::string& map, const std::string& pixels) {
        std::string file;
        for (const int number : {0x59A66A95, width, 1, depth, 0, type, map.empty() ? 0 : 1, int(map.size())})
            AppendBig(file, static_cast<uint32_t>(number), 4);
        return file + map + pixels;
    };
    // Makes one row with a header of 3 + 4 + 1 + 8 + 2 = 18 bytes. Its numbers have two bytes,
    // lowest first, and rest carries the colour map and the pixels.
    const auto tga = [](int type, int mapFirst, int mapLength, int width, int bits, int descriptor,
                        const std::string& rest) {
        std::string file = {'\0', static_cast<char>(mapLength > 0), static_cast<char>(type)};
        for (const int number : {mapFirst, mapLength}) AppendLittle(file, static_cast<uint32_t>(number), 2);
        file += '\x18';
        for (const int number : {0, 0, width, 1}) AppendLittle(file, static_cast<uint32_t>(number), 2);
        return file + static_cast<char>(bits) + static_cast<char>(descriptor) + rest;
    };
    // The header has 2 + 13 × 4 = 54 bytes. The 16-bit fields for planes and bits share one
    // number, with 1 in the low half. The offset of the pixels stays 0, so a reader has to work
    // out where they begin.
    const auto bmp = [](int headerBytes, int width, int height, int bits, int packing, const std::string& rest) {
        std::string file = "BM";
        for (const int number : {0, 0, 0, headerBytes, width, height, 1 | bits << 16, packing, 0, 0, 0, 0, 0})
            AppendLittle(file, static_cast<uint32_t>(number), 4);
        return file + rest;
    };
    // Two pixels of one bit, 0 and 1.
    const auto bitPcx = [](const std::string& palette) {
        // 16 + 49 + 3 + 60 = 128 bytes of header come before the pixels. 0x40 is 01000000 in bits,
        // so its first two pixels are 0 and 1.
        std::string file("\x0A\5\0\1\0\0\0\0\1\0\0\0\0\0\0\0", 16);
        file += palette + std::string(49 - palette.size(), '\0') + std::string("\1\2\0", 3);
        return file + std::string(60, '\0') + std::string("\x40\0", 2);
    };
    std::string runColors(64, '\0');  // the second of 16 colours is red
    // A colour takes four bytes, blue first, so the second begins at byte 4 and its red is byte 6.
    runColors[6] = '\xFF';
    const auto masks = [](uint32_t red, uint32_t green, uint32_t blue) {
        std::string text;
        for (const uint32_t mask : {red, green, blue}) AppendLittle(text, mask, 4);
        return text;
    };
    // Two pixels of red, green, blue and one more channel.
    const auto psd = [](int layers, const std::string& planes, const std::string& resources = "", int packing = 0) {
        // The 6 below is the size of the section with the layers: 4 bytes for its inner length, 2,
        // and 2 for the count of layers. A count of -1 is written as 0xFFFF; with a negative count
        // PSD marks the first extra channel as the transparency of the merged image.
        std::string file = {"8BPS\0\1\0\0\0\0\0\0\0\4\0\0\0\1\0\0\0\2\0\x08\0\3", 26};
        AppendBig(file, 0, 4);
        AppendBig(file, static_cast<uint32_t>(resources.size()), 4);
        file += resources;
        for (const uint32_t number : {6u, 2u}) AppendBig(file, number, 4);
        for (const int number : {layers, packing}) AppendBig(file, static_cast<uint32_t>(number), 2);
        return file + planes;
    };
    // This names the fourth channel as a saved selection. With a count of 1 it's then no
    // transparency and both pixels stay opaque; with -1 it is used, and the first pixel gets an
    // alpha of 0.
    const std::string selection(
        "8BIM\3\xED\2ab\0\0\0\0\1x\0"
        "8BIM\3\xEE\0\0\0\0\0\2\1A",
        30);  // and something before it
    const std::string unmerged("8BIM\4\x21\0\0\0\0\0\5\0\0\0\1\0\0", 18);
    using Row = std::vector<uint32_t>;
    constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF, kRed = 0xFFFF0000, kBlue = 0xFF0000FF;
    // The maximum scales the values: with 100, 50 gives 50 × 255 / 100 = 127, or 0x7F, and 250 is
    // cut to white. A BMP with a negative height has its top row first, so a row missing at the
    // end is the bottom one; with a positive height it's the top row, which then comes out black.
    const struct {
        const char* extension;
        std::string file;
        Row pixels;  // pixels of the first row; empty if the file must be refused
    } cases[] = {
        {"ppm", "P3 # colours\n2 1\n255\n255 0 0 0 0 255", {kRed, kBlue}},
        {"pbm", "P1 3 1 010", {kWhite, kBlack, kWhite}},
        {"pgm", "P2 3 1 100 0 50 250", {kBlack, 0xFF7F7F7F, kWhite}},
        {"pgm", "P2 1 1 0 0", {}},
        {"ppm", "P6 99999999999999999999 99999999999999999999 255\n", {}},
        {"ppm", "P3 2 1 255 255 0 0 0 0", {}},
        {"ras", ras(2, 24, 3, "", {"\xFF\0\0\0\0\xFF", 6}), {kRed, kBlue}},
        {"ras", ras(2, 24, 1, "", {"\0\0\xFF\xFF\0\0", 6}), {kRed, kBlue}},
        {"ras", ras(2, 32, 1, "", {"\7\0\0\xFF\7\xFF\0\0", 8}), {kRed, kBlue}},
        {"ras", ras(2, 8, 1, {"\xFF\0\0\0\0\xFF", 6}, {"\0\1", 2}), {kRed, kBlue}},
        {"ras", ras(2, 8, 1, {"\xFF\0\0\0\0\xFF", 6}, {"\0\2", 2}), {}},
        {"ras", ras(2, 8, 1, {"\xFF\0\0", 3}, {"\0\0", 2}), {kRed, kRed}},
        {"ras", ras(4, 8, 2, "", {"\x80\0\x80\2\xFF", 5}), {0xFF808080, kWhite, kWhite, kWhite}},
        {"ras", ras(0x7FFFFFFF, 32, 1, "", ""), {}},
        {"tga", tga(2, 0, 0, 3, 16, 0, {"\xFF\x7F\x1F\0\0\x7C", 6}), {kWhite, kBlue, kRed}},
        {"tga", tga(10, 0, 0, 3, 24, 0x10, {"\x81\0\0\xFF\0\xFF\0\0", 8}), {kBlue, kRed, kRed}},
        {"tga", tga(3, 0, 0, 2, 16, 8, {"\0\x80\xFF\xFF", 4}), {0x80000000, kWhite}},
        {"tga", tga(1, 1, 3, 2, 8, 0, {"\7\7\7\0\0\xFF\xFF\0\0\0\1", 11}), {kRed, kBlue}},
        {"tga", tga(1, 1, 3, 2, 8, 0, {"\7\7\7\0\0\xFF\xFF\0\0\0\2", 11}), {}},
        {"tga", tga(1, 9, 3, 2, 8, 0, std::string(99, '\0')), {}},
        {"tga", tga(2, 0, 0, 1, 32, 1, "1234"), {}},
        {"psd", psd(1, {"\xFF\0\0\0\0\xFF\0\xFF", 8}), {0x00FF0000, kBlue}},
        {"psd", psd(1, {"\xFF\0\0\0\0\xFF\0\0", 8}), {kRed, kBlue}},                        // an empty selection
        {"psd", psd(1, {"\xFF\0\0\0\0\xFF", 6}), {kRed, kBlue}},                            // lacks its last channel
        {"psd", psd(1, {"\0\3\0\3\0\3\1\xFF\0\1\0\0\1\0\xFF", 15}, "", 1), {kRed, kBlue}},  // packed, and lacks it, too
        {"psd", psd(1, {"\xFF\0\0\0\0\xFF\0\xFF", 8}, selection), {kRed, kBlue}},
        {"psd", psd(-1, {"\xFF\0\0\0\0\xFF\0\xFF", 8}, selection), {0x00FF0000, kBlue}},
        {"psd", psd(0, {"\xFF\0\0\0\0\xFF\xFF\xFF", 8}, unmerged), {kRed, kBlue}},  // without layers
        {"psd", psd(-1, {"\xFF\0\0\0\0\xFF\0\0", 8}), {0x00FF0000, 0x000000FF}},
        {"bmp", bmp(40, 2, 1, 16, 3, masks(0xF800, 0x07E0, 0x001F) + std::string("\0\xF8\x1F\0", 4)), {kRed, kBlue}},
        {"bmp", bmp(40, 2, 1, 16, 3, masks(0xFF00, 0x0FF0, 0x000F) + "1234"), {}},
        {"bmp", bmp(40, 2, 1, 32, 0, {"\0\0\xFF\0\xFF\0\0\0", 8}), {kRed, kBlue}},
        {"bmp", bmp(40, 2, 1, 32, 0, {"\0\0\xFF\0\xFF\0\0\1", 8}), {0x00FF0000, 0x010000FF}},
        {"bmp", bmp(40, 2, -2, 24, 0, {"\0\0\xFF\xFF\0\0\0\0", 8}), {kRed, kBlue}},
        {"bmp", bmp(40, 1, 2, 24, 0, {"\0\0\xFF\0", 4}), {kBlack}},  // the top row is missing
        {"bmp", bmp(40, 2, 1, 4, 2, std::string(64, '\0') + std::string("\2\0\0\1", 4)), {kBlack, kBlack}},
        {"bmp", bmp(40, 2, 1, 4, 2, std::string(64, '\0') + std::string("\x09\0\0\1", 4)), {kBlack, kBlack}},
        {"bmp", bmp(40, 2, 2, 4, 2, runColors + std::string("\1\x10\0\0\0\2\1\0\1\x10\0\1", 12)), {kBlack, kRed}},
        {"bmp", bmp(40, 2, 2, 4, 2, runColors + std::string("\0\2\1\1\1\x10", 6)), {kBlack, kRed}},
        {"bmp", bmp(40, 2, -1, 4, 2, std::string(64, '\0') + std::string("\2\0\0\1", 4)), {}},
        {"bmp", bmp(20, 2, 1, 24, 0, std::string(99, '\0')), {}},
        {"bmp", bmp(40, 2, INT32_MIN, 24, 0, std::string(99, '\0')), {}},
        {"pcx", bitPcx(""), {kBlack, kWhite}},
        {"pcx", bitPcx({"\xFF\xFF\xFF\0\0\0", 6}), {kWhite, kBlack}},
        {"wbmp", {"\0\0\2\1\x40", 5}, {kBlack, kWhite}},
        {"wbmp", {"\0\0\xFF\xFF\xFF\xFF\xFF\xFF\x7F\1", 10}, {}},
        {"png", "", {}},
        {"xyz", "P1 1 1 0", {}},
    };
    for (const auto& c : cases) {
        LImageBuffer image(PixelBGRA32, 1, 1);  // must not remain as the result
        const bool loaded = DecodeImageMemory(image, c.file, c.extension);
        const auto* row = image.Row<uint32_t>(0);
        EXPECT_EQ(loaded, !c.pixels.empty()) << c.extension << testing::PrintToString(c.file);
        EXPECT_EQ(loaded ? Row(row, row + image.GetWidth()) : Row(), c.pixels) << testing::PrintToString(c.file);
        // A refusal must also drop the pixel that image had before.
        EXPECT_EQ(image.HasPixels(), loaded);
    }
}

// Some 200 beginnings of each file, and as many copies with a few wrong bytes, read with little memory. Reading must
// always end with an answer.
TEST_F(Decode, DamageIsSurvived) {
    // Each file's name is one letter, a dot and the extension, which is what substr(2) relies on
    // below.
    WriteImages("9x7", folder,
                {{"-type TrueColor", "a.pcx"},
                 {"+dither -colors 9 -type Palette", "b.pcx"},
                 {"-compress none", "a.ppm"},
                 {"", "b.ppm"},
                 {"-colorspace gray", "a.pgm"},
                 {"-type TrueColor", "a.ras"},
                 {"+dither -colors 9", "b.ras"},
                 {"-compress RLE", "a.tga"},
                 {"+dither -colors 9", "b.tga"},
                 {"", "a.psd"},
                 {"-colorspace CMYK", "b.psd"},
                 {"-compress RLE +dither -colors 9 -type Palette", "bmp3:a.bmp"},
                 {"", "b.bmp"},
                 {"", "a.png"},
                 {"", "a.jpg"},
                 {"+dither -colors 9", "a.gif"},
                 {"-compress LZW", "a.tif"},
                 {"", "a.jp2"},
                 {"", "a.heic"}});
    RunTool("exec 2>/dev/null; cd " + folder +
            " && pgmtopbm a.pgm >a.pbm && pbmtowbmp a.pbm >a.wbmp && ppmtobmp -bpp 1 a.pbm >c.bmp");
    // The limit starts after the tools have run, as processes started later would inherit it.
    const LittleMemory limit;
    for (LDirectoryIterator file(folder); file.Next();) {
        // A fixed seed for each file makes the damage the same in each run, whatever the order in
        // which the folder lists its files.
        std::mt19937 random(1);
        const std::string name = file.Name();
        const std::string whole = ReadWholeFile(folder + name).value(), extension = name.substr(2);
        LImageBuffer image;
        // The whole file has to load within the limit first; otherwise refusing its damaged copies
        // would prove nothing.
        ASSERT_TRUE(DecodeImageMemory(image, whole, extension)) << name;
        // The step keeps the number of beginnings to 200 at most: a file of 1000 bytes is cut
        // every 6 bytes, which makes 167.
        for (size_t size = 0; size < whole.size(); size += 1 + whole.size() / 200)
            DecodeImageMemory(image, whole.substr(0, size), extension);
        for (int round = 0; round < 200; ++round) {
            std::string damaged = whole;
            const size_t reach = round % 2 ? std::min<size_t>(whole.size(), 40)
                                           : whole.size();  // half of the damage is done to the headers
            for (int i = 0; i < 3; ++i) damaged[random() % reach] = static_cast<char>(random() % 3 ? random() : 0xFF);
            // The result is ignored, since some damage still gives a picture; what counts is that
            // the call returns without a crash or an exception.
            DecodeImageMemory(image, damaged, extension);
        }
    }
}
