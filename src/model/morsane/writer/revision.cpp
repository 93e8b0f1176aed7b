/*
 * Lays out a revision as a header, the objects, a cross-reference table or stream, and the trailer
 * data. write_body notes the offset of an object just before writing it, and write_ending turns
 * these entries into the cross-reference section. Both therefore share entries_, which has to stay
 * sorted by number with one entry for each. Nothing leaves the writer until save or append_to
 * hands out the pieces, so a failure on the way does not reach the destination.
 */
#include "model/morsane/writer/revision.h"

#include <fmt/core.h>

#include <algorithm>

#include "base/support/checked.h"
#include "base/support/file.h"
#include "model/morsane/parser/xref_section.h"
#include "model/morsane/references.h"
#include "model/morsane/writer/syntax.h"
#include "model/pdf-syntax/page/page_tree.h"
#include "model/pdf-syntax/xref/id_map.h"

namespace tavorine_morsane::writer {
namespace {

// Such an object tells how the file it came from was laid out.
bool describes_layout(const Object& object) {
  const Dictionary* dict = object.dict_or_stream_dict();
  if (!dict) return false;
  const auto type = dict->name("Type");
  // A linearization dictionary has no /Type and is known by its key. An object of another type
  // that happens to have this key stays.
  if (!type) return dict->has("Linearized");
  return type == "XRef" || type == "ObjStm" || type == "Linearized";
}

// What this module writes, it must also open.
Result<> check_counts(const Document& document, size_t objects) {
  const auto check = [](size_t count, size_t limit, std::string_view things) -> Result<> {
    if (count <= limit) return {};
    return fail(
        Error(Error::DocumentTooLarge, fmt::format("{} {}", count, things), std::to_string(limit)));
  };
  TRY(check(objects, pdf_syntax::kMaxXRefEntries, "objects"));
  // The page tree is walked only for documents with more objects than the page limit.
  if (objects <= pdf_syntax::kMaxPages) return {};
  return check(document.page_ids().size(), pdf_syntax::kMaxPages, "pages");
}

// Fills the field from its right end and adds no terminator: 72 in a width of 10 gives 0000000072.
// Digits beyond the width would be lost, but ten hold any 32-bit offset and five any 16-bit
// generation.
void put_padded(char* to, size_t width, uint32_t value) {
  for (; width > 0; value /= 10) to[--width] = static_cast<char>('0' + value % 10);
}

}  // namespace

Result<> RevisionWriter::write_whole(const Document& document) {
  TRY(write_body(document, loose_objects(document)));
  Dictionary trailer = document.trailer;
  // /Prev and /XRefStm are offsets into the old file, and /DecodeParms belongs to the data of an
  // old cross-reference stream.
  for (const char* stale : {"Prev", "XRefStm", "DecodeParms"}) trailer.remove(stale);
  const XrefKind kind = document.reference_table.kind;
  // A cross-reference stream must not take a number that a dangling reference still names.
  const uint64_t reserved = kind == XrefKind::XrefStream ? document.max_id : 0;
  // With objects 1 and 5 and a max_id of 5, a stream becomes object 6. For a table the same
  // argument is just /Size, one above the highest number written.
  TRY(write_ending(kind, std::move(trailer), std::max(highest_number(), reserved) + 1));
  // Comes last because a cross-reference stream adds an entry for itself, which counts towards the
  // limit.
  return check_counts(document, entries_.size());
}

Result<> RevisionWriter::write_update(Bytes previous, XrefKind kind, const Document& update) {
  // Offsets count from the header, not from the first byte: after 12 bytes of other text, each one
  // is 12 less than its position in the output.
  header_offset_ = support::find(previous, "%PDF-").value_or(0);
  out_.put_data(previous);
  if (!previous.empty() && previous.back() != '\n') out_.put("\n");
  TRY(write_body(update, {}));
  Dictionary trailer = update.trailer;
  // /Prev is kept here, unlike in write_whole, since it links an update to the section before it.
  for (const char* stale : {"XRefStm", "DecodeParms"}) trailer.remove(stale);
  // max_id counts for a table too, because the entries cover the objects of the update and not
  // those of earlier revisions.
  const uint64_t highest = std::max<uint64_t>(highest_number(), update.max_id);
  return write_ending(kind, std::move(trailer), highest + 1);
}

Result<> RevisionWriter::save(std::string_view path) const {
  TRY(support::write_file_pieces(path, out_.pieces()));
  return {};
}

void RevisionWriter::append_to(ByteVector& out) const {
  out.reserve(out.size() + out_.size());
  for (const Bytes piece : out_.pieces()) support::append(out, piece);
}

Result<> RevisionWriter::write_body(const Document& document,
                                    const std::unordered_set<ObjectId>& left_out) {
  constexpr size_t kTypicalObjectSize = 256;
  out_.reserve(document.objects().size() * kTypicalObjectSize);
  // One more for the cross-reference stream.
  entries_.reserve(document.objects().size() + 1);

  out_.put("%PDF-");
  out_.put(document.version);
  out_.put("\n");
  TRY(write_binary_mark(document.binary_mark));
  for (const auto& [id, object] : document.objects()) {
    if (describes_layout(object) || left_out.contains(id)) continue;
    // Must come before the object is written, as it takes the current end of the output for the
    // offset. The map's ascending order is what keeps entries_ sorted.
    TRY(record(id));
    write_indirect_object(out_, id, object);
  }
  return {};
}

Result<> RevisionWriter::write_binary_mark(Bytes mark) {
  // An empty mark passes and leaves a bare `%` line.
  if (std::ranges::any_of(mark, [](uint8_t byte) { return byte < 0x80; })) {
    return fail(Error(Error::IO, "Invalid binary mark"));
  }
  out_.put("%");
  out_.put(support::as_text(mark));
  out_.put("\n");
  return {};
}

// Notes that the object starts here. Of two generations the later one counts.
Result<> RevisionWriter::record(ObjectId id) {
  if (offset() > UINT32_MAX) return fail(Error(Error::IO, "output is larger than 4 GiB"));
  if (id.number > parser::kMaxObjectNumber) {
    return fail(Error(Error::IO, "no object number is left"));
  }
  // Number 0 is the head of the free list and gets no entry. As highest_number() is also 0 when
  // there are no entries, this return keeps the next line from popping an empty vector.
  if (id.number == 0) return {};
  if (id.number == highest_number()) entries_.pop_back();
  entries_.push_back({id, static_cast<uint32_t>(offset())});
  return {};
}

Result<> RevisionWriter::write_ending(XrefKind kind, Dictionary trailer, uint64_t size) {
  // Taken before either form is written, so it is the offset of the word `xref` or of the stream
  // object.
  const uint64_t start = offset();
  if (kind == XrefKind::Table) {
    write_xref();
    trailer.set("Size", size);
    out_.put("trailer\n");
    write_dictionary(out_, trailer);
  } else {
    TRY(write_cross_reference_stream(std::move(trailer), size));
  }
  out_.put("\nstartxref\n");
  out_.put_integer(start);
  out_.put("\n%%EOF");
  return {};
}

std::vector<std::span<const RevisionWriter::Entry>> RevisionWriter::subsections() const {
  std::vector<std::span<const Entry>> runs;
  size_t first = 0;
  // Runs one step past the last entry to close the final run. Numbers 1, 2 and 9 give the runs 1-2
  // and 9, and no entries give no runs. The spans point into entries_, so they do not survive
  // another record().
  for (size_t i = 1; i <= entries_.size(); ++i) {
    if (i < entries_.size() && entries_[i].id.number == entries_[i - 1].id.number + 1) continue;
    runs.emplace_back(&entries_[first], i - first);
    first = i;
  }
  return runs;
}

void RevisionWriter::write_xref() {
  static constexpr std::string_view kInUse = "0000000000 00000 n\r\n";
  const auto runs = subsections();
  // The head of the free list shares the subsection of object 1.
  const bool starts_at_one = !entries_.empty() && entries_.front().id.number == 1;
  out_.put("xref\n0 ");
  // With objects 1 and 2 this is `0 3`, and their lines follow the head directly. Without an
  // object 1 the head stands alone as `0 1`, and every run gets its own heading.
  out_.put_integer(starts_at_one ? runs.front().size() + 1 : 1);
  out_.put("\n0000000000 65535 f\r\n");
  for (const auto run : runs) {
    if (run.front().id.number != 1) {
      out_.put_integer(run.front().id.number);
      out_.put(" ");
      out_.put_integer(run.size());
      out_.put("\n");
    }
    for (const Entry& entry : run) {
      // A line has exactly 20 bytes. The offset overwrites the first ten, and the generation the
      // five after the blank.
      out_.fill(kInUse.size(), [&](char* line) {
        kInUse.copy(line, kInUse.size());
        put_padded(line, 10, entry.offset);
        put_padded(line + 11, 5, entry.id.generation);
        return line + kInUse.size();
      });
    }
  }
}

Result<> RevisionWriter::write_cross_reference_stream(Dictionary trailer, uint64_t number) {
  // A number too large for 32 bits becomes the largest one, which record() refuses, instead of
  // wrapping round to a small number that may be in use.
  const ObjectId id{support::saturate_cast<uint32_t>(number)};
  // The stream lists itself, so its entry must exist before the index and the rows are built.
  TRY(record(id));

  Array index;
  for (const auto run : subsections()) {
    index.emplace_back(run.front().id.number);
    index.emplace_back(run.size());
  }
  ByteVector rows;
  // A row is one byte of type, four of offset and two of generation, in step with /W below.
  rows.reserve(7 * entries_.size());
  for (const Entry& entry : entries_) {
    rows.push_back(1);
    support::append_big_endian(rows, entry.offset);
    support::append_big_endian(rows, entry.id.generation);
  }
  trailer.set("Type", "XRef");
  trailer.set("Size", number + 1);
  trailer.set("W", Array{1, 4, 2});
  trailer.set("Index", std::move(index));
  // The rows are stored as they are, and an inherited filter would make readers try to decode
  // them.
  trailer.remove("Filter");
  // A local stream would be gone before the pieces are read: from 74 entries on, the rows take at
  // least 518 bytes and reach the size at which data is borrowed.
  xref_stream_ = Stream(std::move(trailer), std::move(rows));
  write_indirect_object(out_, id, xref_stream_);
  return {};
}

}  // namespace tavorine_morsane::writer

namespace tavorine_morsane {

// The path is first used once the whole revision has been built, so a document that cannot be
// written leaves an existing file alone.
Result<> Document::save(std::string_view path) const {
  writer::RevisionWriter revision;
  TRY(revision.write_whole(*this));
  return revision.save(path);
}

Result<> Document::save_internal(ByteVector& out) const {
  writer::RevisionWriter revision;
  TRY(revision.write_whole(*this));
  revision.append_to(out);
  return {};
}

}  // namespace tavorine_morsane
