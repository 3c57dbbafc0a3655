#include "platform/paint.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Painter, WritesStraightIntoTheMemory) {
    uint8_t bytes[4 * 2 * 4] = {};
    Painter painter({bytes, 4, 2, 16, PixelView::BgraPremultiplied});
    painter.setTransform({.tx = 1});
    painter.fill(Rect{0, 0, 1, 1}, Brush::solid({1, 0, 0.2f, 1}));
    EXPECT_EQ(bytes[4], 51);
    EXPECT_EQ(bytes[6], 255);
    EXPECT_EQ(bytes[3], 0);
    EXPECT_EQ(bytes[11], 0);
}
