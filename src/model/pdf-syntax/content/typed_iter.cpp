/*
 * Turns the raw instructions of a content stream, each a name with its operands, into one struct
 * per operator. `next()` pulls an instruction from the `UntypedIter`, finds the rule for its name
 * in a hash table built at compile time, and lets the rule's converter write the struct into
 * `State::current`. An unknown name or unfit operands give a `Fallback` with just the name, unless
 * they end the pass. The structs view the content, the source's buffers and the shared list of
 * numbers, so the next call may overwrite what they point to.
 */
#include "model/pdf-syntax/content/typed_iter.h"

#include "base/support/log.h"
#include "base/support/small_vector.h"
#include "model/pdf-syntax/content/operator_key.h"
#include "model/pdf-syntax/content/untyped_iter.h"

namespace pdf_syntax::content {
namespace {

using namespace ops;
using Kind = Operand::Kind;
using NameView = std::string_view;
using Elements = std::span<const Operand>;
using NumberBuffer = support::SmallVector<double, 8>;

// So many unknown operators after stray delimiters are not a slip in the content, but the garbage
// that a damaged stream decodes to.
constexpr int kGarbledContent = 5;

// One instruction on its way to a type.
struct Conversion {
  const UntypedIter& source;
  const Instruction& instruction;
  NumberBuffer& numbers;  // where a list of numbers goes
  TypedInstruction& result;
};

// Takes operands in order, as the fields of an operator struct, and notes any of the wrong kind.
class FieldReader {
 public:
  FieldReader(const Conversion& conversion, const Operand* first)
      : conversion_(conversion), next_(first) {}

  bool all_matched() const { return all_matched_; }

  template <typename Field>
  Field take() {
    return take(std::type_identity<Field>());
  }

 private:
  template <typename T>
  using As = std::type_identity<T>;

  // Moves on even after a mismatch, so one wrong operand does not shift the fields behind it.
  // There is no bounds check: the caller must provide as many operands as the fields take.
  const Operand& expect(Kind kind) {
    all_matched_ &= next_->kind == kind;
    return *next_++;
  }

  double number() { return expect(Kind::Number).number; }

  double take(As<double>) { return number(); }
  // Braces evaluate their elements from left to right, which keeps the operands in order; the
  // arguments of a call in parentheses would have no such guarantee.
  Point take(As<Point>) { return {number(), number()}; }
  Affine take(As<Affine>) { return {number(), number(), number(), number(), number(), number()}; }
  NameView take(As<NameView>) { return expect(Kind::Name).text(); }
  Bytes take(As<Bytes>) { return expect(Kind::String).bytes; }
  Elements take(As<Elements>) { return conversion_.source.elements(expect(Kind::Array)); }
  // Accepts any kind: the properties of `BDC` and `DP` can be a name or a dictionary, and telling
  // them apart is left to the user of the struct.
  const Operand* take(As<const Operand*>) { return next_++; }

  // The operand only marks that an image was found; the image itself lies in the source.
  const Stream* take(As<const Stream*>) {
    expect(Kind::InlineImage);
    return &conversion_.source.inline_image();
  }

  // Ends quietly at the first element that is no number: `[3 2 /x 1]` gives 3 and 2. The buffer is
  // shared, so an operator can have only one such field.
  Numbers take(As<Numbers>) {
    NumberBuffer& numbers = conversion_.numbers;
    numbers.clear();
    for (const Operand& element : take<Elements>()) {
      if (!element.is_number()) break;
      numbers.push_back(element.number);
    }
    return {numbers.data(), numbers.size()};
  }

