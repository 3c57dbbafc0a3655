// Scratch: not committed.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <gtest/gtest.h>

#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/object.h"
#include "paint/image_painter.h"
#include "platform/loop.h"
#include "render/manager_render.h"
#include "svg/import.h"
#include "svg/parser.h"

namespace {
// Maps the view to composition coordinates with its centre at the origin. For 1280x720, isVideo
// gives 10 / 10^4 = 0.001 and kZoom makes that 0.00138, just below the cap of 1 / 720. For
// 1920x1080, 1 / 10^4 would leave the longer side at 0.192, below 0.5, so 0.5 / 1080 is taken
// without the zoom. An empty view returns early because the sides are divisors.
platform::Affine Place(const platform::Rect& view, const MVSourceComposition& composition) {
    if (view.empty()) return {};
    constexpr double kZoom = 1.38;
    const bool isVideo = view.w >= 1000 && view.w <= 1280 && view.h <= 720;
    // The 1.0 keeps the logarithm from going negative when both sides are shorter than one.
    const double digits = std::trunc(std::log10(std::max({view.w, view.h, 1.0})) + 1);
    double scale = (isVideo ? 10 : 1) / std::pow(10, digits);
    scale = std::max(view.w, view.h) * scale < 0.5 ? 0.5 / std::min(view.w, view.h) : scale * kZoom;
    scale = std::min({scale, composition.GetAspect() / view.w, 1 / view.h});
    return {scale, 0, 0, scale, -scale * (view.x + view.w / 2), -scale * (view.y + view.h / 2)};
}
void OnWhite(LImageBuffer& image) {  // from premultiplied
    for (int y = 0; y < image.GetHeight(); ++y) {
        uint8_t* p = image.Row<uint8_t>(y);
        for (int x = 0; x < image.GetWidth(); ++x, p += 4) {
            // Adds the white that shows through: black with an alpha of 128 becomes 127. The alpha
            // must be read before it is set to 255.
            for (int i = 0; i < 3; ++i) p[i] = static_cast<uint8_t>(std::min(255, p[i] + 255 - p[3]));
            p[3] = 255;
        }
    }
}
// Largest difference among the three colour bytes, without the alpha. Both points must lie within
// their images, as nothing is clamped here.
int At(const LImageBuffer& a, int x, int y, const LImageBuffer& b, int u, int v) {
    const uint8_t *p = a.Row<uint8_t>(y) + 4 * x, *q = b.Row<uint8_t>(v) + 4 * u;
    return std::max({std::abs(p[0] - q[0]), std::abs(p[1] - q[1]), std::abs(p[2] - q[2])});
}
}  // namespace

// RANK=list file: lines "svg\tpng\tname"; OUT=folder
TEST(Rank, All) {
    // Without RANK the test passes at once.
    const char* list = std::getenv("RANK");
    if (!list) return;
    setenv("FONTCONFIG_FILE", "/tmp/strokes/fonts.conf", 1);
    const platform::App app{"svg_tests"};
    RegisterImageCodecs();
    const std::string out = std::getenv("OUT");
    std::filesystem::create_directories(out);
    std::ifstream lines(list);
    std::ofstream report(out + "/report.tsv");
    for (std::string line; std::getline(lines, line);) {
        const size_t a = line.find('\t'), b = line.find('\t', a + 1);
        const std::string svg = line.substr(0, a), png = line.substr(a + 1, b - a - 1), name = line.substr(b + 1);
        LImageBuffer read, reference;
        if (!LoadImageFile(read, png)) {
            printf("no png %s\n", png.c_str());
            continue;
        }
        reference.Create(PixelBGRA32, read.GetWidth(), read.GetHeight());
        (void)reference.ConvertFrom(read);
        // OnWhite expects premultiplied colours, so this has to come first.
        reference.Premultiply();
        OnWhite(reference);
        const LSize size = reference.GetSize();

        MVSourceComposition composition("c", {16, 9}, 7000);
        LPlainTaskContext task;
        std::vector<std::unique_ptr<MVObject>> objects;
        const LResult result = ImportSvgDrawing(task, svg, composition, objects);
        // The drawing is read a second time for its view box, which the placement below needs.
        LSvgDocument document;
        (void)LoadShapeFile(task, svg, document);
        const size_t count = objects.size();
        for (auto& object : objects) composition.InsertChild(0, std::move(object));
        platform::Rect view = document.viewBox;
        if (view.empty()) view = {0, 0, document.width, document.height};
        LImageBuffer frame;
        if (!view.empty()) {
            // Fits the view into the picture and centres it: a view of 100x50 in 400x400 pixels is
            // scaled by 4 and moved down by 100.
            const double scale = std::min(size.width / view.w, size.height / view.h);
            const platform::Affine toPixels = {scale,
                                               0,
                                               0,
                                               scale,
                                               (size.width - scale * view.w) / 2 - scale * view.x,
                                               (size.height - scale * view.h) / 2 - scale * view.y};
            // Undoes the placement in the composition first, then goes from the view to pixels, so
            // that the frame lines up with the reference.
            const platform::Affine m = Place(view, composition).inverse() * toPixels;
            MVManagerRender render;
            if (!render.RenderFrame(task, composition, 0, {m.a, m.b, m.c, m.d, m.tx, m.ty}, size, frame))
                printf("render failed\n");
        } else {
            // With nothing to place, a white frame is scored, so whatever the reference shows
            // counts as an error.
            frame = LImageBuffer(PixelBGRA32, size.width, size.height, LAlpha::Premultiplied);
            frame.Fill(0xFFFFFFFF);
        }
        OnWhite(frame);
        double sum = 0, plain = 0;
        for (int y = 0; y < size.height; ++y) {
            for (int x = 0; x < size.width; ++x) {
                // Each pixel looks for its best match among the 3x3 pixels around it in the other
                // picture. A line that is off by one pixel costs nothing in sum, but counts in
                // plain. Searching both ways catches a line that is missing from either picture.
                int one = 255, two = 255;
                for (int dy = -1; dy <= 1; ++dy) {
                    for (int dx = -1; dx <= 1; ++dx) {
                        const int u = std::clamp(x + dx, 0, size.width - 1), v = std::clamp(y + dy, 0, size.height - 1);
                        one = std::min(one, At(reference, x, y, frame, u, v));
                        two = std::min(two, At(frame, x, y, reference, u, v));
                    }
                }
                sum += std::max(one, two);
                plain += At(reference, x, y, frame, x, y);
            }
        }
        // Turns the sums into percent: if all pixels differ by 255, the result is 100.
        const double pixels = 2.55 * size.width * size.height;
        std::string flat = name;
        // A slash in the name would otherwise be taken for a folder when the picture is saved.
        std::ranges::replace(flat, '/', '_');
        LImageBuffer both(PixelBGRA32, 2 * size.width + 4, size.height);
        both.Fill(0xFF808080);
        for (int y = 0; y < size.height; ++y) {
            std::copy_n(reference.Row<uint32_t>(y), size.width, both.Row<uint32_t>(y));
            std::copy_n(frame.Row<uint32_t>(y), size.width, both.Row<uint32_t>(y) + size.width + 4);
        }
        (void)SaveImageFile(both, out + "/" + flat + ".png");
        char text[1000];
        snprintf(text, sizeof text, "%7.3f\t%7.3f\t%d\t%zu\t%s\n", sum / pixels, plain / pixels, int(result), count,
                 name.c_str());
        // Flushed per line, so that earlier results are kept if a later drawing crashes.
        report << text << std::flush;
    }
}
