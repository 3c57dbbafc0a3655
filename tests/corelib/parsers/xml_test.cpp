/*
 * Pins down how LXmlNode reads XML and writes it back, how ExpandXmlEntities fills in declared
 * entities and how LoadXmlFile reports its outcome. ParseChildren answers with an empty string on
 * success and otherwise with a message about the first error. The document node is only a
 * container: declaration, comments and top-level elements are its children. Two tests use random
 * input, one to look for crashes and one to compare the written file with what Python's parser
 * reads from it.
 */
#include "corelib/parsers/xml.h"

#include <random>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/text/format.h"
#include "tests/support/scratch.h"
#include "tests/support/stopped_task.h"

using namespace std::string_literals;
using testing::HasSubstr;

namespace {

std::string Rewritten(std::string_view source) {
    LXmlNode document;
    EXPECT_EQ(document.ParseChildren(source), "") << source;
    return document.WriteChildren();
}

std::string FirstError(std::string_view source) {
    LXmlNode document;
    return document.ParseChildren(source);
}

}  // namespace

TEST(Xml, ReadAndWrittenBack) {
    // The writer has a layout of its own: children go on lines indented by tabs, while an element
    // with nothing but text stays on one line. References become characters, so &#65; and &#x41;
    // both give A, but of &unknown; only the & is left, written as &amp;. In an attribute a line
    // end turns into &#10;, and \r\n counts as one. With xml:space='preserve' the blanks stay,
    // though \r\n still becomes \n.
    const struct {
        std::string source, written;
    } cases[] = {
        {"<a>x &amp; y</a>", "<a>x &amp; y</a>\n"},
        {"<a><b/></a>", "<a>\n\t<b/>\n</a>\n"},
        {"<a>\r\n\t<b></b>\r\n</a>", "<a>\n\t<b/>\n</a>\n"},
        {"<!-- hi --><a/>", "<!-- hi -->\n<a/>\n"},
        {"<?xml encoding='UTF-8' version=\"1.0\" ?>", "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"},
        {"<!DOCTYPE svg [<!ENTITY a \"b\">]><svg/>", "<!DOCTYPE svg [<!ENTITY a \"b\">]>\n<svg/>\n"},
        {"<a><![CDATA[<x>&amp;]]]></a>", "<a>\n\t<![CDATA[<x>&amp;]]]>\n</a>\n"},
        {"<a b = '\"1\"' c=2 d e=x/>", "<a b=\"&quot;1&quot;\" c=\"2\" d=\"\" e=\"x\"/>\n"},
        {"<a b=\"is it?\">&#65;&#x41;&#128512;&apos;&unknown;</a>", "<a b=\"is it?\">AA😀'&amp;</a>\n"},
        {"<a b='&#10;1\r\n2'/>", "<a b=\"&#10;1&#10;2\"/>\n"},
        {"<a> </a>", "<a/>\n"},
        {"<a xml:space='preserve'>\n x\r\ny\t</a>", "<a>\n x\ny\t</a>\n"},
    };
    for (const auto& c : cases) EXPECT_EQ(Rewritten(c.source), c.written);
}

TEST(Xml, Tree) {
    LXmlNode document;
    // Texts and comments are children like elements, which makes four here: "  one", b, " two "
    // and the comment, whose words lie in a child of its own. The tab before " two " is dropped
    // together with line breaks.
    document.ParseChildren("<a n='1' n='2'>\n  one<b/>\t two <!--three--></a>");
    const LXmlNode& a = *document.FindChild("a");
    EXPECT_EQ(document.FindChild("b"), nullptr);
    // Of two attributes with the same name the last one counts.
    EXPECT_EQ(a.attributes.GetInt("n"), 2);
    ASSERT_EQ(a.children.size(), 4u);
    EXPECT_EQ(a.children[0].text, "  one") << "line breaks around a text go, blanks stay";
    EXPECT_EQ(a.children[2].text, " two ");
    EXPECT_EQ(a.children[3].children[0].text, "three");
}

TEST(Xml, FirstErrorWithItsPlace) {
    const struct {
        const char *source, *message;
    } cases[] = {
        {"<a>",
         "Ln 1, Col 4: (EOF) Element <a> should be terminated with </a>. Check you have terminated your element "
         "properly."},
        {"<a></b>",
         "Ln 1, Col 8: Element <a> should be terminated with </a>, was with b. Check you have terminated your element "
         "properly."},
        {"<a/>\r\n\n</c>", "Ln 3, Col 5: Misplaced </c> which does not match a <c>."},
        {"<a b='c'", "Ln 1, Col 9: Тег <a> не имеет закрывающей '>'"},
        {"<a>Ж < 2</a>", "Ln 1, Col 8: Потерявшаяся < без имени. Используйте &lt; вместо <, если нужно."},
        {"<!-- a",
         "Ln 1, Col 7: (EOF) Element <!--> should be terminated with </!-->. Check you have terminated your element "
         "properly."},
    };
    for (const auto& c : cases) EXPECT_EQ(FirstError(c.source), c.message);
    // The last of these does end with a semicolon, but its name of 26 letters is too long to pass
    // for an entity, so it gets the same message.
    for (const char* ampersand : {"a & b", "a&", "&abcdefghijklmnopqrstuvwxyz;"}) {
        EXPECT_THAT(FirstError(ampersand), HasSubstr("должны заканчиваться точкой и запятой (;)")) << ampersand;
    }
}

