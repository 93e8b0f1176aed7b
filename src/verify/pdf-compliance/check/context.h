// What the checks of one validation share: the document, the level, the findings and the caches.
#pragma once

#include <fmt/core.h>

#include <memory>
#include <ranges>
#include <span>
#include <unordered_map>

#include "base/support/work.h"
#include "model/pdf-syntax/object/object.h"
#include "verify/pdf-compliance/report.h"

namespace pdf_syntax {
class Page;
class Pdf;
}  // namespace pdf_syntax

namespace pdf_compliance::check {

using pdf_syntax::Array;
using pdf_syntax::Dict;
using pdf_syntax::MaybeRef;
using pdf_syntax::Name;
using pdf_syntax::Number;
using pdf_syntax::Object;
using pdf_syntax::ObjectIdentifier;
using pdf_syntax::Stream;
using pdf_syntax::String;
using support::Bytes;
using support::ByteVector;
using support::spend_memory;
using support::spend_work;

// The object list is empty for a document with more cross-reference entries.
inline constexpr size_t kMaxObjects = 20'000;
// The costlier content scans pass over a longer stream.
inline constexpr size_t kMaxContentBytes = 1'000'000;
// A stream that decodes to more counts as unreadable.
inline constexpr size_t kMaxDecodedBytes = size_t{256} << 20;
// Further findings of the same rule and severity are dropped, which cannot change the verdict; so
// are those after 32 MiB of text.
inline constexpr size_t kMaxFindingsPerRule = 100'000;

// Tells values apart by the place where they are written, so direct ones have an identity too.
using Identity = const void*;
inline Identity identity(const Dict& dict) { return dict.raw_text().data(); }
inline Identity identity(const Stream& stream) { return identity(stream.dict()); }
// The closing bracket: its text starts where its first element may.
inline Identity identity(const Array& array) {
  return array.raw_text().data() + array.raw_text().size();
}

// For messages: the bytes of a name if they are UTF-8, and otherwise "?".
std::string_view display_name(std::string_view name);

// Within kMaxDecodedBytes, and without the cache of `Context::decoded`: for data needed only once.
std::optional<ByteVector> decode(const Stream& stream);

// The object as a T. As with `Dict::get`, a stream also reads as its dictionary.
template <typename T>
std::optional<T> read_as(const Object& object) {
  if constexpr (std::same_as<T, Object>) {
    return object;
  } else {
    if constexpr (std::same_as<T, Dict>) {
      if (const Stream* stream = object.get_if<Stream>()) return stream->dict();
    }
    return object.as<T>();
  }
}

// The prices that the checks share, for `spend_work` and `spend_memory`.
inline constexpr uint64_t kWorkPerContentByte = 6;    // in each pass over decoded data
inline constexpr uint64_t kWorkPerVisit = 20;         // of one thing in a list, or by a callback
inline constexpr uint64_t kWorkPerLookup = 40;        // in a hash table
inline constexpr uint64_t kWorkPerNamedLookup = 100;  // in an ordered map
inline constexpr size_t kDictBytes = 400;             // about what a parsed dictionary takes
inline constexpr size_t kNodeBytes = 100;             // the same for an element of a set or a map

struct PageView {
  const pdf_syntax::Page& page;
  size_t number;         // from 1
  std::string location;  // "page 3"
  Dict dict;
  // The page's own, else those of the nearest ancestor that has any, else empty.
  Dict resources;
  // The dictionaries among its Annots.
  std::span<const Dict> annotations;
};

struct ListedObject {
  ObjectIdentifier id;
  Object object;
};

// Every object that loads, by ascending number. See kMaxObjects.
using ObjectCache = std::span<const ListedObject>;

// Borrows the document, and belongs to one thread. Whatever it hands out by reference or as a span
// lives as long as it does.
//
// Its lookups, results and findings count against the validation's work limit. A check adds to that
// only in a loop that asks neither the context nor a dictionary, and for what it keeps elsewhere.
class Context {
 public:
  Context(const pdf_syntax::Pdf& pdf, PdfALevel level);
  Context(const Context&) = delete;
  Context& operator=(const Context&) = delete;
  ~Context();

