// The values of the editable model. An Object owns everything below it, and copies are deep; only
// the immutable data of streams are shared. Values move freely between threads.
//
//   Dictionary note{{"Type", "Annot"},  // a literal is a name
//                   {"Rect", geometry::Rect{0, 0, 20, 20}},
//                   {"C", Array{1, 0.5, 0}},
//                   {"Contents", text_string("Hello")},
//                   {"P", page_id}};
//
// Nothing here follows references: Document::lookup does.
#pragma once

#include <concepts>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "base/geometry/affine.h"
#include "base/support/bytes.h"
#include "base/support/small_string.h"
#include "model/morsane/error.h"
#include "model/morsane/object_id.h"
#include "model/pdf-syntax/data.h"

namespace tavorine_morsane {

using support::Bytes;
using support::ByteVector;
// Immutable bytes together with a share in whatever owns them.
using SharedBytes = pdf_syntax::PdfData;

class Document;
class Object;
class Stream;

using Null = std::monostate;
using Array = std::vector<Object>;
// With its size byte it takes three words, as an Array does.
using ShortBytes = support::SmallString<23>;

// A name without its slash and with its escapes decoded. A view of it ends when it is moved.
class Name : public ShortBytes {
 public:
  using ShortBytes::ShortBytes;

  operator std::string_view() const { return view(); }

  friend bool operator==(const Name& a, const Name& b) { return a.view() == b.view(); }
  friend bool operator==(const Name& a, std::string_view b) { return a.view() == b; }
};

enum class StringFormat : uint8_t { Literal, Hexadecimal };

// The decoded bytes of a string, and how they are to be written. A view of it ends when it is
// moved. For text meant for people see text_string.h.
class String : public ShortBytes {
 public:
  String() = default;
  explicit String(std::string_view bytes, StringFormat format = StringFormat::Literal)
      : ShortBytes(bytes), format(format) {}
  explicit String(Bytes bytes, StringFormat format = StringFormat::Literal)
      : ShortBytes(bytes), format(format) {}

  friend bool operator==(const String& a, const String& b) {
    return a.format == b.format && a.view() == b.view();
  }

  StringFormat format = StringFormat::Literal;
};

// Keeps its entries in the order of insertion. `set` and `remove` invalidate every pointer to an
// entry or its value.
class Dictionary {
 public:
  struct Entry;  // {key, value}; whoever iterates may change the value only

  Dictionary() noexcept;
  Dictionary(std::initializer_list<Entry> entries);
  Dictionary(const Dictionary& other);
  Dictionary(Dictionary&& other) noexcept;
  Dictionary& operator=(const Dictionary& other);
  Dictionary& operator=(Dictionary&& other) noexcept;
  ~Dictionary();

  // Takes over the storage. A repeated key keeps its first place and its last value.
  static Dictionary from_entries(std::vector<Entry> entries);

  bool has(std::string_view key) const { return find(key) != nullptr; }

  // Null if the key is missing.
  const Object* find(std::string_view key) const;
  Object* find(std::string_view key);
  // Null also if the value is no T: `dict.find<Array>("Kids")`.
  template <typename T>
  const T* find(std::string_view key) const;
  template <typename T>
  T* find(std::string_view key);
  // Nothing unless the value has that type.
  std::optional<std::string_view> name(std::string_view key) const;
  std::optional<int64_t> integer(std::string_view key) const;
  std::optional<ObjectId> reference(std::string_view key) const;

  // These fail with DictKey, and never give null.
  Result<const Object*> get(std::string_view key) const;
  Result<Object*> get_mut(std::string_view key);
  Result<const Object*> get_deref(std::string_view key, const Document& document) const;

  // An existing key keeps its place. Returns the stored value.
  Object& set(std::string_view key, Object value);
  // The last entry moves into the freed place.
  std::optional<Object> remove(std::string_view key);
  void reserve(size_t count);

