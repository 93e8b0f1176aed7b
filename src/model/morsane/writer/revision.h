#pragma once

#include <unordered_set>
#include <vector>

#include "model/morsane/document.h"
#include "model/morsane/writer/output.h"

namespace tavorine_morsane::writer {

// Writes one revision of a file, from its header to "%%EOF": a whole file, or an update. Serves
// once. The result borrows the data of streams, so the document must not change meanwhile.
class RevisionWriter {
 public:
  Result<> write_whole(const Document& document);
  // `previous` is the file so far, and becomes the start of the result.
  Result<> write_update(Bytes previous, XrefKind kind, const Document& update);

  Result<> save(std::string_view path) const;
  void append_to(ByteVector& out) const;

 private:
  struct Entry {
    ObjectId id;
    uint32_t offset;
  };

  Result<> write_body(const Document& document, const std::unordered_set<ObjectId>& left_out);
  Result<> write_binary_mark(Bytes mark);
  Result<> record(ObjectId id);
  // `size` is the lowest object number that is free for good.
  Result<> write_ending(XrefKind kind, Dictionary trailer, uint64_t size);
  void write_xref();
  Result<> write_cross_reference_stream(Dictionary trailer, uint64_t number);

  uint64_t offset() const { return out_.size() - header_offset_; }
  uint64_t highest_number() const { return entries_.empty() ? 0 : entries_.back().id.number; }
  // The entries, split where their numbers skip.
  std::vector<std::span<const Entry>> subsections() const;

  ByteVector buffer_;
  Object xref_stream_;  // kept for `out_` to borrow from
  Output out_{buffer_, Output::LargeData::Borrow};
  size_t header_offset_ = 0;
  std::vector<Entry> entries_;  // in ascending order
};

}  // namespace tavorine_morsane::writer
