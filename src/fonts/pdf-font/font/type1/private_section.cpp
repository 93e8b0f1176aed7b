/*
 * Reads the encrypted part of a Type 1 font: its subroutines, charstrings and weights.
 * `read_private_section` tries one or two starting points, and `read_after_skipping` decrypts the
 * text from there into a buffer of its own. A `SectionReader` scans that buffer and decrypts each
 * charstring inside it, so names and programs are views into the buffer. The buffer must then move
 * into `private_sections` to live as long as the views.
 */
#include "fonts/pdf-font/font/type1/private_section.h"

#include <algorithm>

#include "base/support/log.h"
#include "base/support/number_text.h"
#include "base/support/utf.h"
#include "base/support/work.h"
#include "fonts/pdf-font/font/type1/decrypt.h"
#include "fonts/pdf-font/postscript/characters.h"

namespace pdf_font::font::type1 {
namespace {

using support::Bytes;

// Fonts define these short procedures under either of two names, hence the pairs here and below.
bool is_read_operator(std::string_view token) { return token == "RD" || token == "-|"; }
bool is_define_operator(std::string_view token) { return token == "ND" || token == "|-"; }
bool is_put_operator(std::string_view token) { return token == "NP" || token == "|"; }

// Callers only peek at the token they test here, so a /CharStrings that follows at once is still
// there for `read`.
bool ends_subroutines(std::string_view token) {
  return token.empty() || is_define_operator(token) || token == "noaccess" || token == "readonly" ||
         token == "def" || token == "/CharStrings";
}

std::string_view without_slash(std::string_view name) {
  return name.substr(name.starts_with('/') ? 1 : 0);
}

// Scans one decrypted section, and decrypts its charstrings where they lie. Damage ends a
// dictionary, which keeps the entries before it.
class SectionReader {
 public:
  // The stream and `plaintext_` cover the same bytes. Charstrings are rewritten only after the
  // stream has handed them out.
  explicit SectionReader(support::MutableBytes plaintext)
      : plaintext_(plaintext), stream_(support::as_text(plaintext)) {}

  bool read(Parameters& parameters) {
    for (auto key = stream_.next_token(); !key.empty(); key = stream_.next_token()) {
      if (key == "/lenIV") {
        if (!read_len_iv()) return false;
      } else if (key == "/Subrs") {
        Subroutines subroutines = parse_subroutines();
        // A font for two resolutions has a second array, often of stubs.
        if (subroutines.empty() || has_subroutines_) continue;
        parameters.subroutines = std::move(subroutines);
        has_subroutines_ = true;
      } else if (key == "/CharStrings") {
        CharStrings charstrings = parse_charstrings();
        // Here the last dictionary with glyphs wins, while of the /Subrs arrays the first one with
        // entries stays.
        if (charstrings.names.empty()) continue;
        parameters.charstrings = std::move(charstrings);
        has_charstrings_ = true;
      } else if (key == "/WeightVector") {
        read_weight_vector(stream_, parameters);
      }
    }
    return true;
  }

  bool has_subroutines() const { return has_subroutines_; }
  bool has_charstrings() const { return has_charstrings_; }

 private:
  // What precedes the bytes of a charstring.
  struct GlyphHeader {
    std::string_view name;
    int64_t length = 0;
  };

  bool read_len_iv() {
    const auto value = stream_.next_int();
    if (!value) return false;
    // A negative lenIV means that charstrings are not encrypted and have no random bytes. The
    // setting applies to programs decoded after it, so it has to precede them.
    len_iv_ = std::max<int64_t>(*value, 0);
    if (*value < 0) is_encrypted_ = false;
    return true;
  }

  // Nothing if it is too short even for its random bytes.
  std::optional<Bytes> decode(std::string_view binary) {
    if (binary.size() < len_iv_) return std::nullopt;
    // The stream gives read-only text, so the writable bytes are found again by their offset.
    // `binary` must therefore be a view into `plaintext_`.
    const auto bytes =
        plaintext_.subspan(support::as_bytes(binary).data() - plaintext_.data(), binary.size());
    if (is_encrypted_) decrypt_charstring(bytes);
    // With the usual 4 random bytes, a charstring of 20 bytes leaves a program of 16.
    return bytes.subspan(len_iv_);
  }

