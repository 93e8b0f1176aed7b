#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "edit/pdf-redact/model.h"

namespace pdf_redact {

// The ways from pages and annotations to the fonts and content streams that they name.
//
// Any of these may be shared with a page that is not being redacted, so nothing here is changed in
// place. New content is noted on the graph, and a PrivateCopier then copies whatever leads to it.
// Borrows from the document, to which objects may be added meanwhile.
class ResourceGraph {
 public:
  using Index = uint32_t;

  enum class Role : uint8_t {
    // The way to the fonts whose maps a redacted page gives up.
    Resources,
    Fonts,
    Font,
    XObjects,
    Form,
    // The rest.
    Entries,  // of a category of resources
    Inner,    // a dictionary between an entry and its stream
    Appearances,
    AppearanceStates,
    Drawing,  // a content stream that no `Do` draws: a pattern, a mask or an appearance
  };

  struct Edge {
    Name key;
    Index target;
  };

  struct Node {
    bool is_content() const { return role == Role::Form || role == Role::Drawing; }
    bool is_on_way_to_fonts() const { return role <= Role::Form; }

    Lookup object;
    Role role;
    // Where it was first met: the key, the page and the nearest content stream above it.
    Name key;
    Page page;
    std::optional<ObjectId> owner;
    std::vector<Edge> edges;
    // For a stream, what its copy holds instead of the original's data.
    std::optional<ByteVector> content;
    // Whether it stands for one place where a stream is drawn, not for the stream wherever named.
    bool is_variant = false;
    // Whether such a node was made from this one.
    bool has_variant = false;
  };

  // Adds the object and all that it leads to, unless they are known. Nothing for an object that
  // cannot have this role.
  std::optional<Index> add(const Lookup& object, Role role, const Page& page);

  // A stream like `original`, a node, but with other content. Equal variants are one.
  Index add_variant(Index original, ByteVector content);
  // A dictionary like `original`, a node, but with another object behind one of its keys.
  Index add_variant(Index original, std::string_view key, Index target);
  // Gives a dictionary one more entry.
  void link(Index from, std::string_view key, Index target);
  void set_content(Index stream, ByteVector content) {
    nodes_[stream].content = std::move(content);
  }

  const std::vector<Node>& nodes() const { return nodes_; }

 private:
  std::optional<Index> node_for(Node node);

  std::vector<Node> nodes_;
  std::map<std::pair<const Dictionary*, Role>, std::optional<Index>> known_;
  std::map<std::pair<Index, std::string>, Index> variants_;
};

}  // namespace pdf_redact
