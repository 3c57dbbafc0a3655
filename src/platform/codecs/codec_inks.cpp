// Reads JPEG files that are made for printing. Qt would ignore their profile.
#include "platform/codecs/codecs.h"

#ifdef HAVE_LIBJPEG

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <utility>
#include <vector>

#include <jpeglib.h>

#include "platform/ink_colours.h"

namespace platform {

namespace {

// The library hands back a pointer to its own part of this struct, and the error handler casts it
// to reach `out`.
struct Errors : jpeg_error_mgr {
    jmp_buf out;
};

// Lives in decodeInks, outside the functions that longjmp leaves, so its destructor runs after
// errors, too. `file` points to `errors`, so a Reader mustn't be copied or moved.
struct Reader {
    Errors errors = {};
    jpeg_decompress_struct file = {};
    JOCTET* profile = nullptr;
    unsigned profileBytes = 0;

    Reader() {
        file.err = jpeg_std_error(&errors);
        // The library's usual handler would end the process.
        errors.error_exit = [](j_common_ptr info) { longjmp(static_cast<Errors*>(info->err)->out, 1); };
        errors.output_message = [](j_common_ptr) {};
    }
    ~Reader() {
        jpeg_destroy_decompress(&file);
        std::free(profile);
    }
};

// An error leaves these functions by longjmp, so they mustn't have objects with destructors.
bool readHeader(Reader& reader, FileBytes bytes) {
    // Each function needs its own setjmp, since a jump into a function that has returned is
    // undefined.
    if (setjmp(reader.errors.out)) return false;
    jpeg_create_decompress(&reader.file);
    jpeg_mem_src(&reader.file, bytes.data(), bytes.size());
    // The ICC profile is in APP2 markers. The library drops them unless it's told to keep them
    // before it reads the header.
    jpeg_save_markers(&reader.file, JPEG_APP0 + 2, 0xFFFF);
    jpeg_read_header(&reader.file, TRUE);
    return reader.file.num_components == 4 &&
           jpeg_read_icc_profile(&reader.file, &reader.profile, &reader.profileBytes);
}

bool readRows(Reader& reader, const InkColours& colours, JSAMPROW row, QImage& to) {
    if (setjmp(reader.errors.out)) return false;
    // The library also converts YCCK files to this, so each pixel has four ink samples.
    reader.file.out_color_space = JCS_CMYK;
    jpeg_start_decompress(&reader.file);
    while (reader.file.output_scanline < reader.file.output_height) {
        const auto y = static_cast<int>(reader.file.output_scanline);
        jpeg_read_scanlines(&reader.file, &row, 1);
        // Only photo editors store what the inks leave of the white paper.
        const size_t samples = size_t{reader.file.output_width} * 4;
        // If `saw_Adobe_marker` is unset, 0 means no ink and becomes 255 here, so `colours` gets
        // the same kind of values from both kinds of file.
        for (size_t i = 0; i < samples && !reader.file.saw_Adobe_marker; ++i) row[i] = static_cast<JSAMPLE>(~row[i]);
        colours.show(row, to.scanLine(y), reader.file.output_width);
    }
    jpeg_finish_decompress(&reader.file);
    return true;
}

}  // namespace

LResult decodeInks(FileBytes bytes, Decoded& to) {
    Reader reader;
    if (!readHeader(reader, bytes)) return LResult::Failed;
    const uint64_t pixels = uint64_t{reader.file.image_width} * reader.file.image_height;
    // The size is just a claim of the header, so it's checked before the image and the row are
    // allocated.
    if (!mayHold(bytes, pixels)) return LResult::Failed;
    if (!hasMemoryForImage(pixels)) return LResult::NoMemory;

    const InkColours colours({reinterpret_cast<const char*>(reader.profile), reader.profileBytes});
    QImage image(static_cast<int>(reader.file.image_width), static_cast<int>(reader.file.image_height),
                 QImage::Format_RGB32);
    if (!colours || image.isNull()) return LResult::Failed;
    std::vector<uint8_t> row(size_t{reader.file.image_width} * 4);
    if (!readRows(reader, colours, row.data(), image)) return LResult::Failed;
    // Moved after the last row, so an error before this leaves `to` unchanged.
    to.image = std::move(image);
    to.bits = 24;
    to.density = densityOf(bytes);
    standUpright(to, orientationOf(bytes));
    return LResult::Done;
}

}  // namespace platform

#else

namespace platform {

LResult decodeInks(FileBytes, Decoded&) { return LResult::Failed; }

}  // namespace platform

#endif
