/*
 * Edits, converts and pastes vertex paths and checks what they draw. Moving builds the same seven
 * vertices in five layouts, Outline turns the drawing of a path into cubic curves, and
 * ExpectSameOutline compares two such lists by distance, so vertices may be added or renumbered as
 * long as the picture stays. The tests of pasting look at the time halfway between two shapes,
 * where badly matched vertices show. Where both are used, BeginLike comes before PasteKeys, as it
 * chooses the first vertex and the direction of the outline to be pasted.
 */
#include "model/values/vertex_path.h"

#include <cmath>

#include <gmock/gmock.h>

#include "model/values/plane_geometry.h"

using testing::ElementsAre;

namespace {

// The three points are the handle before, the vertex and the handle after. Handles that lie on
// their vertex make the segments beside it straight.
MVPathVertex Corner(double x, double y) { return {{x, y}, {x, y}, {x, y}}; }

struct Curve {
    MVPoint p0, p1, p2, p3;
    MVPoint At(double u) const { return BezierPoint(p0, p1, p2, p3, u); }
};

// Elements other than lines and curves add nothing to the list and only move the start of the next
// curve. The way back to the first vertex is therefore included only where the path draws it as a
// line or curve.
std::vector<Curve> Outline(const MVVertexPath& path, double time) {
    const LPathBuilder drawn = path.BuildPathAtTime(time);
    std::vector<Curve> curves;
    MVPoint at;
    for (const auto& element : drawn.Elements()) {
        const MVPoint end = element.end;
        // Control points at the ends make a straight curve, so lines and curves can be compared
        // alike.
        if (element.kind == LPathBuilder::Element::Line) curves.push_back({at, at, end, end});
        if (element.kind == LPathBuilder::Element::Curve) {
            curves.push_back({at, element.control1, element.control2, end});
        }
        at = end;
    }
    return curves;
}

// Looks at about a hundred points of each curve, then closes in on the best one with ever smaller
// steps. The coarse search comes first because the distance can have several low points along a
// curve. An empty list gives 1e9, which fails each comparison.
double DistanceTo(const std::vector<Curve>& curves, MVPoint p) {
    double nearest = 1e9;
    for (const Curve& curve : curves) {
        const auto distance = [&](double u) { return std::hypot(curve.At(u).x - p.x, curve.At(u).y - p.y); };
        double best = 0;
        for (double u = 0; u <= 1; u += 0.01) {
            if (distance(u) < distance(best)) best = u;
        }
        for (double step = 0.01; step > 1e-10; step /= 2) {
            for (const double u : {best - step, best + step}) {
                if (u >= 0 && u <= 1 && distance(u) < distance(best)) best = u;
            }
        }
        nearest = std::min(nearest, distance(best));
    }
    return nearest;
}

// Checks that every point of one outline lies on the other one.
void ExpectSameOutline(const std::vector<Curve>& a, const std::vector<Curve>& b, const std::string& what) {
    // Both directions are needed: a piece that is missing from one outline is noticed only from
    // the other.
    for (const auto& [from, to] : {std::pair{&a, &b}, {&b, &a}}) {
        for (const Curve& curve : *from) {
            // Steps of 0.125 are exact in binary, so the end of the curve is checked, too.
            for (double u = 0; u <= 1; u += 0.125) ASSERT_LT(DistanceTo(*to, curve.At(u)), 1e-6) << what;
        }
    }
}

// Ways to store the vertices: as a closed or an open path, in two figures, as a stroke whose flags
// choose between curves and lines, and as a flat list in which control points are vertices of
// their own.
enum Layout { Usual, Open, Figures, Stroke, Chain };

// Seven vertices with two keys, which move along curves.
std::unique_ptr<MVVertexPath> Moving(Layout layout) {
    auto made = std::make_unique<MVVertexPath>();
    MVVertexPath& path = *made;
    path.openPath = layout == Open;
    // The entry of a vertex tells whether a figure ends there. Here the first one consists of
    // vertices 0 to 2, and the rest belongs to the last figure, which needs no entry.
    if (layout == Figures) path.figureEnds = {0, 0, MVPathLayout::Closed};
    path.flatLayout = layout == Chain;
    path.smoothedStroke = layout == Stroke;
    if (layout == Stroke) path.curveFlags = {1, 0, 1, 1, 0, 1};
    if (layout == Chain) path.curveFlags = {1, 0, 0, 1};  // two curves, one after another
    // A different size changes the shape as well as the place, so that the keys aren't just
    // shifted copies.
    const auto vertices = [](double size) {
        MVVertices result;
        for (double i = 0; i < 7; ++i) {
            const MVPoint point = {std::sin(i * size) * size, i * size};
            result.push_back({point - MVPoint{size / 5, 0.3}, point, point + MVPoint{0.2, size / 4}});
        }
        return result;
    };
    path.SetKeyAtTime(vertices(1), 0);
    path.SetKeyAtTime(vertices(1.7), 1000);
    for (const auto& key : path.Keys()) path.SetKeyHandleMode(key, MVHandleMode::Automatic);
    return made;
}

// Both keys and two times between them, where the key handles matter.
constexpr double kTimes[] = {0, 250, 600, 1000};

template <class Edit>
void ExpectOutlineStays(Edit edit) {
    for (const Layout layout : {Usual, Open, Figures, Stroke, Chain}) {
        const auto before = Moving(layout);
        // There are seven vertices, but the edits may use the next vertex as well, so the last
        // number is 5.
        for (size_t vertex = 0; vertex < 6; ++vertex) {
            // Each edit starts from a fresh copy, and the path it is compared with stays as it was
            // made.
            MVVertexPath after(*before, MVCopy::New);
            edit(after, vertex);
            for (const double time : kTimes) {
                ExpectSameOutline(Outline(*before, time), Outline(after, time),
                                  testing::PrintToString(std::tuple(int{layout}, vertex, time)));
            }
        }
    }
}

}  // namespace