  Subroutines parse_subroutines() {
    Subroutines subroutines;
    // The declared size only tells whether there are entries; the entries themselves decide where
    // the array ends.
    if (stream_.next_int().value_or(0) <= 0) return subroutines;
    while (stream_.peek_token() != "dup" && !ends_subroutines(stream_.peek_token())) {
      stream_.next_token();
    }
    // One entry reads `dup 5 23 RD`, 23 bytes and `NP`. The first step that fails ends the loop,
    // and the entries stored so far stay.
    while (start_subroutine() && read_subroutine(subroutines) && end_subroutine()) {
    }
    return subroutines;
  }

  bool start_subroutine() {
    if (stream_.accept("dup")) return true;
    if (stream_.accept("noaccess")) {
      if (!stream_.accept("def")) LOG_ERROR("invalid sequence noaccess");
    } else if (!ends_subroutines(stream_.peek_token())) {
      LOG_ERROR("expected dup, got token {} instead", stream_.peek_token());
    }
    return false;
  }

  bool read_subroutine(Subroutines& subroutines) {
    const auto index = stream_.next_int();
    const auto length = index ? stream_.next_int() : std::nullopt;
    if (!length) return false;
    if (const auto token = stream_.next_token(); !is_read_operator(token)) {
      LOG_ERROR("invalid subroutine start token {}", token);
      return false;
    }
    // The bytes are taken by count, as they may hold anything, even what looks like a token.
    const auto binary = stream_.next_binary(*length);
    if (!binary) return false;
    // A program too short to decode is left out, but the scan goes on behind it. An index that
    // comes twice keeps its last program.
    if (const auto program = decode(*binary)) subroutines[static_cast<uint32_t>(*index)] = *program;
    return true;
  }

  bool end_subroutine() {
    const std::string_view token = stream_.peek_token();
    // An entry ends with a put operator or with `noaccess put`. `noaccess def` closes the whole
    // array instead.
    if (is_put_operator(token)) return stream_.accept(token);
    if (stream_.accept("noaccess")) {
      if (stream_.accept("put")) return true;
      if (!stream_.accept("def")) LOG_ERROR("invalid subroutine end {}", stream_.peek_token());
    } else if (!token.empty()) {
      LOG_ERROR("invalid subroutine end token {}", token);
    }
    return false;
  }

  CharStrings parse_charstrings() {
    CharStrings glyphs;
    for (auto header = first_glyph_header(); header; header = next_glyph_header()) {
      const auto binary = stream_.next_binary(header->length);
      if (!binary) break;
      const auto program = decode(*binary);
      // A glyph with an unusable name or program is left out without ending the dictionary,
      // because its length still tells where the next one starts.
      if (program && support::is_valid_utf8(header->name)) {
        glyphs.names.push_back(header->name);
        glyphs.programs.push_back(*program);
      }
      if (!end_glyph()) break;
    }
    // Reset with the read, so that a second dictionary in this section doesn't inherit the flag.
    glyphs.is_complete = std::exchange(has_ended_, false);
    glyphs.indices.reserve(glyphs.names.size());
    // Going upwards makes a repeated name point to its last place.
    for (size_t i = 0; i < glyphs.names.size(); ++i) glyphs.indices[glyphs.names[i]] = i;
    return glyphs;
  }

  // Fonts open the dictionary in many ways, so this takes the last name and number before an RD.
  std::optional<GlyphHeader> first_glyph_header() {
    std::string_view name;
    std::optional<int64_t> length;
    for (auto token = stream_.next_token(); !is_read_operator(token);
         token = stream_.next_token()) {
      if (token.empty() || token == "end") return std::nullopt;
      if (token.starts_with('/')) name = token;
      // In `/CharStrings 3 dict dup begin /.notdef 9 RD` the 3 is taken first and then replaced by
      // 9. The # lets numbers with a radix through, such as 8#101.
      if (token.find_first_not_of("0123456789#") == std::string_view::npos) {
        length = parse_int(token);
      }
    }
    if (name.empty() || !length) return std::nullopt;
    return GlyphHeader{without_slash(name), *length};
  }

