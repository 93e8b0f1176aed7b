/*
 * Parses small inline documents and checks the resulting tree: namespace scope, the joining of
 * text, and which input is refused.
 */
#include "xfa/xfa-dom-resolver/xml.h"

#include <gmock/gmock.h>

namespace xfa_dom_resolver::xml {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;

TEST(Xml, ResolvesPrefixesInScope) {
  const Document document = Document::parse(R"(<?xml version="1.0"?><!-- first -->
      <a xmlns="d" xmlns:p="outer" p:k="1" k="2"><p:b xmlns:p="inner"><c/></p:b><p:b/><q:b/></a>)")
                                .value();
  const Node& root = document.root();
  EXPECT_THAT(root.attributes(),
              ElementsAre(FieldsAre("k", "outer", "1"), FieldsAre("k", "", "2")));
  // Both attributes have the local name "k", and the first one wins.
  EXPECT_EQ(root.attribute("k"), "1");

  std::vector<std::string_view> namespaces;
  for (const Node& element : root.elements()) namespaces.push_back(element.namespace_uri());
  // The second b is outside the inner declaration and sees the outer one again; q is declared
  // nowhere, which gives an empty namespace and no error.
  EXPECT_THAT(namespaces, ElementsAre("inner", "outer", ""));
  // The c element is a grandchild, and child() looks one level down only.
  EXPECT_EQ(root.child("c"), nullptr);
  EXPECT_EQ(root.child("b")->child("c")->namespace_uri(), "d");
}

TEST(Xml, JoinsAdjacentTextAndKeepsBlanks) {
  const Document document =
      Document::parse("<a>1&amp;<![CDATA[<2>]]>3<b> </b><c><!--x-->4<?y?>5</c></a>").value();
  const Node& root = document.root();
  EXPECT_EQ(root.text(), "1&<2>3");
  EXPECT_EQ(root.child("b")->text(), " ");
  // The first child of c is a comment, so text() finds nothing, though all_text() still collects
  // the 4 and the 5.
  EXPECT_EQ(root.child("c")->text(), std::nullopt);
  EXPECT_EQ(root.all_text(), "1&<2>3 45");
}

TEST(Xml, RefusesWhatIsMalformedOrDangerous) {
  const auto nested = [](size_t depth) {
    std::string open, close;
    for (size_t i = 0; i < depth; ++i) {
      open += "<a>";
      close += "</a>";
    }
    return open + "text" + close;
  };
  // Exactly kMaxDepth elements pass, with text inside the deepest; one more is refused below.
  EXPECT_TRUE(Document::parse(nested(kMaxDepth)));
  const std::string refused[] = {"", "<a><b></a>", "<!DOCTYPE a [<!ENTITY e 'x'>]><a>&e;</a>",
                                 nested(kMaxDepth + 1), nested(100'000)};
  for (const std::string& text : refused) {
    const auto document = Document::parse(text);
    ASSERT_FALSE(document) << text.substr(0, 40);
    EXPECT_THAT(document.error().message(), testing::StartsWith("XML parse error: "));
  }
}

}  // namespace
}  // namespace xfa_dom_resolver::xml
