// The widths that a font declares for the glyphs it renders, against those of its program.
#include <fmt/format.h>

#include <cmath>
#include <utility>

#include "base/support/checked.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/content.h"
#include "verify/pdf-compliance/check/font/cid_font.h"
#include "verify/pdf-compliance/check/font/dictionary.h"
#include "verify/pdf-compliance/check/font/simple_font.h"
#include "verify/pdf-compliance/check/resources.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

using support::saturate_cast;

// A message, from after the name of the font, which differs from visit to visit.
struct WidthFault {
  std::string text;
  // A view, so it must be given a string literal or other text that outlives the fault.
  std::string_view rule = "6.3.5-fw";
  // Set for composite fonts, where the message names the descendant font; null means the name of
  // the visited font.
  const Dict* cid_font = nullptr;
};
using WidthFaults = std::vector<WidthFault>;

// The Widths of a simple font: entry 0 belongs to the code `first`.
struct DeclaredWidths {
  std::optional<size_t> index_of(uint32_t code) const {
    // `first` has 64 bits, so the difference is signed: with a FirstChar of 32, code 65 gives
    // index 33 and code 10 gives -22, which is rejected and does not wrap to a huge index.
    const int64_t index = code - first;
    if (index < 0 || index >= std::ssize(values)) return std::nullopt;
    return index;
  }

  int64_t first = 0;
  std::vector<double> values;
};

// Empty if the entries do not fit together. A Type 3 font is judged without its LastChar.
DeclaredWidths read_widths(Context& ctx, const Dict& font) {
  const auto first = ctx.get<int32_t>(font, "FirstChar");
  if (!first || *first < 0) return {};
  DeclaredWidths widths{*first, {}};
  for (const double width : ctx.get<Array>(font, "Widths").value_or(Array()).iter<double>()) {
    // Entries for codes above 255 are dropped: a FirstChar of 250 leaves room for six, the codes
    // 250 to 255.
    if (widths.first + widths.values.size() > 255) break;
    widths.values.push_back(width);
  }
  if (has_subtype(font, "Type3")) return widths;

  // A FirstChar of 32 and a LastChar of 126 ask for 95 entries. A missing LastChar counts as -1,
  // which makes the count zero or less and so the result empty.
  const int64_t count =
      std::min(ctx.get<int32_t>(font, "LastChar").value_or(-1), 255) - widths.first + 1;
  // Too few entries void the whole array, while surplus ones are merely cut off.
  if (count <= 0 || count > std::ssize(widths.values)) return {};
  widths.values.resize(count);
  return widths;
}

const DeclaredWidths& widths_of(Context& ctx, const Dict& font) {
  return ctx.memo(identity(font), [&] { return read_widths(ctx, font); });
}

// Judges the codes of a simple font with a usable program, one by one.
class SimpleComparison {
 public:
  // Dereferences the program, so the font must have one; `compare_simple` makes sure of that
  // first. Font and program are held by reference and must outlive the comparison.
  SimpleComparison(const SimpleFont& font, std::optional<int32_t> missing_width)
      : font_(font), program_(*font.program()), missing_width_(missing_width) {}

  // False when the font is done with.
  bool compare(uint8_t code, size_t index, int32_t declared) {
    // Kept in members because the three comparisons, `expect` and the messages all read them. They
    // hold for the current code only.
    code_ = code;
    index_ = index;
    declared_ = declared;
    switch (program_.format()) {
      case FontProgram::Format::Type1: return compare_type1();
      // For CFF, a declared width equal to MissingWidth is accepted before any glyph is looked up.
      // Without a MissingWidth the comparison is false and the glyph is judged.
      case FontProgram::Format::Cff: return declared == missing_width_ || compare_cff();
      case FontProgram::Format::TrueType: return compare_truetype();
    }
    return true;
  }

  WidthFaults faults;

 private:
  // `subject` is asked only when the widths disagree.
  template <typename Subject>
  bool expect(std::optional<int32_t> width, std::string_view what, Subject subject) {
    // A width that the program cannot tell counts as agreement, so only a known width can raise a
    // fault.
    if (!width || program_.agrees(*width, declared_)) return true;
    faults.push_back({fmt::format("{}: {} {} != PDF /Widths[{}] {}", subject(), what, *width,
                                  index_, declared_)});
    return false;
  }

