/*
 * Parses dictionaries into a flat record of keys and value offsets, and reads the values only on
 * request. One scan finds the entries and the end; the record collects them through `add`, and
 * `finish` then cuts the text, indexes a large dictionary and settles which strings are in clear.
 * Lookups are valid only after that. Small dictionaries are searched in file order and large ones
 * through a sorted index, and both give a repeated key its last value.
 */
#include "model/pdf-syntax/object/dict.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "base/support/small_vector.h"
#include "base/support/work.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_syntax {
namespace {

// What to do with an object where a key is due: pass over it, or give up. Inline images refuse it,
// having no opening delimiter to show that this is a dictionary at all.
enum class StrayKeys { Skip, Refuse };

// Passes over the entries and the closing delimiter, calling `on_entry(key token, position of the
// value)` for each.
template <typename OnEntry>
bool scan_entries(Reader& reader, bool in_content_stream, std::string_view closing,
                  StrayKeys stray_keys, OnEntry on_entry) {
  while (true) {
    reader.skip_to_value();
    if (reader.forward_tag("/")) {
      const Bytes key = reader.read_regular();
      reader.skip_to_value();
      // The entry is reported before its value is known to be sound. If the value cannot be
      // skipped the whole scan fails, and the caller must discard what it collected.
      on_entry(key, reader.position());
      if (!skip_value(reader, in_content_stream)) return false;
    } else if (reader.forward_tag(closing)) {
      return true;
    } else if (stray_keys == StrayKeys::Refuse || !Object::skip(reader, in_content_stream)) {
      return false;
    }
  }
}

// Lets `context` return a reference even for a Dict without a record.
constinit const ReaderContext kNoContext;

}  // namespace

// A flat list of keys and value offsets, in file order. An ordinary dictionary needs no memory
// besides this record.
class Dict::Repr {
 public:
  struct Entry {
    uint32_t key_offset;  // into the raw text, or into `decoded_keys_`
    uint32_t key_size;
    uint32_t value_offset;
    bool key_is_decoded;
  };

  // Offsets have 32 bits.
  static constexpr size_t kMaxTextSize = std::numeric_limits<uint32_t>::max();

  // `text` starts with the dictionary; `finish` says where it ends.
  Repr(Bytes text, const ReaderContext& context) : text_(text), context_(context) {}

  // `key_token` must point into the text, as its offset is the distance from the start. Keys are
  // stored as offsets because `decoded_keys_` may move when it grows.
  void add(Bytes key_token, size_t value_offset) {
    Entry entry{static_cast<uint32_t>(key_token.data() - text_.data()),
                static_cast<uint32_t>(key_token.size()), static_cast<uint32_t>(value_offset),
                false};
    if (std::ranges::find(key_token, '#') != key_token.end()) [[unlikely]] {
      decode_key(key_token, entry);
    }
    // While the list is short a repeated key is merged at once: /A 1 /B 2 /A 3 keeps A in first
    // place with the value 3. Once there are 33 entries, later ones are added unchecked and
    // `finish` merges them.
    if (entries_.size() <= kMaxUnindexed) {
      if (const Entry* earlier = search_list(key(entry))) {
        entries_[earlier - entries_.data()].value_offset = entry.value_offset;
        return;
      }
    }
    entries_.push_back(entry);
  }

  // To be called once, after the last `add`. The index must be complete before the lookups of Type
  // and ByteRange below, which go through it in a large dictionary.
  void finish(size_t text_size) {
    text_ = text_.first(text_size);
    if (entries_.size() > kMaxUnindexed) {
      build_index();
      // Merging removes entries and so shifts their positions, to which the index refers.
      if (merge_duplicates()) build_index();
    }
    // Never encrypted: the strings of a cross-reference stream's dictionary (ISO 32000-2, 7.5.8.2)
    // and the Contents of a signature (7.6.2).
    if (context_.decryptor() && is_xref_stream()) context_.set_strings_in_clear(true);
    // Only the value of Contents gets this second context; the other strings of a signature are
    // still decrypted.
    if (context_.xref() && find("ByteRange")) {
      contents_context_.emplace(context_).set_strings_in_clear(true);
    }
  }