TEST(VertexPath, InsertingKeepsTheOutline) {
    ExpectOutlineStays([](MVVertexPath& path, size_t segment) {
        const size_t count = path.GetVertexCount();
        // The new vertex goes in front of this one, so the selection has to move on with its
        // vertex and must not pass to the new one.
        path.SelectVertex(segment + 1);
        const size_t added = path.InsertVertex({0.5, segment + 0.5}, segment, 300);
        // The number may grow by more than one, since a flat layout also stores the control points
        // of a divided curve as vertices.
        EXPECT_GT(path.GetVertexCount(), count);
        EXPECT_FALSE(path.IsVertexSelected(added));
        EXPECT_TRUE(path.HasSelectedVertices());
    });
}

TEST(VertexPath, ANewKeyJoinsTheCurveOfItsNeighbours) {
    const auto path = Moving(Usual);
    path->SelectVertex(0);
    // There is no key at 100, so moving the vertices adds one between those at 0 and 1000.
    path->MoveSelectedVertices({1, 0}, 100);
    const auto keys = path->Keys();
    ASSERT_EQ(keys.size(), 3U);
    EXPECT_LE(keys[0].next.time, 100) << "no handle reaches past the next key";
    EXPECT_FALSE(keys[1].next.value.empty());
}

// A vertex between the last one and the first one: each key has its own last vertex.
TEST(VertexPath, InsertingOnTheWayBackKeepsAllKeys) {
    for (const double time : {0.0, 1000.0}) {
        MVVertexPath path;
        path.SetKeyAtTime({Corner(0, 0), Corner(2, 0), Corner(3, 1), Corner(2, 2), Corner(0, 2)}, 0);
        path.SetKeyAtTime({Corner(0, 0), Corner(4, 0), Corner(0, 4)}, 1000);
        for (const auto& key : path.Keys()) path.SetKeyHandleMode(key, MVHandleMode::Automatic);
        const MVVertexPath before(path, MVCopy::New);

        // The segment back to the first vertex has the number of the last vertex: 4 in the key
        // with five vertices, 2 in the one with three. The new vertex becomes number 0.
        EXPECT_EQ(path.InsertVertex({0, 1}, time == 0 ? 4 : 2, time), 0U);
        // Both keys grow by one, from 5 and 3, whichever of them was clicked.
        EXPECT_EQ(path.Keys()[0].value.size(), 6U);
        EXPECT_EQ(path.Keys()[1].value.size(), 4U);
        for (const double key : {0, 1000}) {
            ExpectSameOutline(Outline(before, key), Outline(path, key), testing::PrintToString(std::pair(time, key)));
        }
    }
}

TEST(VertexPath, ConvertingKeepsTheOutline) {
    ExpectOutlineStays([](MVVertexPath& path, size_t) {
        path.ConvertFlatLayout();
        EXPECT_FALSE(path.flatLayout || !path.curveFlags.empty());
    });

    // Flags at 0, 3 and 6 begin three curves, which share their ends: 0 to 3, 3 to 6 and 6 to 9.
    // The last vertex lies on the first one, so the path is closed and three vertices remain. The
    // first takes its handle before from vertex 8.
    MVVertexPath chain;
    chain.curveFlags = {1, 0, 0, 1, 0, 0, 1, 0, 0, 0};
    for (const double i : {0, 1, 2, 3, 4, 5, 6, 7, 8, 0}) chain.AddVertex({i, 0});
    chain.ConvertFlatLayout();
    EXPECT_FALSE(chain.openPath);
    ASSERT_EQ(chain.constant.size(), 3u);
    EXPECT_EQ(chain.constant[0], (MVPathVertex{{8, 0}, {0, 0}, {1, 0}}));

    MVVertexPath triangle;
    // Without flags, a flat layout consists of lines. The repeated first point only closes the
    // triangle and disappears.
    triangle.flatLayout = true;
    for (const MVPoint p : {MVPoint{0, 0}, {1, 0}, {0, 1}, {0, 0}}) triangle.AddVertex(p);
    triangle.ConvertFlatLayout();
    EXPECT_THAT(triangle.constant, ElementsAre(Corner(0, 0), Corner(1, 0), Corner(0, 1)));
}

