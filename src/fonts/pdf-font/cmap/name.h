#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <string_view>

namespace pdf_font::cmap {

// The predefined CMaps of ISO 32000-1, 9.7.5.2, and the four that map CIDs to Unicode. The built-in
// collection holds them in this order.
inline constexpr auto kPredefinedNames = std::to_array<std::string_view>({
    "83pv-RKSJ-H",
    "90ms-RKSJ-H",
    "90ms-RKSJ-V",
    "90msp-RKSJ-H",
    "90msp-RKSJ-V",
    "90pv-RKSJ-H",
    "Add-RKSJ-H",
    "Add-RKSJ-V",
    "Adobe-CNS1-UCS2",
    "Adobe-GB1-UCS2",
    "Adobe-Japan1-UCS2",
    "Adobe-Korea1-UCS2",
    "B5pc-H",
    "B5pc-V",
    "CNS-EUC-H",
    "CNS-EUC-V",
    "ETen-B5-H",
    "ETen-B5-V",
    "ETenms-B5-H",
    "ETenms-B5-V",
    "EUC-H",
    "EUC-V",
    "Ext-RKSJ-H",
    "Ext-RKSJ-V",
    "GB-EUC-H",
    "GB-EUC-V",
    "GBK-EUC-H",
    "GBK-EUC-V",
    "GBK2K-H",
    "GBK2K-V",
    "GBKp-EUC-H",
    "GBKp-EUC-V",
    "GBpc-EUC-H",
    "GBpc-EUC-V",
    "H",
    "HKscs-B5-H",
    "HKscs-B5-V",
    "Identity-H",
    "Identity-V",
    "KSC-EUC-H",
    "KSC-EUC-V",
    "KSCms-UHC-H",
    "KSCms-UHC-HW-H",
    "KSCms-UHC-HW-V",
    "KSCms-UHC-V",
    "KSCpc-EUC-H",
    "UniCNS-UCS2-H",
    "UniCNS-UCS2-V",
    "UniCNS-UTF16-H",
    "UniCNS-UTF16-V",
    "UniGB-UCS2-H",
    "UniGB-UCS2-V",
    "UniGB-UTF16-H",
    "UniGB-UTF16-V",
    "UniJIS-UCS2-H",
    "UniJIS-UCS2-HW-H",
    "UniJIS-UCS2-HW-V",
    "UniJIS-UCS2-V",
    "UniJIS-UTF16-H",
    "UniJIS-UTF16-V",
    "UniKS-UCS2-H",
    "UniKS-UCS2-V",
    "UniKS-UTF16-H",
    "UniKS-UTF16-V",
    "V",
});
static_assert(std::ranges::is_sorted(kPredefinedNames));

// The name of a CMap, recognised if it is a predefined one. Any other name stays borrowed.
class CMapName {
 public:
  // The number of every name that is not predefined.
  static constexpr size_t kOther = kPredefinedNames.size();

  // `name` has no leading slash.
  static constexpr CMapName from_bytes(std::string_view name) {
    const auto* found = std::ranges::lower_bound(kPredefinedNames, name);
    if (found == kPredefinedNames.end() || *found != name) return {name, kOther};
    return {*found, static_cast<size_t>(found - kPredefinedNames.begin())};
  }

  constexpr std::string_view text() const { return text_; }
  // The place in kPredefinedNames, or kOther.
  constexpr size_t number() const { return number_; }
  constexpr bool is_predefined() const { return number_ != kOther; }

  friend constexpr bool operator==(const CMapName&, const CMapName&) = default;

 private:
  constexpr CMapName(std::string_view text, size_t number) : text_(text), number_(number) {}

  std::string_view text_;
  size_t number_;
};

inline constexpr CMapName kIdentityH = CMapName::from_bytes("Identity-H");
inline constexpr CMapName kIdentityV = CMapName::from_bytes("Identity-V");

}  // namespace pdf_font::cmap
