// Cross-reference tables and trailers.
#include "base/support/ascii.h"
#include "model/pdf-syntax/pdf.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/syntax/layout.h"

namespace pdf_compliance::check {
namespace {

using pdf_syntax::Reader;

constexpr std::string_view kTrailerRule = "6.1.3";
constexpr std::string_view kTableRule = "6.1.4";
// Without the line end.
constexpr size_t kEntrySize = 18;
constexpr size_t kLinearizationWindow = 2048;

// True for an empty text, so callers pass slices whose length they have checked.
bool all_digits(std::string_view text) {
  return std::all_of(text.begin(), text.end(), support::is_ascii_digit);
}

// Stops before the line end, which is left for the caller to skip.
std::string_view read_line(Reader& reader) {
  return support::as_text(
      reader.forward_while([](uint8_t c) { return !pdf_syntax::is_end_of_line(c); }));
}

// What is wrong with the first malformed entry of a table. Empty if there is none.
std::string_view entry_fault(Bytes table) {
  Reader reader(table);
  for (reader.skip_white_spaces(); !reader.at_end() && !reader.peek_tag("trailer");
       reader.skip_white_spaces()) {
    // Ten digits, a space, five digits, a space and the type make 18 characters, as in "0000000000
    // 65535 f".
    const std::string_view entry = support::as_text(reader.tail()).substr(0, kEntrySize);
    // The size is tested first because the lines below index up to entry[17].
    if (entry.size() < kEntrySize || !all_digits(entry.substr(0, 10)) || entry[10] != ' ') {
      // Whatever does not begin with ten digits and a space passes for a header. The loop has
      // skipped white space, so at least one character is consumed here and the loop moves on.
      read_line(reader);  // the header of a subsection
      continue;
    }
    // A generation that is one digit short shows up here: in "0000000000 6553 f" the type has
    // moved to index 16.
    if (entry[16] != ' ') return "Xref entry spacing invalid";
    if (!all_digits(entry.substr(11, 5))) return "Xref generation must be 5 digits";
    if (entry[17] != 'n' && entry[17] != 'f') return "Xref entry type must be 'f' or 'n'";
    reader.advance(kEntrySize);
  }
  return {};
}

// The same for what stands between the keyword and the first entry.
std::string_view opening_fault(Bytes table) {
  Reader reader(table);
  // Exactly one line end must follow. The first call fails on "xref " with a trailing space, the
  // second succeeds on an empty line. CR LF counts as one line end.
  if (!reader.read_end_of_line() || reader.read_end_of_line()) {
    return "Keyword 'xref' not followed by proper EOL marker";
  }
  if (support::contains(read_line(reader), "  ")) {
    return "xref subsection header contains double space (must be 'firstObj SP count')";
  }
  return {};
}

// Reports one finding at most, for the first table in file order that has a fault. The rule is a
// parameter because faults in entries and faults in the opening are reported under different
// clauses.
void report_first_table_fault(Context& ctx, std::string_view rule,
                              std::string_view (*fault_of)(Bytes table)) {
  for (const Bytes table : cross_references(ctx).tables) {
    const std::string_view fault = fault_of(table);
    if (!fault.empty()) return ctx.error(rule, "{}", fault);
  }
}

// Anything after the marker may be an update that was cut short.
bool ends_with_marker(Bytes file) {
  constexpr std::string_view kMarker = "%%EOF";
  // The last marker counts, since each update of a file may add its own.
  const size_t marker = support::as_text(file).rfind(kMarker);
  return marker != std::string_view::npos &&
         std::ranges::all_of(file.subspan(marker + kMarker.size()), pdf_syntax::is_white_space);
}

// The part of the file identifier that updates leave alone. Nothing without an ID entry.
std::optional<String> permanent_identifier(Context& ctx, const Dict& trailer) {
  const auto pair = ctx.get<Array>(trailer, "ID");
  if (!pair) return std::nullopt;
  // An ID array that does not begin with a string gives an empty identifier, not nothing. The
  // caller thereby tells an empty ID from a missing one.
  return pair->get<String>(0).value_or(String());
}

void check_linearized_identifiers(Context& ctx) {
  const std::string_view head = support::as_text(ctx.file()).substr(0, kLinearizationWindow);
  if (!support::contains(head, "/Linearized")) return;
  std::optional<String> first;
  for (const Dict& trailer : cross_references(ctx).table_trailers) {
    const auto identifier = permanent_identifier(ctx, trailer);
    // A trailer without an ID neither sets the reference nor conflicts with it. With the
    // identifiers none, A, A, B the second trailer sets the reference and the fourth is reported.
    if (!first) first = identifier;
    if (identifier && identifier != first) {
      return ctx.error(kTrailerRule, "Linearized PDF has different /ID values across trailers");
    }
  }
}

void check_document_information(Context& ctx, const Dict& trailer) {
  if (!trailer.contains_key("Info")) return;
  // Without PieceInfo the Info key itself is the fault, and its entries are not looked at.
  if (!ctx.catalog().contains_key("PieceInfo")) {
    return ctx.error(
        kTrailerRule,
        "Info key present in trailer without PieceInfo in catalog (forbidden in PDF/A-4)");
  }
  // An Info value that is no dictionary is treated as an empty one and gives no further finding.
  const Dict info = ctx.get<Dict>(trailer, "Info").value_or(Dict());
  for (const std::string_view key :
       {"Title", "Author", "Subject", "Keywords", "Creator", "Producer", "CreationDate"}) {
    if (!has_value(ctx, info, key)) continue;
    ctx.error(kTrailerRule,
              "Info dictionary contains /{} which is forbidden in PDF/A-4 (only ModDate allowed)",
              key);
  }
}

}  // namespace

void check_xref_format(Context& ctx) {
  report_first_table_fault(ctx, kTrailerRule, entry_fault);
  // Once the data had to be rebuilt, single entries are not compared with the objects; one finding
  // covers the damage.
  if (ctx.pdf().xref_rebuilt()) {
    ctx.error(kTableRule, "Cross-reference data are damaged");
  } else if (const auto id = first_misplaced_object(ctx)) {
    ctx.error(kTableRule, "Cross-reference entry of object {} {} does not lead to it",
              id->obj_number, id->gen_number);
  }
}

void check_xref_syntax(Context& ctx) {
  if (ctx.part() == 1 && cross_references(ctx).has_stream) {
    ctx.error(kTableRule, "Cross-reference streams (/Type /XRef) shall not be used in PDF/A-1");
  }
  report_first_table_fault(ctx, kTableRule, opening_fault);
}

void check_trailer_requirements(Context& ctx) {
  // The ID is required of the newest trailer. Older ones matter just for the comparison in
  // linearized files.
  const Dict& trailer = cross_references(ctx).newest_trailer;
  const auto identifier = permanent_identifier(ctx, trailer);
  if (!identifier) {
    ctx.error(kTrailerRule, "Trailer dictionary missing required /ID key");
  } else if (identifier->view().empty()) {
    ctx.error(kTrailerRule,
              "Trailer /ID contains empty identifiers — both ID values must be non-empty");
  }
  if (!ends_with_marker(ctx.file())) {
    ctx.error(kTrailerRule, "File does not end with its last %%EOF marker");
  }
  check_linearized_identifiers(ctx);
  if (ctx.part() == 4) check_document_information(ctx, trailer);
}

void check_linearization(Context& ctx) {
  // The parameter dictionary comes first in the file, whatever its number (ISO 32000-1, F.3.3).
  const auto objects = written_objects(ctx);
  // front() below needs at least one object.
  if (objects.empty()) return;
  const auto first = Reader(ctx.file(), objects.front().start)
                         .read<pdf_syntax::IndirectObject<Dict>>(ctx.pdf().xref().context());
  // A first object that is no dictionary, or one without Linearized, means that there is nothing
  // to judge.
  if (first && has_value(ctx, first->value, "Linearized") && !has_value(ctx, first->value, "L")) {
    ctx.warning("6.1.5", "Linearization dict missing /L");
  }
}

}  // namespace pdf_compliance::check
