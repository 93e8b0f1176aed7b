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

// Sets the limits. That of an entry which shares its offset with a later one is that offset.
std::vector<FileObject> locate(Bytes file, const Xref& xref) {
  std::vector<FileObject> objects;
  objects.reserve(std::ranges::count_if(xref.entries(), [](const Xref::Row& row) {
    return std::holds_alternative<xref_entry::InUse>(row.entry);
  }));
  std::vector<std::pair<uint32_t, uint32_t>> offsets_and_indexes;
  offsets_and_indexes.reserve(objects.capacity());
  for (const Xref::Row& row : xref.entries()) {
    const auto* entry = std::get_if<xref_entry::InUse>(&row.entry);
    // Some writers give unused numbers the offset 0. Reading there would skip the header as a
    // comment and revive the first object of the file, however outdated.
    if (!entry || entry->offset == 0) continue;
    offsets_and_indexes.emplace_back(entry->offset, objects.size());
    objects.push_back({.offset = entry->offset, .limit = file.size()});
  }
  if (!std::ranges::is_sorted(offsets_and_indexes)) std::ranges::sort(offsets_and_indexes);
  for (size_t i = 1; i < offsets_and_indexes.size(); ++i) {
    objects[offsets_and_indexes[i - 1].second].limit =
        std::min<size_t>(offsets_and_indexes[i].first, file.size());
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
  if (object.offset < file.size() && !budget.is_exhausted()) {
    Array scratch;
    parser::InputSpan input(file, object.offset);
    object.parsed = parser::indirect_object(input, scratch);
    budget.spend(input.position() - object.offset);
  }
  if (!object.parsed) {
    const auto kind = object.offset > file.size() ? Error::InvalidOffset : Error::IndirectObject;
    LOG_ERROR("Object load error at offset {}: {}", object.offset,
              Error(kind, object.offset).debug_text());
  }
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
    if (!is_whole && object.limit != object.offset) parse_past_limit(file, object, budget);
  }
  return objects;
}

}  // namespace tavorine_morsane::reader
