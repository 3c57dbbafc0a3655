/*
 * Turns a converted scene into the text of a script that assigns one object literal to the
 * variable project, with trailing commas and unquoted keys, so it is JavaScript and not JSON. One
 * writer appends line after line to a single string, going from the project to its compositions,
 * their objects, and each object's transform, shape, text, effects and masks. Animated values
 * share one key list format, and shapes and masks share one vertex format. Key times are moved
 * from the object's time to the page's by an origin that has to be set before anything of that
 * object is written.
 */
#include "export/html5/data_script.h"

#include <cmath>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "model/time_math.h"

namespace {

// NaN and infinity would be syntax errors in the script.
double Finite(double value) { return std::isfinite(value) ? value : 0; }

// Each type whose keys are written by FormatKeys needs an overload here and one of IsZero below.
// The result has no brackets, since the caller puts it between "[ " and "]".
std::string FormatValue(double value) { return FormatDecimal6(Finite(value)); }
std::string FormatValue(MVPoint value) {
    std::string text;
    AppendDecimals6(text, {Finite(value.x), Finite(value.y)});
    return text;
}
std::string FormatValue(const MVColor& value) {
    std::string text;
    AppendDecimals6(text, {Finite(value.red), Finite(value.green), Finite(value.blue)});
    return text;
}

// Used to leave out curve handles that have no effect. A point or a color counts as zero only if
// all its parts do.
bool IsZero(double value) { return IsNearZero(value); }
bool IsZero(MVPoint value) { return IsNearZero(value.x) && IsNearZero(value.y); }
bool IsZero(const MVColor& value) { return IsNearZero(value.red) && IsNearZero(value.green) && IsNearZero(value.blue); }

std::string FormatColor(LGuiColorAlpha color) {
    return FormatString("rgba(%d, %d, %d, %d)", color.red, color.green, color.blue, color.alpha);
}

// Returns the fields without the surrounding braces, which differ between the callers.
std::string FormatGradient(const MVGradient& gradient) {
    std::string text =
        FormatString("type: %i, from: [ %.4f, %.4f ], to: [ %.4f, %.4f ], ", gradient.type, Finite(gradient.fromX),
                     Finite(gradient.fromY), Finite(gradient.toX), Finite(gradient.toY));
    // Left out only when both parts are exactly zero; a side of 0, 0.5 is written whole.
    if (gradient.sideX != 0 || gradient.sideY != 0) {
        AppendFormat(text, "side: [ %.4f, %.4f ], ", Finite(gradient.sideX), Finite(gradient.sideY));
    }
    text += "stops : [";
    for (const MVGradientStopColor& stop : gradient.stops) {
        AppendFormat(text, " { position: %.4f, color: '%s' },", Finite(stop.position), FormatColor(stop.ToGuiColor()));
    }
    return text + " ],";
}

// A text between single quotes.
std::string QuoteForScript(std::string_view text) {
    std::string quoted = "'";
    // The loop runs over the output of %J, so the backslashes added here are not escaped a second
    // time. A name such as it's comes out as 'it\'s'.
    for (const char c : FormatString("%J", text)) {
        if (c == '\'') {
            quoted += "\\'";
        } else if (c == '<') {
            quoted += "\\x3C";  // "</script>" must not end the script if the data is put into a page
        } else {
            quoted += c;
        }
    }
    return quoted + "'";
}

// The font family as a quoted CSS string.
std::string FormatCssFont(const LGuiFont& font) {
    // Builds a whole CSS font value. An italic Arial of weight 700 and size 16 gives: italic bold
    // 16px "Arial", sans-serif.
    const platform::FontSpec& spec = font.Native().spec();
    std::string family;
    for (const char c : spec.family) {
        // Drops control characters. Without the cast, the bytes of non-ASCII letters would be
        // negative where char is signed, and would be dropped too.
        if (static_cast<unsigned char>(c) < 32) continue;
        // A quote or backslash in the name would otherwise end or change the CSS string.
        // QuoteForScript later escapes the result once more for the script around it.
        if (c == '"' || c == '\\') family += '\\';
        family += c;
    }
    // Only two weights are told apart: 500 is still written as normal, 600 as bold.
    return FormatString("%s%s%gpx \"%s\", sans-serif", spec.italic ? "italic " : "", spec.weight > 500 ? "bold " : "",
                        spec.size, family);
}

// Collects the script in text_. The object being written is not stored, only its origin_, so the
// methods that write keys depend on WriteObject having set it. A writer serves for one call of
// Write, which moves the text out.
class DataWriter {
public:
    // Keeps a reference, so the scene must outlive the writer.
    explicit DataWriter(const MVHtml5Scene& scene) : scene_(scene) {}

