#pragma once

#include <memory>
#include <optional>

#include "base/support/once.h"
#include "draw/pdf-interpret/font/program.h"
#include "draw/pdf-interpret/warning.h"
#include "model/pdf-syntax/object/stream.h"

namespace pdf_interpret::font {

// A font file, which is decoded and parsed on first use. Safe to call from any thread.
class FontData {
 public:
  // An installed font. The bytes must outlive it. `face_index` chooses within a collection.
  explicit FontData(support::Bytes bytes, uint32_t face_index = 0)
      : bytes_(bytes), face_index_(face_index) {}
  explicit FontData(pdf_syntax::Stream embedded) : stream_(std::move(embedded)) {}

  // Null if the file is unusable. If it is too large to decode, every call tells `sink`.
  const FontProgram* program(const WarningSink& sink = ignore_warning) const;

  // Roughly what it holds once it is in use.
  size_t memory_size() const;

 private:
  struct Loaded {
    support::ByteVector decoded;
    std::optional<pdf_syntax::DecodeFailure> failure;
    std::unique_ptr<const FontProgram> program;
  };

  Loaded load() const;

  support::Bytes bytes_;
  uint32_t face_index_ = 0;
  std::optional<pdf_syntax::Stream> stream_;
  support::Once<Loaded> loaded_;
};

}  // namespace pdf_interpret::font
