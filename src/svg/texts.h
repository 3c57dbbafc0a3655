// Places the texts of drawings. The text between two tags is a run. Each letter follows the one before it, unless the
// file gives its position. Letters that stand where the font puts them stay together as a text.
#pragma once

#include <functional>
#include <map>
#include <utility>

#include "svg/document.h"
#include "svg/style.h"

platform::FontSpec MakeSvgFont(const LSvgStyle& style);
// Without the overhang of slanted letters, so that the next text can follow.
double MeasureSvgText(const std::string& text, const platform::FontSpec& font);
double MeasureSvgSpace(const platform::FontSpec& font);  // between two letters
std::string CollectTextRuns(const LSvgText& text);       // the whole text

class LSvgTextReader {
public:
    using AddCost = std::function<bool(const LXmlNode& target)>;  // of a reference; false: there are too many
    using Add = std::function<void(const LXmlNode& element, LSvgText text, const LSvgStyle& style)>;
    LSvgTextReader(const LSvgDefinitions& definitions, AddCost addCost, Add add);

    ~LSvgTextReader();

    void Read(const LXmlNode& element, const LSvgStyle& style);  // an element "text"

private:
    struct Run;
    struct Letter;
    struct Path;
    struct Piece;

    void ReadSpaceRule(const LXmlNode& element);
    void ReadElement(const LXmlNode& element, const LSvgStyle& style);
    void ReadPath(const LXmlNode& element, const LXmlNode& target, const LSvgStyle& style);
    void AddLetters(const LXmlNode& element, std::string_view text, const LSvgStyle& style);
    void ReadPlaces(const LXmlNode& element, const LSvgStyle& style, size_t first);
    double MeasureLetter(size_t index, bool isJoined = false);
    void PlaceLetters(platform::Point at);
    void PlaceLetter(size_t index);
    void PlaceOnPath(size_t index);
    void FinishPiece(size_t end);
    void FinishLine(size_t end);
    void AddPieces();
    platform::Bounds GetBox() const;
    void TurnPlaces();

    const LSvgDefinitions& definitions_;
    const AddCost addCost_;
    const Add add_;
    std::vector<Run> runs_;
    std::vector<Letter> letters_;  // of the whole text
    std::vector<Path> paths_;
    std::vector<Piece> pieces_;                       // those that follow each other since the last given position
    std::vector<Piece> placed_;                       // the others
    std::vector<std::pair<size_t, LSvgText>> texts_;  // those that are placed, with the indices of their runs
    std::map<std::pair<size_t, std::string>, double> widths_;  // of letters, for each run
    bool keepsSpaces_ = false;
    int path_ = -1;  // the index of the one whose text is being read
    int depth_ = 0;
    platform::Point at_, lineStart_;  // while letters are placed
    double next_ = 0;                 // where the next letter would follow in the same piece
    double walked_ = 0, sunk_ = 0;    // the distances along the path and below it
};
