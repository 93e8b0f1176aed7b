// Objects and documents from text, for tests. Every failure is thrown, and so fails the test.
#pragma once

#include <iosfwd>
#include <string>
#include <string_view>

#include "model/morsane/document.h"

namespace tavorine_morsane {

// The direct object that the whole of `text` spells.
Object parse(std::string_view text);

Document load(std::string_view file, std::string_view password = "");

// The file that saving gives.
std::string saved(const Document& document);

// A stream's decoded data.
std::string plain_text(const Stream& stream);

// These let a failed expectation show its values.
std::ostream& operator<<(std::ostream& out, const Object& object);
std::ostream& operator<<(std::ostream& out, const Error& error);
std::ostream& operator<<(std::ostream& out, ObjectId id);

}  // namespace tavorine_morsane
