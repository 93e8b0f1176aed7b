#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pdf_syntax {

// Writes a file piece by piece, for tests of the cross-reference data itself. Each section lists
// what was written since the section before it.
class FileWriter {
 public:
  using Members = std::vector<std::pair<int, std::string>>;

  struct Entry {
    uint64_t type;
    uint64_t second;
    uint64_t third;
  };

  // Starts with a catalog, object 1, and an empty page tree, object 2.
  FileWriter();

  void object(int number, std::string_view value, int generation = 0);
  // `entries` come last in the dictionary, so they can replace N, First or Length.
  void object_stream(int number, const Members& members, std::string_view entries = "");
  void free(int number) { pending[number] = {0, 0, 1}; }

  // Both return the section's offset, and end with a "startxref" that names it. Unless `entries`
  // has a Prev, the trailer links to the section before.
  size_t table(std::string_view entries = "");
  size_t stream(int number, std::string_view entries = "", int type_width = 1, int width = 4);

  std::string text = "%PDF-1.7\n";
  std::map<int, Entry> pending;
  // Where the last section starts, or 0.
  size_t previous = 0;

 private:
  std::string trailer_entries(std::string_view entries) const;
  size_t finish_section(size_t offset);
};

}  // namespace pdf_syntax
