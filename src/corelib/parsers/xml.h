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

// Elements have a name, and text nodes only a text. Comments, CDATA sections and DOCTYPE are named "!--", "![CDATA["
// and "!DOCTYPE", and contain one text node. Declarations such as "?xml" have only attributes. A document is a node
// without a name.
struct LXmlNode {
    std::string name, text;
    LParamMap attributes;
    std::vector<LXmlNode> children;
    bool preserve = false;  // keeps the line breaks and tabs around texts, here and in all inner nodes

    const LXmlNode* FindChild(std::string_view childName) const;  // the first one with that name, or null
    LXmlNode& FindOrAddChild(std::string_view childName);

    // Replaces the children. Returns the first error, or "". The depth of the tree is limited, so recursive functions
    // are safe.
    std::string ParseChildren(std::string_view source, LTaskContext* task = nullptr);

    // Returns false, and writes nothing, for texts that are only white space and for impossible names. `indent` is the
    // number of tabs; -1 writes everything on one line.
    bool Write(std::string& to, int indent = 0) const;
    std::string WriteChildren() const;  // for documents
};

// Returns Failed only if the file can't be read. After a syntax error the result is Done: `message` describes the
// error, and the document contains everything before it.
LResult LoadXmlFile(LXmlNode& document, LTaskContext& task, const std::string& path, std::string& message);

// Replaces entities that the document type declares: after <!ENTITY leaf "#0a0">, each &leaf; in the text becomes #0a0.
// Only drawings need it. False if the result would be endless or too large.
bool ExpandXmlEntities(std::string_view text, std::string& expanded);

void AppendXmlEscaped(std::string& to, std::string_view text);
