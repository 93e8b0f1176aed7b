/*
 * Turns the bytes of content streams into tokens and operations. content_of finds the streams of a
 * page, joins them if there are several, and hands the decoded bytes to a Content, whose Lexer
 * splits them in one pass. Tokens and operator names are views into memory that the Content owns,
 * and operations are spans of its tokens, so they are valid only while it lives. Contents are
 * cached by identity, so that repeated uses can share one. Damage found in decoding does not
 * prevent lexing, but is recorded as not intact.
 */
#include "verify/pdf-compliance/check/content.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "base/support/ascii.h"
#include "base/support/deflate.h"
#include "base/support/number_text.h"
#include "model/pdf-syntax/content/inline_image.h"
#include "model/pdf-syntax/leniency.h"
#include "verify/pdf-compliance/check/bounded_cache.h"

namespace pdf_compliance::check {
namespace {

using Kind = Token::Kind;
using pdf_syntax::Reader;
using pdf_syntax::ReaderContext;

// Removes a sign, if there is one, and the digits after it. Returns their number.
size_t take_digits(std::string_view& text, bool may_have_sign) {
  if (may_have_sign && (text.starts_with('+') || text.starts_with('-'))) text.remove_prefix(1);
  size_t count = 0;
  while (count < text.size() && support::is_ascii_digit(text[count])) ++count;
  text.remove_prefix(count);
  return count;
}

// Digits on both sides of the point are summed, so "4." and "+.5" are Real, while "." and "-" have
// none and are Other. An exponent makes a Real even without a point, as in "1e5", but needs digits
// of its own. Anything left over, as in "1-2", gives Other.
Kind number_kind(std::string_view text) {
  size_t digits = take_digits(text, true);
  if (text.empty()) return digits > 0 ? Kind::Integer : Kind::Other;
  if (text.starts_with('.')) {
    text.remove_prefix(1);
    digits += take_digits(text, false);
  }
  if (text.starts_with('e') || text.starts_with('E')) {
    text.remove_prefix(1);
    if (take_digits(text, true) == 0) return Kind::Other;
  }
  return digits > 0 && text.empty() ? Kind::Real : Kind::Other;
}

// Characters that are no hex digits are skipped. A digit without a partner is the high half of the
// last byte: "ABC" gives AB and C0.
std::string decode_hex_digits(std::string_view text) {
  std::string bytes;
  bool is_high_half = true;
  for (const char c : text) {
    const auto digit = support::hex_digit_value(c);
    if (!digit) continue;
    if (is_high_half) {
      bytes.push_back(static_cast<char>(*digit << 4));
    } else {
      bytes.back() = static_cast<char>(bytes.back() | *digit);
    }
    is_high_half = !is_high_half;
  }
  return bytes;
}

std::optional<Dict> read_image_dict(std::string_view text) {
  Reader reader(text);
  return Dict::read_inline_image(reader, ReaderContext::content_stream());
}

struct LexedStreams : BoundedCache<Content> {
  LexedStreams() : BoundedCache(size_t{384} << 20) {}

