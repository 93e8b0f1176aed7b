/*
 * Turns text into objects and documents and back for tests, raising failed results as
 * std::runtime_error so that a test needs no error handling of its own.
 */
#include "model/morsane/testing/values.h"

#include <ostream>
#include <stdexcept>

#include "model/morsane/parser/direct_object.h"
#include "model/morsane/writer.h"

namespace tavorine_morsane {
namespace {

template <typename T>
T value_or_throw(Result<T> result) {
  if (!result) throw std::runtime_error(result.error().message());
  return *std::move(result);
}

}  // namespace

Object parse(std::string_view text) {
  parser::InputSpan input(text);
  Array scratch;
  auto object = parser::direct_object(input, scratch);
  // One object has to use up the whole input: `(a)(b)` throws although `(a)` alone would parse, so
  // a slip in a test's text does not pass as a shorter value.
  if (!object || !input.at_end()) throw std::runtime_error("no object: " + std::string(text));
  return *std::move(object);
}

Document load(std::string_view file, std::string_view password) {
  return value_or_throw(Document::load_mem_with_password(support::as_bytes(file), password));
}

std::string saved(const Document& document) {
  ByteVector file;
  if (const auto written = document.save_internal(file); !written) {
    throw std::runtime_error(written.error().message());
  }
  return std::string(support::as_text(file));
}

std::string plain_text(const Stream& stream) {
  return std::string(support::as_text(value_or_throw(stream.get_plain_content())));
}

std::ostream& operator<<(std::ostream& out, const Object& object) {
  ByteVector text;
  writer::write_object(text, object);
  return out << support::as_text(text);
}

std::ostream& operator<<(std::ostream& out, const Error& error) {
  return out << error.debug_text();
}

// Goes through Object, so that an identifier prints in the same syntax as a reference inside an
// object.
std::ostream& operator<<(std::ostream& out, ObjectId id) { return out << Object(id); }

}  // namespace tavorine_morsane
