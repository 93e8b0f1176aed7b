/*
 * Renders objects as text by recursion: the Object overload picks the form for the type held, and
 * arrays and dictionaries call back for their elements. References are printed as their numbers
 * and not followed, so a cycle of references cannot cause endless recursion.
 */
#include "model/pdf-syntax/object/debug_text.h"

#include <fmt/format.h>

#include "base/support/functional.h"
#include "base/support/number_text.h"
#include "base/support/unicode.h"
#include "base/support/utf.h"

namespace pdf_syntax {
namespace {

// Bytes print as decimal numbers: "Hi" becomes [72, 105].
std::string byte_list(Bytes bytes) { return fmt::format("[{}]", fmt::join(bytes, ", ")); }

std::string numbered(std::string_view type, ObjectIdentifier id) {
  return fmt::format("{} {{ obj_number: {}, gen_number: {} }}", type, id.obj_number, id.gen_number);
}

// The integer 5 gives Integer(5). Inside an Object it is wrapped further, as
// Number(Number(Integer(5))).
std::string number_text(Number number) {
  if (number.is_integer()) return fmt::format("Integer({})", number.as_i64());
  return fmt::format("Real({})", support::format_real(number.as_f64()));
}

}  // namespace

std::string debug_text(ObjectIdentifier id) { return numbered("ObjectIdentifier", id); }

std::string debug_text(ObjRef ref) { return numbered("ObjRef", ref); }

std::string debug_text(const Name& name) {
  return support::is_valid_utf8(name) ? support::debug_quoted(name) : byte_list(name.bytes());
}

// Walks the elements as written, and so ends at the first one that cannot be read.
std::string debug_text(const Array& array) {
  std::vector<std::string> elements;
  for (const auto& element : array.raw_iter()) elements.push_back(debug_text(element));
  return fmt::format("[{}]", fmt::join(elements, ", "));
}

// Prints the entries in file order. Text that does not start with "<<", as with an inline image or
// an empty Dict, cannot be read again, and the given dictionary is used instead.
std::string debug_text(const Dict& dict) {
  // Read again without the document, so that no decrypted string reaches a log.
  const Dict plain = Reader(dict.raw_text()).read<Dict>(ReaderContext()).value_or(dict);
  std::vector<std::string> entries;
  for (const Name& key : plain.keys()) {
    // A key whose value cannot be read is still listed, with a marker in place of the value.
    const auto value = plain.get_raw(key);
    entries.push_back(fmt::format("{}: {}", support::debug_quoted(key.as_str()),
                                  value ? debug_text(*value) : "\"<parse error>\""));
  }
  return entries.empty() ? "Dict" : fmt::format("Dict {{ {} }}", fmt::join(entries, ", "));
}

// Gives the length of the data as stored, so nothing is decoded for a log record.
std::string debug_text(const Stream& stream) {
  return fmt::format("Stream (len: {})", stream.stored_data().size());
}

std::string debug_text(const Object& object) {
  return object.visit(support::Overloaded{
      [](Null) { return std::string("Null(Null)"); },
      [](bool value) { return fmt::format("Boolean({})", value); },
      [](Number value) { return fmt::format("Number(Number({}))", number_text(value)); },
      [](const String& value) {
        // A string is listed as bytes even if it is readable text, unlike a name.
        return fmt::format("String(String({}))", byte_list(value.bytes()));
      },
      [](const Name& value) { return fmt::format("Name({})", debug_text(value)); },
      [](const Dict& value) { return fmt::format("Dict({})", debug_text(value)); },
      [](const Array& value) { return fmt::format("Array({})", debug_text(value)); },
      [](const Stream& value) { return fmt::format("Stream({})", debug_text(value)); },
  });
}

}  // namespace pdf_syntax
