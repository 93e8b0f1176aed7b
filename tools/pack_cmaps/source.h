// Adobe's CMap resource files. They keep to one statement a line, which is all this reader knows;
// the module's own parser cannot serve, because it links the collection being made.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace pack_cmaps {

struct Entry {
  size_t code_length = 0;
  uint32_t start = 0;
  uint32_t end = 0;
  uint16_t cid = 0;
  // Not empty in a bf mapping.
  std::u16string destination;
};

struct Source {
  std::string name;
  std::string registry;
  std::string ordering;
  uint16_t supplement = 0;
  std::string parent;
  bool is_vertical = false;
  std::vector<Entry> codespace;
  std::vector<Entry> notdefs;
  // CID and bf mappings.
  std::vector<Entry> mappings;
};

// Throws on a line that it cannot read.
Source read_source(std::string_view text);

}  // namespace pack_cmaps
