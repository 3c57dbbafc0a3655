#include <gtest/gtest.h>

#include "model/shape_object.h"
#include "render/manager_render.h"

namespace {

LPlainTaskContext task;

// 160 x 90 pixels, 90 to a unit.
class Render : public testing::Test {
public:
    Render() { scene.backgroundColor = {0, 0, 0}; }

    // In front of the others, around the centre.
    MVObjectShape& AddRectangle(MVColor color, double width, double height, MVPoint centre = {}) {
        auto& shape = scene.InsertChild(0, std::make_unique<MVObjectShape>("Прямоугольник"));
        shape.GetVertexPath().SetRectangle(-width / 2, -height / 2, width, height);
        shape.GetFillColor().constant = color;
        shape.GetTransform().GetPosition().constant = centre;
        return shape;
    }

    uint32_t Pixel(int x, int y, int64_t time = 0) {
        MVMatrix view;
        view.SetUnitsToPixels({160, 90}, scene.GetAspect());
        EXPECT_TRUE(render.RenderFrame(task, scene, time, view, {160, 90}, frame));
        return frame.Row<uint32_t>(y)[x];
    }

    MVSourceComposition scene{"Сцена", {16, 9}};
    MVManagerRender render;
    LImageBuffer frame;
};

}  // namespace

TEST_F(Render, ObjectsLieAboveEachOther) {
    AddRectangle({1, 0, 0}, 1, 1);
    MVObjectShape& front = AddRectangle({0, 0, 1}, 0.5, 0.5);
    EXPECT_EQ(Pixel(80, 45), 0xFF0000FF);
    EXPECT_EQ(Pixel(80, 10), 0xFFFF0000);
    EXPECT_EQ(Pixel(10, 45), 0xFF000000);
    front.GetTransform().GetOpacity().constant = 0.5;
    EXPECT_EQ(Pixel(80, 45), 0xFF7F0080);

    front.inPoint = 1000;
    front.duration = 500;
    EXPECT_EQ(Pixel(80, 45, 999), 0xFFFF0000);
    EXPECT_EQ(Pixel(80, 45, 1000), 0xFF7F0080);
    EXPECT_EQ(Pixel(80, 45, 1500), 0xFF7F0080);
    EXPECT_EQ(Pixel(80, 45, 1501), 0xFFFF0000);
}
