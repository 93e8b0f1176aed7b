// ICC profiles, read as plain bytes: a colour engine would refuse those that are to be reported.
#pragma once

#include "verify/pdf-compliance/check/context.h"

namespace pdf_compliance::check {

inline constexpr size_t kIccHeaderSize = 128;

// The start of a profile's header (ICC.1, 7.2). A field is absent if the data end before it does.
struct IccHeader {
  size_t data_size = 0;
  std::optional<uint32_t> declared_size;
  std::optional<int> major_version;
  std::optional<std::string> device_class;
  std::optional<std::string> color_space;

  // Only displays and printers can be the target of an output intent.
  bool has_invalid_output_class() const {
    return device_class && device_class != "mntr" && device_class != "prtr";
  }
};

// Nothing if the stream does not decode.
const std::optional<IccHeader>& icc_header(Context& ctx, const Stream& profile);

// For the signature of a colour space: nothing if there is no such space, and 0 if its number of
// components is not to be compared with N.
std::optional<int> icc_component_count(std::string_view signature);

// The profile of an ICCBased colour space.
std::optional<Stream> icc_based_profile(Context& ctx, const Array& space);

bool output_intent_has_invalid_device_class(Context& ctx);

}  // namespace pdf_compliance::check
