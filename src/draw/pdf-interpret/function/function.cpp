/*
 * Builds functions from PDF objects and evaluates them. `FunctionBuilder` chooses the kind by the
 * FunctionType number and, for a stitching function, builds the parts first, looking each up among
 * those already built. The finished kind sits in a shared immutable variant, and `Function::eval`
 * passes the inputs to it. A stitching function picks one part by its input and evaluates it
 * through the same method, so nesting is limited both while building and in the finished result.
 */
#include "draw/pdf-interpret/function/function.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <variant>
#include <vector>

#include "base/support/work.h"
#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/function/calculator.h"
#include "draw/pdf-interpret/function/sampled.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Array;
using pdf_syntax::Dict;
using pdf_syntax::Object;
using pdf_syntax::Stream;

constexpr int kMaxFunctionNesting = 32;

// The one input of an exponential or stitching function.
std::optional<float> first_input(const Clamper& clamper, std::span<const float> inputs) {
  // Inputs after the first are ignored. The check below warns of a domain that does not have
  // exactly one interval.
  if (inputs.empty()) return std::nullopt;
  clamper.check_input_count(1);
  return clamper.clamp_input(0, inputs[0]);
}

// An exponential function.
struct Type2 {
  Clamper clamper;
  Intervals outputs;  // from C0 to C1
  float exponent;

  static std::optional<Type2> create(const Dict& dict, Clamper clamper) {
    const auto exponent = dict.get<float>("N");
    if (!exponent) return std::nullopt;
    // With neither C0 nor C1 the single output runs from 0 to 1 and is the power itself.
    const Components c0 = dict.get<Components>("C0").value_or(Components{0.0f});
    const Components c1 = dict.get<Components>("C1").value_or(Components{1.0f});
    Intervals outputs;
    // The shorter array sets the number of outputs: three values in C0 and two in C1 give two.
    for (size_t i = 0; i < std::min(c0.size(), c1.size()); ++i) outputs.push_back({c0[i], c1[i]});
    return Type2{std::move(clamper), std::move(outputs), *exponent};
  }

  std::optional<Components> eval(std::span<const float> inputs) const {
    const auto x = first_input(clamper, inputs);
    if (!x) return std::nullopt;
    const float power = exponent == 1 ? *x : std::pow(*x, exponent);
    Components values;
    // Moves from C0 toward C1 by the power: with input 0.5 and N 2 the power is 0.25, so 1 to 0
    // gives 0.75 and 0 to 8 gives 2.
    for (const Interval& output : outputs) values.push_back(output.at(power));
    clamper.clamp_output(values);
    return values;
  }
};

// A stitching function.
struct Type3 {
  Clamper clamper;  // with at least one input
  std::vector<Function> functions;
  std::vector<float> bounds;  // between the ends of the domain
  Intervals encode;

  // The number of bounds at or below `x`. Unlike the standard search, this one is defined for the
  // unsorted bounds of a damaged file.
  size_t interval_of(float x) const {
    size_t low = 0;
    // Each pass narrows the search whatever the order of the bounds, so it ends, with a result of
    // at most `bounds.size()`.
    for (size_t high = bounds.size(); low < high;) {
      const size_t middle = (low + high) / 2;
      if (bounds[middle] <= x) {
        low = middle + 1;
      } else {
        high = middle;
      }
    }
    return low;
  }

  std::optional<Components> eval(std::span<const float> inputs) const {
    const auto x = first_input(clamper, inputs);
    if (!x) return std::nullopt;
    const Interval domain = clamper.domain[0];
    const size_t k = interval_of(*x);
    // The file sets the three lengths independently, so `k` may lie past the functions or the
    // encode pairs.
    if (k >= functions.size() || k >= encode.size()) return std::nullopt;
    // The outer intervals end at the domain, the inner ones at bounds. For domain 0 to 4096 and
    // bound 2048, an input of 1024 has k = 0 and lies halfway between 0 and 2048.
    const float start = k == 0 ? domain.min : bounds[k - 1];
    const float end = k == bounds.size() ? domain.max : bounds[k];
    auto values =
        functions[k].eval(end > start ? encode[k].at(*x - start, end - start) : encode[k].min);
    if (values) clamper.clamp_output(*values);
    return values;
  }
};

}  // namespace

struct FunctionType {
  std::variant<Type0, Type2, Type3, Type4> kind;
  // A function without parts has 1; a stitching function has one more than its tallest part.
  int height = 1;  // the levels of functions that an evaluation can pass through
};

