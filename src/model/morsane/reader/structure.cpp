#include "model/morsane/reader/structure.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "base/support/log.h"
#include "base/support/utf.h"
#include "model/morsane/parser/direct_object.h"
#include "model/morsane/parser/xref_section.h"
#include "model/pdf-syntax/xref/chain.h"

namespace tavorine_morsane::reader {
namespace {

using parser::InputSpan;
using parser::XrefSection;

// The rest of a line that starts with `opening`, if it has a line end.
std::optional<Bytes> read_line(InputSpan input, std::string_view opening) {
  if (!input.forward_tag(opening)) return std::nullopt;
  const Bytes text = input.forward_while([](uint8_t c) { return !pdf_syntax::is_end_of_line(c); });
  return input.at_end() ? std::nullopt : std::optional(text);
}

Result<> read_header(Bytes file, Document& document) {
  const auto version = read_line(InputSpan(file), "%PDF-");
  if (!version || !support::is_valid_utf8(support::as_text(*version))) {
    return fail(ParseError::InvalidFileHeader);
  }
  document.version = support::as_text(*version);

  const size_t second_line = support::find(file, "\n").value_or(file.size()) + 1;
  const auto mark = read_line(InputSpan(file, second_line), "%");
  if (mark && std::ranges::all_of(*mark, [](uint8_t c) { return c >= 0x80; })) {
    document.binary_mark = support::to_vector(*mark);
  }
  return {};
}

// That of the newest revision, as pdf-syntax finds it, so that a change goes to what readers show.
// Its "%%EOF" may be damaged or missing.
Result<size_t> get_xref_start(Bytes file) {
  constexpr size_t kTailSize = 576;
  const auto offset = pdf_syntax::xref::find_startxref(file.last(std::min(file.size(), kTailSize)));
  if (!offset || *offset > file.size()) return fail(XrefError::Start);
  return *offset;
}

// Reads each section of a file at most once.
class SectionChain {
 public:
  explicit SectionChain(Bytes file)
      : file_(file),
        entries_left_(file.size() + kSpareEntries),
        bytes_left_(2 * file.size()),
        decode_budget_(file.size() + kSpareDecodedBytes) {}

  // The entries in force, and the newest trailer without its links.
  Result<XrefSection> read_all(size_t start) {
    visited_.insert(start);
    TRY_ASSIGN(XrefSection newest, read(start));
    TRY(add_hidden_entries(newest));
    TRY_ASSIGN(auto older, follow(newest.trailer, "Prev", XrefError::PrevStart));
    if (!older) return newest;

    // Merging section by section would be quadratic in their number.
    std::vector<Xref> sections;
    sections.push_back(newest.xref);
    while (older) {
      TRY(add_hidden_entries(*older));
      sections.push_back(std::move(older->xref));
      TRY_ASSIGN(older, follow(older->trailer, "Prev", XrefError::PrevStart));
    }
    std::vector<Xref::Row> rows;
    for (const Xref& section : std::views::reverse(sections)) {
      rows.insert(rows.end(), section.entries().begin(), section.entries().end());
    }
    newest.xref = Xref(newest.xref.size, newest.xref.kind, std::move(rows));
    return newest;
  }

 private:
  // Compressed free entries take next to no room, so a file may have more entries than bytes. This
  // is the limit on objects of ISO 32000-1, C.2.
  static constexpr size_t kSpareEntries = 8'388'607;
  // Room for that many entries of eight bytes.
  static constexpr size_t kSpareDecodedBytes = size_t{64} << 20;

  Result<XrefSection> read(size_t offset) {
    TRY_ASSIGN(XrefSection section,
               parser::xref_and_trailer(file_, offset, entries_left_, decode_budget_));
    // Only sections that lie inside each other can use up the bytes.
    if (section.extent > bytes_left_) return fail(ParseError::InvalidXref);
    bytes_left_ -= section.extent;
    entries_left_ -= std::min(entries_left_, section.xref.entries().size());
    return section;
  }

  // Takes a link out of a trailer and reads the section there, unless that has been done.
  Result<std::optional<XrefSection>> follow(Dictionary& trailer, std::string_view key,
                                            XrefError out_of_range) {
    const auto offset = trailer.integer(key);
    trailer.remove(key);
    if (!offset) return std::nullopt;
    if (*offset < 0 || std::cmp_greater(*offset, file_.size())) return fail(out_of_range);
    if (!visited_.insert(*offset).second) return std::nullopt;
    TRY_ASSIGN(XrefSection section, read(*offset));
    return section;
  }

  // A hybrid file's table calls the objects of its /XRefStm free, to hide them from old readers.
  Result<> add_hidden_entries(XrefSection& section) {
    TRY_ASSIGN(const auto hidden, follow(section.trailer, "XRefStm", XrefError::StreamStart));
    if (!hidden) return {};
    Xref combined(section.xref.size, section.xref.kind);
    for (const auto& [number, entry] : section.xref.entries()) {
      if (!std::holds_alternative<xref_entry::Free>(entry)) combined.insert(number, entry);
    }
    combined.merge(hidden->xref);
    combined.merge(section.xref);
    section.xref = std::move(combined);
    return {};
  }

  Bytes file_;
  std::set<size_t> visited_;
  size_t entries_left_;
  size_t bytes_left_;
  DecodeBudget decode_budget_;
};

}  // namespace

Result<Document> read_structure(Bytes file) {
  Document document;
  TRY(read_header(file, document));
  TRY_ASSIGN(document.xref_start, get_xref_start(file));
  TRY_ASSIGN(XrefSection section, SectionChain(file).read_all(document.xref_start));

  Xref& xref = section.xref;
  document.max_id = xref.entries().empty() ? 0 : xref.entries().back().number;
  if (xref.size != document.max_id + 1) {
    LOG_WARN("Size entry of trailer dictionary is {}, correct value is {}.", xref.size,
             document.max_id + 1);
    xref.size = document.max_id + 1;
  }
  document.reference_table = std::move(xref);
  document.trailer = std::move(section.trailer);
  return document;
}

}  // namespace tavorine_morsane::reader