TEST(VertexPath, PastedOutlinesKeepTheirShape) {
    for (const Layout from : {Usual, Open, Stroke, Chain}) {
        for (const Layout to : {Usual, Open, Stroke, Chain}) {
            const auto source = Moving(from), target = Moving(to);
            const auto before = Outline(*source, 0);
            // PasteKeys takes only the selected keys of its source.
            for (MVKey& key : source->KeyList()) key.Set(MVKey::Selected);
            const std::string what = testing::PrintToString(std::pair(int{from}, int{to}));
            // The second argument is added to the times of the keys, so the key at 0 arrives at
            // 5000 and the one at 1000 at 6000.
            target->PasteKeys(*source, 5000);
            ExpectSameOutline(Outline(*target, 0), Outline(*Moving(to), 0), what);
            if (to != Usual) ExpectSameOutline(Outline(*target, 5000), before, what);

            // A path without keys has no outline to preserve, so it takes over the pasted one
            // completely, whether that is open or closed.
            MVVertexPath constant;
            constant.SetRectangle(0, 0, 1, 1);
            constant.PasteKeys(*source, 0);
            ExpectSameOutline(Outline(constant, 0), before, what);
        }
    }
    MVVertexPath disc, square;  // none has keys
    disc.SetEllipse({0, 0}, 1, 1);
    square.SetRectangle(0, 0, 1, 1);
    square.PasteKeys(disc, 0);
    EXPECT_EQ(square.constant, disc.constant);
}

// Between two keys, only the vertices that both have are drawn.
TEST(VertexPath, PastedOutlinesGetAsManyVertices) {
    for (const bool isLonger : {false, true}) {
        MVVertexPath line, corners;
        line.openPath = corners.openPath = true;
        for (const MVPoint p : {MVPoint{0, 0}, {10, 0}}) line.AddVertex(p);
        for (const MVPoint p : {MVPoint{0, 0}, {0, 5}, {2, 5}, {10, 10}}) corners.AddVertex(p);
        // Either side can lack vertices: the target has to gain some in its own key, or the pasted
        // key does.
        MVVertexPath &target = isLonger ? corners : line, &source = isLonger ? line : corners;
        const auto first = Outline(target, 0), second = Outline(source, 0);
        target.SetKeyAtTime(target.constant, 0);
        source.SetKeyAtTime(source.constant, 1000).Set(MVKey::Selected);
        // If its nine vertices were counted, the sizes below would be wrong.
        source.SetKeyAtTime(MVVertices(9), 2000);  // isn't pasted
        target.PasteKeys(source, 0);
        ExpectSameOutline(Outline(target, 0), first, "first key");
        ExpectSameOutline(Outline(target, 1000), second, "pasted key");
        EXPECT_EQ(target.GetValueAtTime(500).size(), 4U);
        // The last corners are matched with each other: halfway between (10, 0) and (10, 10).
        // Matched by number, the end of the line would go to the second corner instead.
        EXPECT_EQ(target.GetValueAtTime(500).back().point, (MVPoint{10, 5}));
    }
}

// A calm sea turns into waves, and its ground stays.
TEST(VertexPath, CornersOfBothOutlinesStay) {
    // The second round shifts the waves, so vertices can't be matched by their bare distance.
    for (const MVPoint offset : {MVPoint{0, 0}, {500, -30}}) {
        MVVertexPath calm, waves;
        for (const MVPoint p : {MVPoint{0, 50}, {230, 50}, {460, 50}, {460, 200}, {0, 200}}) calm.AddVertex(p);
        // Nine points zigzag between the heights 50 and 0 from x = 0 to x = 460. The calm sea has
        // three vertices there and needs six more.
        for (int i = 0; i < 9; ++i) waves.AddVertex(offset + MVPoint{i * 57.5, i % 2 * -50.0 + 50});
        for (const MVPoint p : {MVPoint{460, 200}, {0, 200}}) waves.AddVertex(offset + p);
        calm.SetKeyAtTime(calm.constant, 0);
        waves.SetKeyAtTime(waves.constant, 1000).Set(MVKey::Selected);
        calm.PasteKeys(waves, 0);
        const MVVertices between = calm.GetValueAtTime(500);
        ASSERT_EQ(between.size(), 11u);
        // A corner that is matched with its own counterpart has gone half of the offset at 500. If
        // new vertices were merely added at the end, the ground would be drawn into the waves.
        EXPECT_EQ(between[8].point, offset / 2 + (MVPoint{460, 50}));
        EXPECT_EQ(between[9].point, offset / 2 + (MVPoint{460, 200}));
        EXPECT_EQ(between[10].point, offset / 2 + (MVPoint{0, 200}));
    }
}

// A disc turns into a polygon of its size, and stays round on its way.
TEST(VertexPath, NewVerticesLieBesideTheirCounterparts) {
    // With handles of 4/3 of the radius, one curve makes about half a circle: its middle lies at
    // 3/4 * 4/3 = 1 from the centre.
    constexpr double kHandle = 4.0 / 3;
    MVVertexPath ellipse;
    ellipse.SetEllipse({0, 0}, 1, 1);
    const MVVertices drawn{{{-kHandle, -1}, {0, -1}, {kHandle, -1}}, {{kHandle, 1}, {0, 1}, {-kHandle, 1}}};
    for (const MVVertices& vertices : {ellipse.constant, drawn}) {
        MVVertexPath disc, polygon;
        // Twelve points, one for every 30 degrees, beginning at the top as the disc with two
        // vertices does.
        for (int i = 0; i < 12; ++i) polygon.AddVertex({std::sin(i * M_PI / 6), -std::cos(i * M_PI / 6)});
        disc.SetKeyAtTime(vertices, 0);
        polygon.SetKeyAtTime(polygon.constant, 1000).Set(MVKey::Selected);
        disc.PasteKeys(polygon, 0);
        // A vertex matched with one farther around the circle would take a short cut through the
        // inside, and its distance from the centre would drop below 1.
        for (const MVPathVertex& vertex : disc.GetValueAtTime(500))
            EXPECT_NEAR(std::hypot(vertex.point.x, vertex.point.y), 1, 0.02) << vertices.size();
    }
}

