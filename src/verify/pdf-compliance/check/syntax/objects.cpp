// The keywords around objects and stream data, and hexadecimal strings.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/page/content_summary.h"
#include "verify/pdf-compliance/check/syntax/layout.h"

namespace pdf_compliance::check {
namespace {

// Both ends of the file count as line ends.
bool line_ends_at(Bytes file, size_t position) {
  // The first test also keeps the index below within the file.
  return position >= file.size() || pdf_syntax::is_end_of_line(file[position]);
}
bool line_starts_at(Bytes file, size_t position) {
  return position == 0 || line_ends_at(file, position - 1);
}

// Each of these two is empty if all is well.
std::string header_fault(Bytes file, const WrittenObject& object) {
  // The first fault found is the one returned, so spacing goes before line ends. A count of 0, as
  // in "3 0obj", is a fault too, although the message speaks of extra spacing.
  if (object.spaces_before_keyword != 1) {
    return fmt::format("Extra spacing before 'obj' keyword ({} whitespace chars, expected 1)",
                       object.spaces_before_keyword);
  }
  if (object.spaces_before_generation != 1) {
    return fmt::format(
        "Extra spacing between object number and generation number ({} whitespace chars, "
        "expected 1)",
        object.spaces_before_generation);
  }
  if (!line_starts_at(file, object.start)) return "Object number not preceded by EOL marker";
  if (!line_ends_at(file, object.header_end)) {
    return "Keyword 'obj' not followed by proper whitespace/EOL";
  }
  return {};
}

std::string endobj_fault(Bytes file, const WrittenObject& object) {
  // An object without the keyword is passed over here.
  if (!object.endobj) return {};
  if (!line_starts_at(file, *object.endobj)) return "Keyword 'endobj' not preceded by EOL marker";
  if (!line_ends_at(file, *object.endobj + std::string_view("endobj").size())) {
    return "Keyword 'endobj' not followed by EOL marker";
  }
  return {};
}

// False if it reports a fault.
bool check_stream_end(Context& ctx, const WrittenStream& stream) {
  // The caller makes sure that endstream has a value. Past this test, data that are not empty end
  // in CR or LF, which the removal below relies on.
  if (!line_starts_at(ctx.file(), *stream.endstream)) {
    ctx.error("6.1.7.1", "endstream keyword not preceded by required end-of-line marker");
    return false;
  }
  std::string_view data =
      support::as_text(ctx.file().first(*stream.endstream).subspan(stream.data_start));
  const bool ends_with_crlf = data.ends_with("\r\n");
  // Takes off the line end that belongs to the keyword. The data are empty if "endstream" directly
  // follows the line end after "stream".
  if (!data.empty()) data.remove_suffix(ends_with_crlf ? 2 : 1);

  // A CR before the LF may be the last byte of the data.
  const uint64_t declared = stream.declared_length.value_or(data.size());
  // For "q Q" with CR LF after it, the size is 3 and a declared length of 3 or 4 is accepted. With
  // LF alone, 4 is a mismatch. A length that is absent or cannot be read equals the size by the
  // default above.
  if (declared == data.size() || (ends_with_crlf && declared == data.size() + 1)) return true;
  // Comes after the test of the line end, which embedded files must pass as well.
  if (stream.is_embedded_file) return true;
  ctx.error("6.1.7.1-len", "Stream Length mismatch: declared {}, actual {}", declared, data.size());
  return false;
}

HexFault first_hex_fault_in_file(Context& ctx) {
  for (const WrittenObject& object : written_objects(ctx)) {
    if (object.spelling.first_hex_fault != HexFault::None) return object.spelling.first_hex_fault;
  }
  // Trailers belong to no object, so their text is read separately.
  for (const Dict& trailer : cross_references(ctx).table_trailers) {
    pdf_syntax::Reader reader(trailer.raw_text());
    const HexFault fault = read_spelling(reader).first_hex_fault;
    if (fault != HexFault::None) return fault;
  }
  return HexFault::None;
}

void report_hex_fault(Context& ctx, HexFault fault, std::string_view subject) {
  ctx.error(ctx.part() == 4 ? "6.1.5" : "6.1.6", "{} contains {}", subject,
            fault == HexFault::OddDigitCount ? "odd number of non-whitespace characters"
                                             : "non-hex characters");
}

}  // namespace

void check_stream_length(Context& ctx) {
  for (const WrittenObject& object : written_objects(ctx)) {
    if (!object.stream) continue;
    if (!object.stream->has_proper_line_end) {
      // A bad line end after "stream" does not stop the loop, so each such stream is reported. The
      // first fault at the end of a stream does stop it.
      ctx.error("6.1.7.1", "Stream keyword not followed by required CR LF or LF end-of-line");
    } else if (object.stream->endstream && !check_stream_end(ctx, *object.stream)) {
      return;
    }
  }
}

void check_object_syntax_spacing(Context& ctx) {
  const std::string_view rule = ctx.part() == 1 || ctx.part() == 4 ? "6.1.8" : "6.1.9";
  // The header of each object is judged before any endobj, and the first fault ends the check. A
  // bad endobj early in the file thus gives way to a bad header further on.
  for (const auto fault_of : {header_fault, endobj_fault}) {
    for (const WrittenObject& object : written_objects(ctx)) {
      const std::string fault = fault_of(ctx.file(), object);
      if (!fault.empty()) return ctx.error(rule, "{}", fault);
    }
  }
}

void check_hex_strings(Context& ctx) {
  // Content streams are searched only if the objects and trailers have no fault, so there is one
  // finding at most.
  if (const HexFault fault = first_hex_fault_in_file(ctx); fault != HexFault::None) {
    return report_hex_fault(ctx, fault, "Hexadecimal string");
  }
  for (const PageView& page : ctx.pages()) {
    if (const HexFault fault = summary_of(ctx, page).first_hex_fault; fault != HexFault::None) {
      return report_hex_fault(ctx, fault, "Hexadecimal string in content stream");
    }
  }
}

}  // namespace pdf_compliance::check