    std::string Write(const MVHtml5ExportSettings& settings);

private:
    template <class... Args>
    void Line(std::string_view format, const Args&... args) {
        AppendFormat(text_, format, args...);
        text_ += '\n';
    }

    // Converts a time of the object that is being written to the time of the page.
    double PageTime(double time) const { return Finite(time + origin_); }
    template <class T>
    std::string FormatKeys(const MVKeyedValue<T>& keyed) const;
    std::string FormatTextRuns(const MVObjectText& text, const MVString& string, double time) const;

    void WriteComposition(size_t index);
    void WriteBackgroundObject(int64_t duration);
    void WriteObject(const MVHtml5Object& object);
    void WriteTransform(const MVHtml5Object& object);
    void WriteShape(const MVObjectShape& shape);
    void WriteText(const MVObjectText& text);
    void WriteVertexList(const MVVertexPath& path);
    void WriteEffects(const MVEffectList& effects);
    void WriteMaskList(const MVMaskList& masks);

    const MVHtml5Scene& scene_;
    std::string text_;
    // Added to key times by PageTime: with an origin of 2000, a key at 500 is written as 2500.
    // WriteObject replaces it for each object that has a source.
    double origin_ = 0;
};

std::string DataWriter::Write(const MVHtml5ExportSettings& settings) {
    Line("var project = {");
    Line("   compositions : [");
    for (size_t i = 0; i < scene_.compositions.size(); ++i) WriteComposition(i);
    Line("   ],");
    // Without compositions the index is -1, for which JavaScript returns undefined instead of
    // failing.
    Line("   active: function() { return this.compositions[%d]; },", scene_.compositions.empty() ? -1 : 0);
    Line("   width: %d,", settings.canvas.width);
    Line("   height: %d,", settings.canvas.height);
    Line("   loops: %d", settings.loopCount);
    Line("}");
    // A member isn't moved implicitly on return, so without std::move the whole script would be
    // copied.
    return std::move(text_);
}

void DataWriter::WriteComposition(size_t index) {
    const MVHtml5Composition& composition = scene_.compositions[index];
    const MVSourceComposition& source = *composition.source;
    Line("   {");
    // The id is the position in the list, so it changes if the compositions are reordered.
    Line("      id: '%d',", index);
    Line("      aspect: %lf,", Finite(source.GetAspect()));
    // Any other kind of background writes neither field.
    if (source.background == MVSourceComposition::Solid) {
        Line("      color: '%s',", FormatColor(source.backgroundColor.ToGuiColor()));
    } else if (source.background == MVSourceComposition::Gradient) {
        Line("      gradient: { %s      },", FormatGradient(source.backgroundGradient));
    }
    Line("      duration: %d,", composition.duration);
    Line("      objects : [");
    // Comes before all other objects in the list.
    if (composition.hasBackgroundImage) WriteBackgroundObject(composition.duration);
    for (const MVHtml5Object& object : composition.objects) WriteObject(object);
    Line("      ]");
    Line("   },");
}

// The background image has no entry among the scene's objects, so its fields are fixed here: shown
// from 0 to the end of the composition, fully opaque, with an identity matrix. Its id 0 doesn't
// clash with parent links, as WriteTransform takes a parent of 0 to mean none.
void DataWriter::WriteBackgroundObject(int64_t duration) {
    Line("      {");
    Line("         id: \"0\",");
    Line("         type: 1001,");
    Line("         start: 0,");
    Line("         stop: %d,", duration);
    Line("         opacity: [ { time:0, value: [ 1.000000] } ],");
    Line("         sourceMatrix: [1.0, 0.0, 0.0, 1.0, 0.0, 0.0],");
    Line("      },");
}

void DataWriter::WriteObject(const MVHtml5Object& object) {
    Line("      {");
    Line("         id: \"%d\",", object.id);
    Line("         type: %d,", object.type);
    Line("         start: %d,", object.start);
    // The page gets an end time and not a length: a start of 1000 and a duration of 500 give a
    // stop of 1500.
    Line("         stop: %d,", object.start + object.duration);
    // An in point of 0 is left out, except for nested compositions, which state it in every case.
    if (object.inPoint != 0 || object.type == MVNodeType::CompositionObject) {
        Line("         inpoint: %d,", object.inPoint);
    }
    if (object.object) {
        // Must come before the calls below, since they convert key times with it. An object
        // without a source skips this whole block and gets only the fields above.
        origin_ = static_cast<double>(object.object->origin);
        WriteTransform(object);
        if (object.type == MVNodeType::CompositionObject) Line("         composition: %d,", object.composition);
        // Tests whether there is a still, not its number, so still 0 is written as well.
        if (object.still) Line("         still: %d,", *object.still);
        // The casts here and below are unchecked: the type has to match the actual class of the
        // source object.
        if (object.type == MVNodeType::ShapeObject) WriteShape(static_cast<const MVObjectShape&>(*object.object));
        if (object.type == MVNodeType::TextObject) WriteText(static_cast<const MVObjectText&>(*object.object));
        if (const auto& matrix = object.toUnits) {
            // With many digits, since it is multiplied by thousands of pixels.
            Line("         sourceMatrix: [%.9f,%.9f,%.9f,%.9f,%.9f,%.9f],", matrix->a, matrix->b, matrix->c, matrix->d,
                 matrix->tx, matrix->ty);
        }
        WriteEffects(object.object->GetEffects());
        WriteMaskList(object.object->GetMasks());
    }
    Line("      },");
}

// Requires a source object, which WriteObject has checked. Opacity is put beside the transform,
// not inside it.
void DataWriter::WriteTransform(const MVHtml5Object& object) {
    const MVTransform& transform = object.object->GetTransform();
    Line("         opacity: %s,", FormatKeys(transform.GetOpacity()));
    if (object.isAlphaStacked) Line("         isAlphaStacked: true,");
    if (object.file == MVHtml5Object::FullScreenVideo) Line("         isFullscreen: true,");
    Line("         transform: {");
    // Quoted like the id of an object, so that the two compare equal as strings.
    if (object.parent) Line("            parent: \"%d\",", object.parent);
    Line("            anchor: %s,", FormatKeys(transform.GetAnchor()));
    Line("            position: %s,", FormatKeys(transform.GetPosition()));
    Line("            scale: %s,", FormatKeys(transform.GetScale()));
    Line("            rotation: %s,", FormatKeys(transform.GetRotation()));
    Line("         },");
}

template <class T>
std::string DataWriter::FormatKeys(const MVKeyedValue<T>& keyed) const {
    // Gives a list with one entry per key. The values are in brackets even for a single number, so
    // numbers, points and colors have the same form.
    std::string text = "[ ";
    const auto addHandle = [&](const char* name, const MVControlPoint<T>& handle) {
        // A handle is left out only if both its time and value are near zero; one with a value but
        // no time is still written. Handle times are written as they are, without the origin.
        if (IsNearZero(handle.time) && IsZero(handle.value)) return;
        AppendFormat(text, "%s: { time: %lf, value: [ %s] }, ", name, Finite(handle.time), FormatValue(handle.value));
    };
    for (const auto& key : keyed.Keys()) {
        AppendFormat(text, "{ time:%lf, value:[ %s], ", PageTime(key.time), FormatValue(key.value));
        addHandle("cp1", key.previous);
        addHandle("cp2", key.next);
        text += "}, ";
    }
    // A value that isn't animated becomes a single entry at time 0, so the reader needs no
    // separate case for it. The origin isn't added here.
    if (!keyed.HasKeys()) AppendFormat(text, "{ time:0, value: [ %s] }", FormatValue(keyed.constant));
    return text + " ]";
}

void DataWriter::WriteShape(const MVObjectShape& shape) {
    Line("         shape: {");
    // Other fill kinds write neither a color nor a gradient.
    if (shape.fillKind == MVObjectShape::Solid) {
        Line("            color: %s,", FormatKeys(shape.GetFillColor()));
    } else if (shape.fillKind == MVObjectShape::Gradient) {
        std::string text;
        // FormatKeys can't be used for gradients, as their values are groups of fields and not
        // plain numbers. Their handles carry only a time, so the time alone decides whether a
        // handle is written.
        for (const auto& key : shape.GetGradient().Keys()) {
            AppendFormat(text, "{ time: %lf, value: {%s }, ", PageTime(key.time), FormatGradient(key.value));
            if (!IsNearZero(key.previous.time)) AppendFormat(text, "cp1: { time: %lf }, ", Finite(key.previous.time));
            if (!IsNearZero(key.next.time)) AppendFormat(text, "cp2: { time: %lf }, ", Finite(key.next.time));
            text += "},";
        }
        // Empty text means there were no keys, so the constant gradient is written at time 0.
        if (text.empty())
            text = FormatString("{ time: 0, value: {%s },},", FormatGradient(shape.GetGradient().constant));
        Line("            gradient: [%s],", text);
    }
    Line("            strokeColor: %s,", FormatKeys(shape.GetStrokeColor()));
    Line("            strokeWidth: %s,", FormatKeys(shape.GetStrokeWidth()));
    if (shape.GetVertexPath().openPath) Line("            isOpen: true,");
    WriteVertexList(shape.GetVertexPath());
    Line("         },");
}

// Writes the keyed values of each vertex.
void DataWriter::WriteVertexList(const MVVertexPath& path) {
    using Points = MVKeyedValue<MVPoint>;
    // The path stores all vertices for each key, while the script lists all keys for each vertex.
    // One record holds the keys of one vertex: two keys with three vertices each become three
    // records with two keys in each part.
    struct Record {
        Points before, point, after;
    };
    std::vector<Record> records;
    // Grows the list on demand, as a later key may have more vertices than the ones before.
    // Growing may move the records, so a returned reference must not be kept past the next call.
    const auto at = [&](size_t index) -> Record& {
        if (index >= records.size()) records.resize(index + 1);
        return records[index];
    };
    for (const auto& key : path.Keys()) {
        for (size_t i = 0; i < key.value.size(); ++i) {
            const auto add = [&](Points& points, MVPoint MVPathVertex::*part) {
                // The handle's vertex list may be shorter than that of the key. A missing vertex
                // gets a zero point but keeps the handle's time.
                const auto handle = [&](const MVControlPoint<MVVertices>& of) {
                    return MVControlPoint<MVPoint>{of.time, i < of.value.size() ? of.value[i].*part : MVPoint()};
                };
                auto& added = points.InsertKey(key.value[i].*part, key.time);
                added.previous = handle(key.previous);
                added.next = handle(key.next);
            };
            add(at(i).before, &MVPathVertex::before);
            add(at(i).point, &MVPathVertex::point);
            add(at(i).after, &MVPathVertex::after);
        }
    }
    // The records are still empty here, as the loop above had no keys to go through. Each part
    // becomes a constant, which FormatKeys writes at time 0.
    if (!path.HasKeys()) {
        for (const MVPathVertex& vertex : path.constant) {
            records.push_back({Points(vertex.before), Points(vertex.point), Points(vertex.after)});
        }
    }
    std::string figures;
    // There is one mark per vertex, and a nonzero one closes a figure. The end is written as the
    // index after the last vertex: marks at 3 and 6 give the ends 4 and 7.
    for (size_t i = 0; i < path.figureEnds.size(); ++i) {
        const char end = path.figureEnds[i];
        if (end) AppendFormat(figures, "{ end: %d, isOpen: %d }, ", i + 1, end == MVPathLayout::Open);
    }
    if (!figures.empty()) Line("            figures: [ %s],", figures);
    if (path.winding) Line("            winding: true,");
    // Without keys, all_of returns true and never calls this, so Keys()[0] isn't read from an
    // empty list.
    const auto hasAsMany = [&](const auto& key) { return key.value.size() == path.Keys()[0].value.size(); };
    // If one key has 4 vertices and the next has 5, the fifth record has a key only at the second
    // time. The counts then state how many vertices belong to each time; they are left out if all
    // keys agree.
    if (!std::ranges::all_of(path.Keys(), hasAsMany)) {
        std::string counts;
        for (const auto& key : path.Keys()) {
            AppendFormat(counts, "{ time:%lf, count: %d }, ", PageTime(key.time), key.value.size());
        }
        Line("            counts: [ %s],", counts);
    }
    Line("            vertexList: [");
    for (const Record& record : records) {
        Line("               { cp: %s,", FormatKeys(record.before));
        Line("                  v: %s,", FormatKeys(record.point));
        Line("                 cn: %s },", FormatKeys(record.after));
    }
    Line("            ]");
}

// Takes a time that is already in page time, so it must not be converted again. Returns one entry
// of the strings list, followed by a comma.
std::string DataWriter::FormatTextRuns(const MVObjectText& text, const MVString& string, double time) const {
    std::string runs =
        FormatString("{ time: %d, baseline: %lf, ", RoundToInteger(time), GetFirstBaseline(string, text.font));
    const MVTextDrawing drawing = LayoutLines(string, text.font, text.alignment);
    // The shift that brings the laid out text to the wanted edge: with an edge at 100 and the
    // drawing's at 80, x is 20.
    if (text.alignedEdge) {
        AppendFormat(runs, "x: %lf, ", *text.alignedEdge - GetAlignedEdge(drawing, text.alignment));
    }
    // Browsers don't tell where an emoji begins and ends, so they couldn't align its line.
    std::string inks;
    // The number of the line is the key, so lines without pictures can be skipped without losing
    // track of the others.
    for (size_t i = 0; i < drawing.lines.size(); ++i) {
        const MVTextLine& line = *drawing.lines[i].whole;
        if (!line.pictures.empty())
            AppendFormat(inks, "%d: { left: %lf, right: %lf }, ", i, line.bounds.left, line.bounds.right);
    }
    if (!inks.empty()) AppendFormat(runs, "inks: { %s}, ", inks);
    runs += "text: [ ";
    // The font and underline are written only where they change from the run before. Both start
    // with values no run can have, an empty font and -1, so the first run states them in full.
    std::string font;
    int underline = -1;
    for (const MVTextRun& run : ListTextRuns(string, text.font)) {
        AppendFormat(runs, "{ subtext: '%U'", run.text);
        if (std::string css = FormatCssFont(run.font); css != font) {
            AppendFormat(runs, ", font: %s", QuoteForScript(css));
            font = std::move(css);
        }
        if (const bool isUnderlined = run.font.Native().spec().underline; isUnderlined != underline) {
            AppendFormat(runs, ", underline: %f", isUnderlined ? 1.0 : 0.0);
            underline = isUnderlined;
        }
        // By now this is 0 or 1. The line's place and thickness are repeated for every underlined
        // run, even if the font stays the same.
        if (underline) {
            const platform::Font& native = run.font.Native();
            AppendFormat(runs, ", line: [ %lf, %lf ]", native.underlineAt(), native.underlineThickness());
        }
        runs += " }, ";
    }
    return runs + " ] }, ";
}

void DataWriter::WriteText(const MVObjectText& text) {
    constexpr const char* kAlignments[] = {"left", "center", "right"};
    const auto alignment = static_cast<size_t>(text.alignment);
    const LGuiFont font(text.font);
    std::string strings;
    for (const auto& key : text.GetText().Keys()) strings += FormatTextRuns(text, key.value, PageTime(key.time));
    // A keyed text gives at least one entry per key, so empty means there are no keys. The time 0
    // is passed directly, without the origin, as for other constants.
    if (strings.empty()) strings = FormatTextRuns(text, text.GetText().constant, 0);
    Line("         text: {");
    Line("            strings: [%s],", strings);
    Line("            font: %s,", QuoteForScript(FormatCssFont(font)));
    Line("            lineHeight: %d,", font.GetPixelSize());
    // Fixed at 0, as the runs carry their own underline.
    Line("            underline: %lf,", 0.0);
    // A value outside the table gives an empty name instead of reading past its end.
    Line("            alignment: '%s',", alignment < std::size(kAlignments) ? kAlignments[alignment] : "");
    Line("            color: %s,", FormatKeys(text.GetFillColor()));
    Line("            strokeColor: %s,", FormatKeys(text.GetStrokeColor()));
    Line("            strokeWidth: %s", FormatKeys(text.GetStrokeWidth()));
    Line("         },");
}

void DataWriter::WriteEffects(const MVEffectList& effects) {
    const auto isOn = [](const MVEffect& effect) { return effect.enabled; };
    // Without an enabled effect the field is left out entirely, not written as an empty list.
    if (std::ranges::none_of(effects.Effects(), isOn)) return;
    Line("         effect: [");
    for (const MVEffect& effect : effects.Effects()) {
        if (!isOn(effect)) continue;
        Line("         {");
        Line("            type: %d,", effect.effectId);
        Line("            parameters: [");
        for (const auto& child : effect.GetChildren()) {
            // Other kinds of children are skipped and leave no gap, so a parameter's position in
            // the script counts only the numbers before it.
            if (const auto* const number = As<MVNumberParameter>(child.get())) {
                Line("               %s,", FormatKeys(*number));
            }
        }
        Line("            ]");
        Line("         },");
    }
    Line("         ],");
}

void DataWriter::WriteMaskList(const MVMaskList& masks) {
    const auto isOn = [](const MVMask& mask) { return mask.enabled; };
    if (std::ranges::none_of(masks.Masks(), isOn)) return;
    Line("         mask: [");
    for (const MVMask& mask : masks.Masks()) {
        // Disabled masks leave no trace, so positions in this list can differ from those in the
        // project.
        if (!isOn(mask)) continue;
        Line("         {");
        Line("            feather: %s,", FormatKeys(mask.GetFeather()));
        Line("            opacity: %s,", FormatKeys(mask.GetOpacity()));
        Line("            expansion: %s,", FormatKeys(mask.GetExpansion()));
        WriteVertexList(mask.GetVertexPath());
        Line("         },");
    }
    // No comma follows, so a field added to the object after the masks would break the script.
    // WriteObject therefore has to write them last.
    Line("         ]");
}

}  // namespace

std::string WriteHtml5DataScript(const MVHtml5Scene& scene, const MVHtml5ExportSettings& settings) {
    // A new writer for each call, so no text or origin is carried over from an earlier export.
    return DataWriter(scene).Write(settings);
}