  const Conversion& conversion_;
  const Operand* next_;
  bool all_matched_ = true;
};

template <typename Field>
constexpr size_t kOperandCount = std::same_as<Field, Affine>  ? 6
                                 : std::same_as<Field, Point> ? 2
                                                              : 1;

// For an operator with a fixed number of operands: the last ones are its own.
template <typename Op, typename... Fields>
bool fixed(const Conversion& conversion) {
  // The sum starts from 0 for operators without fields. `c` has three points and so needs 6
  // operands.
  constexpr size_t kCount = (size_t{0} + ... + kOperandCount<Fields>);
  const std::span operands = conversion.instruction.operands;
  if (operands.size() != kCount) [[unlikely]] {
    LOG_WARN("wrong stack length {} for operator {}, expected {}", operands.size(),
             conversion.instruction.name, kCount);
    // `last(kCount)` must not ask for more than there are. Surplus is only logged: `9 1 2 3 4 5
    // -.5 cm` loses the 9 and keeps the other six.
    if (std::cmp_less(operands.size(), kCount)) return false;
  }
  FieldReader fields(conversion, operands.last(kCount).data());
  conversion.result.emplace<Op>(Op{fields.take<Fields>()...});
  return fields.all_matched();
}

// For an operator that takes all operands as components, and perhaps the name of a pattern.
template <typename Op>
bool color(const Conversion& conversion) {
  Op& op = conversion.result.emplace<Op>();
  NumberBuffer& numbers = conversion.numbers;
  numbers.clear();
  for (const Operand& operand : conversion.instruction.operands) {
    if (operand.is_number()) {
      numbers.push_back(operand.number);
      continue;
    }
    // Only a struct with a pattern takes a name, wherever it stands: `.5 /P0 1 scn` gives the
    // components 0.5 and 1 and the pattern P0, while `/A sc` fails.
    if constexpr (requires { op.pattern; }) {
      if (operand.is_name()) {
        op.pattern = operand.text();
        continue;
      }
      LOG_WARN("encountered unknown object {} when parsing scn/SCN", operand.text());
    }
    return false;
  }
  // Set only after the loop, since a growing buffer may move its numbers.
  op.components = {numbers.data(), numbers.size()};
  return true;
}

enum class OnFailure { Continue, Stop };

struct OperatorRule {
  constexpr OperatorRule() = default;
  constexpr OperatorRule(std::string_view name, bool (*converter)(const Conversion&),
                         OnFailure failure = OnFailure::Continue)
      : key(operator_key(name)), on_failure(failure), convert(converter) {}

  // Zero marks a free slot in the hash table, so no operator may have this key.
  uint32_t key = 0;
  OnFailure on_failure = OnFailure::Continue;
  bool (*convert)(const Conversion&) = nullptr;
};

// Lookup does not depend on the order here. The operators that build a path end the pass on bad
// operands, so `q 10 m Q` yields just the `q`; elsewhere a failure costs one operator.
constexpr OperatorRule kOperators[] = {
    {"BX", fixed<BeginCompatibility>},
    {"EX", fixed<EndCompatibility>},
    {"q", fixed<SaveState>},
    {"Q", fixed<RestoreState>},
    {"cm", fixed<Transform, Affine>},
    {"w", fixed<LineWidth, double>},
    {"J", fixed<LineCap, double>},
    {"j", fixed<LineJoin, double>},
    {"M", fixed<MiterLimit, double>},
    {"d", fixed<DashPattern, Numbers, double>},
    {"ri", fixed<RenderingIntent, NameView>},
    {"i", fixed<FlatnessTolerance, double>},
    {"gs", fixed<SetGraphicsState, NameView>},
    {"m", fixed<MoveTo, Point>, OnFailure::Stop},
    {"l", fixed<LineTo, Point>, OnFailure::Stop},
    {"c", fixed<CubicTo, Point, Point, Point>, OnFailure::Stop},
    {"v", fixed<CubicStartTo, Point, Point>, OnFailure::Stop},
    {"y", fixed<CubicEndTo, Point, Point>, OnFailure::Stop},
    {"h", fixed<ClosePath>, OnFailure::Stop},
    {"re", fixed<RectPath, double, double, double, double>, OnFailure::Stop},
    {"S", fixed<StrokePath>},
    {"s", fixed<CloseAndStrokePath>},
    {"f", fixed<FillPathNonZero>},
    {"F", fixed<FillPathNonZeroCompatibility>},
    {"f*", fixed<FillPathEvenOdd>},
    {"B", fixed<FillAndStrokeNonZero>},
    {"B*", fixed<FillAndStrokeEvenOdd>},
    {"b", fixed<CloseFillAndStrokeNonZero>},
    {"b*", fixed<CloseFillAndStrokeEvenOdd>},
    {"n", fixed<EndPath>},
    {"W", fixed<ClipNonZero>},
    {"W*", fixed<ClipEvenOdd>},
    {"CS", fixed<ColorSpaceStroke, NameView>},
    {"cs", fixed<ColorSpaceNonStroke, NameView>},
    {"SC", color<StrokeColor>},
    {"SCN", color<StrokeColorNamed>},
    {"sc", color<NonStrokeColor>},
    {"scn", color<NonStrokeColorNamed>},
    {"G", fixed<StrokeColorDeviceGray, double>},
    {"g", fixed<NonStrokeColorDeviceGray, double>},
    {"RG", fixed<StrokeColorDeviceRgb, double, double, double>},
    {"rg", fixed<NonStrokeColorDeviceRgb, double, double, double>},
    {"K", fixed<StrokeColorCmyk, double, double, double, double>},
    {"k", fixed<NonStrokeColorCmyk, double, double, double, double>},
    {"sh", fixed<Shading, NameView>},
    {"Do", fixed<XObject, NameView>},
    {"BI", fixed<InlineImage, const Stream*>},
    {"Tc", fixed<CharacterSpacing, double>},
    {"Tw", fixed<WordSpacing, double>},
    {"Tz", fixed<HorizontalScaling, double>},
    {"TL", fixed<TextLeading, double>},
    {"Tf", fixed<TextFont, NameView, double>},
    {"Tr", fixed<TextRenderingMode, double>},
    {"Ts", fixed<TextRise, double>},
    {"BT", fixed<BeginText>},
    {"ET", fixed<EndText>},
    {"Td", fixed<NextLine, Point>},
    {"TD", fixed<NextLineAndSetLeading, Point>},
    {"Tm", fixed<SetTextMatrix, Affine>},
    {"T*", fixed<NextLineUsingLeading>},
    {"Tj", fixed<ShowText, Bytes>},
    {"'", fixed<NextLineAndShowText, Bytes>},
    {"\"", fixed<ShowTextWithParameters, double, double, Bytes>},
    {"TJ", fixed<ShowTexts, Elements>},
    {"d0", fixed<ColorGlyph, Point>},
    {"d1", fixed<ShapeGlyph, Point, Point, Point>},
    {"MP", fixed<MarkedContentPoint, NameView>},
    {"DP", fixed<MarkedContentPointWithProperties, NameView, const Operand*>},
    {"BMC", fixed<BeginMarkedContent, NameView>},
    {"BDC", fixed<BeginMarkedContentWithProperties, NameView, const Operand*>},
    {"EMC", fixed<EndMarkedContent>},
};
// The extra one is `Fallback`, which has no rule. This compares counts alone and does not notice
// an operator paired with the wrong struct.
static_assert(std::size(kOperators) + 1 == std::variant_size_v<TypedInstruction>);

// The rules again, as a hash table with open addressing.
constexpr uint8_t home_slot(uint32_t key) { return static_cast<uint8_t>(key * 0x9E3779B1U >> 24); }

// A rule whose slot is taken goes to the next free one, and the `uint8_t` index wraps from 255 to
// 0. Fewer than half of the slots are filled, so every probe meets a free one and ends.
constexpr auto kRulesByKey = [] {
  std::array<OperatorRule, 256> slots;
  for (const OperatorRule& rule : kOperators) {
    uint8_t slot = home_slot(rule.key);
    while (slots[slot].key != 0) ++slot;
    slots[slot] = rule;
  }
  return slots;
}();

// Compares keys, not names, so it is only as exact as `operator_key`. Reaching a free slot proves
// that no rule has the key.
const OperatorRule* find_rule(std::string_view name) {
  const uint32_t key = operator_key(name);
  for (uint8_t slot = home_slot(key); kRulesByKey[slot].key != 0; ++slot) {
    if (kRulesByKey[slot].key == key) return &kRulesByKey[slot];
  }
  return nullptr;
}

}  // namespace

bool is_known_operator(std::string_view name) { return find_rule(name) != nullptr; }

// Lives on the heap, so moving a `TypedIter` leaves the current instruction and its numbers where
// they are. The iterator moved from has no state and must be assigned before `next()` is called on
// it.
struct TypedIter::State {
  explicit State(Bytes content) : source(content) {}

