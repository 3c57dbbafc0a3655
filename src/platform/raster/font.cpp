/*
 * Turns a requested font name, size, weight and slant into a font that Qt can lay out and measure.
 * The installed families are read once into a catalogue. Font::make looks a name up there as a
 * family, then as a face, then among the substitutes, before it falls back to a usual font and
 * finally to the system font. The face it settles on comes from a cache that fonts share. Faces
 * hold metrics for size 1, which a font multiplies by its own size.
 */
#include <QFontDatabase>
#include <QFontMetricsF>
#include <QHash>
#include <algorithm>
#include <map>
#include <mutex>

#include "platform/raster/text_impl.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

constexpr int kRegular = 400, kBold = 700;
constexpr double kSmallest = 0.01, kLargest = 1e5;  // font sizes in points

// Fonts that documents often use but few systems have, and substitutes with letters of the same width.
constexpr struct {
    const char *name, *substitute;
} kSubstitutes[] = {
    {"Arial", "Liberation Sans"},      {"Helvetica", "Liberation Sans"}, {"Helvetica Neue", "Liberation Sans"},
    {"sans-serif", "Liberation Sans"}, {"Times", "Liberation Serif"},    {"Times New Roman", "Liberation Serif"},
    {"serif", "Liberation Serif"},     {"Courier", "Liberation Mono"},   {"Courier New", "Liberation Mono"},
    {"monospace", "Liberation Mono"},
};

constexpr const char* kUsual = "Arial";  // stands in for all fonts that aren't installed

// Most fonts lack emoji, and others that have some don't have them in colours.
constexpr const char* kEmoji[] = {"Noto Color Emoji", "Twemoji", "Twitter Color Emoji", "JoyPixels"};

// Qt lists these names among the installed fonts, but they only stand for other fonts.
constexpr const char* kStandIns[] = {"Sans Serif", "Serif", "Monospace"};

struct Member {
    QString style;
    int weight;
    bool italic;
};

// `key` is the name as keyOf makes it, so findFace can compare prefixes. `members` are sorted by
// weight, upright before italic.
struct Family {
    QString name, key;
    std::vector<Member> members;
};

// Returns the same key for "Inter-SemiBold" and "Inter Semi Bold", which name the same face.
QString keyOf(const QString& name) {
    QString key = name.toCaseFolded();
    key.remove(' ').remove('-');
    return key;
}

// The installed fonts. They are read only once.
class Catalogue {
public:
    static const Catalogue& get() {
        // Built on the first call, while other threads wait. Nothing changes it afterwards, so the
        // pointers from find and findFace stay valid.
        static const Catalogue instance;
        return instance;
    }

    const std::vector<Family>& families() const { return families_; }
    const QString& system() const { return system_; }
    const QString& emoji() const { return emoji_; }  // empty if there is none

    const Family* find(const QString& name) const {
        const auto found = places_.find(name.toCaseFolded());
        return found == places_.end() ? nullptr : &families_[*found];
    }

