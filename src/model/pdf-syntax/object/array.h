#pragma once

#include <iterator>
#include <vector>

#include "base/support/work.h"
#include "model/pdf-syntax/object/number.h"
#include "model/pdf-syntax/object/ref.h"

namespace pdf_syntax {

class Object;

// Passes over null or an unreadable word where a number is due.
bool skip_lost_number(Reader& reader);

// One value of an array, as `read_resolved` gives it. But a lost number counts as 0, so that the
// others keep their places.
template <typename T>
std::optional<T> read_element(Reader& reader, const ReaderContext& context) {
  const size_t start = reader.position();
  auto value = read_resolved<T>(reader, context);
  if constexpr (Numeric<T>) {
    if (!value && reader.position() == start && skip_lost_number(reader)) return T();
  }
  return value;
}

// Walks an array, reading each element as the type asked for at that step.
class FlexArrayIter {
 public:
  FlexArrayIter(Bytes elements, ReaderContext context)
      : reader_(elements), context_(std::move(context)) {
    reader_.skip_to_value();
  }

  // The next element, resolved. A direct element that is no T stays, so that another type can be
  // tried; a reference is consumed even if it gives nothing.
  template <typename T>
  std::optional<T> next() {
    return at_end() ? std::nullopt : finish_step(read_element<T>(reader_, context_));
  }
  // The next element as it is written.
  template <typename T = Object>
  std::optional<MaybeRef<T>> next_raw() {
    return at_end() ? std::nullopt : finish_step(MaybeRef<T>::read(reader_, context_));
  }
  // The next element that is a T. Those before it are passed over.
  template <typename T>
  std::optional<T> find_next() {
    while (!at_end()) {
      const size_t start = reader_.position();
      if (auto value = next<T>()) return value;
      if (reader_.position() == start) skip();
    }
    return std::nullopt;
  }

  bool at_end() const { return reader_.at_end(); }
  // Passes over one element, whatever it is. False at the end.
  bool skip();

 private:
  template <typename T>
  std::optional<T> finish_step(std::optional<T>&& value) {
    constexpr uint64_t kWorkPerElement = 40;
    support::spend_work(kWorkPerElement);
    reader_.skip_to_value();
    return std::move(value);
  }

  Reader reader_;
  ReaderContext context_;
};

// Walks an array, taking every element by the same step of FlexArrayIter. As a range it ends at the
// first step that gives nothing. It does not refer to the Array, which may be a temporary.
template <typename T, std::optional<T> (FlexArrayIter::*Step)()>
class ArrayWalker {
 public:
  class Iterator {
   public:
    using value_type = T;
    using difference_type = std::ptrdiff_t;

    explicit Iterator(FlexArrayIter elements)
        : elements_(std::move(elements)), current_((elements_.*Step)()) {}

    const T& operator*() const { return *current_; }
    const T* operator->() const { return &*current_; }
    Iterator& operator++() {
      current_ = (elements_.*Step)();
      return *this;
    }
    void operator++(int) { ++*this; }
    bool operator==(std::default_sentinel_t) const { return !current_; }

   private:
    FlexArrayIter elements_;
    std::optional<T> current_;
  };

  explicit ArrayWalker(FlexArrayIter elements) : elements_(std::move(elements)) {}

  std::optional<T> next() { return (elements_.*Step)(); }
  bool at_end() const { return elements_.at_end(); }
  bool skip() { return elements_.skip(); }

  // The elements that `next` has not taken yet.
  Iterator begin() const { return Iterator(elements_); }
  std::default_sentinel_t end() const { return {}; }

  template <typename List = std::vector<T>>
  List collect() {
    List values;
    while (auto value = next()) {
      // What is no number comes with a context and a record of its own.
      constexpr size_t kBytesPerValue = std::is_arithmetic_v<T> ? sizeof(T) : 512;
      support::spend_memory(kBytesPerValue);
      values.push_back(*std::move(value));
    }
    return values;
  }

 private:
  FlexArrayIter elements_;
};

template <typename T>
using ResolvedArrayIter = ArrayWalker<T, &FlexArrayIter::next<T>>;
template <typename T>
using FilteredArrayIter = ArrayWalker<T, &FlexArrayIter::find_next<T>>;
template <typename T>
using RawArrayIter = ArrayWalker<MaybeRef<T>, &FlexArrayIter::next_raw<T>>;

// An array: the text between its brackets, which every walk parses anew.
//
//   for (const Dict& kid : kids.iter<Dict>()) ...
//
// It borrows the bytes it was read from, and must not outlive them or its document. Immutable,
// cheap to copy, and safe to use from any thread.
class Array {
 public:
  // The empty array.
  Array() = default;

  static std::optional<Array> read(Reader& reader, const ReaderContext& context);
  static bool skip(Reader& reader, bool in_content_stream = false);

  // The elements, resolved, up to the first that is no T. A pair or tuple takes several at a time.
  template <typename T = Object>
  ResolvedArrayIter<T> iter() const {
    return ResolvedArrayIter<T>(flex_iter());
  }
  // All elements that are a T, resolved, whatever lies between them.
  template <typename T = Object>
  FilteredArrayIter<T> filter() const {
    return FilteredArrayIter<T>(flex_iter());
  }
  // The elements as written, each a MaybeRef<T>.
  template <typename T = Object>
  RawArrayIter<T> raw_iter() const {
    return RawArrayIter<T>(flex_iter());
  }
  FlexArrayIter flex_iter() const { return {elements_, context_}; }

  template <typename T = Object>
  std::vector<T> to_vector() const {
    return iter<T>().collect();
  }

  // These two walk the array: do not loop over an index.
  template <typename T = Object>
  std::optional<T> get(size_t index) const {
    FlexArrayIter elements = flex_iter();
    while (index > 0 && elements.skip()) --index;
    return elements.next<T>();
  }
  size_t count() const;

  bool empty() const { return flex_iter().at_end(); }
  // Without the brackets.
  Bytes raw_text() const { return elements_; }
  const ReaderContext& context() const { return context_; }

 private:
  Array(Bytes elements, ReaderContext context)
      : elements_(elements), context_(std::move(context)) {}

  Bytes elements_;
  ReaderContext context_;
};

}  // namespace pdf_syntax