// Builds one function and those inside it. A function that is named many times is built once.
class FunctionBuilder {
 public:
  explicit FunctionBuilder(const WarningSink& warning_sink) : warning_sink_(warning_sink) {}

  std::optional<Function> build(const Object& object, int depth) {
    const auto parts = dict_or_stream(object);
    // A function whose parts lead back to itself is not yet among the built ones, so it recurses
    // until this depth check refuses it.
    if (!parts || depth > kMaxFunctionNesting) return std::nullopt;
    auto type = build_type(parts->dict, parts->stream, depth);
    // The depth check alone is not enough: a part found among those already built adds no depth
    // here, yet still adds its levels to an evaluation.
    if (!type || type->height > kMaxFunctionNesting) return std::nullopt;
    return Function(std::move(type));
  }

 private:
  using Type = std::shared_ptr<const FunctionType>;

  template <typename Kind>
  static Type share(std::optional<Kind> kind, int height = 1) {
    if (!kind) return nullptr;
    return std::make_shared<const FunctionType>(FunctionType{*std::move(kind), height});
  }

  Type build_type(const Dict& dict, const std::optional<Stream>& stream, int depth) {
    const auto number = dict.get<uint8_t>("FunctionType");
    auto clamper = Clamper::create(dict);
    if (!clamper) return nullptr;
    // A missing FunctionType equals none of these numbers and ends in the null at the bottom, as
    // do sampled and calculator functions that are not streams.
    if (number == 0 && stream) return share(Type0::create(*stream, *clamper, warning_sink_));
    if (number == 2) return share(Type2::create(dict, *std::move(clamper)));
    if (number == 3) return build_stitching(dict, *std::move(clamper), depth);
    if (number == 4 && stream) return share(build_calculator(*stream, *std::move(clamper)));
    return nullptr;
  }

  std::optional<Type4> build_calculator(const Stream& stream, Clamper clamper) {
    const auto source = decode_or_warn(stream, warning_sink_);
    auto program = source ? compile_calculator(*source) : std::nullopt;
    if (!program) return std::nullopt;
    return Type4{std::move(clamper), *std::move(program)};
  }

  Type build_stitching(const Dict& dict, Clamper clamper, int depth) {
    const auto parts = dict.get<Array>("Functions");
    auto encode = read_intervals(dict, "Encode");
    // `Type3::eval` reads the first interval of the domain without a check, so an empty one has to
    // be refused here.
    if (!parts || !encode || clamper.domain.empty()) return nullptr;
    std::vector<Function> functions;
    int height = 1;
    for (auto elements = parts->flex_iter(); !elements.at_end();) {
      const auto element = elements.next<Object>();
      const Function* function = element ? build_once(*element, depth + 1) : nullptr;
      // One unusable part makes the whole stitching function unusable.
      if (function == nullptr) return nullptr;
      functions.push_back(*function);
      height = std::max(height, function->type_->height + 1);
    }
    // Missing Bounds count as none, which suits a single function: every input then falls in
    // interval 0.
    auto bounds = dict.get<Array>("Bounds").value_or(Array()).to_vector<float>();
    return share<Type3>(
        Type3{std::move(clamper), std::move(functions), std::move(bounds), *std::move(encode)},
        height);
  }

  // A failure is not remembered: it ends the whole construction.
  const Function* build_once(const Object& object, int depth) {
    const CacheKey key = cache_key(object);
    if (const auto known = built_.find(key); known != built_.end()) return &known->second;
    // Building may add entries and rehash the map, so `known` must not be used after this.
    // Pointers to the elements stay valid through a rehash.
    auto function = build(object, depth);
    return function ? &built_.emplace(key, *std::move(function)).first->second : nullptr;
  }

  // The builder must not outlive the sink; `Function::create` uses both within one call.
  const WarningSink& warning_sink_;
  std::unordered_map<CacheKey, Function> built_;
};

std::optional<Function> Function::create(const Object& object, const WarningSink& warning_sink) {
  return FunctionBuilder(warning_sink).build(object, 1);
}

std::optional<Components> Function::eval(std::span<const float> inputs) const {
  constexpr uint64_t kWorkPerCall = 50;
  // A stitching function evaluates its part through this method, so each level is charged. A
  // calculator function adds the cost of its instructions.
  support::spend_work(kWorkPerCall);
  return std::visit([&](const auto& kind) { return kind.eval(inputs); }, type_->kind);
}

}  // namespace pdf_interpret