    // Returns the family that has a face of this name, and the face. Both are null if there is none.
    std::pair<const Family*, const Member*> findFace(const QString& name) const {
        const QString key = keyOf(name);
        // "Inter-SemiBold" has the key "intersemibold". The family key "inter" is a prefix, and
        // the rest has to equal the key of a style such as "Semi Bold". If it doesn't, the search
        // goes on, because another family may fit.
        for (const Family& family : families_) {
            if (!key.startsWith(family.key)) continue;
            if (const Member* member = memberOf(family, key.mid(family.key.size()))) return {&family, member};
        }
        return {};
    }

private:
    Catalogue() {
        for (const QString& listed : QFontDatabase::families()) {
            // Without " [", indexOf gives -1, and left(-1) returns the whole name.
            const QString name = listed.left(listed.indexOf(" ["));  // Qt may add the maker: "Name [Maker]"
            const bool standsIn = std::find(std::begin(kStandIns), std::end(kStandIns), name) != std::end(kStandIns);
            // find works here already because places_ grows along with families_. If two makers
            // offer the same name, the first one listed is kept.
            if (standsIn || QFontDatabase::isPrivateFamily(listed) || find(name)) continue;
            Family family{name, keyOf(name), {}};
            for (const QString& style : QFontDatabase::styles(listed)) {
                family.members.push_back(
                    {style, QFontDatabase::weight(listed, style), QFontDatabase::italic(listed, style)});
            }
            std::sort(family.members.begin(), family.members.end(), [](const Member& a, const Member& b) {
                return a.weight != b.weight ? a.weight < b.weight : a.italic < b.italic;
            });
            places_.insert(name.toCaseFolded(), families_.size());
            families_.push_back(std::move(family));
        }
        // Has to wait until all families are known, as a face may be listed before its family. The
        // result goes into a second vector, since isFace still uses families_ through the indexes
        // in places_, which have to be built again afterwards.
        std::vector<Family> families;
        for (const Family& family : families_) {
            if (!isFace(family.name)) families.push_back(family);
        }
        families_ = std::move(families);
        places_.clear();
        for (size_t i = 0; i < families_.size(); ++i) places_.insert(families_[i].name.toCaseFolded(), i);

        for (const char* name : {"Inter", "DejaVu Sans"}) {
            if (system_.isEmpty() && find(name)) system_ = name;
        }
        for (const char* name : kEmoji) {
            if (emoji_.isEmpty() && find(name)) emoji_ = name;
        }
        if (system_.isEmpty()) system_ = QFontDatabase::systemFont(QFontDatabase::GeneralFont).family();
    }

    static const Member* memberOf(const Family& family, const QString& styleKey) {
        const auto found = std::find_if(family.members.begin(), family.members.end(),
                                        [&](const Member& member) { return keyOf(member.style) == styleKey; });
        return found == family.members.end() ? nullptr : &*found;
    }

    // True if the name is a face of another family. Qt also lists some faces as families, such as "Inter Semi Bold".
    bool isFace(const QString& name) const {
        // Tries each space as the border between family and style, from the last one on: "Inter
        // Semi" and "Bold", then "Inter" and "Semi Bold". The loop ends at 0, because lastIndexOf
        // would take -1 as the last character.
        for (qsizetype end = name.lastIndexOf(' '); end > 0; end = name.lastIndexOf(' ', end - 1)) {
            const Family* family = find(name.left(end));
            if (family && memberOf(*family, keyOf(name.mid(end)))) return true;
        }
        return false;
    }

    std::vector<Family> families_;
    QHash<QString, size_t> places_;  // indexes of families by case-folded name
    QString system_, emoji_;
};

std::shared_ptr<const Face> faceOf(const QString& family, const QString& style, int weight, bool italic) {
    static std::mutex lock;
    static std::map<std::tuple<QString, QString, int, bool>, std::shared_ptr<const Face>> known;
    const std::lock_guard guard(lock);
    // A new key gets an empty pointer, which marks the face as not made yet. `face` refers to the
    // entry itself, so the assignment below stores it in the map.
    auto& face = known[{family, style, weight, italic}];
    if (!face) {
        Face made{family, style, weight, italic};
        // font() needs only the four fields set so far. Its size is kLayoutSize, and dividing by
        // this gives metrics for size 1.
        const QFontMetricsF metrics(made.font());
        made.ascent = metrics.ascent() / kLayoutSize;
        made.descent = metrics.descent() / kLayoutSize;
        made.leading = std::max(0.0, metrics.leading()) / kLayoutSize;
        made.underlineAt = metrics.underlinePos() / kLayoutSize;
        made.underlineThickness = metrics.lineWidth() / kLayoutSize;
        face = std::make_shared<const Face>(std::move(made));
    }
    return face;
}

}  // namespace

