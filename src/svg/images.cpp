/*
 * Loads what an image element refers to, from data within its address or from a file in the given
 * folder. ReadSvgImage decodes pixels, fits them into the element's area and cuts away what lies
 * outside it, while ReadSvgInside returns the text of a nested SVG drawing. Both find files
 * through FindFile, which accepts only names that IsInside approves.
 */
#include "svg/images.h"

#include <algorithm>
#include <cmath>

#include "corelib/crypto/base64.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/text/param_map.h"
#include "corelib/text/strings.h"
#include "imaging/files/image_file.h"

namespace {

constexpr std::string_view kDataStart = "data:";
constexpr std::string_view kDataEncoding = ";base64,";

bool DecodeData(std::string_view address, LImageBuffer& image) {
    // The caller has checked that the address starts with kDataStart.
    address.remove_prefix(kDataStart.size());
    const size_t encoding = address.find(kDataEncoding);
    if (encoding == std::string_view::npos) return false;
    std::string_view type = address.substr(0, address.find(';'));
    // "image/jpeg" leaves "jpeg". Without a slash, npos + 1 wraps to 0 and nothing is removed.
    type.remove_prefix(type.find('/') + 1);
    const std::string file = Base64Decode(address.substr(encoding + kDataEncoding.size()));
    // A type that isn't a known extension is passed on as "png".
    return DecodeImageMemory(image, file, FileTypeFromExtension(type) ? type : "png");
}

// Judges the text alone. Both kinds of slashes separate parts, and one part ".." is enough to
// refuse: "a/../b" fails, but "a..b" passes.
bool IsInside(std::string_view name) {
    if (name.empty() || name.front() == '/') return false;
    while (!name.empty()) {
        const size_t end = std::min(name.find_first_of("/\\"), name.size());
        if (name.substr(0, end) == "..") return false;
        // The last part has no separator after it, so the limit keeps the removal within the text.
        name.remove_prefix(std::min(end + 1, name.size()));
    }
    return true;
}

// Finds a file in the folder. Many programs escape names as in web addresses, and some write the whole path.
std::string FindFile(const std::string& folder, std::string_view address) {
    std::string unescaped;
    UrlDecodeAppend(unescaped, address);
    const std::string here = "file://" + folder + "/";
    // The name as written goes first, so a file whose real name contains "%20" is found before the
    // unescaped one.
    for (std::string_view name : {address, std::string_view(unescaped)}) {
        if (name.starts_with(here)) name.remove_prefix(here.size());
        std::string path = JoinPath(folder, name);
        // Without a folder no file is ever found.
        if (!folder.empty() && IsInside(name) && FileExists(path)) return path;
    }
    return {};
}

}  // namespace

platform::Rect GetSvgImageArea(const LSvgStyle& style, platform::Size own) {
    double width = style.Get(LSvgStyle::Width), height = style.Get(LSvgStyle::Height);
    // Remembers whether a width was given, since the next line replaces it. Negative sides aren't
    // given and follow the image's proportions: for 400 by 200 pixels, a width of 100 gives a
    // height of 50.
    const double wanted = width;
    if (width < 0) width = height < 0 ? own.w : height * own.w / own.h;
    if (height < 0) height = wanted < 0 ? own.h : width * own.h / own.w;
    return {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y), width, height};
}

std::optional<LSvgImage> ReadSvgImage(const LXmlNode& element, const LSvgStyle& style, const std::string& folder) {
    // Comes before any decoding, as an image without a width or height shows nothing.
    if (style.Get(LSvgStyle::Width) == 0 || style.Get(LSvgStyle::Height) == 0) return std::nullopt;
    const std::string_view address = GetSvgAddress(element);
    LImageBuffer pixels;
    if (address.starts_with(kDataStart)) {
        if (!DecodeData(address, pixels)) return std::nullopt;
    } else {
        const std::string path = FindFile(folder, address);
        if (path.empty() || !LoadImageFile(pixels, path)) return std::nullopt;
    }
    if (!pixels.HasPixels()) return std::nullopt;

    const platform::Size own = {static_cast<double>(pixels.GetWidth()), static_cast<double>(pixels.GetHeight())};
    const platform::Rect area = GetSvgImageArea(style, own);
    const platform::Affine place =
        ReadSvgFit(GetXmlAttribute(element, "preserveAspectRatio")).Place({0, 0, own.w, own.h}, area);
    // The corners of the area in pixels of the image. If the image overflows the area, they lie
    // inside it: 400 by 200 pixels that cover 100 by 100 units, centred, are seen from 100 to 300
    // across.
    const platform::Point from = place.inverse().map({area.x, area.y}),
                          to = place.inverse().map({area.x + area.w, area.y + area.h});
    // Corners beyond the image, as when it leaves part of the area empty, move to its edge.
    const auto cut = [](double at, int size) { return static_cast<int>(std::clamp<double>(std::round(at), 0, size)); };
    const LRectangle seen = {cut(from.x, pixels.GetWidth()), cut(from.y, pixels.GetHeight()),
                             cut(to.x, pixels.GetWidth()), cut(to.y, pixels.GetHeight())};
    if (seen.Width() < pixels.GetWidth() || seen.Height() < pixels.GetHeight()) {
        LImageBuffer smaller;
        if (seen.IsEmpty() || !smaller.CopyFrom(pixels.Part(seen))) return std::nullopt;
        pixels = std::move(smaller);
    }
    // Computed from the whole pixels that were kept, not from the area, so rounding the cut
    // doesn't shift or stretch the picture.
    return LSvgImage{.x = place.tx + seen.left * place.a,
                     .y = place.ty + seen.top * place.d,
                     .width = seen.Width() * place.a,
                     .height = seen.Height() * place.d,
                     .pixels = std::make_shared<const LImageBuffer>(std::move(pixels))};
}

std::string ReadSvgInside(const LXmlNode& image, const std::string& folder) {
    constexpr std::string_view start = "data:image/svg+xml";
    std::string_view address = GetSvgAddress(image);
    if (!address.starts_with(start)) {
        const std::string path = FindFile(folder, address);
        return EqualNoCase(PathExtension(path), ".svg") ? ReadTextFile(path).value_or("") : std::string();
    }
    const size_t content = address.find(',');
    if (content == std::string_view::npos) return {};
    // Includes the comma in the comparison, because kDataEncoding ends with one.
    if (address.substr(0, content + 1).ends_with(kDataEncoding)) return Base64Decode(address.substr(content + 1));
    address.remove_prefix(content + 1);
    std::string text;
    if (address.find('<') != std::string_view::npos) return std::string(address);  // not escaped
    UrlDecodeAppend(text, address);
    return text;
}