TEST(VertexPath, PastingKeepsTheWayBetweenOtherKeys) {
    const auto path = Moving(Usual);
    for (const auto& key : path->Keys()) path->SetKeyHandleMode(key, MVHandleMode::Linear);
    const auto before = Outline(*path, 600);
    MVVertexPath more;
    // These twenty vertices are more than the seven of the path, so its two older keys have to be
    // divided as well, without a change to what is drawn between them.
    for (int i = 0; i < 20; ++i) more.AddVertex({std::sin(i * M_PI / 10), -std::cos(i * M_PI / 10)});
    more.SetKeyAtTime(more.constant, 2000).Set(MVKey::Selected);
    path->PasteKeys(more, 0);
    ExpectSameOutline(Outline(*path, 600), before, "between the first two keys");
}

TEST(VertexPath, OutlinesBeginWhereTheirTurnsAreShort) {
    MVVertexPath disc, other;
    disc.SetEllipse({0, 0}, 2, 2);
    other.SetEllipse({50, 0}, 3, 4);
    disc.SetKeyAtTime(disc.constant, 0);
    for (const bool isBackwards : {false, true}) {
        // The other ellipse has another place and size, so the start has to be found by the
        // direction from the centre rather than by the nearest point.
        MVVertexPath late(other, MVCopy::New);
        std::ranges::rotate(late.constant, late.constant.begin() + 2);
        if (isBackwards) std::ranges::reverse(late.constant);
        for (MVPathVertex& vertex : late.constant) {
            // On the way back, the handle that came before a vertex comes after it, so reversing
            // the list alone would twist the curves.
            if (isBackwards) std::swap(vertex.before, vertex.after);
        }
        late.BeginLike(disc, 0);
        EXPECT_EQ(late.constant, other.constant) << isBackwards;
    }
    for (const bool winding : {false, true}) {  // both figures of a ring
        MVVertexPath ring(other, MVCopy::New);
        ring.constant.insert(ring.constant.end(), disc.constant.begin(), disc.constant.end());
        ring.figureEnds = {0, 0, 0, MVPathLayout::Closed};
        ring.winding = winding;
        MVVertexPath late(ring, MVCopy::New);
        // Each figure is turned within its own four vertices, by one and by two places. The border
        // between the figures must stay where figureEnds has it.
        std::ranges::rotate(late.constant.begin(), late.constant.begin() + 1, late.constant.begin() + 4);
        std::ranges::rotate(late.constant.begin() + 4, late.constant.begin() + 6, late.constant.end());
        late.BeginLike(ring, 0);
        EXPECT_EQ(late.constant, ring.constant);
        EXPECT_EQ(late.figureEnds, ring.figureEnds);
    }
    MVVertexPath uneven;  // its other key lacks the vertex at which it would begin
    // The best start is vertex 2, but the key at 1000 has only one vertex. All keys must begin at
    // the same number, so nothing moves.
    uneven.SetKeyAtTime({other.constant[2], other.constant[3], other.constant[0], other.constant[1]}, 0);
    uneven.SetKeyAtTime({other.constant[0]}, 1000);
    uneven.BeginLike(disc, 0);
    EXPECT_EQ(uneven.Keys()[0].value[0], other.constant[2]);

    MVVertexPath drawn;  // with many vertices
    for (int i = 0; i < 1000; ++i) drawn.AddVertex({std::sin(i * M_PI / 500), -std::cos(i * M_PI / 500)});
    MVVertexPath late(drawn, MVCopy::New);
    std::ranges::rotate(late.constant, late.constant.begin() + 400);
    late.BeginLike(drawn, 0);
    // Neighbours are 0.006 apart here, so the start may miss the best vertex by a few places.
    EXPECT_LT(std::hypot(late.constant[0].point.x, late.constant[0].point.y + 1), 0.05);

    MVVertexPath byHand, square;  // lines that were closed by hand; they run in different directions
    byHand.openPath = square.openPath = true;
    byHand.constant = {{{0, 2}, {0, 2}, {2.7, 2}}, {{2.7, -2}, {0, -2}, {-2.7, -2}}, {{-2.7, 2}, {0.05, 2}, {0.05, 2}}};
    // Its last point lies exactly on the first, and that of byHand 0.05 beside it, so both count
    // as closed although openPath is set.
    for (const MVPoint p : {MVPoint{-2, -2}, {2, -2}, {2, 2}, {-2, 2}, {-2, -2}}) square.AddVertex(p);
    square.BeginLike(byHand, 0);
    const auto corner = std::ranges::find(square.constant, MVPoint(2, 2), &MVPathVertex::point);
    // Before, (-2, 2) followed this corner. Now (2, -2) does, so the square runs in the direction
    // of the other line.
    EXPECT_EQ(corner[1].point, MVPoint(2, -2));

    MVVertexPath left, right;
    left.openPath = right.openPath = true;
    for (const MVPoint p : {MVPoint{0, 0}, {5, 3}, {10, 0}}) left.AddVertex(p);
    // An open line can begin only at one of its ends. This one runs from right to left and has to
    // be reversed to begin on the left like the other.
    for (const MVPoint p : {MVPoint{10, 9}, {0, 9}}) right.AddVertex(p);
    left.SetKeyAtTime(left.constant, 0);
    right.BeginLike(left, 0);
    EXPECT_EQ(right.constant[0].point, MVPoint(0, 9));
}

