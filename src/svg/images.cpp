#include "svg/images.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "corelib/crypto/base64.h"
#include "corelib/files/path.h"
#include "corelib/text/param_map.h"
#include "imaging/files/image_file.h"

namespace {

constexpr std::string_view kDataStart = "data:image/";
constexpr std::string_view kDataEncoding = ";base64,";

bool DecodeData(std::string_view address, LImageBuffer& image) {
    address.remove_prefix(kDataStart.size());
    const size_t encoding = address.find(kDataEncoding);
    if (encoding == std::string_view::npos) return false;
    const std::string_view type = address.substr(0, address.find(';'));
    const std::string file = Base64Decode(address.substr(encoding + kDataEncoding.size()));
    return DecodeImageMemory(image, file, FileTypeFromExtension(type) ? type : "png");
}

bool IsInside(std::string_view name) {
    if (name.empty() || name.front() == '/') return false;
    while (!name.empty()) {
        const size_t end = std::min(name.find_first_of("/\\"), name.size());
        if (name.substr(0, end) == "..") return false;
        name.remove_prefix(std::min(end + 1, name.size()));
    }
    return true;
}

// Many programs escape the names of files as in web addresses, and some write the whole path.
bool LoadFromFolder(const std::string& folder, std::string_view address, LImageBuffer& image) {
    std::string unescaped;
    UrlDecodeAppend(unescaped, address);
    const std::string here = "file://" + folder + "/";
    return std::ranges::any_of(std::array{std::string(address), unescaped}, [&](std::string_view name) {
        if (name.starts_with(here)) name.remove_prefix(here.size());
        return IsInside(name) && LoadImageFile(image, JoinPath(folder, name));
    });
}

}  // namespace

std::optional<LSvgImage> ReadSvgImage(const LXmlNode& element, const LSvgStyle& style, const std::string& folder) {
    const platform::Rect area = {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y), style.Get(LSvgStyle::Width),
                                 style.Get(LSvgStyle::Height)};
    if (area.empty()) return std::nullopt;

    const std::string_view address = GetSvgAddress(element);
    LImageBuffer pixels;
    if (address.starts_with(kDataStart)) {
        if (!DecodeData(address, pixels)) return std::nullopt;
    } else if (folder.empty() || !LoadFromFolder(folder, address, pixels)) {
        return std::nullopt;
    }
    if (!pixels.HasPixels()) return std::nullopt;

    const platform::Affine place =
        ReadSvgFit(GetXmlAttribute(element, "preserveAspectRatio"))
            .Place({0, 0, static_cast<double>(pixels.GetWidth()), static_cast<double>(pixels.GetHeight())}, area);
    const platform::Point from = place.inverse().map({area.x, area.y}),
                          to = place.inverse().map({area.x + area.w, area.y + area.h});
    const auto cut = [](double at, int size) { return static_cast<int>(std::clamp<double>(std::round(at), 0, size)); };
    const LRectangle seen = {cut(from.x, pixels.GetWidth()), cut(from.y, pixels.GetHeight()),
                             cut(to.x, pixels.GetWidth()), cut(to.y, pixels.GetHeight())};
    if (seen.Width() < pixels.GetWidth() || seen.Height() < pixels.GetHeight()) {
        LImageBuffer smaller;
        if (seen.IsEmpty() || !smaller.CopyFrom(pixels.Part(seen))) return std::nullopt;
        pixels = std::move(smaller);
    }
    return LSvgImage{.x = place.tx + seen.left * place.a,
                     .y = place.ty + seen.top * place.d,
                     .width = seen.Width() * place.a,
                     .height = seen.Height() * place.d,
                     .pixels = std::make_shared<const LImageBuffer>(std::move(pixels))};
}

std::string ReadSvgInside(const LXmlNode& image) {
    constexpr std::string_view start = "data:image/svg+xml";
    std::string_view address = GetSvgAddress(image);
    if (!address.starts_with(start)) return {};
    const size_t content = address.find(',');
    if (content == std::string_view::npos) return {};
    if (address.substr(0, content + 1).ends_with(kDataEncoding)) return Base64Decode(address.substr(content + 1));
    address.remove_prefix(content + 1);
    std::string text;
    if (address.find('<') != std::string_view::npos) return std::string(address);  // not escaped
    UrlDecodeAppend(text, address);
    return text;
}