  UntypedIter source;
  int garbled_operators = 0;
  NumberBuffer numbers;
  TypedInstruction current;
};

TypedIter::TypedIter(Bytes content) : state_(std::make_unique<State>(content)) {}
TypedIter::TypedIter(TypedIter&&) noexcept = default;
TypedIter& TypedIter::operator=(TypedIter&&) noexcept = default;
TypedIter::~TypedIter() = default;

const TypedInstruction* TypedIter::next() {
  auto& [source, garbled_operators, numbers, current] = *state_;
  const auto instruction = source.next();
  if (!instruction) return nullptr;
  if (const OperatorRule* rule = find_rule(instruction->name)) {
    if (rule->convert({source, *instruction, numbers, current})) [[likely]] {
      return &current;
    }
    LOG_WARN("failed to convert operands for operator {}", instruction->name);
    if (rule->on_failure == OnFailure::Stop) {
      // An empty source makes later calls return null as well.
      source = UntypedIter(Bytes());
      return nullptr;
    }
  } else if (instruction->follows_stray_delimiter && ++garbled_operators == kGarbledContent) {
    // The count covers the whole pass, and a known operator neither raises nor resets it. In `q)
    // aa) bb) w) cc) dd) ee Q` the `w` fails but is known, so `ee` is the fifth and ends the pass.
    source = UntypedIter(Bytes());
    return nullptr;
  }
  // Also replaces whatever a failed converter has left in `current`.
  current = Fallback{instruction->name};
  return &current;
}

}  // namespace pdf_syntax::content
