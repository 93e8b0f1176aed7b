/*
 * Reads a CMap in PostScript syntax without running it as a program. One scanner walks through the
 * text; literal names are taken as keys or remembered for a later `usecmap`, and keywords that
 * open a section hand the scanner to a reader that consumes entries up to the matching end
 * keyword. What is found goes into a `CMap::Builder`, and a reader that returns false makes the
 * whole parse return null, so a half-filled builder never gets out. Stray tokens outside sections
 * are forgiven as long as some section was found.
 */
#include "fonts/pdf-font/cmap/text.h"

#include "fonts/pdf-font/postscript/scanner.h"

namespace pdf_font::cmap {
namespace {

using postscript::Name;
using postscript::PsObject;
using postscript::Scanner;
using postscript::String;

// The length is part of a code's identity: <05> and <0005> have the same value but are different
// codes.
struct Code {
  uint32_t value = 0;
  uint8_t length = 0;
};

// Reacts to the keys and keywords that matter and passes over every other object.
class TextParser {
 public:
  // The flag is taken from `parent` in the initialiser list, before the body moves the pointer
  // away.
  TextParser(std::string_view text, const CMapResolver& resolver, unsigned depth, SharedCMap parent)
      : scanner_(text), resolver_(resolver), depth_(depth), has_given_parent_(parent != nullptr) {
    builder_.set_usecmap(std::move(parent));
  }

  // May be called once, since it moves the builder out.
  SharedCMap parse() && {
    bool is_damaged = false;
    while (!scanner_.at_end()) {
      const auto object = scanner_.parse_object();
      is_damaged |= !object;
      const auto* name = object ? std::get_if<Name>(&*object) : nullptr;
      if (name == nullptr) continue;
      if (name->is_literal) {
        read_key(*name);
      } else if (!read_keyword(name->raw)) {
        return nullptr;
      }
    }
    // An odd token must not cost the map its sections, but one that has none is no map.
    if (is_damaged && !has_section_) return nullptr;
    // The three parts may come in any order and anywhere in the text, so they are joined only at
    // the end, and only if all of them were usable.
    if (registry_ && ordering_ && supplement_) {
      builder_.metadata().character_collection = {
          CidFamily::from_registry_ordering(*registry_, *ordering_), *supplement_};
    }
    return std::move(builder_).finish();
  }

 private:
  enum class Mapping { Cid, Notdef };
  enum class Span { Char, Range };

  // An unusable value leaves its key absent.
  void read_key(const Name& key) {
    if (key.raw == "Registry") {
      registry_ = read_string_or_name();
    } else if (key.raw == "Ordering") {
      ordering_ = read_string_or_name();
    } else if (key.raw == "Supplement") {
      supplement_ = read_integer();
    } else if (key.raw == "CMapName") {
      const auto name = scanner_.parse_name();
      builder_.metadata().name = name ? name->decode() : std::nullopt;
    } else if (key.raw == "WMode") {
      builder_.metadata().writing_mode = to_writing_mode(read_integer().value_or(-1));
    } else {
      // Keeps the latest such name, since the operand of `usecmap` stands before the keyword. The
      // values of /CMapName, /Registry and /Ordering are consumed above and do not replace it.
      last_name_ = key;
    }
  }

  // False gives up the whole map. Words without a meaning here, such as `def` or `endcmap`, give
  // true.
  bool read_keyword(std::string_view word) {
    if (word == "usecmap") return read_parent();
    if (word == "begincodespacerange") return read_codespace_section();
    if (word == "begincidchar") return read_cid_section("endcidchar", Mapping::Cid, Span::Char);
    if (word == "begincidrange") return read_cid_section("endcidrange", Mapping::Cid, Span::Range);
    if (word == "beginnotdefchar") {
      return read_cid_section("endnotdefchar", Mapping::Notdef, Span::Char);
    }
    if (word == "beginnotdefrange") {
      return read_cid_section("endnotdefrange", Mapping::Notdef, Span::Range);
    }
    if (word == "beginbfchar") return read_bf_section("endbfchar", Span::Char);
    if (word == "beginbfrange") return read_bf_section("endbfrange", Span::Range);
    return true;
  }

  bool read_parent() {
    // The named parent is not even loaded, so a name that cannot be found does no harm here.
    if (has_given_parent_) return true;
    const auto name = last_name_ ? last_name_->decode() : std::nullopt;
    // The greater depth is what lets `load` stop a chain that runs in a circle.
    SharedCMap parent = name ? load(CMapName::from_bytes(*name), resolver_, depth_ + 1) : nullptr;
    if (!parent) return false;
    builder_.set_usecmap(std::move(parent));
    return true;
  }

  // Every entry starts with one code or two, which `read_rest` is given.
  template <typename ReadRest>
  bool read_section(std::string_view end_keyword, Span span, ReadRest read_rest) {
    has_section_ = true;
    while (const auto object = scanner_.parse_object()) {
      if (const auto* name = std::get_if<Name>(&*object)) {
        // Some producers write the count of the next section right behind it.
        return !name->is_literal && name->raw.starts_with(end_keyword);
      }
      const auto start = to_code(object);
      // For single characters the end equals the start, so the callbacks deal with ranges only.
      const auto end = span == Span::Range ? to_code(scanner_.parse_object()) : start;
      if (!start || !end || !read_rest(*start, *end)) return false;
    }
    // The text ended, or an object was unreadable, before the end keyword.
    return false;
  }