  const Entry* find(std::string_view wanted) const {
    if (index_.empty()) return search_list(wanted);
    const auto found =
        std::ranges::lower_bound(index_, wanted, {}, [&](uint32_t i) { return key(entries_[i]); });
    // The lower bound is the first key not less than the wanted one, which may be a different key.
    return found != index_.end() && key(entries_[*found]) == wanted ? &entries_[*found] : nullptr;
  }

  std::string_view key(const Entry& entry) const {
    const char* base = entry.key_is_decoded ? decoded_keys_.data() : support::as_text(text_).data();
    return {base + entry.key_offset, entry.key_size};
  }
  // The result points to a context inside this record and must not outlive it.
  Value value(const Entry& entry) const {
    const bool in_clear = contents_context_ && key(entry) == "Contents";
    return {Reader(text_, entry.value_offset), in_clear ? &*contents_context_ : &context_};
  }

  std::span<const Entry> entries() const { return entries_; }
  Bytes text() const { return text_; }
  const ReaderContext& context() const { return context_; }

 private:
  // Up to this many keys, a linear search beats sorting them.
  static constexpr size_t kMaxUnindexed = 32;

  const Entry* search_list(std::string_view wanted) const {
    for (const Entry& entry : entries_) {
      if (entry.key_size == wanted.size() && key(entry) == wanted) return &entry;
    }
    return nullptr;
  }

  // Read without a context, so that nothing is resolved through the document while the dictionary
  // is still being built.
  bool is_xref_stream() const {
    const Entry* type = find("Type");
    return type && value(*type).reader.read_without_context<Name>() == "XRef";
  }

  // The offset is taken before the name is appended. The token A#42 is stored as AB, with a size
  // of 2.
  void decode_key(Bytes token, Entry& entry) {
    const Name name = Name::from_token(token);
    entry.key_offset = static_cast<uint32_t>(decoded_keys_.size());
    entry.key_size = static_cast<uint32_t>(name.size());
    entry.key_is_decoded = true;
    decoded_keys_ += name.view();
  }

  void build_index() {
    index_.resize(entries_.size());
    std::iota(index_.begin(), index_.end(), 0);
    // The sort must be stable: equal keys stay in file order, so that `merge_duplicates` finds the
    // latest value at the end of each run.
    std::ranges::stable_sort(index_, {}, [&](uint32_t i) { return key(entries_[i]); });
  }

  // Gives the first of equal keys the value of the last, and drops the others. If there were any,
  // the index is stale.
  bool merge_duplicates() {
    constexpr uint32_t kDropped = 0;  // no value starts there
    // Going backwards carries the last value to the front of a run: offsets 10, 20, 30 become 10,
    // 30, 0 and then 30, 0, 0. The index must not be empty, or the start value would wrap around.
    for (size_t i = index_.size() - 1; i > 0; --i) {
      Entry& earlier = entries_[index_[i - 1]];
      Entry& later = entries_[index_[i]];
      if (key(earlier) == key(later)) {
        earlier.value_offset = std::exchange(later.value_offset, kDropped);
      }
    }
    // Keeps the remaining entries in file order and returns the tail to cut off.
    const auto dropped = std::ranges::remove(entries_, kDropped, &Entry::value_offset);
    entries_.resize(entries_.size() - dropped.size());
    return !dropped.empty();
  }

  Bytes text_;
  ReaderContext context_;
  std::optional<ReaderContext> contents_context_;
  support::SmallVector<Entry, 12> entries_;
  std::string decoded_keys_;     // those written with escapes
  std::vector<uint32_t> index_;  // of a large dictionary: its entries in key order
};

std::optional<Dict> Dict::read(Reader& reader, const ReaderContext& context) {
  return read_inner(reader, context, "<<", ">>");
}