  // Each list of streams that is some page's content. Its place here is its identity.
  std::set<std::vector<Identity>> sequences;
};

// Some writers get their checksums wrong, which loses nothing.
bool is_sound_without_checksum(const Stream& stream) {
  constexpr size_t kZlibHeaderSize = 2;
  const auto filters = stream.filters();
  const pdf_syntax::RawData data = stream.raw_data();
  // Only a lone Flate filter can be tested this way. The zlib header is cut off so that the rest
  // inflates as raw deflate, a format without a checksum.
  if (filters.size() != 1 || filters[0] != pdf_syntax::Filter::Flate) return false;
  return data.size() > kZlibHeaderSize &&
         support::inflate_intact(data.bytes().subspan(kZlibHeaderSize), kMaxDecodedBytes,
                                 support::DeflateFormat::Raw);
}

// Whether `decode` gives all that the stream holds. It may as well give only what comes before
// some damage, or nothing at all.
template <typename Decode>
bool decodes_to_end(const Stream& stream, Decode decode) {
  // The collector must exist before decode runs, or it would miss the events. Only if there are
  // some is the stream inflated a second time.
  const pdf_syntax::leniency::Collector damage;
  return decode() && (damage.events().empty() || is_sound_without_checksum(stream));
}

struct ContentData {
  ByteVector bytes;
  bool is_intact = true;
};

// The id must stand for exactly the bytes that decode yields, since a cached Content is found by
// the id alone.
template <typename Decode>
std::shared_ptr<const Content> lex_once(Context& ctx, Identity id, Decode decode) {
  const auto make = [&] {
    ContentData data = decode();
    return std::make_shared<const Content>(std::move(data.bytes), id, data.is_intact);
  };
  return ctx.shared<LexedStreams>().get(id, make, std::mem_fn(&Content::memory_size));
}

struct PageStreams {
  std::vector<Stream> streams;
  bool are_complete = true;
  // Null unless they must be joined.
  Identity id = nullptr;
};

PageStreams read_page_streams(Context& ctx, const Array* list, const Object& contents) {
  PageStreams found;
  if (list) {
    found.streams = list->filter<Stream>().collect();
    // Items that are no streams are dropped, and the difference in count is what tells of them.
    found.are_complete = found.streams.size() == list->count();
  } else if (const auto* stream = contents.get_if<Stream>()) {
    found.streams.push_back(*stream);
  } else {
    found.are_complete = false;
  }
  // A single stream keeps a null id, so content_of lexes it under its own identity and can share
  // the result with other uses of that stream.
  if (found.are_complete && found.streams.size() <= 1) return found;

  std::vector<Identity> sequence;
  sequence.reserve(found.streams.size() + 1);
  for (const Stream& stream : found.streams) sequence.push_back(identity(stream));
  // The null keeps a list that lacks something apart from a complete list of the same streams,
  // which would otherwise share its Content and count as damaged.
  if (!found.are_complete) sequence.push_back(nullptr);
  // Elements of a std::set do not move, so the address of this one can serve as identity. An equal
  // sequence from another page leads to the same element.
  found.id = &*ctx.shared<LexedStreams>().sequences.insert(std::move(sequence)).first;
  return found;
}

ContentData join(Context& ctx, const PageStreams& page) {
  ContentData joined{.bytes = {}, .is_intact = page.are_complete};
  for (const Stream& stream : page.streams) {
    std::shared_ptr<const ByteVector> data;
    joined.is_intact &=
        decodes_to_end(stream, [&] { return (data = ctx.decoded(stream)) != nullptr; });
    // A stream that does not decode is left out and the others are still joined; is_intact is
    // already false by now.
    if (!data) continue;
    // Beyond the limit nothing is kept, not even the streams joined so far.
    if (joined.bytes.size() + data->size() > kMaxDecodedBytes) return {{}, false};
    spend_work(kWorkPerContentByte * data->size());
    support::append(joined.bytes, *data);
    // Keeps the last token of one stream from running into the first of the next: "0 g" and "1 w"
    // would otherwise become "0 g1 w".
    joined.bytes.push_back(' ');
  }
  return joined;
}

}  // namespace

double Token::number() const {
  if (!is_number()) return 0;
  const double value = support::parse_double(text()).value_or(0);
  if (value != 0) return value;
  // Tells a true zero from a number too small for a double. In "0e5" the first character found is
  // no digit, so the value stays 0. If it is a digit, the smallest denormal is returned, so that
  // the result still differs from 0.
  const size_t significant = text().find_first_not_of("+-.0");
  const bool underflows =
      significant != std::string_view::npos && support::is_ascii_digit(text()[significant]);
  return underflows ? std::copysign(std::numeric_limits<double>::denorm_min(), value) : value;
}

std::string Token::string() const {
  if (!is_string()) return {};
  // Cuts off one delimiter at each end. Both are there, since the lexer gives a string kind only
  // to strings that are closed.
  const std::string_view body = text().substr(1, size_ - 2);
  if (kind_ == Kind::HexString) return decode_hex_digits(body);
  std::string bytes(body.size(), '\0');
  // Escapes only shorten the text, so the body's size is room enough, and the rest is cut off
  // afterwards.
  bytes.resize(pdf_syntax::decode_literal_string(support::as_bytes(body), bytes.data()) -
               bytes.data());
  return bytes;
}

std::optional<Dict> Operation::dict_operand() const {
  const auto open = std::ranges::find(operands, Kind::DictOpen, &Token::kind);
  // The text from the first << up to the operator is parsed again as a dictionary. BI stands
  // before its operands, so for an inline image that range would run backwards.
  if (open == operands.end() || operands.back().kind() == Kind::InlineImage) return std::nullopt;
  return Reader(std::string_view(open->text().data(), name.data())).read_without_context<Dict>();
}

std::optional<Dict> Operation::inline_image() const {
  const Token* last = operand();
  return last && last->kind() == Kind::InlineImage ? read_image_dict(last->text()) : std::nullopt;
}

class Content::Lexer {
 public:
  explicit Lexer(Content& content) : content_(content), reader_(Bytes(content.data_)) {}