  // /Type, or "Linearized" for the parameters of a linearized file, which have none.
  Result<std::string_view> get_type() const;
  bool has_type(std::string_view type) const { return name("Type") == type; }

  size_t size() const;
  bool empty() const { return size() == 0; }
  const Entry* begin() const;
  const Entry* end() const;
  Entry* begin();
  Entry* end();

  // Ignores the order of the entries.
  friend bool operator==(const Dictionary& a, const Dictionary& b);

 private:
  struct Index;
  struct IndexDeleter {
    void operator()(Index* index) const;
  };

  // `size()` if the key is missing.
  size_t position_of(std::string_view key) const;
  void build_index();

  std::vector<Entry> entries_;
  std::unique_ptr<Index, IndexDeleter> index_;  // for large dictionaries only
};

// In the order of Object's alternatives.
enum class ObjectKind : uint8_t {
  Null,
  Boolean,
  Integer,
  Real,
  Name,
  String,
  Array,
  Dictionary,
  Stream,
  Reference,
};

// One of Null, bool, int64_t, float, Name, String, Array, Dictionary, Stream and ObjectId.
class Object {
 public:
  Object() = default;
  Object(Null) {}
  template <std::same_as<bool> T>
  Object(T value) : value_(value) {}
  template <std::integral T>
    requires(!std::same_as<T, bool>)
  Object(T value) : value_(static_cast<int64_t>(value)) {}
  template <std::floating_point T>
  Object(T value) : value_(static_cast<float>(value)) {}
  // A name, never a string.
  Object(const char* name) : value_(Name(name)) {}
  Object(Name name) : value_(std::move(name)) {}
  Object(String string) : value_(std::move(string)) {}
  Object(Array array) : value_(std::move(array)) {}
  Object(Dictionary dict) : value_(std::move(dict)) {}
  Object(Stream stream);
  Object(ObjectId id) : value_(id) {}
  // Arrays of four and of six reals.
  Object(const geometry::Rect& rect);
  Object(const geometry::Affine& matrix);

  Object(const Object& other);
  Object(Object&& other) noexcept = default;
  // `other` may be a part of this object.
  Object& operator=(Object other) noexcept;
  ~Object() = default;

  ObjectKind kind() const { return static_cast<ObjectKind>(value_.index()); }
  // "Null", "Boolean" and so on.
  std::string_view kind_name() const;

  template <typename T>
  bool is() const {
    return get_if<T>() != nullptr;
  }
  // Null unless this is a T.
  template <typename T>
  const T* get_if() const {
    if constexpr (std::same_as<T, Stream>) {
      const auto* boxed = std::get_if<BoxedStream>(&value_);
      return boxed ? boxed->stream.get() : nullptr;
    } else {
      return std::get_if<T>(&value_);
    }
  }
  template <typename T>
  T* get_if() {
    return const_cast<T*>(std::as_const(*this).get_if<T>());
  }
  // Calls `visitor` with the value as its own type.
  template <typename Visitor>
  decltype(auto) visit(Visitor&& visitor) const {
    return std::visit([&](const auto& value) { return visitor(unboxed(value)); }, value_);
  }

  // An integer or a real.
  std::optional<double> number() const {
    if (const auto* integer = get_if<int64_t>()) return static_cast<double>(*integer);
    if (const auto* real = get_if<float>()) return *real;
    return std::nullopt;
  }
  // The dictionary itself or that of a stream; otherwise null.
  const Dictionary* dict_or_stream_dict() const;
  Dictionary* dict_or_stream_dict();

  // These fail with ObjectType, and never give null.
  Result<int64_t> as_integer() const;
  Result<std::string_view> as_name() const;
  Result<std::string_view> as_str() const;
  Result<ObjectId> as_reference() const;
  Result<const Array*> as_array() const;
  Result<Array*> as_array();
  Result<const Dictionary*> as_dict() const;
  Result<Dictionary*> as_dict();
  Result<const Stream*> as_stream() const;
  Result<Stream*> as_stream();
  // Dictionary::get_type of a dictionary or a stream.
  Result<std::string_view> type_name() const;