  bool read_codespace_section() {
    return read_section("endcodespacerange", Span::Range, [&](Code low, Code high) {
      builder_.add_codespace_range({low.value, high.value, low.length});
      // Ends of unequal length, as in <00> <FFFF>, make the whole map fail, so it does not matter
      // that the range has already been added.
      return low.length == high.length;
    });
  }

  bool read_cid_section(std::string_view end_keyword, Mapping mapping, Span span) {
    return read_section(end_keyword, span, [&](Code start, Code end) {
      // A missing number becomes -1 and is refused together with the negative ones.
      const int32_t cid = read_integer().value_or(-1);
      if (cid < 0) return false;
      if (mapping == Mapping::Cid) {
        builder_.add_cid_range(start.length, start.value, end.value, cid);
      } else {
        builder_.add_notdef_range(start.length, start.value, end.value, cid);
      }
      return true;
    });
  }

  bool read_bf_section(std::string_view end_keyword, Span span) {
    return read_section(end_keyword, span, [&](Code start, Code end) {
      const auto destination = scanner_.parse_object();
      const auto* array = destination ? std::get_if<postscript::Array>(&*destination) : nullptr;
      // An array is allowed only for a range. After a single code it goes on to `add_bf_range`,
      // which refuses it because it is not a string.
      if (array == nullptr || span == Span::Char) {
        return add_bf_range(start.value, end.value, destination);
      }
      Scanner elements(array->raw);
      // The counter has 64 bits because a range may end at 0xFFFFFFFF, where a 32-bit one would
      // wrap to 0 and never pass the end. Each code takes the next element: <80> <82> [<0041> <>
      // <0043>] gives text to 0x80 and 0x82. An array that runs out fails at once, which also
      // bounds the loop for huge ranges; elements left over are ignored.
      for (uint64_t code = start.value; code <= end.value; ++code) {
        if (!add_bf_range(code, code, elements.parse_object())) return false;
      }
      return true;
    });
  }

  // A glyph name or an empty string gives no text, but must not cost the other codes theirs.
  bool add_bf_range(uint32_t start, uint32_t end, const std::optional<PsObject>& destination) {
    if (!destination) return false;
    // A keyword here means that the destination is missing, as when `endbfchar` follows the code
    // directly.
    if (const auto* name = std::get_if<Name>(&*destination)) return name->is_literal;
    if (!decode_string(*destination)) return false;

    // Of an odd number of bytes, the first is a unit by itself.
    if (bytes_.size() % 2 == 1) bytes_.insert(0, 1, '\0');
    units_.clear();
    // The padding above makes the size even, so each step has two bytes to read: <41> becomes 00
    // 41 and gives the unit 0x0041.
    for (auto rest = support::as_bytes(bytes_); !rest.empty(); rest = rest.subspan(2)) {
      units_.push_back(support::load_big_endian<uint16_t>(rest.data()));
    }
    builder_.add_bf_range(start, end, units_);
    return true;
  }

  // Into `bytes_`.
  bool decode_string(const PsObject& object) {
    const auto* string = std::get_if<String>(&object);
    return string != nullptr && string->decode_into(bytes_);
  }

  // Accepts strings of one to four bytes, read big-endian: <8140> gives the value 0x8140 and the
  // length 2. Overwrites `bytes_`, but the result keeps no reference to it.
  std::optional<Code> to_code(const std::optional<PsObject>& object) {
    if (!object || !decode_string(*object)) return std::nullopt;
    if (bytes_.empty() || bytes_.size() > 4) return std::nullopt;
    return Code{support::big_endian_value<uint32_t>(support::as_bytes(bytes_)),
                static_cast<uint8_t>(bytes_.size())};
  }

  std::optional<int32_t> read_integer() {
    const auto number = scanner_.parse_number();
    return number ? std::optional(number->to_integer()) : std::nullopt;
  }

  std::optional<std::string> read_string_or_name() {
    const auto object = scanner_.parse_object();
    if (!object) return std::nullopt;
    if (const auto* name = std::get_if<Name>(&*object)) return name->decode();
    if (const auto* string = std::get_if<String>(&*object)) return string->decode();
    return std::nullopt;
  }

  Scanner scanner_;
  // Only borrowed, so the resolver must outlive the parser.
  const CMapResolver& resolver_;
  unsigned depth_;
  bool has_given_parent_;
  CMap::Builder builder_;
  bool has_section_ = false;
  std::optional<std::string> registry_;
  std::optional<std::string> ordering_;
  std::optional<int32_t> supplement_;
  // The operand of a usecmap that may follow.
  std::optional<Name> last_name_;
  // Reused from one string to the next.
  std::string bytes_;
  std::u16string units_;
};

}  // namespace

SharedCMap parse_text(std::string_view text, const CMapResolver& resolver, unsigned depth,
                      SharedCMap parent) {
  return TextParser(text, resolver, depth, std::move(parent)).parse();
}

}  // namespace pdf_font::cmap
