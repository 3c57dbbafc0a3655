#include "svg/import.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <iterator>
#include <map>
#include <memory>
#include <numbers>
#include <numeric>
#include <utility>
#include <vector>

#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/text/format.h"
#include "imaging/files/image_file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "paint/image_painter.h"
#include "platform/text_parts.h"
#include "svg/areas.h"
#include "svg/lines.h"
#include "svg/painter.h"
#include "svg/paints.h"
#include "svg/parser.h"

namespace {

constexpr double kVideoHeight = 1080;
constexpr double kSmallestSize = 0.1 / kVideoHeight;  // smaller shapes are left out; in composition units
constexpr double kSheetSize = 1.01;                   // a white sheet may be smaller than the drawing by this factor
constexpr double kLargestSide = 4096;                 // of images that are painted anew, in pixels
constexpr double kEdge = 0.01;                        // of the drawing, by which objects may reach over its edge
constexpr double kSameOpacity = 1.0 / 32;
constexpr double kStrokeUnits = 100;  // outlines of texts are as wide as hundredths of a unit
constexpr const char* kImageName = "Изображение";
constexpr size_t kStarElements = 11, kMostPolygonElements = 14;  // the number of elements decides how a path is named

// Returns the transformation that centres the drawing in the composition, without cutting it off.
platform::Affine PlaceDrawing(const platform::Rect& view, const MVSourceComposition& composition) {
    if (view.empty()) return {};

    // Drawings with the size of a video fill the composition, and smaller ones a part of it that depends on their size.
    // Tiny ones fill half of it.
    constexpr double kZoom = 1.38;
    const bool isVideo = view.w >= 1000 && view.w <= 1280 && view.h <= 720;
    const double digits = std::trunc(std::log10(std::max({view.w, view.h, 1.0})) + 1);
    double scale = (isVideo ? 10 : 1) / std::pow(10, digits);
    scale = std::max(view.w, view.h) * scale < 0.5 ? 0.5 / std::min(view.w, view.h) : scale * kZoom;
    scale = std::min({scale, composition.GetAspect() / view.w, 1 / view.h});
    return {scale, 0, 0, scale, -scale * (view.x + view.w / 2), -scale * (view.y + view.h / 2)};
}

std::string NameShape(const LSvgGeometry& geometry) {
    if (const auto* path = std::get_if<LSvgPath>(&geometry)) {
        const size_t count = path->outline.Elements().size();
        return count == kStarElements ? "Звезда" : count <= kMostPolygonElements ? "Полигон" : "Путь";
    }
    if (const auto* pencil = std::get_if<LSvgPencil>(&geometry)) return pencil->tool;
    const auto* polygon = std::get_if<LSvgPolygon>(&geometry);
    const auto* polyline = std::get_if<LSvgPolyline>(&geometry);
    if ((polygon && polygon->points.size() == 3) || (polyline && polyline->points.size() == 3)) return "Треугольник";
    constexpr const char* kNames[] = {"Круг", "Эллипс", "Линия", "Полигон", "Полилиния", "Прямоугольник"};
    return kNames[geometry.index()];
}

// Where a figure returns to its start, both are one vertex.
void SetVertices(const LPathBuilder& path, MVVertexPath& target) {
    using Element = LPathBuilder::Element;
    MVVertices& vertices = target.constant;
    std::vector<char>& ends = target.figureEnds;
    const auto endFigure = [&](MVPathLayout::FigureEnd end) {
        const size_t first = ends.size();
        if (first == vertices.size()) return;
        if (vertices.size() - first > 2 && vertices[first].point == vertices.back().point) {
            vertices[first].before = vertices.back().before;
            vertices.pop_back();
            end = MVPathLayout::Closed;
        }
        ends.resize(vertices.size());
        ends.back() = end;
    };
    for (const Element& e : path.Elements()) {
        const MVPoint at = e.end;
        switch (e.kind) {
            case Element::Move: endFigure(MVPathLayout::Open); [[fallthrough]];
            case Element::Line: vertices.push_back({at, at, at}); break;
            case Element::Curve:
                vertices.back().after = e.control1;
                vertices.push_back({e.control2, at, at});
                break;
            case Element::Close: endFigure(MVPathLayout::Closed); break;
        }
    }
    endFigure(MVPathLayout::Open);
    target.winding = path.winding;
    if (ends.empty()) return;
    target.openPath = ends.back() == MVPathLayout::Open;
    ends.back() = MVPathLayout::None;
    if (std::ranges::count(ends, MVPathLayout::None) == std::ssize(ends)) ends.clear();
}

double ScaleOf(const platform::Affine& place) { return std::sqrt(std::abs(place.determinant())); }

// The mean colour of a gradient, for what can only have one.
LGuiColor ColorOf(const LSvgPaint& paint) {
    if (paint.stops.empty()) return paint.color;
    const auto mean = [&](uint8_t LGuiColor::*channel) {
        const auto add = [&](size_t sum, const LGradientStop& stop) { return sum + stop.color.*channel; };
        return static_cast<uint8_t>(std::accumulate(paint.stops.begin(), paint.stops.end(), size_t{0}, add) /
                                    paint.stops.size());
    };
    return {mean(&LGuiColor::red), mean(&LGuiColor::green), mean(&LGuiColor::blue)};
}

// `box`: the area that the model relates the gradient to.
MVGradient MakeGradient(const LSvgPaint& paint, const platform::Affine& place, const platform::Bounds& box) {
    const auto relative = [&](platform::Point placed) {
        return MVPoint{(placed.x - box.left) / box.width(), (placed.y - box.top) / box.height()};
    };
    const double opacity = GetSvgOpacity(paint);
    MVGradient gradient;
    gradient.stops.clear();
    for (const LGradientStop& stop : paint.stops) {
        gradient.stops.push_back({MVColor::FromGuiColor(stop.color), static_cast<float>(stop.position),
                                  static_cast<float>(stop.color.alpha / 255.0 / opacity)});
    }
    const bool isRadial = paint.kind == LSvgPaint::Radial;
    const MVPoint from = relative(place.map(paint.from)),
                  to = relative(isRadial ? place.map(paint.to) : MapSvgGradientEnd(place, paint.from, paint.to));
    if (isRadial) {
        const MVPoint side = relative(place.map(paint.side)) - from;
        gradient.type = 1;
        gradient.sideX = static_cast<float>(side.x);
        gradient.sideY = static_cast<float>(side.y);
    }
    gradient.fromX = static_cast<float>(from.x);
    gradient.fromY = static_cast<float>(from.y);
    gradient.toX = static_cast<float>(to.x);
    gradient.toY = static_cast<float>(to.y);
    return gradient;
}

bool IsOfSingleLines(const LPathBuilder& outline) {  // they have no area, whatever their fill
    size_t lines = 0;
    return std::ranges::none_of(outline.Elements(), [&](const LPathBuilder::Element& e) {
        lines = e.kind == LPathBuilder::Element::Move ? 0 : lines + 1;
        return e.kind == LPathBuilder::Element::Curve || (e.kind == LPathBuilder::Element::Line && lines > 1);
    });
}

// True if a transformation makes lines wider in one direction than in another. `width`: the mean, in pixels.
bool IsUneven(const platform::Affine& m, double width) {
    constexpr double kSeen = 1;
    const double sum = m.a * m.a + m.b * m.b + m.c * m.c + m.d * m.d, size = std::abs(m.determinant());
    return size > 0 && width * std::sqrt(std::max(sum / size - 2, 0.0)) > kSeen;
}

// An outline that needs another opacity than the area becomes an object of its own. Outlines of the model are solid,
// plain, even and round, so any other one becomes an area, too. `scale` leads to the pixels of a usual video.
std::vector<LSvgShape> SplitShape(LSvgShape shape, double scale) {
    const double area = GetSvgOpacity(shape.fill), line = GetSvgOpacity(shape.stroke);
    const LPathBuilder outline = MakeSvgOutline(shape.geometry);
    if (!(area > 0) || IsOfSingleLines(outline)) shape.fill = {};
    if (!(line > 0)) shape.stroke = {};
    const bool isArea = shape.stroke.kind && (shape.line.dash || !shape.stroke.stops.empty() ||
                                              IsUneven(shape.transformation, shape.strokeWidth * scale) ||
                                              !LooksSvgLineRound(outline, shape.line, shape.strokeWidth, scale));
    const bool isTogether = std::abs(area - line) < kSameOpacity && !shape.isLineClear;
    if (!(scale > 0) || (!isArea && (!shape.fill.kind || !shape.stroke.kind || isTogether))) return {shape};
    std::vector<LSvgShape> parts = {shape, shape};
    parts[0].stroke = parts[1].fill = {};
    const LPathBuilder edge = MakeSvgLineArea(outline, shape.line, shape.strokeWidth, scale);
    if (shape.fill.kind && line < 1 && !shape.isLineClear) {  // the area isn't seen through a line that fades with it
        LPathBuilder inside = outline;
        inside.winding = !shape.evenOdd;
        auto rest = JoinSvgAreas(platform::subtract, inside, edge);
        if (rest) parts[0].geometry = LSvgPath{std::move(*rest)};
    }
    if (isArea) {
        parts[1].geometry = LSvgPath{edge};
        parts[1].evenOdd = false;
        parts[1].fill = std::exchange(parts[1].stroke, {});
    }
    return parts;
}

// Returns null if nothing would be seen of the shape.
std::unique_ptr<MVObject> CreateShapeObject(const LSvgShape& shape, const std::string& name,
                                            const platform::Affine& drawing) {
    LPathBuilder path = MakeSvgOutline(shape.geometry);
    const platform::Affine place = shape.transformation * drawing;
    path.Transform(place);
    const platform::Bounds box = path.GetBounds();
    const double strokeWidth = shape.stroke.kind ? shape.strokeWidth * ScaleOf(place) : 0;
    const bool isSeen = shape.fill.kind || strokeWidth > 0;
    if (!isSeen || !(std::min(box.width(), box.height()) + strokeWidth > kSmallestSize)) return nullptr;
    const platform::Point centre = box.middle();
    path.Translate(-centre.x, -centre.y);

    auto object = std::make_unique<MVObjectShape>(name);
    path.winding = !shape.evenOdd;
    SetVertices(path, object->GetVertexPath());
    object->GetTransform().GetPosition().constant = centre;
    object->GetStrokeColor().constant = MVColor::FromGuiColor(ColorOf(shape.stroke));
    object->GetStrokeWidth().constant = strokeWidth;
    if (shape.fill.kind == LSvgPaint::Solid) {
        object->GetFillColor().constant = MVColor::FromGuiColor(shape.fill.color);
    } else if (shape.fill.kind && !box.empty()) {
        object->fillKind = MVObjectShape::Gradient;
        const double line = strokeWidth / 2;
        object->GetGradient().constant =
            MakeGradient(shape.fill, place, {box.left - line, box.top - line, box.right + line, box.bottom + line});
    } else {
        object->fillKind = MVObjectShape::None;
        const auto* pencil = std::get_if<LSvgPencil>(&shape.geometry);
        if (pencil) object->GetFillColor().constant = MVColor::FromGuiColor(pencil->inside);
    }
    object->GetTransform().GetOpacity().constant = std::max(GetSvgOpacity(shape.fill), GetSvgOpacity(shape.stroke));
    return object;
}

// Moves the centre of the object to the centre of the drawn area, and turns the object. Objects can't be sheared.
void PlaceObject(MVObject& object, const platform::Affine& place, const platform::Bounds& drawn, MVPoint scale) {
    MVTransform& transform = object.GetTransform();
    transform.GetScale().constant = scale;
    transform.GetRotation().constant = std::atan2(place.b, place.a) * 180 / std::numbers::pi;
    const MVPoint middle = place.map(drawn.middle());
    const MVRectangle own = object.GetBoundsAtTime(0);
    const MVPoint now = object.LocalToWorld(own.middle(), 0);
    transform.GetPosition().constant = transform.GetPosition().GetValueAtTime(0) + middle - now;
}

// The model places texts by their top left corner, but drawings place them by the baseline. So the text is placed by
// the centre of its letters.
std::unique_ptr<MVObject> CreateTextObject(const LSvgShape& shape, const LSvgTextChunk& chunk,
                                           const platform::Affine& drawing) {
    const platform::FontSpec& font = std::get<LSvgText>(shape.geometry).font;
    const platform::TextLayout layout(chunk.text, platform::Font::make(font));
    LPathBuilder letters;
    letters.Append(layout.outline());
    for (const auto& [image, at] : platform::picturesOf(layout)) letters.AddRect(at.x, at.y, at.w, at.h);  // emoji
    if (letters.IsEmpty()) return nullptr;
    const platform::Bounds box = letters.GetBounds();
    const double angle = chunk.rotation * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    const platform::Affine place =
        platform::Affine{cosine, sine, -sine, cosine, chunk.place.x, chunk.place.y} * (shape.transformation * drawing);

    auto object = std::make_unique<MVObjectText>("Текст");
    MVString text;
    text.SetText(chunk.text);
    object->GetText().constant = text;
    // Texts always have a fill, so letters without one are filled like their outlines.
    object->GetFillColor().constant = MVColor::FromGuiColor(ColorOf(shape.fill.kind ? shape.fill : shape.stroke));
    object->GetStrokeColor().constant = MVColor::FromGuiColor(ColorOf(shape.stroke));
    object->GetTransform().GetOpacity().constant = std::max(GetSvgOpacity(shape.fill), GetSvgOpacity(shape.stroke));
    const double lineHeight = std::max(1.0, std::round(font.size * kFontScaleRatio));  // fonts have whole ones
    object->font = {font.family, lineHeight, font.weight > 500, font.italic, font.underline, font.strike};

    const MVRectangle own = object->GetBoundsAtTime(0);
    if (own.empty()) return nullptr;
    const double scale = box.width() * ScaleOf(place) / own.width();
    if (shape.stroke.kind) {
        object->GetStrokeWidth().constant = shape.strokeWidth * ScaleOf(place) / scale * kStrokeUnits;
    }
    PlaceObject(*object, place, box, {scale, std::copysign(scale, place.determinant())});
    return object;
}

platform::Bounds GetBox(const MVObject& object) {
    LPathBuilder frame;
    for (const MVPoint corner : object.GetQuadAtTime(0).corners) frame.LineTo(corner);
    return frame.GetBounds();
}

// Turns a clip path into a mask, unless the whole object is inside. Returns false if the whole object is outside.
bool ClipObject(MVObject& object, LPathBuilder clip, const platform::Affine& drawing) {
    clip.Transform(drawing);
    const platform::Bounds area = clip.GetBounds(), box = GetBox(object);
    if (box.right <= area.left || box.left >= area.right || box.bottom <= area.top || box.top >= area.bottom)
        return false;
    const bool isInside = box.left >= area.left - kSmallestSize && box.right <= area.right + kSmallestSize &&
                          box.top >= area.top - kSmallestSize && box.bottom <= area.bottom + kSmallestSize;
    if (isInside && IsSvgRectangle(clip)) return true;

    MVMaskList& masks = object.GetMasks();
    auto mask = std::make_unique<MVMask>();
    mask->name = masks.MakeDefaultMaskName();
    SetVertices(clip, mask->GetVertexPath());
    mask->GetVertexPath().Transform(object.GetTransform().GetWorldMatrix(0).inverse());
    masks.AppendChild(std::move(mask));
    return true;
}

// Saves the images of a drawing as files that the project can refer to. If the import fails, they are deleted again.
class ImageFiles {
public:
    ImageFiles() = default;
    ImageFiles(const ImageFiles&) = delete;
    ImageFiles& operator=(const ImageFiles&) = delete;
    ~ImageFiles() {
        for (const auto& [content, path] : paths_) unlink(path.c_str());
    }

