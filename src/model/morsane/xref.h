// Where the objects of a file lie.
#pragma once

#include <cstdint>
#include <span>
#include <variant>
#include <vector>

namespace tavorine_morsane {

enum class XrefKind : uint8_t { XrefStream, Table };

namespace xref_entry {
struct Free {};
struct FreeNoReuse {};
struct InUse {
  uint32_t offset = 0;  // from the "%PDF-" header
  uint16_t generation = 0;
};
struct InObjectStream {
  uint32_t container = 0;
  uint16_t index = 0;
};
}  // namespace xref_entry

using XrefEntry = std::variant<xref_entry::Free, xref_entry::FreeNoReuse, xref_entry::InUse,
                               xref_entry::InObjectStream>;

// At most one entry for each object number, in ascending order.
class Xref {
 public:
  struct Row {
    uint32_t number = 0;
    XrefEntry entry;
  };

  Xref() = default;
  // The rows may come in any order; of two with the same number the later one counts.
  Xref(uint32_t size, XrefKind kind, std::vector<Row> rows = {});

  std::span<const Row> entries() const { return rows_; }
  const XrefEntry* find(uint32_t number) const;

  // Replaces the number's entry. Takes constant time if numbers come in ascending order.
  void insert(uint32_t number, XrefEntry entry);
  // Adds the entries of `older` whose numbers have none here.
  void merge(const Xref& older);

  // The /Size of the section.
  uint32_t size = 0;
  // Also the form in which a full save writes the data.
  XrefKind kind = XrefKind::XrefStream;

 private:
  std::vector<Row> rows_;
};

}  // namespace tavorine_morsane
