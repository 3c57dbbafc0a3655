#include "corelib/text/unicode.h"

#include <QCollator>
#include <QLocale>
#include <array>
#include <memory>

#include "platform/text_parts.h"
#include "platform/windows/qt_types.h"

namespace platform {

QString toQt(std::string_view text) {
    QString unicode = QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
    if (!unicode.contains(QChar::ReplacementCharacter) || text.find("\uFFFD") != text.npos) return unicode;
    size_t last = text.size() - 1;
    while (last > 0 && (text[last] & 0xC0) == 0x80) --last;
    if ((text[last] & 0xC0) == 0xC0) {  // text from a field of fixed size may end in the middle of a character
        const QString whole = QString::fromUtf8(text.data(), static_cast<qsizetype>(last));
        if (!whole.contains(QChar::ReplacementCharacter)) return whole;
    }
    constexpr int macRoman = 10000;
    return QString::fromStdString(CodePageTextToUtf8(macRoman, text).value_or(""));
}

std::string composed(std::string_view text) { return fromQt(toQt(text).normalized(QString::NormalizationForm_C)); }

int collate(std::string_view a, std::string_view b, bool numeric, bool ignoreCase) {
    // Creating a collator takes far longer than comparing, and threads can't share one.
    static thread_local std::array<std::unique_ptr<QCollator>, 4> collators;
    auto& collator = collators[(numeric ? 1 : 0) + (ignoreCase ? 2 : 0)];
    if (!collator) {
        // "C" sorts by code points: capitals first, and "ё" after "я".
        const QLocale locale = QLocale().language() == QLocale::C ? QLocale(QLocale::Russian) : QLocale();
        collator = std::make_unique<QCollator>(locale);
        collator->setNumericMode(numeric);
        collator->setCaseSensitivity(ignoreCase ? Qt::CaseInsensitive : Qt::CaseSensitive);
    }
    return collator->compare(toQt(a), toQt(b));
}

std::string upper(std::string_view text) { return fromQt(toQt(text).toUpper()); }
std::string lower(std::string_view text) { return fromQt(toQt(text).toLower()); }
bool isRightToLeft(std::string_view text) { return toQt(text).isRightToLeft(); }

}  // namespace platform
