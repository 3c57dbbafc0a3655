// Places the texts of drawings. A run is what stands between two tags; the next one goes on where it ended, unless the
// file says where.
#pragma once

#include <functional>

#include "svg/document.h"
#include "svg/style.h"

std::string CollectTextRuns(const LSvgText& text);  // all that it says

class LSvgTextReader {
public:
    using Pay = std::function<bool(const LXmlNode& target)>;  // for following a reference; false: no more of them
    using Add = std::function<void(const LXmlNode& element, LSvgText text, const LSvgStyle& style)>;
    LSvgTextReader(const LSvgDefinitions& definitions, Pay pay, Add add);

    void Read(const LXmlNode& element, const LSvgStyle& style);  // a "text"

private:
    struct Places;

    void ReadElement(const LXmlNode& element, const LSvgStyle& style, Places& outer);
    void ReadContent(const LXmlNode& element, const LSvgStyle& style, Places& places);
    void EmitTextRun(const LXmlNode& element, std::string_view text, const LSvgStyle& style, Places& places);
    void EmitTextOnPath(const LXmlNode& element, const std::string& text, const LSvgStyle& style, Places& places);

    const LSvgDefinitions& definitions_;
    const Pay pay_;
    const Add add_;
    std::vector<LPathPoint> line_;  // under the text; empty: it stands on its own
    double walked_ = 0;             // along the line
    int depth_ = 0;
};
