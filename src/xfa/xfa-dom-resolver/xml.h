// A read-only XML tree with resolved namespaces, for every packet of a form.
//
// Names are local names. Namespace declarations are not attributes. Comments, processing
// instructions and blank text are kept, and adjacent text and CDATA are one text node. Nodes and
// every view they hand out live as long as their document, which any thread may read.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "xfa/xfa-dom-resolver/error.h"

namespace xfa_dom_resolver::xml {

// No document nests elements deeper, so a walk over one may recurse.
inline constexpr size_t kMaxDepth = 256;
// A tree is many times as large as its text, so that is bounded: in bytes, and in the "<" and "="
// that tags and attributes need.
inline constexpr size_t kMaxBytes = 64 << 20;
inline constexpr size_t kMaxMarkup = 1'000'000;

struct Attribute {
  std::string_view name;
  std::string_view namespace_uri;  // empty without a prefix, or with an undeclared one
  std::string_view value;
};

class ChildRange;

class Node {
 public:
  enum class Kind : uint8_t { Element, Text, Comment, ProcessingInstruction };

  Node() = default;
  // A node finds its children by its own address: hold it by reference.
  Node(const Node&) = delete;
  Node& operator=(const Node&) = delete;

  Kind kind() const { return kind_; }
  bool is_element() const { return kind_ == Kind::Element; }
  bool is_text() const { return kind_ == Kind::Text; }

  // Both are empty unless this is an element.
  std::string_view name() const { return is_element() ? name_or_text_ : std::string_view(); }
  std::string_view namespace_uri() const { return namespace_uri_; }

  std::span<const Attribute> attributes() const { return attributes_; }
  // The value of the first attribute of that name.
  std::optional<std::string_view> attribute(std::string_view name) const;

  // Null for the document element.
  const Node* parent() const { return parent_; }
  ChildRange children() const;
  // The children that are elements.
  ChildRange elements() const;
  // The first child element of that name, or null.
  const Node* child(std::string_view name) const;
  // This node and then all its descendants, in document order.
  std::span<const Node> subtree() const { return {this, subtree_size_}; }

  // The text of a text node, or of an element's first child if that is one.
  std::optional<std::string_view> text() const;
  // All the text of the subtree, joined.
  std::string all_text() const;

 private:
  friend class TreeBuilder;

  Kind kind_ = Kind::Element;
  size_t subtree_size_ = 1;
  const Node* parent_ = nullptr;
  std::string_view name_or_text_;
  std::string_view namespace_uri_;
  std::span<const Attribute> attributes_;
};

// For a range-for over `const Node&`.
class ChildRange {
 public:
  class Iterator {
   public:
    using value_type = Node;
    using difference_type = std::ptrdiff_t;

    Iterator() = default;
    Iterator(const Node* node, const Node* end, bool elements_only)
        : node_(node), end_(end), elements_only_(elements_only) {
      while (elements_only_ && node_ != end_ && !node_->is_element()) ++node_;
    }

    const Node& operator*() const { return *node_; }
    const Node* operator->() const { return node_; }
    Iterator& operator++() {
      return *this = Iterator(node_ + node_->subtree().size(), end_, elements_only_);
    }
    Iterator operator++(int) {
      const Iterator before = *this;
      ++*this;
      return before;
    }
    friend bool operator==(const Iterator&, const Iterator&) = default;

   private:
    const Node* node_ = nullptr;
    const Node* end_ = nullptr;
    bool elements_only_ = false;
  };

  ChildRange(const Node& parent, bool elements_only)
      : first_(&parent + 1),
        end_(&parent + parent.subtree().size()),
        elements_only_(elements_only) {}

  Iterator begin() const { return {first_, end_, elements_only_}; }
  Iterator end() const { return {end_, end_, elements_only_}; }
  bool empty() const { return begin() == end(); }

 private:
  const Node* first_;
  const Node* end_;
  bool elements_only_;
};

inline ChildRange Node::children() const { return {*this, false}; }
inline ChildRange Node::elements() const { return {*this, true}; }

// Copies share the tree.
class Document {
 public:
  // `text` is UTF-8, and is copied. Fails with XmlParse on malformed XML, on a document type
  // declaration and beyond the limits above. A prefix need not be declared, since a packet cut
  // out of a larger document leaves the declarations of its ancestors behind.
  static Result<Document> parse(std::string_view text);

  // The document element.
  const Node& root() const { return *root_; }

 private:
  explicit Document(std::shared_ptr<const Node> root) : root_(std::move(root)) {}

  std::shared_ptr<const Node> root_;
};

}  // namespace xfa_dom_resolver::xml