  std::optional<GlyphHeader> next_glyph_header() {
    const std::string_view name = stream_.next_token();
    // An `end` where a name belongs is what marks the list as complete; a list that stops in any
    // other way is not.
    has_ended_ = name == "end";
    const auto length = has_ended_ ? std::nullopt : stream_.next_int();
    if (!length) return std::nullopt;
    if (!is_read_operator(stream_.next_token())) {
      LOG_ERROR("invalid charstring in start, expected RD");
      return std::nullopt;
    }
    return GlyphHeader{without_slash(name), *length};
  }

  // ND may be missing, or spelled out.
  bool end_glyph() {
    const std::string_view token = stream_.peek_token();
    // The next glyph's name is left in the stream for `next_glyph_header`.
    if (token.starts_with('/')) return true;
    stream_.next_token();
    if (is_define_operator(token) || (token == "noaccess" && stream_.accept("def"))) return true;
    if (!token.empty()) LOG_ERROR("invalid charstring in end, expected ND, found {}", token);
    return false;
  }

  support::MutableBytes plaintext_;
  Stream stream_;
  uint64_t len_iv_ = 4;
  bool is_encrypted_ = true;
  // Both flags cover this section alone, so a later section can still replace what an earlier one
  // gave.
  bool has_subroutines_ = false;
  bool has_charstrings_ = false;
  bool has_ended_ = false;  // the list of charstrings, by its own word
};

// Either of the first two outcomes is worth a second try, but only Unusable rejects the font.
enum class Outcome { Unusable, NoGlyphs, Glyphs };

Outcome read_after_skipping(std::string_view text, size_t skipped, Parameters& parameters) {
  support::spend_memory(text.size());
  auto plaintext = decrypt(text.substr(skipped));
  if (!plaintext) return Outcome::Unusable;
  SectionReader reader(*plaintext);
  const bool usable = reader.read(parameters);
  if (reader.has_subroutines() || reader.has_charstrings()) {
    // Kept even if the section proved unusable, since `parameters` may already point into it.
    // Moving the vector leaves its bytes at the same address, so the views stay valid.
    parameters.private_sections.push_back(std::move(*plaintext));
  }
  if (!usable) return Outcome::Unusable;
  return reader.has_charstrings() ? Outcome::Glyphs : Outcome::NoGlyphs;
}

}  // namespace

bool read_private_section(std::string_view text, Parameters& parameters) {
  // Ciphertext may start with NUL or a form feed, so those count as white space only in a second
  // try.
  const size_t blanks = std::min(text.find_first_not_of(" \t\r\n"), text.size());
  // For a newline, a NUL and then other bytes, `blanks` is 1 and this is 2.
  const size_t white_space = postscript::count_leading(text, postscript::is_white_space);
  Outcome outcome = read_after_skipping(text, blanks, parameters);
  // When both counts agree, a second try would only repeat the first. Otherwise its outcome
  // replaces the first one.
  if (outcome != Outcome::Glyphs && white_space != blanks) {
    outcome = read_after_skipping(text, white_space, parameters);
  }
  return outcome != Outcome::Unusable;
}

void read_weight_vector(Stream& stream, Parameters& parameters) {
  // Anything but an opening bracket leaves the weights as they were.
  if (stream.next_token() != "[") return;
  parameters.weight_vector.clear();
  for (auto token = stream.next_token(); !token.empty() && token != "]";
       token = stream.next_token()) {
    // Tokens that are not numbers are passed over, so the vector can be shorter than the array in
    // the font.
    if (const auto weight = support::parse_float(token)) {
      parameters.weight_vector.push_back(*weight);
    }
  }
}

}  // namespace pdf_font::font::type1