  PdfALevel level() const { return level_; }
  int part() const { return part_of(level_); }

  const pdf_syntax::Pdf& pdf() const { return pdf_; }
  Bytes file() const;
  const Dict& catalog() const;
  const Dict& trailer() const;
  std::span<const PageView> pages() const { return pages_; }
  ObjectCache objects() const { return objects_; }

  // Parsed once. Null if it is absent or unreadable.
  const Object& object(ObjectIdentifier id);
  Object resolve(const MaybeRef<Object>& value);
  // Like `dict.get<T>(key)` for a kind of object or a number, but an indirect value is parsed only
  // once, and links back resolve too. A recursion through it must keep a visited set.
  template <typename T = Object>
  std::optional<T> get(const Dict& dict, std::string_view key) {
    const auto ref = dict.get_ref(key);
    return ref ? read_as<T>(object(*ref)) : dict.get<T>(key);
  }

  // The data of a stream, or null if they do not decode. Decoded once, while memory allows.
  std::shared_ptr<const ByteVector> decoded(const Stream& stream);

  // This validation's one T, made on first use from the context, or else from nothing.
  template <typename T>
  T& shared() {
    static constexpr char kKey = 0;
    spend_work(kWorkPerLookup);
    std::shared_ptr<void>& slot = shared_[&kKey];
    if (!slot) {
      if constexpr (std::constructible_from<T, Context&>) {
        slot = std::make_shared<T>(*this);
      } else {
        slot = std::make_shared<T>();
      }
    }
    return *static_cast<T*>(slot.get());
  }

  // What `compute` gave when this call site first met the key. For small results: none is evicted.
  //
  //   return ctx.memo(identity(font), [&] { return read_widths(font); });
  template <typename Compute>
  const auto& memo(Identity key, Compute compute) {
    struct Table {
      Table() {}
      std::unordered_map<Identity, decltype(compute())> values;
    };
    auto& values = shared<Table>().values;
    if (const auto found = values.find(key); found != values.end()) return found->second;
    const auto& value = values.emplace(key, compute()).first->second;
    spend_memory(footprint(value));
    return value;
  }

  // Each appends a finding. The driver translates `rule` into a clause (see clause.h).
  template <typename... Args>
  void error(std::string_view rule, fmt::format_string<Args...> message, Args&&... args) {
    add(Severity::Error, rule, std::nullopt, message, fmt::make_format_args(args...));
  }
  template <typename... Args>
  void error_at(std::string_view rule, std::string_view location,
                fmt::format_string<Args...> message, Args&&... args) {
    add(Severity::Error, rule, location, message, fmt::make_format_args(args...));
  }
  template <typename... Args>
  void warning(std::string_view rule, fmt::format_string<Args...> message, Args&&... args) {
    add(Severity::Warning, rule, std::nullopt, message, fmt::make_format_args(args...));
  }
  template <typename... Args>
  void warning_at(std::string_view rule, std::string_view location,
                  fmt::format_string<Args...> message, Args&&... args) {
    add(Severity::Warning, rule, location, message, fmt::make_format_args(args...));
  }

  std::vector<ComplianceIssue> take_issues() { return std::move(issues_); }

 private:
  // NOLINTBEGIN(bugprone-sizeof-expression): a pointer may be the value.
  template <typename T>
  static size_t footprint(const T& value) {
    constexpr size_t kNode = 32 + sizeof(T);
    if constexpr (std::ranges::sized_range<T> && !std::ranges::view<T>) {
      return kNode + value.size() * sizeof(std::ranges::range_value_t<T>);
    } else {
      return kNode;
    }
  }
  // NOLINTEND(bugprone-sizeof-expression)

  void add(Severity severity, std::string_view rule, std::optional<std::string_view> location,
           fmt::string_view message, fmt::format_args args);

  const pdf_syntax::Pdf& pdf_;
  PdfALevel level_;
  std::unordered_map<const void*, std::shared_ptr<void>> shared_;
  std::vector<ListedObject> objects_;
  std::vector<PageView> pages_;
  std::vector<ComplianceIssue> issues_;
};

using Check = void (*)(Context& ctx);

}  // namespace pdf_compliance::check
