#include "svg/import.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <numbers>
#include <vector>

#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "imaging/files/image_file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "model/values/points.h"
#include "svg/parser.h"

namespace {

constexpr double kSmallestPath = 10;  // smaller paths are left out; in the drawing's units
constexpr size_t kMostFigures = 100;  // with more figures, outlines aren't separated
constexpr double kSameOpacity = 1.0 / 32;
constexpr double kStrokeUnits = 100;  // outlines of texts are as wide as hundredths of a unit
constexpr const char* kImageName = "Изображение";
constexpr size_t kStarElements = 11, kMostPolygonElements = 14;  // the number of elements decides how a path is named

// Returns the transformation that centres the drawing in the composition, without cutting it off.
platform::Affine PlaceDrawing(const LSvgDocument& document, const MVSourceComposition& composition) {
    const platform::Rect view =
        document.viewBox.empty() ? platform::Rect{0, 0, document.width, document.height} : document.viewBox;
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

// A shape of the model is a single chain of vertices. After each figure the chain returns to its start, so that the
// lines between the figures cancel each other out, and holes stay holes.
void SetVertices(const LPathBuilder& path, MVVertexPath& target) {
    using Element = LPathBuilder::Element;
    const auto add = [&](LPathPoint p, bool startsCurve = false) {
        target.AddVertex(ToModel(p));
        target.curveFlags.push_back(startsCurve);
    };
    LPathPoint first, start, at;
    for (const Element& e : path.Elements()) {
        switch (e.kind) {
            case Element::Move:
                if (target.GetVertexCount() == 0) {
                    first = e.end;
                } else {
                    if (at != start) add(start);
                    if (start != first) add(first);
                }
                add(start = at = e.end);
                break;
            case Element::Line: add(at = e.end); break;
            case Element::Curve:
                target.curveFlags.back() = true;
                add(e.control1);
                add(e.control2);
                add(at = e.end);
                break;
            case Element::Close:
                if (at != start) add(at = start);
                break;
        }
    }
    target.flatLayout = true;
}

MVGradient MakeGradient(const LSvgPaint& paint, const platform::Affine& place, const LPathBounds& box) {
    const auto relative = [&](LPathPoint p) {
        const LPathPoint placed = place * p;
        return MVPoint{(placed.x - box.left) / box.Width(), (placed.y - box.top) / box.Height()};
    };
    MVGradient gradient;
    gradient.stops.clear();
    for (const LGradientStop& stop : paint.stops) {
        gradient.stops.push_back({MVColor::FromGuiColor(stop.color), static_cast<float>(stop.position)});
    }
    const bool isRadial = paint.kind == LSvgPaint::Radial;
    const MVPoint from = relative(isRadial ? paint.centre : paint.from);
    const MVPoint to = relative(isRadial ? LPathPoint{paint.centre.x + paint.rx, paint.centre.y} : paint.to);
    gradient.type = isRadial;
    gradient.fromX = static_cast<float>(from.x);
    gradient.fromY = static_cast<float>(from.y);
    gradient.toX = static_cast<float>(to.x);
    gradient.toY = static_cast<float>(to.y);
    return gradient;
}

double ScaleOf(const platform::Affine& place) { return std::sqrt(std::abs(place.determinant())); }

LGuiColor ColorOf(const LSvgPaint& paint) { return paint.stops.empty() ? paint.color : paint.stops.front().color; }

// The colours of shapes can't be transparent, so the opacity of the paint becomes that of the object.
double GetOpacity(const LSvgPaint& paint) {
    if (paint.stops.empty()) return paint.kind ? paint.color.alpha / 255.0 : 0;
    double sum = 0;
    for (const LGradientStop& stop : paint.stops) sum += stop.color.alpha / 255.0;
    return sum / static_cast<double>(paint.stops.size());
}

bool IsLine(const LSvgGeometry& geometry) {
    return std::holds_alternative<LSvgLine>(geometry) || std::holds_alternative<LSvgPencil>(geometry);
}

bool IsLeftOut(const LSvgShape& shape) {
    LPathBuilder path = MakeSvgOutline(shape.geometry);
    path.Transform(shape.transformation);
    const LPathBounds size = path.GetBounds();
    if (IsLine(shape.geometry)) return !(size.Width() > 0) && !(size.Height() > 0);
    if (!std::holds_alternative<LSvgPath>(shape.geometry)) return !(size.Width() > 0) || !(size.Height() > 0);
    return !shape.fill.kind || size.Width() <= kSmallestPath || size.Height() <= kSmallestPath;
}

// Splits a path into its figures. Returns nothing if there are too many.
std::vector<LPathBuilder> TakeFigures(const LPathBuilder& path) {
    using Element = LPathBuilder::Element;
    std::vector<LPathBuilder> figures;
    for (const Element& e : path.Elements()) {
        if (e.kind == Element::Move) {
            if (figures.size() == kMostFigures) return {};
            figures.emplace_back().MoveTo(e.end);
        } else if (figures.empty()) {
            return {};
        } else if (e.kind == Element::Line) {
            figures.back().LineTo(e.end);
        } else if (e.kind == Element::Curve) {
            figures.back().CurveTo(e.control1, e.control2, e.end);
        } else {
            figures.back().Close();
        }
    }
    return figures;
}

// Separates outlines from areas where one object can't show both. A shape of the model is a single line, so a stroke
// would also show the lines between the figures of a path: each figure gets its own outline, in front of the area. An
// outline also becomes its own object if its opacity differs from that of the area.
std::vector<LSvgShape> SplitShape(const LSvgShape& shape) {
    if (!shape.stroke.kind) return {shape};
    std::vector<LPathBuilder> figures;
    if (const auto* path = std::get_if<LSvgPath>(&shape.geometry)) figures = TakeFigures(path->outline);
    const double area = GetOpacity(shape.fill);
    const bool isTogether = figures.size() < 2;
    if (isTogether && (!shape.fill.kind || std::abs(area - GetOpacity(shape.stroke)) < kSameOpacity)) return {shape};

    LSvgShape outline = shape;
    outline.fill = {};
    if (isTogether && area == 0) return {outline};
    std::vector<LSvgShape> parts = {shape};
    parts[0].stroke = {};
    if (isTogether) {
        parts.push_back(outline);
    } else {
        for (LPathBuilder& figure : figures) parts.emplace_back(outline).geometry = LSvgPath{std::move(figure)};
    }
    return parts;
}

std::unique_ptr<MVObject> CreateShapeObject(const LSvgShape& shape, const std::string& name,
                                            const platform::Affine& drawing, bool isFirst) {
    LPathBuilder path = MakeSvgOutline(shape.geometry);
    path.Transform(shape.transformation);
    const platform::Affine place = drawing * shape.transformation;
    path.Transform(drawing);
    const LPathBounds box = path.GetBounds();
    const LPathPoint centre = {(box.left + box.right) / 2, (box.top + box.bottom) / 2};
    path.Translate(-centre.x, -centre.y);

    auto object = std::make_unique<MVObjectShape>(name);
    SetVertices(path, object->GetVertexPath());
    object->GetTransform().GetPosition().constant = ToModel(centre);
    object->GetStrokeColor().constant = MVColor::FromGuiColor(ColorOf(shape.stroke));
    object->GetStrokeWidth().constant = shape.stroke.kind ? shape.strokeWidth * ScaleOf(place) : 0;
    if (shape.fill.kind == LSvgPaint::Solid || shape.fill.kind == LSvgPaint::Pattern) {
        object->GetFillColor().constant = MVColor::FromGuiColor(shape.fill.color);
    } else if (shape.fill.kind && box.Width() > 0 && box.Height() > 0) {
        object->fillKind = MVObjectShape::Gradient;
        object->GetGradient().constant = MakeGradient(shape.fill, place, box);
    } else {
        object->fillKind = MVObjectShape::None;
        const auto* pencil = std::get_if<LSvgPencil>(&shape.geometry);
        if (pencil) object->GetFillColor().constant = MVColor::FromGuiColor(pencil->inside);
    }
    object->GetTransform().GetOpacity().constant = std::max(GetOpacity(shape.fill), GetOpacity(shape.stroke));
    // A white sheet behind the drawing only serves to move it, so it becomes invisible.
    const bool isSheet = std::holds_alternative<LSvgRect>(shape.geometry) && shape.fill.kind == LSvgPaint::Solid &&
                         shape.fill.color.ToColorRef() == 0xFFFFFF && !shape.stroke.kind;
    if (isSheet && isFirst) object->GetTransform().GetOpacity().constant = 0;
    return object;
}

// Moves the centre of the object to the centre of the drawn area, and turns the object. Objects can't be sheared.
void PlaceObject(MVObject& object, const platform::Affine& place, const LPathBounds& drawn, MVPoint scale) {
    MVTransform& transform = object.GetTransform();
    transform.GetScale().constant = scale;
    transform.GetRotation().constant = std::atan2(place.b, place.a) * 180 / std::numbers::pi;
    const MVPoint middle = ToModel(place * LPathPoint{(drawn.left + drawn.right) / 2, (drawn.top + drawn.bottom) / 2});
    const MVRectangle own = object.GetBoundsAtTime(0);
    const MVPoint now = object.LocalToWorld({(own.left + own.right) / 2, (own.top + own.bottom) / 2}, 0);
    transform.GetPosition().constant = transform.GetPosition().GetValueAtTime(0) + middle - now;
}

// The model places texts by their top left corner, but drawings place them by the baseline. So the text is placed by
// the centre of its letters.
std::unique_ptr<MVObject> CreateTextObject(const LSvgShape& shape, const LSvgTextChunk& chunk,
                                           const platform::Affine& drawing) {
    const platform::FontSpec& font = std::get<LSvgText>(shape.geometry).font;
    LPathBuilder letters;
    letters.Append(platform::TextLayout(chunk.text, platform::Font::make(font)).outline());
    if (letters.IsEmpty()) return nullptr;
    const LPathBounds box = letters.GetBounds();
    const double angle = chunk.rotation * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    const platform::Affine place =
        drawing * shape.transformation * platform::Affine{cosine, sine, -sine, cosine, chunk.place.x, chunk.place.y};

    auto object = std::make_unique<MVObjectText>("Текст");
    MVString text;
    text.SetText(chunk.text);
    object->GetText().constant = text;
    // Texts always have a fill, so letters without one are filled like their outlines.
    object->GetFillColor().constant = MVColor::FromGuiColor(ColorOf(shape.fill.kind ? shape.fill : shape.stroke));
    object->GetStrokeColor().constant = MVColor::FromGuiColor(ColorOf(shape.stroke));
    object->GetTransform().GetOpacity().constant = std::max(GetOpacity(shape.fill), GetOpacity(shape.stroke));
    const double lineHeight = std::max(1.0, std::round(font.size * kFontScaleRatio));  // fonts have whole ones
    object->font = {font.family, lineHeight, font.weight > 500, font.italic, font.underline, font.strike};

    const MVRectangle own = object->GetBoundsAtTime(0);
    if (own.IsEmpty()) return nullptr;
    const double scale = box.Width() * ScaleOf(place) / own.Width();
    if (shape.stroke.kind) {
        object->GetStrokeWidth().constant = shape.strokeWidth * ScaleOf(place) / scale * kStrokeUnits;
    }
    PlaceObject(*object, place, box, {scale, scale});
    return object;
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
        std::string path = MakeUniquePath(MakeAppDataSubfolder("Drawings"), kImageName, ".png");
        if (!WriteWholeFile(path, content)) return {};
        paths_.emplace(std::move(content), path);
        return path;
    }
    void Keep() { paths_.clear(); }

private:
    std::map<std::string, std::string> paths_;  // the path for each content, since drawings often repeat an image
};

std::unique_ptr<MVObject> CreateImageObject(const LSvgShape& shape, const std::string& path,
                                            const platform::Affine& drawing) {
    const auto& image = std::get<LSvgImage>(shape.geometry);
    const platform::Affine place = drawing * shape.transformation;
    const double wide = std::hypot(place.a, place.b);

    auto object = std::make_unique<MVObjectImage>(MVImageSource(path, image.pixels->GetFormat()));
    object->SetName(kImageName);
    object->GetTransform().GetOpacity().constant = image.opacity;
    const MVRectangle own = object->GetBoundsAtTime(0);
    PlaceObject(*object, place, {image.x, image.y, image.x + image.width, image.y + image.height},
                {image.width * wide / own.Width(), image.height * place.determinant() / wide / own.Height()});
    return object;
}

// Makes an invisible sheet with the size of the drawing. It is the parent of the layer's objects, and moves them.
std::unique_ptr<MVObject> CreateLayerObject(const std::string& name, const MVObject& canvas) {
    auto layer = std::make_unique<MVObjectRectangle>(name);
    const MVRectangle box = canvas.GetBoundsAtTime(0);
    layer->GetVertexPath().SetRectangle(box.left, box.top, box.Width(), box.Height());
    layer->duration = canvas.duration;
    MVTransform& place = layer->GetTransform();
    place.GetPosition().constant = canvas.GetTransform().GetPosition().constant;
    place.GetScale().constant = canvas.GetTransform().GetScale().constant;
    place.GetRotation().constant = canvas.GetTransform().GetRotation().constant;
    place.GetOpacity().constant = 0;
    return layer;
}

// Makes the objects. The parent of each one is its layer or, without layers, the hindmost object.
class MVSvgImport {
public:
    MVSvgImport(const platform::Affine& place, int64_t duration, std::vector<std::unique_ptr<MVObject>>& objects)
        : place_(place), duration_(duration), objects_(objects) {}

