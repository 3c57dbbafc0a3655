#include "corelib/text/formatted_text.h"

#include <algorithm>

#include "corelib/text/strings.h"

namespace {

size_t FirstCommandFrom(const std::vector<LTextFormatCommand>& commands, size_t position) {
    const auto before = [&](const LTextFormatCommand& command) { return command.position < position; };
    return static_cast<size_t>(std::partition_point(commands.begin(), commands.end(), before) - commands.begin());
}

}  // namespace

void LFormattedText::AddCommand(LTextFormat format, int32_t value) {
    // The end of the list, unless the text was shortened.
    const size_t behindEqual = FirstCommandFrom(commands_, text_.size() + 1);
    commands_.insert(commands_.begin() + static_cast<ptrdiff_t>(behindEqual), {text_.size(), format, value});
}

void LFormattedText::RemoveCommandsFrom(size_t position) { commands_.resize(FirstCommandFrom(commands_, position)); }

std::string LFormattedText::GetFontName(size_t index) const {
    if (index >= fonts_.size()) return {};
    const Font& font = fonts_[index];
    return font.shownAs.empty() ? font.name : font.shownAs;
}

std::string LFormattedText::GetStoredFontName(size_t index) const {
    return index < fonts_.size() ? fonts_[index].name : std::string();
}

void LFormattedText::SetFontName(size_t index, std::string_view name, std::string_view shownAs) {
    if (index >= fonts_.size()) fonts_.resize(index + 1);
    fonts_[index] = {std::string(name), std::string(shownAs)};
}

int32_t LFormattedText::FindOrAddFont(std::string_view name) {
    const auto found = std::find_if(fonts_.begin(), fonts_.end(), [&](const Font& font) { return font.name == name; });
    const auto index = static_cast<size_t>(found - fonts_.begin());
    if (found == fonts_.end()) SetFontName(index, name);
    return static_cast<int32_t>(index);
}

LGuiColor LFormattedText::GetColor(size_t index) const { return index < colors_.size() ? colors_[index] : LGuiColor(); }

void LFormattedText::SetColor(size_t index, LGuiColor color) {
    if (index >= colors_.size()) colors_.resize(index + 1);
    colors_[index] = color;
}

LTextFormatIterator::LTextFormatIterator(const LFormattedText& text, size_t from, size_t to)
    : text_(text),
      nextCommand_(FirstCommandFrom(text.GetCommands(), from)),
      position_(std::min(from, text.GetText().size())),
      end_(std::min(to, text.GetText().size())) {}

const LTextFormatCommand* LTextFormatIterator::Next() {
    const auto& commands = text_.GetCommands();
    if (nextCommand_ == commands.size() || commands[nextCommand_].position > position_) return nullptr;
    return &commands[nextCommand_++];
}

std::string_view LTextFormatIterator::Character() const {
    const std::string_view rest = std::string_view(text_.GetText()).substr(position_);
    return rest.substr(0, Utf8CharsToBytes(rest, 1));
}
