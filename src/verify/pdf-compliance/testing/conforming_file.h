// Small files that conform to PDF/A until a test spoils them, and the findings on them as text.
#pragma once

#include <string>
#include <vector>

#include "base/fixtures/pdf_builder.h"
#include "verify/pdf-compliance/level.h"

namespace pdf_compliance {
namespace check {
class Context;
}

// An ICC profile that consists of a header and an empty tag table. `space` is as "RGB ".
std::string make_icc_profile(std::string_view space, std::string_view device_class = "mntr",
                             int major_version = 2);

// A packet that declares the level.
std::string make_xmp_packet(PdfALevel level);

// Has the header, identifier, metadata and output intent that its level asks for, and at the A
// levels an empty structure tree; but no page yet. Append to `catalog_entries`: of equal keys the
// last counts.
class ConformingFile : public fixtures::PdfBuilder {
 public:
  enum class Intent { None, Gray, Rgb, Cmyk };

  explicit ConformingFile(PdfALevel level, Intent intent = Intent::Rgb);

  PdfALevel level() const { return level_; }
  // Adds a profile, and returns the text of an output intent that refers to it.
  std::string add_output_intent(Intent intent);

 private:
  PdfALevel level_;
};

// Each reads "6.1.2: Message", followed by " @ page 1" if it has a location, and preceded by
// "warning " if it is one.
using Findings = std::vector<std::string>;

// Of one check, whatever its gate, under the rule identifiers that it emits.
Findings findings(void (*check)(check::Context&), std::string_view file, PdfALevel level);
Findings findings(void (*check)(check::Context&), const ConformingFile& file);
// Of a whole validation, under the clauses of the level.
Findings findings(std::string_view file, PdfALevel level);
Findings findings(const ConformingFile& file);

}  // namespace pdf_compliance