  // A declared width of 0 is accepted for a glyph that exists. For an absent glyph the width of
  // .notdef is compared, even against 0; only if the program has none does MissingWidth take its
  // place, and there 0 is accepted again.
  bool compare_type1() {
    const auto name = font_.name(code_);
    if (!name) return true;
    const auto subject = [&] { return fmt::format("code {} ({})", code_, *name); };
    if (const auto glyph = font_.glyph(code_)) {
      return declared_ == 0 || expect(program_.width(*glyph), "Type1 charstring width", subject);
    }
    if (const auto notdef = program_.notdef_width()) {
      return expect(notdef, "glyph absent from font program, .notdef width", subject);
    }
    return declared_ == 0 ||
           expect(missing_width_, "glyph absent from font program, MissingWidth", subject);
  }

  // An absent glyph is judged by the width of .notdef under the same wording, as that is the glyph
  // shown in its place. Codes without a name are passed over.
  bool compare_cff() {
    const auto name = font_.name(code_);
    if (!name) return true;
    const auto glyph = font_.glyph(code_);
    return expect(glyph ? program_.width(*glyph) : program_.notdef_width(), "CFF width",
                  [&] { return fmt::format("glyph at code {} (Some({:?}))", code_, *name); });
  }

  // A wrong width of a present glyph ends the font, but an absent glyph does not: the codes after
  // it are still compared.
  bool compare_truetype() {
    const auto subject = [&] {
      return fmt::format("code {} (U+{:04X})", code_,
                         uint32_t{font_.character(code_).value_or(code_)});
    };
    if (const auto glyph = font_.glyph(code_)) {
      return declared_ == missing_width_ ||
             expect(program_.width(*glyph), "TrueType width", subject);
    }
    // `exchange` sets the flag and gives its old value, so the missing glyph is reported for the
    // first such code only.
    if (!std::exchange(has_missing_glyph_, true)) {
      faults.push_back({subject() + ": glyph not present in embedded font program", "6.2.11.4.1"});
    }
    // The result is dropped on purpose, since the loop is to go on. Two absent codes with wrong
    // widths thus give three faults: one for the missing glyph and two for the widths.
    expect(program_.notdef_width(), "glyph absent, .notdef advance", subject);
    return true;
  }

  const SimpleFont& font_;
  const FontProgram& program_;
  std::optional<int32_t> missing_width_;
  bool has_missing_glyph_ = false;
  uint8_t code_ = 0;
  size_t index_ = 0;
  int32_t declared_ = 0;
};

WidthFaults compare_simple(Context& ctx, const Showing& showing) {
  const SimpleFont font(ctx, showing.font);
  if (!font.can_find_glyphs()) return {};
  const DeclaredWidths& widths = widths_of(ctx, showing.font);
  SimpleComparison comparison(font, descriptor_entry<int32_t>(ctx, showing.font, "MissingWidth"));
  for (const ShownCode& shown : showing.codes) {
    const auto index = widths.index_of(shown.code);
    // Codes outside /Widths have no declared width to compare and are skipped.
    if (!index) continue;
    if (!comparison.compare(shown.code, *index, saturate_cast<int32_t>(widths.values[*index]))) {
      break;
    }
  }
  // A member of a local object is not moved on return by itself, so without `move` the list would
  // be copied.
  return std::move(comparison.faults);
}

// The first operand of the glyph's d0 or d1.
std::optional<double> procedure_width(Context& ctx, const Stream& procedure) {
  return ctx.memo(identity(procedure), [&]() -> std::optional<double> {
    const auto content = content_of(ctx, procedure);
    if (!content) return std::nullopt;
    for (const Operation& operation : content->operations()) {
      if (operation.name != "d0" && operation.name != "d1") continue;
      // Operands count back from the operator, and the width comes first: `d0` has two operands
      // (wx wy), which puts it at 1, and `d1` has six, which puts it at 5.
      const Token* width = operation.operand(operation.name == "d0" ? 1 : 5);
      if (width && width->is_number()) return width->number();
    }
    return std::nullopt;
  });
}