// Starts directly at the first key and ends behind the ID that introduces the image data.
std::optional<Dict> Dict::read_inline_image(Reader& reader, const ReaderContext& context) {
  return read_inner(reader, context, "", "ID");
}

std::optional<Dict> Dict::read_inner(Reader& reader, const ReaderContext& context,
                                     std::string_view opening, std::string_view closing) {
  if (!reader.peek_tag(opening)) return std::nullopt;
  const size_t start = reader.position();
  // The end is not known yet, so the record first gets all the remaining input.
  auto repr = std::make_shared<Repr>(reader.tail(), context);
  reader.advance(opening.size());
  const bool closed = scan_entries(
      reader, context.in_content_stream(), closing,
      opening.empty() ? StrayKeys::Refuse : StrayKeys::Skip,
      [&](Bytes key, size_t value_position) { repr->add(key, value_position - start); });
  const size_t size = reader.position() - start;
  constexpr uint64_t kWorkPerDict = 100;
  constexpr uint64_t kWorkPerByte = 10;
  // Charged before the result is checked, so that failed attempts count too: 50 bytes cost 100 +
  // 500 = 600.
  support::spend_work(kWorkPerDict + kWorkPerByte * size);
  // Beyond this size the offsets that `add` narrowed to 32 bits may be wrong, so the record is
  // discarded.
  if (!closed || size > Repr::kMaxTextSize) return std::nullopt;
  repr->finish(size);
  Dict dict;
  dict.repr_ = std::move(repr);
  return dict;
}

// Uses the same scan and the same leniency as `read`, so both agree on where a dictionary ends,
// but builds no record.
bool Dict::skip(Reader& reader, bool in_content_stream) {
  return reader.forward_tag("<<") &&
         scan_entries(reader, in_content_stream, ">>", StrayKeys::Skip, [](Bytes, size_t) {});
}

Dict::Value Dict::find(std::string_view key) const {
  constexpr uint64_t kWorkPerLookup = 30;
  support::spend_work(kWorkPerLookup);
  const Repr::Entry* entry = repr_ ? repr_->find(key) : nullptr;
  return entry ? repr_->value(*entry) : Value{};
}

// Reads the reference itself without following it; a direct value gives nothing.
std::optional<ObjRef> Dict::get_ref(std::string_view key) const {
  return find(key).reader.read_without_context<ObjRef>();
}

size_t Dict::size() const { return repr_ ? repr_->entries().size() : 0; }

// In file order and with escapes decoded, a repeated key once.
std::vector<Name> Dict::keys() const {
  if (!repr_) return {};
  std::vector<Name> keys;
  keys.reserve(size());
  for (const Repr::Entry& entry : repr_->entries()) keys.emplace_back(repr_->key(entry));
  return keys;
}

std::vector<std::pair<Name, MaybeRef<Object>>> Dict::entries() const {
  if (!repr_) return {};
  constexpr uint64_t kWorkPerEntry = 200;
  support::spend_work(kWorkPerEntry * size() + raw_text().size());
  // Sorts a copy, since the index refers to positions in the original list.
  support::SmallVector<Repr::Entry, 16> sorted(repr_->entries());
  std::ranges::sort(sorted, {}, [&](const Repr::Entry& entry) { return repr_->key(entry); });
  std::vector<std::pair<Name, MaybeRef<Object>>> entries;
  entries.reserve(sorted.size());
  for (const Repr::Entry& entry : sorted) {
    auto [reader, context] = repr_->value(entry);
    // An entry whose value cannot be read is left out, so the result can be shorter than `size`.
    if (auto value = MaybeRef<Object>::read(reader, *context)) {
      entries.emplace_back(Name(repr_->key(entry)), *std::move(value));
    }
  }
  return entries;
}

// Includes the delimiters, so the text of an ordinary dictionary can be parsed again as it stands.
Bytes Dict::raw_text() const { return repr_ ? repr_->text() : Bytes(); }

const ReaderContext& Dict::context() const { return repr_ ? repr_->context() : kNoContext; }

}  // namespace pdf_syntax
