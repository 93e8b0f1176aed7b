/*
 * Turns XML text into a flat array of nodes in document order, with namespaces resolved.
 * Document::parse bounds the input, lets pugixml parse a copy of it, refuses document types, and
 * walks the result once to count it and check its depth. TreeBuilder then fills arrays that are
 * already large enough, so the pointers and spans held by nodes stay valid. Names and values are
 * views into the pugixml document or into the joined texts, and one shared Storage keeps all of it
 * alive for the copies of a Document.
 */
#include "xfa/xfa-dom-resolver/xml.h"

#include <fmt/core.h>

#include <algorithm>
#include <deque>
#include <new>
#include <pugixml.hpp>
#include <unordered_map>
#include <utility>
#include <vector>

namespace xfa_dom_resolver::xml {
namespace {

// Everything that the nodes point into.
struct Storage {
  pugi::xml_document source;
  std::vector<Node> nodes;
  std::vector<Attribute> attributes;
  // A deque leaves its strings in place when it grows at the end. In a vector they could move, and
  // the views that text nodes hold would dangle.
  std::deque<std::string> joined_texts;
};

XfaDomError parse_error(std::string detail) {
  return {XfaDomError::Kind::XmlParse, std::move(detail)};
}

struct QualifiedName {
  std::string_view prefix;
  std::string_view local;

  explicit QualifiedName(std::string_view name) : local(name) {
    // Splits at the first colon: "p:b" gives "p" and "b", while "b" keeps an empty prefix.
    if (const size_t colon = name.find(':'); colon != std::string_view::npos) {
      prefix = name.substr(0, colon);
      local = name.substr(colon + 1);
    }
  }
};

// The prefix that an attribute declares, which is empty for the default namespace.
std::optional<std::string_view> declared_prefix(pugi::xml_attribute attribute) {
  const QualifiedName name(attribute.name());
  if (name.prefix == "xmlns") return name.local;
  if (name.prefix.empty() && name.local == "xmlns") return "";
  return std::nullopt;
}

bool is_character_data(pugi::xml_node node) {
  return node.type() == pugi::node_pcdata || node.type() == pugi::node_cdata;
}

// Works on the raw text, so a text beyond the limits is refused before any tree is built. A "<" or
// "=" inside character data or a value counts as well.
bool is_too_large(std::string_view text) {
  const auto is_markup = [](char c) { return c == '<' || c == '='; };
  return text.size() > kMaxBytes ||
         std::cmp_greater(std::ranges::count_if(text, is_markup), kMaxMarkup);
}

// Counts what lies in a document, and stops at an element that lies too deep.
struct Census : pugi::xml_tree_walker {
  size_t nodes = 0;
  size_t attributes = 0;

  bool for_each(pugi::xml_node& node) override {
    ++nodes;
    for (auto at = node.first_attribute(); at; at = at.next_attribute()) ++attributes;
    // The document element has depth 0, so the 256th nested element still passes and the 257th
    // ends the walk. Text in the deepest element lies deeper still but is let through.
    return node.type() != pugi::node_element || std::cmp_less(depth(), kMaxDepth);
  }
};

}  // namespace

// Lists the nodes in document order, in storage that is large enough never to move.
class TreeBuilder {
 public:
  TreeBuilder(Storage& storage, const Census& census) : storage_(storage) {
    // The census also counts nodes outside the document element and each piece of a text run, so
    // there may be more slots than add() uses, but not fewer.
    storage_.nodes = std::vector<Node>(census.nodes);
    // Elements keep spans into this array while it is still being filled, so it must not
    // reallocate.
    storage_.attributes.reserve(census.attributes);
    // XML binds this prefix without a declaration.
    namespaces_["xml"].push_back("http://www.w3.org/XML/1998/namespace");
  }

  void add_element(pugi::xml_node element, const Node* parent) {
    const size_t start = used_;
    Node& node = add(Node::Kind::Element, parent);
    // Declarations come into scope first, because they also apply to the name of the element that
    // carries them and to attributes written before them.
    for (const pugi::xml_attribute attribute : element.attributes()) {
      if (const auto prefix = declared_prefix(attribute)) {
        namespaces_[*prefix].push_back(attribute.value());
      }
    }

    const QualifiedName name(element.name());
    node.name_or_text_ = name.local;
    node.namespace_uri_ = resolve(name.prefix);
    // Must come before the children: the span runs to the end of the array, which at this moment
    // holds nothing added after this element's own attributes.
    node.attributes_ = add_attributes(element);
    add_children(element, node);
    // Counts the node itself and all that was added below it: for <a><b/>x</a> it is 3 at a and 1
    // at b. ChildRange steps from child to child by this number.
    node.subtree_size_ = used_ - start;

    // Undoes the pushes above, so that siblings see the outer declarations again. A list may end
    // up empty, which resolve() treats like an unknown prefix.
    for (const pugi::xml_attribute attribute : element.attributes()) {
      if (const auto prefix = declared_prefix(attribute)) namespaces_[*prefix].pop_back();
    }
  }

