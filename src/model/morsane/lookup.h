#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/morsane/object.h"

namespace tavorine_morsane {

// An object of a document with references followed, or nothing. Whatever is missing, dangling, null
// or of another type leads to nothing, so a path is checked once, at its end:
//
//   const Lookup font = document.lookup(page).inherited("Resources")["Font"]["F1"];
//   if (font["Subtype"].name() == "Type0") ...
//
// A cheap value that borrows: it and its results last until the objects on its path are changed.
class Lookup {
 public:
  Lookup() = default;
  // `object` may be null, and need not belong to the document.
  Lookup(const Document& document, const Object* object);
  Lookup(const Document& document, const Dictionary& dict) : document_(&document), dict_(&dict) {}

  explicit operator bool() const { return object_ || dict_; }
  // The indirect object reached, if this step went through a reference.
  std::optional<ObjectId> id() const { return is_direct_ ? std::nullopt : holder_; }
  // The indirect object that this is or lies in, if the path went through one.
  std::optional<ObjectId> holder() const { return holder_; }

  // An entry of a dictionary, or of a stream's dictionary.
  Lookup operator[](std::string_view key) const;
  // The same from the nearest dictionary along the /Parent chain that has it: for the attributes of
  // pages and of form fields.
  Lookup inherited(std::string_view key) const;

  // The elements of an array; anything else has none.
  size_t size() const { return array() ? array()->size() : 0; }
  Lookup at(size_t index) const;
  std::vector<Lookup> elements() const;
  // The elements of an array, and anything else as it is: for entries that may hold one or several.
  std::vector<Lookup> each() const { return array() ? elements() : std::vector{*this}; }

  // Null for a lookup made from a bare Dictionary.
  const Object* object() const { return object_; }
  // That of a stream too.
  const Dictionary* dict() const { return dict_; }
  const Array* array() const { return get_if<Array>(); }
  const Stream* stream() const { return get_if<Stream>(); }

  std::optional<bool> boolean() const;
  std::optional<int64_t> integer() const;
  // An integer or a real.
  std::optional<double> number() const { return object_ ? object_->number() : std::nullopt; }
  std::optional<std::string_view> name() const;
  // The bytes of a string, and a text string as UTF-8.
  std::optional<std::string_view> string() const;
  std::optional<std::string> text() const;

  // An array that holds numbers only.
  std::optional<std::vector<double>> numbers() const;
  // From the first four and the first six elements. The rectangle is normalised.
  std::optional<geometry::Rect> rect() const;
  std::optional<geometry::Affine> matrix() const;

 private:
  Lookup inside(const Object* value) const;

  template <typename T>
  const T* get_if() const {
    return object_ ? object_->get_if<T>() : nullptr;
  }

  const Document* document_ = nullptr;
  const Object* object_ = nullptr;
  const Dictionary* dict_ = nullptr;
  std::optional<ObjectId> holder_;
  bool is_direct_ = false;
};

}  // namespace tavorine_morsane