    std::string Write(const LImageBuffer& image) {  // returns the path, or "" if the file can't be written
        std::string content;
        if (!EncodeImageMemory(image, content, "png")) return {};
        const auto written = paths_.find(content);
        if (written != paths_.end()) return written->second;
        // With the time, so that projects from another computer don't show images of this one.
        const std::string name = FormatString("%s %d", kImageName, std::time(nullptr));
        std::string path = MakeUniquePath(MakeAppDataSubfolder("Drawings"), name, ".png");
        if (!WriteWholeFile(path, content)) return {};
        paths_.emplace(std::move(content), path);
        return path;
    }
    void Keep() { paths_.clear(); }

private:
    std::map<std::string, std::string> paths_;  // the path for each content, since drawings often repeat an image
};

// Objects can't be sheared. So a sheared image is painted anew, as it looks in the drawing; others stay as they are.
void PaintSheared(LSvgShape& shape) {
    auto& image = std::get<LSvgImage>(shape.geometry);
    const platform::Affine& m = shape.transformation;
    const double across = std::hypot(m.a, m.b), down = std::hypot(m.c, m.d);
    if (std::abs(m.a * m.c + m.b * m.d) <= 1e-6 * across * down) return;

    LPathBuilder frame = MakeSvgOutline(shape.geometry);
    frame.Transform(m);
    const platform::Bounds box = frame.GetBounds();
    const double scale =
        std::min(image.pixels->GetWidth() / (image.width * across), kLargestSide / std::max(box.width(), box.height()));
    LImageBuffer painted(PixelBGRA32, static_cast<int>(std::ceil(box.width() * scale)),
                         static_cast<int>(std::ceil(box.height() * scale)), LAlpha::Premultiplied);
    if (!painted.HasPixels()) return;
    painted.Erase();
    LImagePainter painter(painted);
    painter->SetTransform(m * platform::Affine{scale, 0, 0, scale, -box.left * scale, -box.top * scale});
    painter->DrawImageScaled(MakeImage(*image.pixels), image.x, image.y, image.width, image.height);
    if (!painter.Flush()) return;
    painted.Unpremultiply();
    shape.transformation = {};
    image = {.x = box.left,
             .y = box.top,
             .width = painted.GetWidth() / scale,
             .height = painted.GetHeight() / scale,
             .pixels = std::make_shared<const LImageBuffer>(std::move(painted)),
             .opacity = image.opacity};
}

std::unique_ptr<MVObject> CreateImageObject(const LSvgShape& shape, const std::string& path,
                                            const platform::Affine& drawing) {
    const auto& image = std::get<LSvgImage>(shape.geometry);
    const platform::Affine place = shape.transformation * drawing;
    const double wide = std::hypot(place.a, place.b);

    auto object = std::make_unique<MVObjectImage>(MVImageSource(path, image.pixels->GetFormat()));
    object->SetName(kImageName);
    object->GetTransform().GetOpacity().constant = image.opacity;
    const MVRectangle own = object->GetBoundsAtTime(0);
    PlaceObject(*object, place, {image.x, image.y, image.x + image.width, image.y + image.height},
                {image.width * wide / own.width(), image.height * place.determinant() / wide / own.height()});
    return object;
}

// Makes an invisible sheet with the size of the drawing. It is the parent of the layer's objects, and moves them.
std::unique_ptr<MVObject> CreateLayerObject(const std::string& name, const MVObject& canvas) {
    auto layer = std::make_unique<MVObjectShape>(name);
    const MVRectangle box = canvas.GetBoundsAtTime(0);
    layer->GetVertexPath().SetRectangle(box.left, box.top, box.width(), box.height());
    layer->duration = canvas.duration;
    MVTransform& place = layer->GetTransform();
    place.GetPosition().constant = canvas.GetTransform().GetPosition().constant;
    place.GetScale().constant = canvas.GetTransform().GetScale().constant;
    place.GetRotation().constant = canvas.GetTransform().GetRotation().constant;
    place.GetOpacity().constant = 0;
    return layer;
}

// Makes the objects. The parent of each one is its layer or, without layers, the largest shape.
class MVSvgImport {
public:
    MVSvgImport(const LSvgDocument& document, const MVSourceComposition& composition,
                std::vector<std::unique_ptr<MVObject>>& objects)
        : hasEdge_(document.layers.empty()),
          view_(document.GetView()),
          place_(PlaceDrawing(view_, composition)),
          duration_(composition.duration),
          objects_(objects) {}

