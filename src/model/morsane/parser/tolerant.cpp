/*
 * Rebuilds what pdf-syntax has parsed as this model's own objects. The overloads for objects,
 * dictionaries, arrays and raw elements call each other down through nested containers. References
 * are carried over unresolved, so nothing here needs a document to look things up in.
 */
#include "model/morsane/parser/tolerant.h"

#include "base/support/functional.h"
#include "base/support/work.h"

namespace tavorine_morsane::parser {
namespace {

Object adopt(const pdf_syntax::MaybeRef<pdf_syntax::Object>& value) {
  // Qualified because the overloads in this unnamed namespace hide those that the header declares.
  if (value.direct()) return parser::adopt(*value.direct());
  const pdf_syntax::ObjRef ref = *value.ref();
  // Object numbers are unsigned in this model, so a negative one becomes null instead of wrapping
  // to some large number.
  if (ref.obj_number < 0) return Object();
  return ObjectId{static_cast<uint32_t>(ref.obj_number), static_cast<uint16_t>(ref.gen_number)};
}

Array adopt(const pdf_syntax::Array& array) {
  Array elements;
  for (const auto& element : array.raw_iter()) {
    support::spend_on_growth(elements);
    elements.push_back(adopt(element));
  }
  return elements;
}

}  // namespace

Dictionary adopt(const pdf_syntax::Dict& dict) {
  std::vector<Dictionary::Entry> entries;
  for (const pdf_syntax::Name& key : dict.keys()) {
    // The raw value keeps a reference as a reference; a key without a value is left out.
    const auto value = dict.get_raw(key);
    support::spend_on_growth(entries);
    if (value) entries.emplace_back(key.view(), adopt(*value));
  }
  return Dictionary::from_entries(std::move(entries));
}

Object adopt(const pdf_syntax::Object& value) {
  return value.visit(support::Overloaded{
      [](pdf_syntax::Null) { return Object(); }, [](bool flag) { return Object(flag); },
      [](pdf_syntax::Number number) {
        return number.is_integer() ? Object(number.as_i64()) : Object(number.as_f32());
      },
      [](const pdf_syntax::String& string) { return Object(String(string.view())); },
      [](const pdf_syntax::Name& name) { return Object(Name(name.view())); },
      [](const pdf_syntax::Dict& dict) { return Object(adopt(dict)); },
      [](const pdf_syntax::Array& array) { return Object(adopt(array)); },
      [](const pdf_syntax::Stream& stream) { return Object(adopt(stream.dict())); }});
}

std::optional<Object> tolerant_container(pdf_syntax::Reader& input) {
  if (input.peek() == '[') {
    const auto array = input.read<pdf_syntax::Array>({});
    return array ? std::optional<Object>(adopt(*array)) : std::nullopt;
  }
  // Whatever does not begin with a bracket is tried as a dictionary, and gives nothing if that
  // read fails.
  const auto dict = input.read<pdf_syntax::Dict>({});
  return dict ? std::optional<Object>(adopt(*dict)) : std::nullopt;
}

}  // namespace tavorine_morsane::parser