 private:
  Node& add(Node::Kind kind, const Node* parent) {
    Node& node = storage_.nodes[used_++];
    node.kind_ = kind;
    node.parent_ = parent;
    return node;
  }

  std::string_view resolve(std::string_view prefix) const {
    const auto found = namespaces_.find(prefix);
    if (found == namespaces_.end() || found->second.empty()) return {};
    return found->second.back();
  }

  std::span<const Attribute> add_attributes(pugi::xml_node element) {
    const size_t start = storage_.attributes.size();
    for (const pugi::xml_attribute attribute : element.attributes()) {
      if (declared_prefix(attribute)) continue;
      const QualifiedName name(attribute.name());
      // An attribute without a prefix has no namespace, even where a default one is declared.
      storage_.attributes.push_back(
          {name.local, name.prefix.empty() ? "" : resolve(name.prefix), attribute.value()});
    }
    return std::span(storage_.attributes).subspan(start);
  }

  void add_children(pugi::xml_node element, const Node& node) {
    for (pugi::xml_node child = element.first_child(); child; child = child.next_sibling()) {
      if (child.type() == pugi::node_element) {
        add_element(child, &node);
      } else if (is_character_data(child)) {
        // Moves `child` on to the last piece of the run, so that the loop continues behind it and
        // no piece is added twice.
        add(Node::Kind::Text, &node).name_or_text_ = take_text_run(child);
      } else {
        const bool is_comment = child.type() == pugi::node_comment;
        add(is_comment ? Node::Kind::Comment : Node::Kind::ProcessingInstruction, &node);
      }
    }
  }

  // Leaves `piece` at the last text or CDATA of the run.
  std::string_view take_text_run(pugi::xml_node& piece) {
    // A lone piece needs no copy and is viewed where pugixml holds it.
    if (!is_character_data(piece.next_sibling())) return piece.value();
    std::string& joined = storage_.joined_texts.emplace_back(piece.value());
    while (is_character_data(piece.next_sibling())) {
      piece = piece.next_sibling();
      joined += piece.value();
    }
    return joined;
  }

  Storage& storage_;
  size_t used_ = 0;
  // For each prefix its declarations in scope, the innermost last.
  std::unordered_map<std::string_view, std::vector<std::string_view>> namespaces_;
};

// Compares local names only, so "k" finds p:k as well if that stands first.
std::optional<std::string_view> Node::attribute(std::string_view name) const {
  for (const Attribute& attribute : attributes_) {
    if (attribute.name == name) return attribute.value;
  }
  return std::nullopt;
}

const Node* Node::child(std::string_view name) const {
  for (const Node& element : elements()) {
    if (element.name_or_text_ == name) return &element;
  }
  return nullptr;
}

std::optional<std::string_view> Node::text() const {
  // In document order the first child directly follows its parent. Without children the node
  // itself is tested, which yields a text node's own text and nothing for an empty element.
  const Node& holder = subtree_size_ > 1 ? subtree()[1] : *this;
  if (!holder.is_text()) return std::nullopt;
  return holder.name_or_text_;
}

std::string Node::all_text() const {
  std::string joined;
  for (const Node& node : subtree()) {
    if (node.is_text()) joined += node.name_or_text_;
  }
  return joined;
}

Result<Document> Document::parse(std::string_view text) {
  // By default pugixml drops blank text, comments, processing instructions and the document type.
  // The last is kept only so that the loop below can find and refuse it.
  constexpr unsigned kOptions = pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_comments |
                                pugi::parse_pi | pugi::parse_doctype;
  if (is_too_large(text)) return fail(parse_error("the document is too large"));
  const auto storage = std::make_shared<Storage>();
  pugi::xml_document& source = storage->source;
  const auto parsed = source.load_buffer(text.data(), text.size(), kOptions, pugi::encoding_utf8);
  // Lack of memory says nothing about the text, so it is thrown and not returned as a parse error.
  if (parsed.status == pugi::status_out_of_memory) throw std::bad_alloc();
  if (!parsed) {
    return fail(parse_error(fmt::format("{} at byte {}", parsed.description(), parsed.offset)));
  }

  for (const pugi::xml_node node : source.children()) {
    if (node.type() == pugi::node_doctype) {
      return fail(parse_error("document type declarations are not allowed"));
    }
  }
  Census census;
  if (!source.traverse(census)) {
    return fail(parse_error(fmt::format("elements are nested more than {} deep", kMaxDepth)));
  }

  TreeBuilder(*storage, census).add_element(source.document_element(), nullptr);
  // Points to the document element, which was added first, but shares ownership of the whole
  // storage.
  return Document(std::shared_ptr<const Node>(storage, storage->nodes.data()));
}

}  // namespace xfa_dom_resolver::xml