    void BeginLayer(const std::string& name);
    bool AddShape(const LSvgShape& shape);  // false if an image can't be saved
    void Finish();

private:
    void Add(std::unique_ptr<MVObject> object, MVTransform* parent = nullptr);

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

bool MVSvgImport::AddShape(const LSvgShape& shape) {
    if (const auto* text = std::get_if<LSvgText>(&shape.geometry)) {
        for (const LSvgTextChunk& chunk : text->chunks) Add(CreateTextObject(shape, chunk, place_));
    } else if (const auto* image = std::get_if<LSvgImage>(&shape.geometry)) {
        if (shape.transformation.determinant() == 0) return true;
        const std::string file = files_.Write(*image->pixels);
        if (file.empty()) return false;
        Add(CreateImageObject(shape, file, place_));
    } else if (!IsLeftOut(shape)) {
        MVTransform* area = nullptr;  // the parent of the outlines, so that they move with it
        for (const LSvgShape& part : SplitShape(shape)) {
            Add(CreateShapeObject(part, NameShape(shape.geometry), place_, objects_.empty()), area);
            if (!area) area = &objects_.back()->GetTransform();
        }
    }
    return true;
}

void MVSvgImport::Add(std::unique_ptr<MVObject> object, MVTransform* parent) {
    if (!object) return;
    object->duration = duration_;
    if (!parent_) parent_ = &object->GetTransform();
    object->GetTransform().SetParent(parent ? parent : parent_, 0);
    objects_.push_back(std::move(object));
}

void MVSvgImport::Finish() {
    if (!firstLayer_.empty()) objects_.front()->SetName(firstLayer_);
    files_.Keep();
}

}  // namespace

LResult ImportSvgDrawing(LTaskContext& task, const std::string& path, const MVSourceComposition& composition,
                         std::vector<std::unique_ptr<MVObject>>& objects) {
    LSvgDocument document;
    const LResult result = LoadShapeFile(task, path, document);
    if (result != LResult::Done) return result;

    objects.clear();
    MVSvgImport drawing(PlaceDrawing(document, composition), composition.duration, objects);
    auto layer = document.layers.begin();
    for (size_t i = 0; i < document.shapes.size(); ++i) {
        if (task.ShouldStop()) return LResult::Cancelled;
        for (; layer != document.layers.end() && layer->firstShape == i; ++layer) drawing.BeginLayer(layer->name);
        if (!drawing.AddShape(document.shapes[i])) return LResult::Failed;
    }
    if (objects.empty()) return LResult::Failed;
    for (; layer != document.layers.end(); ++layer) drawing.BeginLayer(layer->name);
    drawing.Finish();
    return LResult::Done;
}
