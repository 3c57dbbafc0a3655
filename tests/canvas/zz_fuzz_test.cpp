// Throw-away: random scenes; compares what is painted with what is hit.
#include <cstdio>
#include <random>

#include <gtest/gtest.h>

#include "canvas/canvas_display.h"
#include "canvas/edited_paths.h"
#include "canvas/motion_path.h"
#include "canvas/tools/select_tool.h"
#include "canvas/tools/tools.h"
#include "gui/windows/window.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "paint/image_painter.h"
#include "platform/loop.h"
#include "platform/testing.h"
#include "render/manager_render.h"

using platform::Point;
namespace {
// Using-declarations in a struct make these names public, whatever access they have in the base
// class.
struct Display : MVCanvasDisplay {
    using MVCanvasDisplay::MVCanvasDisplay;
    using MVCanvasDisplay::OnMouseMove;
    using MVCanvasDisplay::Paint;
};
constexpr int W = 480, H = 300;
// The fixture is itself the window that holds the display, as control 1 and filling the whole
// client area. Members are built in order of declaration, and display is constructed from session,
// so session has to stay above it.
struct Fuzz : testing::Test, LWindow {
    Fuzz() {
        session.CreateProject();
        CreateNativeWindow({W, H}, platform::Window::Titled);
        display.Attach(*this, 1);
        SetControlRect(1, {0, 0, W, H});
        ShowModeless(nullptr, LPlacement::OnScreen);
    }
    ~Fuzz() override { DestroyWindow(); }
    const platform::App app{"canvas_tests"};
    MVEditorSession session;
    Display display{session};
    std::mt19937 random;
    // Gives 0 to n - 1, so n must be at least 1.
    int R(int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); }
    // Moves in 10000 equal steps and never reaches b: U(0, 1) ends at 0.9999.
    double U(double a, double b) { return a + (b - a) * (random() % 10000) / 10000.0; }
    bool P(int percent) { return R(100) < percent; }
    MVSourceComposition& C() { return *session.GetComposition(); }

    // Each index gets its own red, so the owner of a pixel can be found by comparing colours.
    // Index 0 gives 40, 200, 60 and index 1 gives 60, 183, 60. Beyond index 10 red would no longer
    // fit its byte.
    static constexpr uint32_t Color(int i) {
        return 0xFF000000u | static_cast<uint32_t>(40 + i * 20) << 16 | static_cast<uint32_t>(200 - i * 17) << 8 | 60;
    }

    // One seed gives one scene, which depends on the order of the draws below: a new draw, or a
    // branch that skips one, changes everything after it. The braced lists are evaluated from left
    // to right, so they are repeatable too.
    void Make(unsigned seed) {
        random.seed(seed);
        session.CreateProject();
        C().backgroundColor = {1, 1, 1};
        C().currentTime = 1000 * R(4);
        const int count = 1 + R(5);
        for (int i = 0; i < count; ++i) {
            auto shape = std::make_unique<MVObjectShape>("o" + std::to_string(i));
            const uint32_t c = Color(i);
            shape->GetFillColor().constant =
                MVColor::FromGuiColor(LGuiColor(uint8_t(c >> 16), uint8_t(c >> 8), uint8_t(c)));
            shape->GetStrokeWidth().constant = 0;
            const double w = U(0.1, 0.9), h = U(0.1, 0.7);
            shape->GetVertexPath().SetRectangle(-w / 2, -h / 2, w, h);
            auto& t = shape->GetTransform();
            t.GetPosition().constant = {U(-0.8, 0.8), U(-0.5, 0.5)};
            // Zero on an axis leaves the object without area, and a negative value mirrors it.
            if (P(20)) t.GetScale().constant = {P(30) ? 0 : U(-1.5, 1.5), P(30) ? 0 : U(-1.5, 1.5)};
            if (P(30)) t.GetRotation().constant = U(-360, 360);
            // Only 0 or 1, since a partial opacity would mix colours and no pixel could be traced
            // to its object.
            if (P(20)) t.GetOpacity().constant = P(70) ? 0 : 1;
            if (P(15)) shape->flags |= MVObject::Hidden;
            if (P(8)) shape->flags |= MVObject::Solo;
            if (P(30)) {
                // Whole seconds, like currentTime, make the current time often fall exactly on an
                // edge: an object with inPoint 1000 and duration 1000 meets time 2000 just at its
                // end.
                shape->inPoint = 1000 * R(3);
                shape->duration = 1000 * (1 + R(3));
            }
            if (P(20)) {
                auto mask = MVMask::CreateRectangular({U(-1, 0), U(-1, 0), U(0, 1), U(0, 1)}, "m");
                mask->enabled = P(80);
                shape->GetMasks().AppendChild(std::move(mask));
            }
            // Each new object goes in front of the earlier ones, so three objects stand as o2, o1,
            // o0. Names and colours follow the loop index, not the place in the list.
            C().InsertChild(0, std::move(shape));
        }
        auto objects = C().ListObjects();
        // Parents are drawn once all objects exist. The pick is made from the whole list, so it
        // can be the object itself or one of its descendants.
        for (auto* o : objects)
            if (P(25)) o->GetTransform().SetParent(&objects[R(int(objects.size()))]->GetTransform(), 0);
        if (P(40)) {
            C().viewZoom = U(0.3, 3);
            C().viewOffset = {U(-80, 80), U(-60, 60)};
        }
        session.Notify({MVChange::Replaced});
    }
};
}  // namespace

