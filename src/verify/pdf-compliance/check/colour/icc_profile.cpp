/*
 * Reads the leading fields of an ICC profile from its decoded bytes and maps colour space
 * signatures to component counts. A header is parsed once per stream identity and then comes from
 * the context's memo, which also remembers a failure to decode. For an ICCBased array, the profile
 * is the stream in its second element.
 */
#include "verify/pdf-compliance/check/colour/icc_profile.h"

#include "verify/pdf-compliance/check/colour/spaces.h"
#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {
namespace {

IccHeader read_header(Bytes data) {
  IccHeader header;
  header.data_size = data.size();
  // Each test asks for a whole field and the limits rise, so a later field implies the earlier
  // ones: 14 bytes give a size and a version, but no class.
  if (data.size() >= 4) header.declared_size = support::load_big_endian<uint32_t>(data.data());
  if (data.size() >= 12) header.major_version = data[8];
  if (data.size() >= 16) header.device_class = support::as_text(data.subspan(12, 4));
  if (data.size() >= 20) header.color_space = support::as_text(data.subspan(16, 4));
  return header;
}

}  // namespace

const std::optional<IccHeader>& icc_header(Context& ctx, const Stream& profile) {
  return ctx.memo(identity(profile), [&] {
    const auto data = ctx.decoded(profile);
    return data ? std::optional(read_header(*data)) : std::nullopt;
  });
}

std::optional<int> icc_component_count(std::string_view signature) {
  if (signature == "GRAY") return 1;
  if (signature == "CMYK") return 4;
  if (signature == "ACLR") return 10;
  if (is_one_of(signature,
                {"RGB ", "Lab ", "XYZ ", "Luv ", "YCbr", "Yxy ", "HSV ", "HLS ", "CMY "})) {
    return 3;
  }
  if (is_one_of(signature, {"BCLR", "CCLR", "DCLR", "ECLR", "FCLR", "ncl "})) return 0;
  // The digit is the count, so "6CLR" gives 6, while "1CLR" is unknown.
  if (signature.ends_with("CLR") && signature[0] >= '2' && signature[0] <= '9') {
    return signature[0] - '0';
  }
  return std::nullopt;
}

std::optional<Stream> icc_based_profile(Context& ctx, const Array& space) {
  if (family_of(space) != "ICCBased") return std::nullopt;
  return element<Stream>(ctx, space, 1);
}

}  // namespace pdf_compliance::check
