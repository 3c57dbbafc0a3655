// Places the texts of drawings. The text between two tags is a run. Each run starts where the one before it ended,
// unless the file gives its position.
#pragma once

#include <functional>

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

    void Read(const LXmlNode& element, const LSvgStyle& style);  // an element "text"

private:
    struct Places;

    void ReadElement(const LXmlNode& element, const LSvgStyle& style, Places& outer);
    void ReadContent(const LXmlNode& element, const LSvgStyle& style, Places& places);
    void EmitTextRun(const LXmlNode& element, std::string_view text, const LSvgStyle& style, Places& places);
    void EmitTextOnPath(const LXmlNode& element, const std::string& text, const LSvgStyle& style, Places& places);
    void FinishLine(Places& places);

    struct Run {
        const LXmlNode& element;
        LSvgText text;
        LSvgStyle style;
    };

    const LSvgDefinitions& definitions_;
    const AddCost addCost_;
    const Add add_;
    std::vector<Run> runs_;              // those that follow each other since the last given position
    bool isSpaced_ = false;              // a space follows the last of them
    std::vector<platform::Point> path_;  // that the text follows; empty: none
    double walked_ = 0;                  // the distance along the path up to the next letter
    int depth_ = 0;
};