  void run() {
    while (true) {
      reader_.skip_white_spaces_and_comments();
      if (reader_.at_end()) break;
      // Tokens and operators count together. Reaching the limit with input left abandons the
      // content by an exception.
      if (count() == kMaxTokens) throw support::WorkLimitExceeded();
      read_token();
      if (count() > kCacheableTokens) spend_memory(sizeof(Operator) + sizeof(Operation));
    }
    constexpr uint64_t kWorkPerToken = 100;
    constexpr uint64_t kWorkPerOperation = 300;
    spend_work(kWorkPerToken * content_.tokens_.size() + kWorkPerOperation * operators_.size());
    // Only now do the tokens stay where they are.
    content_.tokens_.shrink_to_fit();
    content_.operations_.reserve(operators_.size());
    const Token* tokens = content_.tokens_.data();
    size_t first = 0;
    // An operator gets the tokens since the previous one. In "1 0 0 rg 5 w" the ends are 3 and 4,
    // so rg has tokens 0 to 2 and w has token 3. Tokens after the last operator belong to no
    // operation.
    for (const auto& [name, end] : operators_) {
      content_.operations_.push_back({name, {tokens + first, tokens + end}});
      first = end;
    }
  }

 private:
  struct Operator {
    std::string_view name;
    size_t operands_end;
  };

  // With more, the content may be too large for the budget of its cache.
  static constexpr size_t kCacheableTokens = size_t{1} << 21;

  size_t count() const { return content_.tokens_.size() + operators_.size(); }
  void add(Kind kind, std::string_view text) { content_.tokens_.emplace_back(kind, text); }

  void read_token() {
    const size_t start = reader_.position();
    const uint8_t first = *reader_.peek();
    if (pdf_syntax::is_regular(first)) return add_word(support::as_text(reader_.read_regular()));
    // The delimiter is consumed before it is examined, so even a stray one moves the reader on,
    // and the loop in run comes to an end.
    reader_.advance();
    if (first == '/') return add_name(reader_.read_regular());
    const Kind kind = finish_delimited(first);
    add(kind, support::as_text(reader_.since(start)));
  }

  Kind finish_delimited(uint8_t delimiter) {
    switch (delimiter) {
      case '(': return finish_literal_string();
      case '<':
        if (reader_.forward_tag("<")) return Kind::DictOpen;
        // Takes any bytes up to the closing bracket; those that are no hex digits are dropped only
        // when the string is decoded.
        reader_.forward_while([](uint8_t c) { return c != '>'; });
        return reader_.forward_tag(">") ? Kind::HexString : Kind::Other;
      case '>': return reader_.forward_tag(">") ? Kind::DictClose : Kind::Other;
      case '[': return Kind::ArrayOpen;
      case ']': return Kind::ArrayClose;
      default: return Kind::Other;
    }
  }

