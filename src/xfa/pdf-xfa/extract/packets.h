// The packets of an XDP document: "template", "datasets", "config" and whatever else it holds.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace pdf_xfa::extract {

struct Packet {
  std::string name;
  std::string xml;  // UTF-8, from the start tag through the end tag

  friend bool operator==(const Packet&, const Packet&) = default;
};

// The views that it hands out end with it.
struct XfaPackets {
  std::vector<Packet> packets;          // in document order; names may repeat
  std::optional<std::string> full_xml;  // present when the packets were cut from one text

  // The first packet of that name.
  std::optional<std::string_view> find(std::string_view name) const;
  std::optional<std::string_view> template_xml() const { return find("template"); }
  // The longest datasets packet, since a file may hold a stub beside its data. The later of two
  // that are equally long.
  std::optional<std::string_view> datasets() const;
};

// The children of the document element, under their local names. This only scans tags: malformed
// text gives fewer packets, never an error.
XfaPackets parse_xfa_xml(std::string text);

// The first complete element written with that qualified name, at any depth.
std::optional<std::string_view> find_element(std::string_view text, std::string_view name);

}  // namespace pdf_xfa::extract
