// Writes JPEG files. Qt can do this, too, but always stores colours at half the resolution.
#include "platform/codecs/codecs.h"

#ifdef HAVE_LIBJPEG

#include <cmath>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include <jpeglib.h>

namespace platform {

namespace {

constexpr int kAllColours = 90;  // from this quality on, colours are stored at full resolution
constexpr double kInch = 0.0254;

struct Errors : jpeg_error_mgr {
    jmp_buf out;
};

// An error leaves this function by longjmp, so it mustn't have objects with destructors.
bool write(jpeg_compress_struct& file, Errors& errors, const QImage& image, int quality, int dotsPerMetre,
           unsigned char*& bytes, unsigned long& size) {
    if (setjmp(errors.out)) return false;
    jpeg_create_compress(&file);
    jpeg_mem_dest(&file, &bytes, &size);
    file.image_width = static_cast<JDIMENSION>(image.width());
    file.image_height = static_cast<JDIMENSION>(image.height());
    file.input_components = 3;
    file.in_color_space = JCS_RGB;
    jpeg_set_defaults(&file);
    jpeg_set_quality(&file, quality, TRUE);
    if (quality >= kAllColours) file.comp_info[0].h_samp_factor = file.comp_info[0].v_samp_factor = 1;
    if (dotsPerMetre > 0) {
        file.density_unit = 1;  // dots per inch
        file.X_density = file.Y_density = static_cast<UINT16>(std::lround(std::min(dotsPerMetre * kInch, 65535.0)));
    }
    jpeg_start_compress(&file, TRUE);
    while (file.next_scanline < file.image_height) {
        auto* row = const_cast<JSAMPROW>(image.constScanLine(static_cast<int>(file.next_scanline)));
        jpeg_write_scanlines(&file, &row, 1);
    }
    jpeg_finish_compress(&file);
    return true;
}

}  // namespace

bool encodeJpeg(const QImage& image, int quality, int dotsPerMetre, std::string& out) {
    const QImage pixels = image.convertToFormat(QImage::Format_RGB888);
    if (pixels.isNull()) return false;
    Errors errors;
    jpeg_compress_struct file = {};
    file.err = jpeg_std_error(&errors);
    errors.error_exit = [](j_common_ptr info) { longjmp(static_cast<Errors*>(info->err)->out, 1); };
    errors.output_message = [](j_common_ptr) {};
    unsigned char* bytes = nullptr;
    unsigned long size = 0;
    const bool done = write(file, errors, pixels, quality, dotsPerMetre, bytes, size);
    jpeg_destroy_compress(&file);
    if (!done) return false;  // `bytes` may be outdated: the library changes it only at the end
    out.assign(reinterpret_cast<const char*>(bytes), size);
    std::free(bytes);
    return true;
}

}  // namespace platform

#else

namespace platform {

bool encodeJpeg(const QImage&, int, int, std::string&) { return false; }

}  // namespace platform

#endif