  Kind finish_literal_string() {
    size_t depth = 1;
    while (const auto byte = reader_.read_byte()) {
      // The byte after a backslash is skipped, so an escaped parenthesis does not change the
      // depth. Balanced ones need no escape: (a(b)c) is one string. An unclosed string runs to the
      // end and becomes Other.
      if (*byte == '\\') reader_.advance();
      if (*byte == '(') ++depth;
      if (*byte == ')' && --depth == 0) return Kind::LiteralString;
    }
    return Kind::Other;
  }

  void add_name(Bytes written) {
    if (std::ranges::find(written, '#') == written.end()) {
      return add(Kind::Name, support::as_text(written));
    }
    // A name such as A#42 needs storage of its own for the decoded AB. Adding at the front leaves
    // earlier strings where their tokens point.
    add(Kind::Name, content_.decoded_names_.emplace_front(Name::from_token(written).view()));
  }

  void add_word(std::string_view word) {
    // A word that starts like a number never becomes an operator, even if number_kind rejects it.
    if (pdf_syntax::is_number_start(word[0])) return add(number_kind(word), word);
    if (word == "true" || word == "false" || word == "null") return add(Kind::Keyword, word);
    if (word == "ID" && in_image_dict_) {
      return finish_inline_image(word);
    }
    // Any operator other than BI ends the wait for ID, so that a later ID is an operator like
    // others.
    in_image_dict_ = word == "BI";
    operators_.push_back({word, content_.tokens_.size()});
  }

  // An image whose end is not found takes the rest of the content.
  void finish_inline_image(std::string_view id) {
    // The last operator is the pending BI. Its name and the ID are views into the same data, so
    // the text between them follows from their addresses.
    Operator& image = operators_.back();
    const std::string_view text(image.name.data() + image.name.size(), id.data() + id.size());
    add(Kind::InlineImage, text);
    // Extends the operands of BI over all tokens since then, with the image last, where
    // inline_image looks for it.
    image.operands_end = content_.tokens_.size();
    in_image_dict_ = false;

    reader_.read_white_space();
    // The search for the end uses the image's own dictionary, or an empty one if that cannot be
    // read.
    const auto end = pdf_syntax::content::find_described_image_end(
        reader_.tail(), read_image_dict(text).value_or(Dict()));
    reader_.advance(end ? end->resume_at : reader_.remaining());
  }

  Content& content_;
  Reader reader_;
  std::vector<Operator> operators_;
  bool in_image_dict_ = false;  // the last operator is a BI that still lacks its ID
};

Content::Content(ByteVector data, Identity id, bool is_intact)
    : data_(std::move(data)), id_(id), is_intact_(is_intact) {
  // data_ already has its final place here, which matters because the tokens will point into it.
  Lexer(*this).run();
}

size_t Content::memory_size() const {
  return sizeof(Content) + data_.capacity() + tokens().size_bytes() + operations().size_bytes();
}

std::shared_ptr<const Content> content_of(Context& ctx, const Stream& stream) {
  return lex_once(ctx, identity(stream), [&] {
    std::optional<ByteVector> data;
    const bool is_intact =
        decodes_to_end(stream, [&] { return (data = decode(stream)).has_value(); });
    // A stream that does not decode gives an empty Content that is not intact, rather than null.
    return ContentData{std::move(data).value_or(ByteVector()), is_intact};
  });
}

std::shared_ptr<const Content> content_of(Context& ctx, const PageView& page) {
  // Null is as good as no entry, unless a reference leads there.
  const Object& contents =
      ctx.memo(&page, [&] { return ctx.get(page.dict, "Contents").value_or(Object()); });
  if (contents.is_null() && !page.dict.get_ref("Contents")) return nullptr;

  const Array* list = contents.get_if<Array>();
  // Keyed by the array if there is one, so pages that share it read its streams once.
  const PageStreams& found = ctx.memo(list ? identity(*list) : &page,
                                      [&] { return read_page_streams(ctx, list, contents); });
  // An id means several streams or an incomplete list. Without one there is a single stream, or an
  // empty array, which gives null like a missing entry.
  if (found.id) return lex_once(ctx, found.id, [&] { return join(ctx, found); });
  return found.streams.empty() ? nullptr : content_of(ctx, found.streams[0]);
}

}  // namespace pdf_compliance::check
