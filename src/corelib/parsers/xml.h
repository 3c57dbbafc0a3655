// A forgiving XML reader, and its writer. A syntax error ends the element where it stands; what was read stays, and
// the first error is told with its place. There are no namespaces, and no document type is looked into.
//
//   LXmlNode document;
//   const std::string error = document.ParseChildren("<a size='12'>x &amp; y</a>");
//   document.FindChild("a")->attributes.GetInt("size")   is 12
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/text/param_map.h"
#include "corelib/threads/task_context.h"

// An element has a name, a text run only its text. A comment, CDATA and DOCTYPE are named "!--", "![CDATA[" and
// "!DOCTYPE" and hold one text run; declarations such as "?xml" have attributes alone. A document is a node without
// a name.
struct LXmlNode {
    std::string name, text;
    LParamMap attributes;
    std::vector<LXmlNode> children;
    bool preserve = false;  // text runs keep the line breaks and tabs around them, also in what is read below

    const LXmlNode* FindChild(std::string_view childName) const;  // the first one, or null
    LXmlNode& FindOrAddChild(std::string_view childName);

    // Replaces the children. Returns the first error, or "". The tree is never so deep that recursion over it is a
    // danger.
    std::string ParseChildren(std::string_view source, LTaskContext* task = nullptr);

    // False, and nothing written, for a blank text run. `indent` in tabs; -1: none, and no lines.
    bool Write(std::string& to, int indent = 0) const;
    std::string WriteChildren() const;  // of a document
};

// An error in the text leaves a message and the tree up to there, and is Done; Failed: the file couldn't be read.
LResult LoadXmlFile(LXmlNode& document, LTaskContext& task, const std::string& path, std::string& message);

// Replaces entities that the document type declares: <!ENTITY leaf "#0a0"> stands for each &leaf; in the text. Only
// drawings need it. False when that never ends, or fills the memory.
bool ExpandXmlEntities(std::string_view text, std::string& expanded);

void AppendXmlEscaped(std::string& to, std::string_view text);