  // Values of different kinds are unequal, 1 and 1.0 included.
  friend bool operator==(const Object& a, const Object& b);

 private:
  // Streams are few and large, so they lie outside the value.
  struct BoxedStream {
    struct Deleter {
      void operator()(Stream* stream) const;
    };

    explicit BoxedStream(Stream value);
    BoxedStream(const BoxedStream& other);
    BoxedStream(BoxedStream&& other) noexcept = default;
    BoxedStream& operator=(BoxedStream&& other) noexcept = default;
    bool operator==(const BoxedStream& other) const;

    std::unique_ptr<Stream, Deleter> stream;
  };

  template <typename T>
  static const T& unboxed(const T& value) {
    return value;
  }
  static const Stream& unboxed(const BoxedStream& boxed) { return *boxed.stream; }

  std::variant<Null, bool, int64_t, float, Name, String, Array, Dictionary, BoxedStream, ObjectId>
      value_;
};

struct Dictionary::Entry {
  Entry(std::string_view key, Object value) : key(key), value(std::move(value)) {}
  Entry(Name&& key, Object&& value) : key(std::move(key)), value(std::move(value)) {}

  Name key;
  Object value;
};

// A call that fails has changed nothing.
class Stream {
 public:
  // These set /Length.
  Stream(Dictionary dict, ByteVector content);
  Stream(Dictionary dict, std::string_view content);
  Stream(Dictionary dict, SharedBytes content);

  // The data as stored, still encoded. Valid until they are replaced.
  Bytes content() const { return content_.bytes(); }
  // Sets /Length. The filters stay, so `content` must be encoded for them.
  void set_content(ByteVector content);
  // The same for data that are not encoded: /Filter and /DecodeParms go.
  void set_plain_content(ByteVector content);

  // The names of /Filter in the order of decoding. They borrow from `dict`.
  Result<std::vector<std::string_view>> filters() const;
  // The decoded data, whether or not the stream has a /Filter. JPEG data stay encoded, and damaged
  // Flate, LZW or fax data give what precedes the damage.
  Result<ByteVector> get_plain_content() const;
  // The same, but DictKey without a /Filter.
  Result<ByteVector> decompressed_content() const;
  // Fails where those two would pass over damage and give only a part of the data.
  Result<> check_complete() const;
  // Stores the decoded data. DictKey without a /Filter; JPEG data are refused.
  Result<> decompress();
  // Deflates a stream without /Filter, if that makes the file smaller.
  void compress() { compress_with_level(9); }
  void compress_with_level(uint32_t level);

  friend bool operator==(const Stream& a, const Stream& b);

  Dictionary dict;
  // For callers of `compress` to consult.
  bool allows_compression = true;

 private:
  SharedBytes content_;
};

inline Dictionary::Dictionary() noexcept = default;
inline Dictionary::Dictionary(Dictionary&& other) noexcept = default;
inline Dictionary::~Dictionary() = default;

inline Object* Dictionary::find(std::string_view key) {
  return const_cast<Object*>(std::as_const(*this).find(key));
}
template <typename T>
const T* Dictionary::find(std::string_view key) const {
  const Object* value = find(key);
  return value ? value->get_if<T>() : nullptr;
}
template <typename T>
T* Dictionary::find(std::string_view key) {
  return const_cast<T*>(std::as_const(*this).find<T>(key));
}

inline size_t Dictionary::size() const { return entries_.size(); }
inline const Dictionary::Entry* Dictionary::begin() const { return entries_.data(); }
inline const Dictionary::Entry* Dictionary::end() const { return begin() + size(); }
inline Dictionary::Entry* Dictionary::begin() { return entries_.data(); }
inline Dictionary::Entry* Dictionary::end() { return begin() + size(); }

}  // namespace tavorine_morsane
