/*
 * Steps through a document's values one key or index at a time, following a reference at each
 * step, and converts the value at the end to a plain type. Each step makes a new Lookup through
 * `inside`, which passes on the enclosing indirect object. An empty Lookup answers every further
 * step with another empty one, so the conversions at the end give nothing as well.
 */
#include "model/morsane/lookup.h"

#include <array>

#include "base/support/work.h"
#include "model/morsane/document.h"
#include "model/morsane/text_string.h"

namespace tavorine_morsane {
namespace {

// Also what ends a /Parent chain that runs in a circle.
constexpr int kMaxAncestors = 512;

// One of an array of numbers, where null counts as 0: other readers take it so, and a malformed
// number is read as null.
std::optional<double> number_at(const Lookup& array, size_t index) {
  // Null has to be seen in the raw array, because `at` turns it into an empty lookup. A reference
  // that leads to null is not caught here and gives nothing.
  if (index < array.size() && (*array.array())[index].is<Null>()) return 0;
  return array.at(index).number();
}

// Fewer than Count elements give nothing, since `at` past the end is empty; further elements are
// ignored.
template <size_t Count>
std::optional<std::array<double, Count>> leading_numbers(const Lookup& array) {
  std::array<double, Count> values;
  for (size_t i = 0; i < Count; ++i) {
    const auto value = number_at(array, i);
    if (!value) return std::nullopt;
    values[i] = *value;
  }
  return values;
}

}  // namespace

Lookup::Lookup(const Document& document, const Object* object) {
  // Each early return leaves all members unset, which is what makes the lookup false. Work is
  // charged before the reference is followed, so failed lookups count too.
  if (!object) return;
  constexpr uint64_t kWorkPerLookup = 20;
  support::spend_work(kWorkPerLookup);
  const auto found = document.dereference(*object);
  if (!found || found->object->is<Null>()) return;
  document_ = &document;
  object_ = found->object;
  dict_ = object_->dict_or_stream_dict();
  holder_ = found->id;
}

Lookup Lookup::inside(const Object* value) const {
  Lookup found(*document_, value);
  // With no reference at this step, the value lies in the same indirect object as its parent. If
  // object 3 has a direct dictionary, the lookup of that has holder 3 but no id of its own.
  if (found && !found.holder_) {
    found.holder_ = holder_;
    found.is_direct_ = true;
  }
  return found;
}

Lookup Lookup::operator[](std::string_view key) const {
  return dict_ ? inside(dict_->find(key)) : Lookup();
}

Lookup Lookup::inherited(std::string_view key) const {
  Lookup node = *this;
  // The starting node is tested first, so at most 513 nodes are visited. An entry that is null or
  // dangling counts as missing, and the search goes on to the parent.
  for (int depth = 0; node && depth <= kMaxAncestors; ++depth, node = node["Parent"]) {
    if (const Lookup value = node[key]) return value;
  }
  return {};
}

Lookup Lookup::at(size_t index) const {
  // For anything but an array `size()` is 0, so `array()` is not dereferenced when null.
  return index < size() ? inside(&(*array())[index]) : Lookup();
}

std::vector<Lookup> Lookup::elements() const {
  std::vector<Lookup> elements(size());
  for (size_t i = 0; i < elements.size(); ++i) elements[i] = at(i);
  return elements;
}

std::optional<bool> Lookup::boolean() const {
  if (const auto* value = get_if<bool>()) return *value;
  return std::nullopt;
}

std::optional<int64_t> Lookup::integer() const {
  if (const auto* value = get_if<int64_t>()) return *value;
  return std::nullopt;
}

std::optional<std::string_view> Lookup::name() const {
  if (const auto* value = get_if<Name>()) return value->view();
  return std::nullopt;
}

std::optional<std::string_view> Lookup::string() const {
  if (const auto* value = get_if<String>()) return value->view();
  return std::nullopt;
}

std::optional<std::string> Lookup::text() const {
  if (!get_if<String>()) return std::nullopt;
  if (auto text = decode_text_string(*object_)) return *std::move(text);
  return std::nullopt;
}

std::optional<std::vector<double>> Lookup::numbers() const {
  // An empty array gives an empty vector, not nothing; a single element that is no number voids
  // the whole result.
  if (!array()) return std::nullopt;
  std::vector<double> values(size());
  for (size_t i = 0; i < values.size(); ++i) {
    const auto value = number_at(*this, i);
    if (!value) return std::nullopt;
    values[i] = *value;
  }
  return values;
}

std::optional<geometry::Rect> Lookup::rect() const {
  const auto values = leading_numbers<4>(*this);
  if (!values) return std::nullopt;
  // The corners may come in any order: 10 20 5 0 gives the rectangle from (5, 0) to (10, 20).
  const auto [x0, y0, x1, y1] = *values;
  return geometry::Rect::spanning({x0, y0}, {x1, y1});
}

std::optional<geometry::Affine> Lookup::matrix() const {
  const auto values = leading_numbers<6>(*this);
  if (!values) return std::nullopt;
  const auto [a, b, c, d, e, f] = *values;
  return geometry::Affine{a, b, c, d, e, f};
}

}  // namespace tavorine_morsane