    void BeginLayer(const std::string& name);
    bool AddShape(const LSvgShape& shape);  // false if an image can't be saved
    void Finish();

private:
    MVTransform* Add(std::unique_ptr<MVObject> object, const LSvgShape& shape, MVTransform* parent = nullptr);
    bool Clip(MVObject& object, const LSvgShape& shape) const;  // false if nothing is seen of it
    bool IsSheet(const LSvgShape& shape) const;
    void LetLargestMoveOthers();

    const bool hasEdge_;  // what reaches over the edge isn't seen; Pictavo shows it
    const platform::Rect view_;
    const platform::Affine place_;
    const int64_t duration_;
    std::vector<std::unique_ptr<MVObject>>& objects_;
    ImageFiles files_;
    MVTransform* parent_ = nullptr;
    std::string firstLayer_;  // the name of the first layer, whose objects belong to the hindmost object
};

void MVSvgImport::BeginLayer(const std::string& name) {
    if (firstLayer_.empty() || objects_.empty()) {
        firstLayer_ = name;
        return;
    }
    objects_.push_back(CreateLayerObject(name, *objects_.front()));
    parent_ = &objects_.back()->GetTransform();
}

// A white sheet behind the drawing only serves to move it, so it becomes invisible.
bool MVSvgImport::IsSheet(const LSvgShape& shape) const {
    const auto* sheet = std::get_if<LSvgRect>(&shape.geometry);
    if (!sheet || shape.fill.kind != LSvgPaint::Solid || shape.fill.color.ToColorRef() != 0xFFFFFF || shape.stroke.kind)
        return false;
    const double scale = ScaleOf(shape.transformation) * kSheetSize;
    return sheet->width * scale >= view_.w && sheet->height * scale >= view_.h;
}

bool MVSvgImport::AddShape(const LSvgShape& shape) {
    if (const auto* text = std::get_if<LSvgText>(&shape.geometry)) {
        if (!(std::max(GetSvgOpacity(shape.fill), GetSvgOpacity(shape.stroke)) > 0)) return true;
        for (const LSvgTextChunk& chunk : text->chunks) Add(CreateTextObject(shape, chunk, place_), shape);
    } else if (const auto* image = std::get_if<LSvgImage>(&shape.geometry)) {
        if (shape.transformation.determinant() == 0 || !(image->opacity > 0)) return true;
        LSvgShape straight = shape;
        PaintSheared(straight);
        const std::string file = files_.Write(*std::get<LSvgImage>(straight.geometry).pixels);
        if (file.empty()) return false;
        Add(CreateImageObject(straight, file, place_), shape);
    } else {
        MVTransform* area = nullptr;  // the parent of its outline, so that they move together
        for (const LSvgShape& part : SplitShape(shape, ScaleOf(shape.transformation * place_) * kVideoHeight)) {
            auto object = CreateShapeObject(part, NameShape(shape.geometry), place_);
            if (object && IsSheet(part)) object->GetTransform().GetOpacity().constant = 0;
            area = Add(std::move(object), part, area);
        }
    }
    return true;
}

bool MVSvgImport::Clip(MVObject& object, const LSvgShape& shape) const {
    LPathBuilder clip, edge;
    if (shape.clip) clip = *shape.clip;
    platform::Bounds seen = GetBox(object);
    if (shape.clip) {
        LPathBuilder placed = clip;
        placed.Transform(place_);
        seen = IntersectSvgBoxes(seen, placed.GetBounds());
    }
    const platform::Point from = place_.map({view_.x, view_.y}), to = place_.map({view_.right(), view_.bottom()});
    const double slack = kEdge * std::max(to.x - from.x, to.y - from.y);
    const bool isInside = seen.left >= from.x - slack && seen.right <= to.x + slack && seen.top >= from.y - slack &&
                          seen.bottom <= to.y + slack;
    if (hasEdge_ && !isInside && !view_.empty() && object.GetTransform().GetOpacity().constant > 0) {
        edge.AddRect(view_.x, view_.y, view_.w, view_.h);
        edge.winding = true;
        clip = shape.clip ? JoinSvgAreas(platform::intersect, clip, edge).value_or(clip) : edge;
    } else if (!shape.clip) {
        return true;
    }
    return ClipObject(object, std::move(clip), place_);
}

// Returns null if nothing is seen of the object.
MVTransform* MVSvgImport::Add(std::unique_ptr<MVObject> object, const LSvgShape& shape, MVTransform* parent) {
    if (!object || !Clip(*object, shape)) return nullptr;
    MVTransform& transform = object->GetTransform();
    object->duration = duration_;
    object->blendMode = static_cast<int32_t>(shape.blend);
    if (!parent_) parent_ = &transform;
    transform.SetParent(parent ? parent : parent_, 0);
    objects_.push_back(std::move(object));
    return &transform;
}

// The handles of a small parent would be hidden in the drawing, and scale it by far too much.
void MVSvgImport::LetLargestMoveOthers() {
    const auto getSize = [&](const std::unique_ptr<MVObject>& object) {
        const MVTransform& transform = object->GetTransform();
        const bool isOutline = transform.GetParentTransform() && transform.GetParentTransform() != parent_;
        const MVRectangle box = object->GetBoundsAtTime(0);
        return object->Type() == MVNodeType::ShapeObject && !isOutline ? box.width() * box.height() : -1;
    };
    std::vector<double> sizes;  // measured once, since long paths take a while
    std::ranges::transform(objects_, std::back_inserter(sizes), getSize);
    const auto index = static_cast<size_t>(std::ranges::max_element(sizes) - sizes.begin());
    MVTransform& largest = objects_[index]->GetTransform();
    if (&largest == parent_) return;
    largest.SetParent(nullptr, 0);
    for (const auto& object : objects_) {
        MVTransform& transform = object->GetTransform();
        if (&transform == parent_ || transform.GetParentTransform() == parent_) transform.SetParent(&largest, 0);
    }
}

void MVSvgImport::Finish() {
    if (firstLayer_.empty()) {
        LetLargestMoveOthers();
    } else {
        objects_.front()->SetName(firstLayer_);
    }
    files_.Keep();
}

}  // namespace

LResult ImportSvgDrawing(LTaskContext& task, const std::string& path, const MVSourceComposition& composition,
                         std::vector<std::unique_ptr<MVObject>>& objects) {
    LSvgDocument document;
    const LResult result = LoadShapeFile(task, path, document);
    if (result != LResult::Done) return result;

    objects.clear();
    MVSvgImport drawing(document, composition, objects);
    auto layer = document.layers.begin();
    for (size_t i = 0; i < document.shapes.size(); ++i) {
        if (task.ShouldStop()) return LResult::Cancelled;
        for (; layer != document.layers.end() && layer->firstShape == i; ++layer) drawing.BeginLayer(layer->name);
        if (!drawing.AddShape(document.shapes[i])) return LResult::Failed;
    }
    if (objects.empty()) return LResult::Done;
    for (; layer != document.layers.end(); ++layer) drawing.BeginLayer(layer->name);
    drawing.Finish();
    return LResult::Done;
}
