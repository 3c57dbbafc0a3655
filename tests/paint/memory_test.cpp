// Windows draw rectangles and lines all the time. After the first ones this must not allocate memory.
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)  // these have their own allocators

#include <cstdlib>
#include <new>

#include <gtest/gtest.h>

#include "paint/image_painter.h"

namespace {

thread_local int taken = 0;

}  // namespace

// If this were inlined, the compiler would report a mismatched pair of new and free.
[[gnu::noinline]] void* operator new(size_t bytes) {
    ++taken;
    if (void* const memory = std::malloc(bytes)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, size_t) noexcept { std::free(memory); }

TEST(PaintContext, PlainShapesTakeNoMemory) {
    LImageBuffer image(PixelBGRA32, 64, 64, LAlpha::Premultiplied);
    image.Erase();
    LImagePainter paint(image);
    const LGuiBrush red = SolidBrush({255, 0, 0});
    const auto draw = [&] {
        paint->FillRect(LGuiColorAlpha(0, 0, 255), 2, 2, 20, 10);
        paint->FillRect(red, 2.5, 2.5, 20, 10);
        paint->SetPen({0, 0, 0});
        paint->DrawLine(3, 3, 60, 3);
        paint->StrokeLine(red, nullptr, 3, 3, 50, 17, 2);
        paint->FrameRect(red, nullptr, 5.5, 5.5, 30, 30, 1);
    };
    draw();
    const int before = taken;
    draw();
    EXPECT_EQ(taken, before);
}

#endif
