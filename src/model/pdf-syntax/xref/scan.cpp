#include "model/pdf-syntax/xref/scan.h"

#include <algorithm>

#include "base/support/ascii.h"
#include "model/pdf-syntax/object/indirect.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax::xref {
namespace {

struct Header {
  ObjectIdentifier id;
  size_t start;
  size_t end;
};

// The first "12 0 obj" that starts at or after `from`. The keyword is much rarer than digits are,
// so the numbers are found backwards from it.
std::optional<Header> find_header(Bytes file, size_t from) {
  size_t next = from;
  while (const auto keyword = support::find(file, "obj", next)) {
    size_t start = *keyword;
    const auto back_over = [&](auto accept) {
      while (start > from && accept(file[start - 1])) --start;
    };
    back_over(is_white_space);
    back_over(support::is_ascii_digit);
    back_over(is_white_space);
    back_over(support::is_ascii_digit);

    next = *keyword + 3;
    if (const auto id = Reader(file.first(next), start).read<ObjectIdentifier>({})) {
      return Header{*id, start, next};
    }
  }
  return std::nullopt;
}

// An object's value, as far as the scan cares.
struct Value {
  std::optional<Dict> dict;
  size_t end;
};

// The value at `start`, if it ends by `limit`.
std::optional<Value> read_value(Bytes file, size_t start, size_t limit) {
  Reader reader(file.first(limit), start);
  reader.skip_white_spaces_and_comments();
  if (auto dict = reader.read<Dict>({})) return Value{std::move(dict), reader.position()};
  if (Object::skip(reader)) return Value{std::nullopt, reader.position()};
  return std::nullopt;
}

// One pass from header to header. Nothing is parsed beyond the next header, bar a bounded number of
// second attempts, so unterminated strings and dictionaries cannot make the pass quadratic.
class Scanner {
 public:
  // `known` holds the objects of an earlier pass, in which indirect stream lengths are looked up.
  Scanner(Bytes file, const IdMap* known)
      : file_(file), known_(known), retry_budget_(kRetriesPerByte * file.size()) {}

  Scan run() {
    header_ = find_header(file_, 0);
    while (!scan_.map.is_too_large()) {
      collect_trailers(file_.subspan(position_, limit() - position_));
      if (!header_) break;
      const Header header = *header_;
      move_to(header.end);
      read_object(header);
    }
    return std::move(scan_);
  }

  // Whether a header turned up inside a stream whose length is an indirect object.
  bool needs_lengths() const { return needs_lengths_; }

 private:
  static constexpr size_t kRetryWindow = 64 << 10;
  static constexpr size_t kRetriesPerByte = 16;
  static constexpr size_t kLongestLengthObject = 256;
  static constexpr size_t kMaxStreamPadding = 256;

  size_t limit() const { return header_ ? header_->start : file_.size(); }

  void move_to(size_t position) {
    if (position > limit()) header_ = find_header(file_, position);
    position_ = position;
  }

  void read_object(const Header& header) {
    auto value = read_value(file_, position_, limit());
    if (!value && header_) value = read_value_past_header();
    if (!value) return;

    scan_.map.set(header.id.obj_number, XRefEntry::in_file(header.start, header.id.gen_number));
    if (!value->dict) return move_to(value->end);
    const Dict& dict = *value->dict;
    if (dict.contains_key("Root")) scan_.trailers.push_back(dict.raw_text());
    if (dict.get<Name>("Type") == "ObjStm") {
      scan_.containers.push_back({header.id.obj_number, header.start});
    }
    move_to(value->end);
    skip_stream_data(dict);
  }

  // What looks like the next header may be text in one of this object's strings.
  std::optional<Value> read_value_past_header() {
    const size_t window = std::min({kRetryWindow, retry_budget_, file_.size() - position_});
    retry_budget_ -= window;
    auto value = read_value(file_, position_, position_ + window);
    if (!value) return std::nullopt;
    Reader after(file_.first(position_ + window), value->end);
    after.skip_white_spaces();
    return after.peek_tag("endobj") || after.peek_tag("stream") ? value : std::nullopt;
  }

  // Stream data can hold anything, even a whole PDF file, whose objects are not ours.
  void skip_stream_data(const Dict& dict) {
    Reader reader(file_.first(limit()), position_);
    reader.skip_white_spaces_and_comments();
    if (!reader.forward_tag("stream")) return;
    reader.forward_while([](uint8_t c) { return c == ' ' || c == '\t'; });
    reader.read_end_of_line();

    const auto length = stream_length(dict);
    if (length && *length <= file_.size() - reader.position()) {
      const size_t end = reader.position() + *length;
      Reader after(file_.first(std::min(file_.size(), end + kMaxStreamPadding)), end);
      after.skip_white_spaces();
      if (after.forward_tag("endstream")) return move_to(after.position());
    }
    if (header_ && dict.get_ref("Length") && !support::find(reader.tail(), "endstream")) {
      needs_lengths_ = true;
    }
  }

  std::optional<size_t> stream_length(const Dict& dict) const {
    const auto ref = dict.get_ref("Length");
    if (!ref) return dict.get<size_t>("Length");
    const XRefEntry* entry = known_ ? known_->find(ref->obj_number) : nullptr;
    if (!entry) return std::nullopt;
    const size_t end = std::min(file_.size(), entry->position + kLongestLengthObject);
    const auto length = Reader(file_.first(end), entry->position).read<IndirectObject<size_t>>({});
    return length ? std::optional(length->value) : std::nullopt;
  }

  // In text that belongs to no object. The keyword "trailer" need not have survived, but it gives a
  // fresh start after garbage.
  void collect_trailers(Bytes text) {
    if (!support::find(text, "/Root")) return;
    for (size_t start = 0; start < text.size();) {
      const size_t end = support::find(text, "trailer", start + 1).value_or(text.size());
      collect_dictionaries(text.subspan(start, end - start));
      start = end;
    }
  }

  void collect_dictionaries(Bytes text) {
    constexpr int kMaxFailures = 8;
    Reader reader(text);
    for (int failures = 0; failures < kMaxFailures;) {
      const auto opening = support::find(reader.data(), "<<", reader.position());
      if (!opening) return;
      reader.seek(*opening);
      if (const auto dict = reader.read<Dict>({})) {
        if (dict->contains_key("Root")) scan_.trailers.push_back(dict->raw_text());
      } else {
        reader.advance();
        ++failures;
      }
    }
  }

  Bytes file_;
  const IdMap* known_;
  size_t retry_budget_;
  size_t position_ = 0;
  // The first at or after `position_`.
  std::optional<Header> header_;
  bool needs_lengths_ = false;
  Scan scan_;
};

}  // namespace

Scan scan_file(Bytes file) {
  Scanner first(file, nullptr);
  Scan scan = first.run();
  if (!first.needs_lengths()) return scan;
  return Scanner(file, &scan.map).run();
}

}  // namespace pdf_syntax::xref
