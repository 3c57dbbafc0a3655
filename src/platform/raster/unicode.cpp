#include <QCollator>
#include <QLocale>
#include <array>
#include <memory>

#include "platform/text.h"
#include "platform/windows/qt_types.h"

namespace platform {

std::string composed(std::string_view text) { return fromQt(toQt(text).normalized(QString::NormalizationForm_C)); }

int collate(std::string_view a, std::string_view b, bool numeric, bool ignoreCase) {
    // Making one takes far longer than comparing, and one can't be shared between threads.
    static thread_local std::array<std::unique_ptr<QCollator>, 4> collators;
    auto& collator = collators[(numeric ? 1 : 0) + (ignoreCase ? 2 : 0)];
    if (!collator) {
        // "C" would sort by code points: capitals first, and "ё" behind "я".
        const QLocale locale = QLocale().language() == QLocale::C ? QLocale(QLocale::Russian) : QLocale();
        collator = std::make_unique<QCollator>(locale);
        collator->setNumericMode(numeric);
        collator->setCaseSensitivity(ignoreCase ? Qt::CaseInsensitive : Qt::CaseSensitive);
    }
    return collator->compare(toQt(a), toQt(b));
}

std::string upper(std::string_view text) { return fromQt(toQt(text).toUpper()); }
std::string lower(std::string_view text) { return fromQt(toQt(text).toLower()); }

}  // namespace platform