// Prints differences instead of asserting. It ends after 40 scenes with a difference or when the
// seeds run out.
TEST_F(Fuzz, Owners) {
    int shown = 0;
    for (unsigned seed = 1; seed < 3000 && shown < 40; ++seed) {
        Make(seed);
        const MVCanvasView& view = display.GetCanvasView();
        const MVRenderArea area = GetRenderArea(C(), {W, H}, 1);
        LImageBuffer image(PixelBGRA32, W, H);
        // the bare composition, without marks
        MVCanvasFrame frame(session.GetRender(), [] {});
        if (area.place.empty()) continue;
        // IsFinished is asked after an Update, and the loop runs between rounds so that pending
        // work can arrive. After 200 rounds the scene goes on with whatever image there is.
        for (int i = 0; i < 200; ++i) {
            frame.Update(C(), area);
            if (frame.IsFinished(C())) break;
            platform::runOnce(0.002);
        }
        const LImageBuffer* const pixels = frame.GetImage(C());
        if (!pixels) continue;
        int bad = 0;
        // The margin of 3 keeps the 5 by 5 neighbourhood read below, which reaches 2 pixels each
        // way, inside the image.
        for (int y = 3; y < area.size.height - 3; y += 7)
            for (int x = 3; x < area.size.width - 3; x += 7) {
                uint32_t c = pixels->Row<uint32_t>(y)[x];
                bool flat = true;
                // Edges are smoothed into mixed colours, so only a pixel whose surroundings are
                // all of one colour has a clear owner.
                for (int dy = -2; dy <= 2; ++dy)
                    for (int dx = -2; dx <= 2; ++dx) flat &= pixels->Row<uint32_t>(y + dy)[x + dx] == c;
                if (!flat) continue;
                std::string owner = "none";
                for (int i = 0; i < 8; ++i)
                    if (Color(i) == c) owner = "o" + std::to_string(i);
                // Image pixels count from the corner of the area, hit tests from that of the view.
                // The half aims at the pixel's middle: with place.x at 100, pixel 3 is tested at
                // 103.5.
                const Point at{area.place.x + x + 0.5, area.place.y + y + 0.5};
                MVObject* hit = view.HitTestObject(at);
                const std::string name = hit ? hit->GetName() : "none";
                // bad is raised only when the names differ, so the first difference of a scene is
                // printed and the rest are passed over.
                if (name != owner && !bad++) {
                    ++shown;
                    std::printf("seed %u at %g,%g time %d: painted %s, hit %s\n", seed, at.x, at.y,
                                int(C().currentTime), owner.c_str(), name.c_str());
                    // "none" matches no object's name, so that side prints no details.
                    for (const auto& n : {owner, name})
                        for (auto& o : C().Objects())
                            if (o.GetName() == n) {
                                auto q = o.GetQuadAtTime(o.GetLocalTime(C().currentTime));
                                std::printf(
                                    "   %s flags %u in %d dur %d op %g scale %g %g rot %g mask %d quad %g,%g %g,%g\n",
                                    n.c_str(), o.flags, int(o.inPoint), int(o.duration),
                                    o.GetTransform().GetOpacity().constant, o.GetTransform().GetScale().constant.x,
                                    o.GetTransform().GetScale().constant.y, o.GetTransform().GetRotation().constant,
                                    int(o.GetMasks().GetChildren().size()), q.corners[0].x, q.corners[0].y,
                                    q.corners[2].x, q.corners[2].y);
                            }
                }
            }
    }
}
