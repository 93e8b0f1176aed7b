/*
 * Assembles minimal ICC profiles as byte strings for tests. The small helpers encode numbers,
 * fixed-point triples and curves, and typed puts the type signature before the data of a tag. The
 * public functions choose the tags, and profile lays out header, tag table and data in that order.
 */
#include "draw/pdf-interpret/testing/icc_profiles.h"

#include <cmath>
#include <vector>

#include "base/support/bytes.h"

namespace pdf_interpret {
namespace {

constexpr std::array<double, 3> kD50 = {0.9642, 1, 0.8249};

template <typename T>
std::string number(double value) {
  support::ByteVector bytes;
  support::append_big_endian(bytes, static_cast<T>(std::lround(value)));
  return std::string(support::as_text(bytes));
}

// Sixteen bits follow the binary point: 0.9642 becomes 63190, or 0000F6D6.
std::string fixed(const std::array<double, 3>& values) {
  std::string bytes;
  for (const double value : values) bytes += number<int32_t>(value * 65536);
  return bytes;
}

std::string typed(std::string type, const std::string& data) { return type.append(4, '\0') + data; }

std::string curve(double gamma) {
  // A count of one means that a gamma follows, in 1/256 units: 2.2 is stored as 563. The last two
  // bytes pad the tag to a multiple of four, which keeps the next tag aligned.
  return typed("curv", number<uint32_t>(1) + number<uint16_t>(gamma * 256) + number<uint16_t>(0));
}

// `kind` is the device class, the data space and the connection space.
std::string profile(std::string_view kind, std::vector<std::pair<std::string, std::string>> tags) {
  tags.emplace_back("wtpt", typed("XYZ ", fixed(kD50)));
  std::string start = std::string(128, '\0') + number<uint32_t>(tags.size());
  // The data starts after the 128-byte header, the four-byte tag count and twelve bytes for each
  // tag, so at 156 for two tags.
  const size_t data_offset = start.size() + 12 * tags.size();
  std::string data;
  for (const auto& [signature, tag] : tags) {
    start += signature + number<uint32_t>(data_offset + data.size()) + number<uint32_t>(tag.size());
    data += tag;
  }
  start.replace(0, 4, number<uint32_t>(data_offset + data.size()));
  // Replaces 16 bytes with 16, so `kind` must have exactly twelve characters or every later offset
  // shifts.
  start.replace(8, 16, number<uint32_t>(0x02100000).append(kind));
  start.replace(36, 4, "acsp");
  start.replace(68, 12, fixed(kD50));
  return start + data;
}

}  // namespace

std::string rgb_profile(double gamma, const Primaries& primaries) {
  return profile("mntrRGB XYZ ", {{"rXYZ", typed("XYZ ", fixed(primaries[0]))},
                                  {"gXYZ", typed("XYZ ", fixed(primaries[1]))},
                                  {"bXYZ", typed("XYZ ", fixed(primaries[2]))},
                                  {"rTRC", curve(gamma)},
                                  {"gTRC", curve(gamma)},
                                  {"bTRC", curve(gamma)}});
}

std::string gray_profile(double gamma) { return profile("mntrGRAYXYZ ", {{"kTRC", curve(gamma)}}); }

std::string lab_profile() {
  // A table of two points on each axis that changes nothing.
  const std::string ramp = number<uint16_t>(0) + number<uint16_t>(65535);
  std::string table = number<uint32_t>(0x03030200) + fixed({1, 0, 0}) + fixed({0, 1, 0}) +
                      fixed({0, 0, 1}) + number<uint32_t>(0x00020002) + ramp + ramp + ramp;
  for (int corner = 0; corner < 8; ++corner) {
    // The first axis varies slowest: corner 5 is binary 101 and gives 65535, 0, 65535, its own
    // position.
    for (const int axis : {4, 2, 1}) table += number<uint16_t>((corner & axis) != 0 ? 65535 : 0);
  }
  return profile("spacLab Lab ", {{"A2B0", typed("mft2", table + ramp + ramp + ramp)}});
}

}  // namespace pdf_interpret
