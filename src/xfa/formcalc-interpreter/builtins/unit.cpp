// Measurements such as "1.5in".

#include "base/support/ascii.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "xfa/formcalc-interpreter/builtins/builtin.h"

namespace formcalc_interpreter::builtins {
namespace {

// Reads a measurement into a number and a unit, and converts it to another unit. parse_unit_span
// splits the text and looks the unit up in one table, and both script functions build on its
// result. Conversion goes through points, so each unit needs a single factor.
struct Unit {
  std::string_view code;
  std::string_view singular;
  std::string_view plural;
  double points;
};

// An inch has 72 points and 2.54 centimeters, hence the quotients.
constexpr Unit kUnits[] = {{"in", "inch", "inches", 72},
                           {"cm", "centimeter", "centimeters", 72 / 2.54},
                           {"mm", "millimeter", "millimeters", 72 / 25.4},
                           {"pt", "point", "points", 1},
                           {"mp", "millipoint", "millipoints", 0.001}};

// Ignores ASCII case. The pointer leads into the static table; null means an unknown name.
const Unit* normalize_unit_name(std::string_view written) {
  const std::string name = support::to_ascii_lower(written);
  for (const Unit& unit : kUnits) {
    if (name == unit.code || name == unit.singular || name == unit.plural) return &unit;
  }
  return nullptr;
}

struct UnitSpan {
  double number;
  // Refers to an entry of kUnits, which outlives every span.
  const Unit& unit;
};

std::optional<UnitSpan> parse_unit_span(std::string_view text) {
  text = support::trim(text);
  // Without any other character the whole text is taken, the unit is empty, and "12" is thus no
  // measurement.
  const std::string_view digits = text.substr(0, text.find_first_not_of("0123456789+-."));
  const auto number = support::parse_double(digits);
  const Unit* unit = normalize_unit_name(support::trim(text.substr(digits.size())));
  if (!number || unit == nullptr) return std::nullopt;
  return UnitSpan{*number, *unit};
}

Result<Value> builtin_unit_type(const Arguments& args) {
  const auto span = parse_unit_span(args.text(0));
  // Gives the short code however the unit was written: "2 Inches" gives "in".
  return span ? span->unit.code : std::string_view();
}

Result<Value> builtin_unit_value(const Arguments& args) {
  const auto span = parse_unit_span(args.text(0));
  if (!span) return 0.0;
  const Unit* target = normalize_unit_name(args.text(1));
  // An unknown target falls back on the measurement's own unit, so the number stays. "1in" to "mm"
  // is 72 / (72 / 25.4), or 25.4.
  return span->number * span->unit.points / (target != nullptr ? *target : span->unit).points;
}

constexpr Builtin kUnitBuiltins[] = {{"UnitType", builtin_unit_type, 1, 1},
                                     {"UnitValue", builtin_unit_value, 1, 2}};

}  // namespace

Family unit_builtins() { return kUnitBuiltins; }

}  // namespace formcalc_interpreter::builtins