QStringList Face::families() const {
    const QString& emoji = Catalogue::get().emoji();
    return emoji.isEmpty() ? QStringList(family) : QStringList{family, emoji};
}

QFont Face::font() const {
    QFont font(family);
    font.setPixelSize(kLayoutSize);
    font.setWeight(static_cast<QFont::Weight>(weight));
    font.setItalic(italic);
    // With a style name, Qt may ignore weight and italic, so make passes one only if the face
    // agrees with both.
    if (!style.isEmpty()) font.setStyleName(style);
    font.setHintingPreference(QFont::PreferVerticalHinting);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    return font;
}

Font::Font() {
    // This works because make builds its result from an Impl. If it used this constructor, it
    // would enter the initialization of `standard` again.
    static const Font standard = system(13);
    impl_ = standard.impl_;
}

Font Font::make(const FontSpec& spec, bool* found) {
    const Catalogue& catalogue = Catalogue::get();
    const QString name = toQt(spec.family);
    QString family, style;
    int weight = std::clamp(spec.weight, 1, 1000);
    bool italic = spec.italic;
    if (name.isEmpty() || name.startsWith('.')) {  // a leading dot marks the system fonts of another platform
        family = catalogue.system();
    } else if (const Family* installed = catalogue.find(name)) {
        family = installed->name;
    } else if (const auto [owner, member] = catalogue.findFace(name); owner) {
        family = owner->name;
        // The face's weight counts unless another one was asked for. For a face of weight 600, a
        // request for 400 becomes 600 and keeps the style; a request for 700 stays 700, and the
        // style is left empty so that the weight decides.
        if (weight == kRegular) weight = member->weight;
        italic |= member->italic;
        if (weight == member->weight && italic == member->italic) style = member->style;
    } else {
        for (const auto& entry : kSubstitutes) {
            if (name.compare(entry.name, Qt::CaseInsensitive) == 0 && catalogue.find(entry.substitute)) {
                family = entry.substitute;
            }
        }
    }
    // True for substitutes, too. It has to be set before the fallback below, which is called
    // without `found`.
    if (found) *found = !family.isEmpty();
    if (family.isEmpty()) {
        FontSpec standIn = spec;
        standIn.family = spec.family == kUsual ? "" : kUsual;
        return make(standIn);
    }

    const auto impl = std::make_shared<Impl>();
    impl->spec = spec;
    // The comparison is false for NaN, which therefore becomes the smallest size.
    impl->spec.size = spec.size > kSmallest ? std::min(spec.size, kLargest) : kSmallest;
    if (name.isEmpty()) impl->spec.family = fromQt(family);
    impl->face = faceOf(family, style, weight, italic);
    return Font(impl);
}

Font Font::system(double size, bool bold) { return make({.size = size, .weight = bold ? kBold : kRegular}); }
Font Font::label(double size) { return system(size); }

const FontSpec& Font::spec() const { return impl_->spec; }
double Font::ascent() const { return impl_->face->ascent * impl_->spec.size; }
double Font::descent() const { return impl_->face->descent * impl_->spec.size; }
double Font::leading() const { return impl_->face->leading * impl_->spec.size; }
double Font::underlineAt() const { return impl_->face->underlineAt * impl_->spec.size; }
double Font::underlineThickness() const { return impl_->face->underlineThickness * impl_->spec.size; }

std::vector<std::string> fontFamilies() {
    std::vector<std::string> names;
    for (const Family& family : Catalogue::get().families()) names.push_back(fromQt(family.name));
    return names;
}

std::vector<FontFace> fontFaces(const std::string& name) {
    std::vector<FontFace> faces;
    // Ignores case, but doesn't search faces or substitutes, so such names give an empty list.
    if (const Family* family = Catalogue::get().find(toQt(name))) {
        for (const Member& member : family->members) {
            faces.push_back(
                {fromQt(family->name + ' ' + member.style), fromQt(member.style), member.weight, member.italic});
        }
    }
    return faces;
}

}  // namespace platform