TEST(VertexPath, HolesOpenAndClose) {
    MVVertexPath ring, disc;
    ring.SetRectangle(0, 0, 4, 4);
    MVVertexPath hole;
    hole.SetRectangle(1, 1, 2, 2);
    ring.constant.insert(ring.constant.end(), hole.constant.begin(), hole.constant.end());
    // Four vertices each: the edge ends at number 3, and the hole follows as the last figure.
    ring.figureEnds = {0, 0, 0, MVPathLayout::Closed};
    disc.SetEllipse({12, 2}, 2, 2);
    for (MVVertexPath* const path : {&ring, &disc}) path->SetKeyAtTime(path->constant, 0).Set(MVKey::Selected);

    MVVertexPath opening(disc, MVCopy::New), closing(ring, MVCopy::New);
    opening.PasteKeys(ring, 1000);
    closing.PasteKeys(disc, 1000);
    // The ring is at the end of one path and at the beginning of the other; the disc is at the
    // opposite time.
    for (const auto& [path, ringTime] : {std::pair(&opening, 1000), {&closing, 0}}) {
        const auto holds = [&](double time, MVPoint point) { return path->BuildPathAtTime(time).HitTestFill(point); };
        EXPECT_TRUE(holds(1000 - ringTime, {12, 2.01}));
        // The centre is halfway between those of the ring, (2, 2), and of the disc, (12, 2). The
        // hole has no counterpart in the disc, so it shrinks to a point within it.
        EXPECT_FALSE(holds(500, {7, 2.01}));
        // The hole is 2 wide in the ring and 1 wide here, from 6.5 to 7.5, so this point lies
        // between the hole and the edge.
        EXPECT_TRUE(holds(500, {6.2, 1.2})) << "the hole is half as large";
        EXPECT_FALSE(holds(ringTime, {1.2, 1.2}));
        EXPECT_TRUE(holds(ringTime, {0.1, 0.1}));
    }
}

