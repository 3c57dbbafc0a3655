#include "svg/images.h"

#include <algorithm>
#include <array>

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

// Many programs escape the names of files as in web addresses.
bool LoadFromFolder(const std::string& folder, std::string_view address, LImageBuffer& image) {
    std::string unescaped;
    UrlDecodeAppend(unescaped, address);
    return std::ranges::any_of(std::array{std::string(address), unescaped}, [&](const std::string& name) {
        return IsInside(name) && LoadImageFile(image, JoinPath(folder, name));
    });
}

// Shows the top left of the image, as much as there is room for.
void Cut(LImageBuffer& image, double width, double height) {
    const int right = static_cast<int>(std::min<double>(width, image.GetWidth()));
    const int bottom = static_cast<int>(std::min<double>(height, image.GetHeight()));
    LImageBuffer smaller;
    if (right < 1 || bottom < 1 || !smaller.CopyFrom(image.Part({0, 0, right, bottom}))) return image.Clear();
    image = std::move(smaller);
}

}  // namespace

std::optional<LSvgImage> ReadSvgImage(const LXmlNode& element, const LSvgStyle& style, const std::string& folder) {
    LSvgImage image = {style.Get(LSvgStyle::X), style.Get(LSvgStyle::Y), style.Get(LSvgStyle::Width),
                       style.Get(LSvgStyle::Height)};
    if (!(image.width > 0) || !(image.height > 0)) return std::nullopt;

    const std::string_view address = GetSvgAddress(element);
    LImageBuffer pixels;
    if (address.starts_with(kDataStart)) {
        if (!DecodeData(address, pixels)) return std::nullopt;
    } else if (folder.empty() || !LoadFromFolder(folder, address, pixels)) {
        return std::nullopt;
    }

    if (style.fit == LSvgStyle::Slice) Cut(pixels, image.width, image.height);
    if (!pixels.HasPixels()) return std::nullopt;
    const double width = pixels.GetWidth(), height = pixels.GetHeight();
    if (style.fit == LSvgStyle::Meet) {
        const double scale = std::min(image.width / width, image.height / height);
        image.width = width * scale;
        image.height = height * scale;
    } else if (style.fit == LSvgStyle::Slice) {
        image.width = width;
        image.height = height;
    }
    image.pixels = std::make_shared<const LImageBuffer>(std::move(pixels));
    return image;
}
