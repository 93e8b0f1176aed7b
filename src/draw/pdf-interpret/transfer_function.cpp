/*
 * Maps RGB colours through three functions, one for each channel, kept in a shared `Repr`. A float
 * colour is evaluated directly, while bytes go through tables that are built on first use and then
 * serve the copies of the handle as well.
 */
#include "draw/pdf-interpret/transfer_function.h"

#include "base/support/once.h"
#include "draw/pdf-interpret/color/rgba.h"
#include "draw/pdf-interpret/function/function.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {

struct ActiveTransferFunction::Repr {
  using Tables = std::array<std::array<uint8_t, 256>, 3>;

  float apply(size_t channel, float value) const {
    const auto outputs = functions[channel].eval(value);
    // Without an output the input is returned, so a failing function acts as the identity, in the
    // tables too.
    return outputs && !outputs->empty() ? (*outputs)[0] : value;
  }

  Tables tabulate() const {
    Tables result;
    for (size_t channel = 0; channel < 3; ++channel) {
      // Byte 51 is evaluated at 51 / 255 = 0.2, and the output is quantized back to a byte.
      for (int i = 0; i < 256; ++i) result[channel][i] = quantize(apply(channel, i / 255.0f));
    }
    return result;
  }

  std::vector<Function> functions;  // red, green, blue
  CacheKey key;
  support::Once<Tables> tables;
};

std::optional<ActiveTransferFunction> ActiveTransferFunction::create(
    const pdf_syntax::Object& object, const WarningSink& sink) {
  auto repr = std::make_shared<Repr>();
  repr->key = pdf_interpret::cache_key(object);
  if (const auto* array = object.get_if<pdf_syntax::Array>()) {
    auto elements = array->iter();
    // Reads exactly four elements, a missing one as a default object. If any of them makes no
    // function, the whole array is refused, even when it is the unused fourth.
    while (repr->functions.size() < 4) {
      auto function = Function::create(elements.next().value_or(pdf_syntax::Object()), sink);
      if (!function) return std::nullopt;
      repr->functions.push_back(*std::move(function));
    }
    repr->functions.pop_back();
  } else {
    const auto function = Function::create(object, sink);
    if (!function) return std::nullopt;
    repr->functions.assign(3, *function);
  }
  return ActiveTransferFunction(std::move(repr));
}

Rgba ActiveTransferFunction::apply(Rgba color) const {
  return {repr_->apply(0, color.r), repr_->apply(1, color.g), repr_->apply(2, color.b), color.a};
}

void ActiveTransferFunction::apply(support::MutableBytes rgb) const {
  const auto& tables = repr_->tables.get_or_init([&] { return repr_->tabulate(); });
  // An incomplete pixel at the end stays as it is: of 8 bytes, 6 are mapped.
  for (size_t i = 0; i + 3 <= rgb.size(); i += 3) {
    for (size_t channel = 0; channel < 3; ++channel) {
      rgb[i + channel] = tables[channel][rgb[i + channel]];
    }
  }
}

CacheKey ActiveTransferFunction::cache_key() const { return repr_->key; }

}  // namespace pdf_interpret
