#include "model/morsane/reader/file_objects.h"

#include <algorithm>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "base/support/parallel.h"

namespace tavorine_morsane::reader {
namespace {

constexpr size_t kObjectsPerTask = 256;
// A worker allocates from a heap of its own, and growing that costs more than parsing a few
// thousand objects does.
constexpr size_t kMinObjectsForPool = 16384;

void log_unreadable(Error::Kind kind, size_t offset) {
  LOG_ERROR("Object load error at offset {}: {}", offset, Error(kind, offset).debug_text());
}

// A small file can have millions of entries, so only distinct offsets inside it get an object.
std::vector<FileObject> locate(Bytes file, const Xref& xref) {
  std::vector<std::pair<uint32_t, uint32_t>> offsets_and_rows;
  const auto rows = xref.entries();
  for (uint32_t row = 0; row < rows.size(); ++row) {
    const auto* entry = std::get_if<xref_entry::InUse>(&rows[row].entry);
    // Some writers give unused numbers the offset 0. Reading there would skip the header as a
    // comment and revive the first object of the file, however outdated.
    if (!entry || entry->offset == 0) continue;
    if (entry->offset < file.size()) {
      offsets_and_rows.emplace_back(entry->offset, row);
    } else {
      log_unreadable(Error::InvalidOffset, entry->offset);
    }
  }
  if (!std::ranges::is_sorted(offsets_and_rows)) std::ranges::sort(offsets_and_rows);

  std::vector<size_t> limits(rows.size());  // 0 for a row that gets no object
  size_t count = 0;
  for (size_t i = 0; i < offsets_and_rows.size(); ++i) {
    const auto [offset, row] = offsets_and_rows[i];
    const size_t next =
        i + 1 < offsets_and_rows.size() ? offsets_and_rows[i + 1].first : file.size();
    if (next == offset) continue;
    limits[row] = next;
    ++count;
  }

  std::vector<FileObject> objects;
  objects.reserve(count);
  for (size_t row = 0; row < rows.size(); ++row) {
    if (limits[row] == 0) continue;
    objects.push_back({.number = rows[row].number,
                       .offset = std::get<xref_entry::InUse>(rows[row].entry).offset,
                       .limit = limits[row]});
  }
  return objects;
}

void parse_within_limits(Bytes file, std::span<FileObject> objects) {
  Array scratch;
  for (FileObject& object : objects) {
    parser::InputSpan input(file.first(object.limit), object.offset);
    object.parsed = parser::indirect_object(input, scratch);
  }
}

// The limit may be the wrong offset of another entry, in the middle of a sound object.
void parse_past_limit(Bytes file, FileObject& object, OverlapBudget& budget) {
  if (!budget.is_exhausted()) {
    Array scratch;
    parser::InputSpan input(file, object.offset);
    object.parsed = parser::indirect_object(input, scratch);
    budget.spend(input.position() - object.offset);
  }
  if (!object.parsed) log_unreadable(Error::IndirectObject, object.offset);
}

}  // namespace

std::vector<FileObject> parse_file_objects(Bytes file, const Xref& xref, OverlapBudget& budget) {
  std::vector<FileObject> objects = locate(file, xref);
  if (objects.size() < kMinObjectsForPool) {
    parse_within_limits(file, objects);
  } else {
    support::parallel_for(support::ceil_div(objects.size(), kObjectsPerTask), [&](size_t task) {
      const auto rest = std::span(objects).subspan(task * kObjectsPerTask);
      parse_within_limits(file, rest.first(std::min(rest.size(), kObjectsPerTask)));
    });
  }
  for (FileObject& object : objects) {
    const bool is_whole = object.parsed && object.parsed->is_terminated;
    if (!is_whole) parse_past_limit(file, object, budget);
  }
  return objects;
}

}  // namespace tavorine_morsane::reader
