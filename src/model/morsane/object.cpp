/*
 * Implements the parts of the value types that need Stream to be complete, the checked accessors,
 * and the upkeep of a stream's /Length. The accessors share one helper that either returns a
 * pointer into the object or an error naming the expected and the actual kind. Copies of objects
 * are charged to a memory budget, while moves are free. Stream constructors all end in the one
 * that takes shared bytes, and replacing content sets /Length again.
 */
#include "model/morsane/object.h"

#include <algorithm>

#include "base/support/enum_table.h"
#include "base/support/work.h"

namespace tavorine_morsane {
namespace {

// A new kind must go into the enum, the variant in Object and this table, at the same position in
// the first two, because the variant's index is cast to ObjectKind.
constexpr support::EnumTable<ObjectKind, std::string_view> kKindNames = {
    {{ObjectKind::Null, "Null"},
     {ObjectKind::Boolean, "Boolean"},
     {ObjectKind::Integer, "Integer"},
     {ObjectKind::Real, "Real"},
     {ObjectKind::Name, "Name"},
     {ObjectKind::String, "String"},
     {ObjectKind::Array, "Array"},
     {ObjectKind::Dictionary, "Dictionary"},
     {ObjectKind::Stream, "Stream"},
     {ObjectKind::Reference, "Reference"}}};

// A pointer to the T in `object`, as constant as that is.
template <typename T, typename AnyObject>
auto require(AnyObject& object, ObjectKind kind) -> Result<decltype(object.template get_if<T>())> {
  if (auto* value = object.template get_if<T>()) return value;
  return fail(Error(Error::ObjectType, kKindNames[kind], object.kind_name()));
}

// Returns a copy, so it suits small values; the accessors for names, strings and containers hand
// out views or pointers into the object instead.
template <typename T>
Result<T> require_value(const Object& object, ObjectKind kind) {
  TRY_ASSIGN(const T* value, require<T>(object, kind));
  return *value;
}

}  // namespace

// The box and its deleter are defined here because Stream is still incomplete where Object
// declares them.
Object::BoxedStream::BoxedStream(Stream value) : stream(new Stream(std::move(value))) {}
// Copies the dictionary but shares the bytes. A box that has been moved from holds null and must
// not be copied or compared.
Object::BoxedStream::BoxedStream(const BoxedStream& other) : BoxedStream(*other.stream) {}
void Object::BoxedStream::Deleter::operator()(Stream* stream) const { delete stream; }
bool Object::BoxedStream::operator==(const BoxedStream& other) const {
  return *stream == *other.stream;
}

Object::Object(Stream stream) : value_(BoxedStream(std::move(stream))) {}
// The coordinates pass through the floating-point constructor, so they are kept as floats.
Object::Object(const geometry::Rect& rect) : Object(Array{rect.x0, rect.y0, rect.x1, rect.y1}) {}
Object::Object(const geometry::Affine& matrix)
    : Object(Array{matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f}) {}
// What many objects share or inherit may be copied for each of them.
Object::Object(const Object& other) : value_(other.value_) {
  // Only this object's own size is counted, since the elements of an array are copied by this same
  // constructor and charge for themselves. Copying an array of 3 integers thus charges four times
  // the size of an Object.
  size_t size = sizeof *this;
  if (const auto* name = get_if<Name>()) size += name->size();
  if (const auto* string = get_if<String>()) size += string->size();
  support::spend_memory(size);
}

// Taking `other` by value means that the new value stands on its own before the old one is
// destroyed. That is what allows replacing an array with one of its own elements. A copy that
// throws does so before this object is touched.
Object& Object::operator=(Object other) noexcept {
  value_ = std::move(other.value_);
  return *this;
}

std::string_view Object::kind_name() const {
  // This catches a missing alternative but not a changed order.
  static_assert(std::variant_size_v<decltype(value_)> == kKindNames.kSize);
  return kKindNames[static_cast<ObjectKind>(value_.index())];
}

const Dictionary* Object::dict_or_stream_dict() const {
  const Stream* stream = get_if<Stream>();
  return stream ? &stream->dict : get_if<Dictionary>();
}

Dictionary* Object::dict_or_stream_dict() {
  // The cast is sound because this overload runs only on an object that is not const.
  return const_cast<Dictionary*>(std::as_const(*this).dict_or_stream_dict());
}

Result<int64_t> Object::as_integer() const {
  // There is no conversion: a real such as 1.0 fails here, whereas `number()` accepts both.
  return require_value<int64_t>(*this, ObjectKind::Integer);
}
Result<ObjectId> Object::as_reference() const {
  return require_value<ObjectId>(*this, ObjectKind::Reference);
}

Result<std::string_view> Object::as_name() const {
  TRY_ASSIGN(const Name* name, require<Name>(*this, ObjectKind::Name));
  // The view points into this object and must not outlive it.
  return name->view();
}

Result<std::string_view> Object::as_str() const {
  TRY_ASSIGN(const String* string, require<String>(*this, ObjectKind::String));
  return string->view();
}

Result<const Array*> Object::as_array() const { return require<Array>(*this, ObjectKind::Array); }
Result<Array*> Object::as_array() { return require<Array>(*this, ObjectKind::Array); }
Result<const Dictionary*> Object::as_dict() const {
  return require<Dictionary>(*this, ObjectKind::Dictionary);
}
Result<Dictionary*> Object::as_dict() { return require<Dictionary>(*this, ObjectKind::Dictionary); }
Result<const Stream*> Object::as_stream() const {
  return require<Stream>(*this, ObjectKind::Stream);
}
Result<Stream*> Object::as_stream() { return require<Stream>(*this, ObjectKind::Stream); }

Result<std::string_view> Object::type_name() const {
  // A dictionary without /Type is left to get_type; the error below is only for values that have
  // no dictionary at all.
  if (const Dictionary* dict = dict_or_stream_dict()) return dict->get_type();
  return fail(Error(Error::ObjectType, "Dictionary or Stream", kind_name()));
}

bool operator==(const Object& a, const Object& b) { return a.value_ == b.value_; }

Stream::Stream(Dictionary dict, ByteVector content)
    : Stream(std::move(dict), SharedBytes(std::move(content))) {}

Stream::Stream(Dictionary dict, std::string_view content)
    : Stream(std::move(dict), support::to_vector(content)) {}

Stream::Stream(Dictionary dict, SharedBytes content)
    : dict(std::move(dict)), content_(std::move(content)) {
  // `this->` is needed, as the parameter of the same name has been moved from. Any /Length that
  // the caller gave is overwritten.
  this->dict.set("Length", content_.bytes().size());
}

void Stream::set_content(ByteVector content) {
  // The size has to be read before `content` is moved away, or /Length would no longer match the
  // data.
  dict.set("Length", content.size());
  content_ = SharedBytes(std::move(content));
}

void Stream::set_plain_content(ByteVector content) {
  // A /Filter left in place would make readers decode bytes that are not encoded.
  dict.remove("DecodeParms");
  dict.remove("Filter");
  set_content(std::move(content));
}

bool operator==(const Stream& a, const Stream& b) {
  // The stored bytes are compared, so the same data under different filters are unequal. They come
  // last because they are the costliest to compare.
  return a.allows_compression == b.allows_compression && a.dict == b.dict &&
         std::ranges::equal(a.content(), b.content());
}

}  // namespace tavorine_morsane