WidthFaults compare_type3(Context& ctx, const Showing& showing) {
  const DeclaredWidths& widths = widths_of(ctx, showing.font);
  const auto& names = encoding_of(ctx, showing.font).differences;
  const auto procedures = entries<Stream>(ctx, showing.font, "CharProcs");
  for (const ShownCode& shown : showing.codes) {
    const auto index = widths.index_of(shown.code);
    const auto name = names.find(shown.code);
    // Only /Differences can name a glyph procedure here; a code it leaves out is not judged.
    if (!index || name == names.end()) continue;
    const Stream* procedure = find(procedures, name->second);
    const auto width = procedure ? procedure_width(ctx, *procedure) : std::nullopt;
    // Both widths are in glyph space and need no scaling. A declared 500 goes with 500.9 but not
    // with 501.
    if (width && std::abs(*width - widths.values[*index]) >= 1) {
      return {{fmt::format("glyph '{}' d0/d1 width {} != /Widths[{}] {}",
                           display_name(name->second), *width, *index, widths.values[*index])}};
    }
  }
  return {};
}

std::optional<std::string> compare_cid_font(Context& ctx, const Showing& showing,
                                            const Dict& cid_font) {
  const CidFont font(ctx, cid_font);
  const FontProgram* program = font.program();
  if (!program) return std::nullopt;
  const CidWidths& widths = cid_widths(ctx, cid_font);
  // 1000 is the default that the PDF standard sets for a missing /DW.
  const int32_t default_width = ctx.get<int32_t>(cid_font, "DW").value_or(1000);
  for (const auto [code, cid] : showing.codes) {
    const auto glyph = font.glyph(cid);
    const auto width = glyph ? program->width(*glyph) : std::nullopt;
    const auto entry = widths.by_cid.find(cid);
    // An entry in /W goes before /DW. A CID without a glyph, or a glyph of unknown width, is not
    // compared at all.
    if (!width || program->agrees(*width, entry ? entry->value : default_width)) continue;
    if (entry) {
      return fmt::format("CID {}: {} width {} != PDF /W entry {}", cid, program->format_name(),
                         *width, entry->value);
    }
    // Only the wording differs from here on: both messages blame /DW, and the TrueType one names
    // the glyph and not the CID.
    if (program->format() == FontProgram::Format::Cff) {
      return fmt::format("CID {}: CFF width {} != PDF /DW {}", cid, *width, default_width);
    }
    return fmt::format("GID {}: TrueType advance {} != /DW {} (not in /W)", *glyph, *width,
                       default_width);
  }
  return std::nullopt;
}

WidthFaults compare_composite(Context& ctx, const Showing& showing) {
  for (const Dict& cid_font : descendants(ctx, showing.font)) {
    if (auto text = compare_cid_font(ctx, showing, cid_font)) {
      return {{.text = *std::move(text), .cid_font = &cid_font}};
    }
  }
  return {};
}

std::optional<WidthFaults> compare(Context& ctx, const Showing& showing) {
  // Invisible text renders no glyphs, so its widths are not judged.
  if (!showing.is_visible) return std::nullopt;
  WidthFaults faults = has_subtype(showing.font, "Type0")   ? compare_composite(ctx, showing)
                       : has_subtype(showing.font, "Type3") ? compare_type3(ctx, showing)
                                                            : compare_simple(ctx, showing);
  // An empty list becomes nullopt, because `first_fault` would take any value, even an empty list,
  // as a fault.
  return faults.empty() ? std::nullopt : std::optional(std::move(faults));
}

}  // namespace

void check_font_program_widths(Context& ctx) {
  for_each_font(ctx, [&](const FontVisit& visit) {
    // Stops at the first showing with faults but reports that showing's whole list, which for a
    // TrueType font can hold several.
    const WidthFaults* faults = first_fault(
        ctx, visit.showings, [&](const Showing& showing) { return compare(ctx, showing); });
    if (!faults) return;
    for (const auto& [text, rule, cid_font] : *faults) {
      ctx.error_at(rule, visit.page.location, "{} {} {}",
                   has_subtype(visit.font, "Type3") ? "Type3 font" : "Font",
                   cid_font ? base_name(*cid_font, visit.name) : std::string(visit.name), text);
    }
  });
}

}  // namespace pdf_compliance::check
