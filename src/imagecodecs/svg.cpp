// An image inside a drawing, for programs that only take drawings.
#include "corelib/crypto/base64.h"
#include "corelib/text/format.h"
#include "imagecodecs/formats.h"

LResult EncodeSvg(LTaskContext& task, const LImageBuffer& image, const LImageSaveSettings& settings,
                  std::string& file) {
    // The PNG goes into a string of its own, so `file` is left alone if encoding fails.
    std::string png;
    const LResult result = EncodePng(task, image, settings, png);
    if (result != LResult::Done) return result;
    constexpr const char* text =
        "<svg\r\n"
        " xmlns=\"http://www.w3.org/2000/svg\"\r\n"
        " xmlns:xlink=\"http://www.w3.org/1999/xlink\"\r\n"
        " version=\"1.1\"\r\n"
        " width=\"%d\"\r\n"
        " height=\"%d\">\r\n"
        " <g>\r\n"
        "    <image x=\"0\" y=\"0\" width=\"%d\" height=\"%d\"\r\n"
        "       xlink:href=\"data:image/png;base64,%s\"/>\r\n"
        " </g>\r\n"
        "</svg>\r\n";
    const int width = image.GetWidth(), height = image.GetHeight();
    // The arguments follow the order of the placeholders: the size of the drawing, that of the
    // image, then the data. The Base64 text has to be one line because it sits inside an
    // attribute.
    file = FormatString(text, width, height, width, height, Base64Encode(png, kBase64OneLine));
    return result;
}
