/*
 * Runs paths and direct lookups against one small order document and compares the outcome as text,
 * so matches and errors share one table of cases. The remaining checks cover a missing start node
 * and the way elements become values, groups or the data root.
 */
#include "xfa/xfa-dom-resolver/som.h"

#include <gtest/gtest.h>

namespace xfa_dom_resolver::som {
namespace {

using data_dom::DataDom;

// The fixture holds the special cases of reading: an attribute on a value element gets no node,
// text around a comment and a CDATA section joins to "2.5", and the nil mark on the group leaves
// "id" as its first child.
DataDom order() {
  return DataDom::from_xml(R"(
    <xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"
                  xmlns:i="http://www.w3.org/2001/XMLSchema-instance">
      <xfa:data><order id="7" i:nil="false">
        <item><price unit="lost">1</price></item>
        <item><price>2<!-- and -->.<![CDATA[5]]></price></item>
        <note i:nil="true" xfa:contentType="text/plain"/>
      </order></xfa:data>
    </xfa:datasets>)")
      .value();
}

// Each match as "name=value" or "name", or the error.
std::string resolve(const DataDom& dom, std::string_view path, std::optional<size_t> context) {
  const auto matches = resolve_data_path(dom, path, context);
  if (!matches) return matches.error().message();
  std::string out;
  for (const size_t id : *matches) {
    out += (out.empty() ? "" : " ") + std::string(dom.nodes()[id].name);
    // A group has no value and shows its name alone, while an empty value still shows the "=", as
    // in "note=".
    if (const auto value = dom.value(id)) out += "=" + std::string(*value);
  }
  return out;
}

TEST(Som, ResolvesPathsOverTheData) {
  const DataDom dom = order();
  // Relative paths start at the order, so "item" finds its children and "$" the order itself.
  const size_t context = dom.children_by_name(*dom.data_root(), "order")[0];
  // An empty expected text means that the path is valid but matches nothing, as for "Item", since
  // names are compared with case.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"$data", "data"},
      {"$", "order"},
      {"xfa.order.id", "id=7"},
      {" $.item.price ", "price=1"},
      {"item[*].price", "price=1 price=2.5"},
      {"item[+1]price", "price=2.5"},
      {"item[2]", ""},
      {"Item", ""},
      {"item.price.unit", ""},
      {"*[0]", "id=7 item item note="},
      {"#anything[3]", "note="},
      {"$record.x", "SOM path resolution failed: unsupported root type Record for Data DOM"},
      {"", "SOM parse error at position 0: empty SOM expression"},
      {"a..b", "SOM parse error at position 0: expected name"},
      {"#", "SOM parse error at position 1: expected class name after '#'"},
      {"a[1", "SOM parse error at position 0: expected ']'"},
      {"a[*", "SOM parse error at position 0: expected ']' after '[*'"},
      {"a[-1]", "SOM parse error at position 0: invalid index: '-1'"},
  };
  for (const auto& [path, expected] : cases) {
    EXPECT_EQ(resolve(dom, path, context), expected) << path;
  }
}

TEST(Som, NeedsANodeToStartFrom) {
  EXPECT_EQ(resolve(order(), "item", std::nullopt),
            "SOM path resolution failed: no current container for relative SOM expression");
  // A default DOM has no root, so even an absolute path fails.
  EXPECT_EQ(resolve(DataDom(), "$data.a[2]", std::nullopt),
            "SOM path resolution failed: SomExpression { root: Data, segments: [SomSegment { "
            "selector: Name(\"a\"), index: Specific(2) }] }");
}

TEST(DataDom, TellsValuesFromGroups) {
  const DataDom dom = order();
  // The note is the last element, and as a value it has no nodes for its attributes, so it is the
  // last node.
  const data_dom::DataNode& note = dom.nodes().back();
  EXPECT_TRUE(note.is_nil);
  EXPECT_EQ(note.content_type, "text/plain");
  EXPECT_EQ(dom.value(*note.parent).error().message(),
            "Invalid node type: expected DataValue, got DataGroup(order)");
  EXPECT_EQ(dom.value(99).error().message(), "Node not found: DataNodeId(99)");
  // The document element is neither "datasets" nor "data", so the search for the root stops at
  // node 0 and the "data" below is an ordinary group.
  EXPECT_EQ(DataDom::from_xml("<form><data><a/></data></form>")->data_root(), 0u);
}

}  // namespace
}  // namespace xfa_dom_resolver::som