// Fonts name the hole of an "O" first or last; it runs against the outer edge.
TEST(VertexPath, DrawingsBecomeLetters) {
    for (const bool isHoleFirst : {false, true}) {
        for (const bool isBackwards : {false, true}) {
            MVVertexPath drawing, letter;
            drawing.SetRectangle(-2, -2, 4, 4);
            if (isBackwards) std::ranges::reverse(drawing.constant);
            drawing.SetKeyAtTime(drawing.constant, 0);
            letter.winding = true;
            for (const bool isHole : {isHoleFirst, !isHoleFirst}) {
                const double radius = isHole ? 1 : 2;
                // The hole is mirrored in x, which makes it run the other way round. With the
                // winding rule it would otherwise be filled.
                for (const MVPoint p : {MVPoint{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
                    letter.AddVertex({(isHole ? -radius : radius) * p.x, radius * p.y});
            }
            letter.figureEnds = {0, 0, 0, MVPathLayout::Closed};
            letter.SetKeyAtTime(letter.constant, 0).Set(MVKey::Selected);
            letter.BeginLike(drawing, 0);
            drawing.PasteKeys(letter, 1000);
            const LPathBuilder halfway = drawing.BuildPathAtTime(500);
            EXPECT_TRUE(halfway.HitTestFill({1.8, 1.8})) << isHoleFirst << isBackwards;
            // The hole has grown to half of its radius of 1, so it reaches from -0.5 to 0.5. It is
            // filled if edge and hole were confused or no longer run in opposite directions.
            EXPECT_FALSE(halfway.HitTestFill({0.3, 0.3})) << isHoleFirst << isBackwards;
        }
    }
}

TEST(VertexPath, PencilOutlinesStayOpenOnTheirWay) {  // by a shaky hand, both in the same direction
    const std::vector<MVPoint> strokes[] = {
        {{1, -29}, {20, -22}, {31, -3}, {26, 17}, {10, 27}, {-8, 26}, {-26, 14}, {-32, -7}, {-17, -24}, {0, -30}},
        {{2, -28}, {17, -24}, {32, -6}, {28, 15}, {8, 30}, {-12, 30}, {-28, 16}, {-28, -5}, {-20, -22}, {-2, -28}}};
    MVVertexPath outlines[2];
    for (int i = 0; i < 2; ++i) {
        for (const MVPoint& point : strokes[i]) outlines[i].AddVertex(point);
        // Smoothing may leave different numbers of vertices at different places, so the two shapes
        // share no numbering that could be used.
        outlines[i].SmoothStroke(1.75);
        outlines[i].SetKeyAtTime(outlines[i].constant, 0).Set(MVKey::Selected);
    }
    outlines[1].BeginLike(outlines[0], 0);
    outlines[0].PasteKeys(outlines[1], 1000);
    // Points around the centre, which a twisted or collapsed shape would no longer cover.
    for (const MVPoint point : {MVPoint{-15, 0}, {15, 0}, {0, 15}, {0, -15}})
        EXPECT_TRUE(outlines[0].BuildPathAtTime(500).HitTestFill(point)) << point.x << ' ' << point.y;
}

// Mirroring x reverses the direction but keeps the shape. A radius of 0 gives four vertices on one
// point.
static void AddSquare(MVVertexPath& path, double radius, bool isBackwards = false) {
    for (const MVPoint p : {MVPoint{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
        path.AddVertex(MVPoint{isBackwards ? -p.x : p.x, p.y} * radius);
}

TEST(VertexPath, HolesTurnBackWithTheirEdgeThoughTheyBecomePoints) {
    MVVertexPath edge, ring;
    AddSquare(edge, 4);
    // The second figure is a single point, which has no direction of its own that the hole could
    // follow.
    edge.AddVertex({0, 0});
    edge.figureEnds = {0, 0, 0, MVPathLayout::Closed};
    ring.winding = true;
    AddSquare(ring, 4, true);
    AddSquare(ring, 2);
    ring.figureEnds = edge.figureEnds;
    // The edge has to be reversed to run like the other square. The hole must be reversed with it,
    // since two figures in the same direction would fill the middle under the winding rule.
    ring.BeginLike(edge, 0);
    EXPECT_TRUE(ring.BuildPathAtTime(0).HitTestFill({3, 3}));
    EXPECT_FALSE(ring.BuildPathAtTime(0).HitTestFill({0.5, 0.5}));
}

TEST(VertexPath, OutlinesDontTurnBackToBecomePoints) {
    for (const bool isBackwards : {false, true}) {
        MVVertexPath square, point;  // with as many vertices
        AddSquare(square, 4, isBackwards);
        AddSquare(point, 0);
        const MVVertices before = square.constant;
        // A shape without area has no direction, so there is no reason to reverse the square,
        // whichever way it runs.
        square.BeginLike(point, 0);
        EXPECT_EQ(square.constant, before) << isBackwards;
    }
}

TEST(VertexPath, VerticesStaySelectedWhenFiguresArePasted) {
    MVVertexPath path;  // the hole comes first
    for (const double radius : {1, 4}) AddSquare(path, radius);
    path.figureEnds = {0, 0, 0, MVPathLayout::Closed};
    path.SetKeyAtTime(path.constant, 0).Set(MVKey::Selected);
    const MVVertexPath copied(path, MVCopy::New);
    path.SelectVertex(0);
    // Pasting may put the figures into another order, so the selected vertex can get a new number.
    path.PasteKeys(copied, 1000);
    for (size_t i = 0; i < path.GetVertexCount(); ++i)
        EXPECT_EQ(path.IsVertexSelected(i), path.GetVertexPoint(i, 0) == MVPoint(-1, -1)) << i;
}

TEST(VertexPath, HolesTurnIntoOthersWithMoreVertices) {
    const auto makeRing = [](int corners, bool winding) {  // a square with a hole
        auto made = std::make_unique<MVVertexPath>();
        made->SetRectangle(-2, -2, 4, 4);
        made->figureEnds = {0, 0, 0, MVPathLayout::Closed};
        made->winding = winding;
        // With the winding rule the hole must run against the square; otherwise its direction
        // doesn't matter.
        const double angle = (winding ? -2 : 2) * M_PI / corners;
        for (int i = 0; i < corners; ++i) made->AddVertex({std::sin(i * angle), -std::cos(i * angle)});
        made->SetKeyAtTime(made->constant, 0).Set(MVKey::Selected);
        return made;
    };
    for (const bool winding : {false, true}) {
        const auto ring = makeRing(4, winding);
        // The source doesn't use the winding rule, so its hole may run like its edge. Pasted into
        // a path that does, it must still be a hole.
        ring->PasteKeys(*makeRing(8, false), 1000);
        // Four vertices for the square and eight for the hole, each counted within its own figure.
        EXPECT_EQ(ring->GetValueAtTime(500).size(), 12u);
        for (const double time : {0, 1000}) {
            const LPathBuilder outline = ring->BuildPathAtTime(time);
            // The hole with four corners stands on its tip, and this point is inside since 0.4 +
            // 0.4 is less than 1.
            EXPECT_FALSE(outline.HitTestFill({-0.4, -0.4})) << winding << time;
            EXPECT_TRUE(outline.HitTestFill({-1.5, -1.5})) << winding << time;
        }
    }
}

TEST(VertexPath, RemovingLeavesTheOtherSegments) {
    for (const Layout layout : {Usual, Open, Stroke}) {
        const auto moved = Moving(layout);
        MVVertexPath& path = *moved;
        const auto before = Outline(path, 600);
        path.SelectVertex(2);
        path.DeleteSelectedVertices();
        EXPECT_FALSE(path.HasSelectedVertices());
        const auto after = Outline(path, 600);
        ASSERT_EQ(after.size(), before.size() - 1);
        // Without vertex 2, the segments 1 and 2 become one, so the former segment 3 is now number
        // 2.
        ExpectSameOutline({after[0]}, {before[0]}, "before it");
        ExpectSameOutline({after[2]}, {before[3]}, "behind it");
    }
    // If two curves share the removed vertex, its control points go, too.
    for (const auto& [removed, vertices, curves] : {std::tuple{3, 4u, 1u}, {0, 4u, 1u}, {6, 4u, 1u}, {1, 5u, 2u}}) {
        const auto path = Moving(Chain);
        path->RemoveVertex(static_cast<size_t>(removed));
        EXPECT_EQ(path->GetVertexCount(), vertices) << removed;
        EXPECT_EQ(Outline(*path, 600).size(), curves) << removed;
    }
}

TEST(VertexPath, FiguresLoseTheirOwnVertices) {
    const auto path = Moving(Figures);  // of 3, 2 and 2 vertices
    path->figureEnds = {0, 0, MVPathLayout::Closed, 0, MVPathLayout::Open};
    path->winding = true;
    const auto count = [&](LPathBuilder::Element::Kind kind) {
        const LPathBuilder drawn = path->BuildPathAtTime(0);
        EXPECT_TRUE(drawn.winding);
        return std::ranges::count(drawn.Elements(), kind, &LPathBuilder::Element::kind);
    };
    EXPECT_EQ(count(LPathBuilder::Element::Move), 3);
    // The second figure is open, and the last one is closed because openPath isn't set.
    EXPECT_EQ(count(LPathBuilder::Element::Close), 2);
    // Neighbours wrap around within a figure: 2 is the end of the first one, and 3 the beginning
    // of the second, even though that one is open.
    EXPECT_EQ(path->GetNeighbours(0, 7).before, 2u);
    EXPECT_EQ(path->GetNeighbours(4, 7).after, 3u);
    path->RemoveVertex(2);
    // The removed vertex carried the mark of its figure's end, which passes to the vertex before
    // it.
    EXPECT_THAT(path->figureEnds, ElementsAre(0, MVPathLayout::Closed, 0, MVPathLayout::Open, 0, 0));
    // The higher number goes first, so that the other one still means the same vertex.
    path->RemoveVertex(5);
    path->RemoveVertex(4);
    EXPECT_TRUE(path->openPath) << "now the second figure is the last one";
    EXPECT_EQ(count(LPathBuilder::Element::Move), 2);
    EXPECT_EQ(count(LPathBuilder::Element::Close), 1);
}

TEST(VertexPath, TransformsTheWayBetweenKeys) {
    const auto path = Moving(Usual);
    // Between the keys the value depends on their handles, so a matrix applied to the key values
    // alone would fail here.
    const MVVertices before = path->GetValueAtTime(300);
    // Quarter turn, uneven scales and a shift at once, so that exchanged axes or a forgotten part
    // show.
    const MVMatrix matrix = {0, 2, -3, 0, 5, 7};
    path->Transform(matrix);
    const MVVertices after = path->GetValueAtTime(300);
    for (size_t i = 0; i < before.size(); ++i) {
        EXPECT_NEAR(after[i].point.x, matrix.map(before[i].point).x, 1e-12);
        EXPECT_NEAR(after[i].after.y, matrix.map(before[i].after).y, 1e-12);
    }
}

TEST(VertexPath, Handles) {
    MVVertexPath path;
    path.SetRectangle(0, 0, 2, 1);
    EXPECT_FALSE(path.HasHandles(1));
    path.SetControlPoints(1, {2, -2}, {3, 0}, 0);
    // Vertex 1 is at (2, 0). With false, the opposite handle turns to stay in line but keeps its
    // length of 2; with true, further down, the other handle doesn't follow.
    path.MoveControlPoint(1, MVVertexPath::After, {2, 0.5}, false, 0);
    EXPECT_EQ(path.constant[1].before, (MVPoint{2, -2})) << "opposite, as long as it was";
    path.MoveControlPoint(1, MVVertexPath::Before, {1, 0}, true, 0);
    EXPECT_EQ(path.constant[1].after, (MVPoint{2, 0.5}));
    path.SetMirroredHandles(1, {3, 1}, 0);
    // The point reflection of (3, 1) at (2, 0).
    EXPECT_EQ(path.constant[1].before, (MVPoint{1, -1}));
    path.ClearHandles(1);
    EXPECT_FALSE(path.HasHandles(1));

    path.SetEllipse({0, 0}, 2, 2);
    const MVPathVertex right = path.constant[1];
    path.constant[1] = Corner(2, 0);
    // The new handles run parallel to the line between the neighbours above and below, so they are
    // upright.
    path.SetDefaultControlPoints(1, 0);
    EXPECT_NEAR(path.constant[1].before.x, right.before.x, 0.01) << "upright, like on the circle";
    EXPECT_LT(path.constant[1].before.y, -0.3);
}

TEST(VertexPath, HitsAndBoxes) {
    MVVertexPath path;
    path.SetRectangle(0, 0, 2, 1);
    const MVMatrix view = {100, 0, 0, 100, 10, 0};
    // The view magnifies by 100 and shifts by 10, so the upper edge goes from (10, 0) to (210, 0).
    // Point and tolerance are in units of the view: 2 is within 3.
    EXPECT_EQ(path.HitTestSegment({100, 2}, view, 0, 3), 0);
    EXPECT_EQ(path.HitTestSegment({12, 50}, view, 0, 3), 3) << "the way back to the first vertex";
    EXPECT_EQ(path.HitTestSegment({100, 50}, view, 0, 3), -1);
    path.openPath = true;
    EXPECT_EQ(path.HitTestSegment({12, 50}, view, 0, 3), -1);
    path.openPath = false;
    // The new vertex takes number 0, and the corners of the rectangle move on to 1 to 4.
    EXPECT_EQ(path.InsertVertex({0, 0.5}, 3, 0), 0u);
    EXPECT_EQ(path.FindNearestVertex({0.1, 0.6}, 0), 0);
    EXPECT_EQ(path.FindNearestVertex({1, 0}, 0), 1) << "the first of equally near ones";
    path.SetControlPoints(0, {-3, 0}, {0, 4}, 0);
    // The box holds the handles themselves, not just the curve, which doesn't reach as far.
    EXPECT_EQ(path.GetBoxAtTime(0), (MVRectangle{-3, 0, 2, 4}));
    EXPECT_EQ(MVVertexPath().HitTestSegment({0, 0}, {}, 0, 1), -1);
    EXPECT_EQ(MVVertexPath().GetBoxAtTime(0), MVRectangle());
}

// Damaged files have such keys. The result doesn't matter, but nothing may crash.
TEST(VertexPath, KeysWithDifferentNumbersOfVertices) {
    for (const Layout layout : {Usual, Open, Figures, Stroke, Chain}) {
        for (size_t first = 0; first < 6; ++first) {
            for (size_t second = 0; second < 9; ++second) {
                const auto path = Moving(layout);
                // The keys get 0 to 5 and 0 to 8 vertices, so the numbers used below often lie
                // past the end of one key or both.
                path->Keys()[0].value.resize(first);
                path->Keys()[1].value.resize(second);
                path->SetSelection({0, 1});
                path->SelectVertex(4);
                path->InsertVertex({0, 0}, 3, 1000);
                path->InsertVertex({0, 0}, 1, 500);
                path->SetDefaultControlPoints(2, 1000);
                path->MoveSelectedVertices({1, 1}, 700);
                path->RemoveVertex(1);
                path->AddVertex({1, 1});
                path->DeleteSelectedVertices();
                path->HitTestSegment({0, 0}, {}, 900, 1);
                path->ConvertFlatLayout();
                path->BuildPathAtTime(1000);
            }
        }
    }
}

TEST(VertexPath, PencilStrokes) {
    // Waves, drawn by hand on whole pixels.
    for (const int points : {2, 3, 40, 5000}) {
        MVVertexPath path;
        path.flatLayout = true;
        std::vector<MVPoint> hand;
        for (int i = 0; i < points; ++i) {
            const double x = 1000.0 * i / (points - 1);
            // Rounding to pixels puts small steps into the wave, which the smoothing has to
            // ignore.
            hand.push_back({std::round(x), std::round(100 * std::sin(x / 100))});
            path.AddVertex(hand.back());
        }
        path.SmoothStroke(2);
        EXPECT_FALSE(path.flatLayout);
        EXPECT_TRUE(path.openPath);
        // The number depends on the shape of the stroke and not on how many points the mouse has
        // told.
        EXPECT_LT(path.constant.size(), 20U) << points;
        EXPECT_EQ(path.constant.front().point, hand.front());
        EXPECT_EQ(path.constant.back().point, hand.back());
        // Half a unit more than the tolerance given to SmoothStroke.
        for (const MVPoint& point : hand) EXPECT_GE(path.HitTestSegment(point, {}, 0, 2.5), 0) << point.x;
        for (size_t i = 1; i + 1 < path.constant.size(); ++i) {
            const auto& [before, at, after] = path.constant[i];
            const MVPoint in = at - before, out = after - at;
            // The cross product is zero if both handles lie on one line through the vertex. The
            // limit grows with their lengths, so long handles aren't judged more strictly. The two
            // ends have nothing to join and are left out.
            EXPECT_NEAR(in.x * out.y, in.y * out.x, 1e-6 * std::hypot(in.x, in.y) * std::hypot(out.x, out.y)) << i;
        }
    }
    MVVertexPath path;
    for (const double x : {0.0, 1.0, 1.0, double{NAN}}) path.AddVertex({x, 0});
    path.SmoothStroke(1);
    EXPECT_EQ(path.constant.size(), 4U) << "what can't be smoothed stays";
}

TEST(VertexPath, QuickPencilStrokesHaveNoLoops) {
    // The mouse tells few points of these: a flash of lightning, and a river.
    const std::vector<MVPoint> strokes[] = {
        {{0, 0}, {-5, 11}, {-10, 22}, {-15, 34}, {-20, 45}, {-8, 42}, {5, 40}, {0, 52}, {-5, 65}, {-10, 78}, {-15, 90}},
        {{0, 0}, {5, 20}, {-5, 40}, {10, 65}, {20, 90}, {5, 120}, {15, 150}, {30, 172}}};
    for (const std::vector<MVPoint>& stroke : strokes) {
        MVVertexPath drawn, path;
        for (const MVPoint& point : stroke) {
            drawn.AddVertex(point);
            path.AddVertex(point);
        }
        // If it were closed, the line back to the start would excuse loops that lie near it.
        drawn.openPath = true;
        path.SmoothStroke(1.75);
        for (size_t i = 0; i + 1 < path.constant.size(); ++i) {
            const auto &from = path.constant[i], &to = path.constant[i + 1];
            for (double t = 0; t < 1; t += 0.05) {
                const MVPoint at = BezierPoint(from.point, from.after, to.before, to.point, t);
                // The points of the smoothed curve are compared with the plain lines between the
                // mouse points. A curve can pass through all those points and still swing far out
                // between them, which checking the points alone wouldn't show.
                EXPECT_GE(drawn.HitTestSegment(at, {}, 0, 9), 0) << at.x << ' ' << at.y;
            }
        }
    }
}