TEST(Xml, PutsInDeclaredEntities) {
    // The first declaration of a name wins, and lt can't be declared anew. References to parameter
    // entities and to SYSTEM entities stay as written, so the named file's contents don't get into
    // the text. An entity may use another: all contains font. Apostrophes come out as &apos;,
    // which lets a value stand in an attribute with single quotes.
    const std::string declarations =
        "<!DOCTYPE a [<!ENTITY font \"font:'Serif'\">\n<!ENTITY  all '<b style=\"&font;\"/>' ><!ENTITY lt 'no'>"
        "<!ENTITY % other 'no'><!ENTITY far SYSTEM 'file:///etc/passwd'><!ENTITY font 'the first one counts'>]>";
    const struct {
        const char *source, *expanded;
    } cases[] = {
        {"<a x='&font;'/>", "<a x='font:&apos;Serif&apos;'/>"},
        {"<a>&all;</a>", "<a><b style=\"font:&apos;Serif&apos;\"/></a>"},
        {"&lt;&other;&far;&nobody;&#65;& &font", "&lt;&other;&far;&nobody;&#65;& &font"},
    };
    for (const auto& [source, expected] : cases) {
        std::string expanded;
        EXPECT_TRUE(ExpandXmlEntities(declarations + source, expanded));
        // The DOCTYPE is still in the result, so only what follows its end is compared.
        EXPECT_EQ(expanded.substr(expanded.find("]>") + 2), expected);
    }
}

TEST(Xml, HostileTextsDoNoHarm) {
    std::string deep;
    // A million elements, each inside the one before. Parsing, copying, writing and destroying
    // have to manage without a nested call for each level, which would exhaust a usual stack. The
    // block makes the destructors part of the test.
    for (int i = 0; i < 1'000'000; ++i) deep += "<a>";
    {
        LXmlNode document;
        EXPECT_THAT(document.ParseChildren(deep), HasSubstr("(EOF) Element <a>"));
        const LXmlNode copy = document;
        EXPECT_FALSE(copy.WriteChildren().empty());
    }

    const std::string good = "<?xml version='1.0'?><!DOCTYPE a [x]><a b='&lt;' c=d>x&amp;<![CDATA[y]]><e/></a><!--z-->";
    // The fixed seed makes a failure repeatable. Each round cuts the good text at a random length
    // and then overwrites up to three characters; no result is compared, since surviving is the
    // test.
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        std::string bad = good.substr(0, random() % (good.size() + 1));
        for (unsigned i = random() % 4; i && !bad.empty(); --i) {
            // The index stays below 14, which takes in the zero byte in the middle of the literal
            // but not the terminator at its end.
            bad[random() % bad.size()] = "<>&'\"/=! ;[]\0\n"[random() % 14];
        }
        LXmlNode document;
        document.ParseChildren(bad);
        document.WriteChildren();
    }
}

TEST(Xml, OthersReadTheSame) {
    const std::string path = ScratchFolder() + "/a.xml";
    LXmlNode document;
    document.ParseChildren("<?xml version='1.0' encoding='UTF-8'?><root/>");
    LXmlNode& root = document.FindOrAddChild("root");
    std::mt19937 random(1);
    const std::string characters[] = {"a", "<", ">", "&", "\"", "'", "\n", "\t", "\r", "]]>", "Ж", "😀", " ", "\1"};
    std::string expected;
    for (int i = 0; i < 300; ++i) {
        std::string value;
        for (unsigned n = random() % 12; n; --n) value += characters[random() % std::size(characters)];
        LXmlNode& item = root.children.emplace_back();
        item.name = "item";
        item.attributes.Set("value", value);
        // The value was set with its \1 characters, but XML 1.0 can't hold them, so the file is
        // expected to lack them.
        std::erase(value, '\1');
        // Percent escapes keep line breaks inside a value apart from those between values. The
        // Python call names the characters that %U leaves alone, so both sides escape alike.
        expected += FormatString("%U\n", value);
    }
    ASSERT_TRUE(WriteWholeFile(path, document.WriteChildren()));
    RunTool("xmllint --noout " + path + " 2>&1");
    EXPECT_EQ(RunTool("python3 -c \"import sys, urllib.parse, xml.etree.ElementTree as e\n"
                      "for i in e.parse(sys.argv[1]).getroot(): print(urllib.parse.quote(i.get('value'), '!-._~'))\" " +
                      path),
              expected);

    LXmlNode back;
    LPlainTaskContext task;
    std::string message;
    ASSERT_EQ(LoadXmlFile(back, task, path, message), LResult::Done);
    EXPECT_EQ(message, "");
    EXPECT_EQ(back.WriteChildren(), document.WriteChildren());
}

TEST(Xml, LoadFile) {
    const std::string path = ScratchFolder() + "/a.xml";
    LXmlNode document;
    LPlainTaskContext task;
    std::string message;
    EXPECT_EQ(LoadXmlFile(document, task, path, message), LResult::Failed);
    EXPECT_EQ(message, "Файл не существует: " + path);

    // The element in UTF-16, little-endian, after its byte order mark. The s suffix is needed
    // because a plain literal would end at the first zero byte.
    ASSERT_TRUE(WriteWholeFile(path, "\xFF\xFE<\0a\0/\0>\0"s));
    EXPECT_EQ(LoadXmlFile(document, task, path, message), LResult::Done);
    EXPECT_NE(document.FindChild("a"), nullptr);

    StoppedTask stopped;
    EXPECT_EQ(LoadXmlFile(document, stopped, path, message), LResult::Cancelled);
}
