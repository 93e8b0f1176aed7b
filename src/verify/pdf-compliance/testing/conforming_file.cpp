/*
 * Assembles the minimal documents that tests start from, and turns the issues found in them into
 * strings. The constructor adds the metadata and profile streams first and then refers to them
 * from the catalog entries, to which a test may append. The `findings` overloads lead either to a
 * single check on a fresh context or to a whole validation, and both end in `as_texts`.
 */
#include "verify/pdf-compliance/testing/conforming_file.h"

#include "model/pdf-syntax/testing/open.h"
#include "verify/pdf-compliance/check/context.h"
#include "verify/pdf-compliance/validate.h"

namespace pdf_compliance {
namespace {

// The binding follows the order of the fields in `ComplianceIssue`. Only warnings are marked, so
// an info reads like an error.
Findings as_texts(const std::vector<ComplianceIssue>& issues) {
  Findings texts;
  for (const auto& [rule, message, location, severity] : issues) {
    texts.push_back(fmt::format("{}{}: {}{}", severity == Severity::Warning ? "warning " : "", rule,
                                message, location ? " @ " + *location : ""));
  }
  return texts;
}

}  // namespace

// The 132 bytes are the 128 of an ICC header and a tag count of zero. `space` and `device_class`
// must have four characters each, hence "RGB " with a blank: any other length would shift the
// fields behind it.
std::string make_icc_profile(std::string_view space, std::string_view device_class,
                             int major_version) {
  std::string profile(132, '\0');
  // The size is a big-endian number in bytes 0 to 3. Setting the last byte is enough while it
  // stays below 256.
  profile[3] = static_cast<char>(profile.size());
  profile[8] = static_cast<char>(major_version);
  profile.replace(12, 4, device_class).replace(16, 4, space);
  return profile.replace(20, 4, "XYZ ").replace(36, 4, "acsp");
}

// Plain PDF/A-4 has no letter, and then the conformance attribute is left out rather than written
// empty.
std::string make_xmp_packet(PdfALevel level) {
  const std::string_view letter = conformance_of(level);
  return fmt::format(
      "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?>"
      "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
      "<rdf:Description rdf:about='' xmlns:pdfaid='http://www.aiim.org/pdfa/ns/id/'"
      " pdfaid:part='{}'{}/></rdf:RDF><?xpacket end='r'?>",
      part_of(level), letter.empty() ? "" : fmt::format(" pdfaid:conformance='{}'", letter));
}

ConformingFile::ConformingFile(PdfALevel level, Intent intent) : level_(level) {
  const int part = part_of(level);
  // Overwrites the three characters of the version that follow "%PDF-".
  header.replace(5, 3, part == 1 ? "1.4" : part == 4 ? "2.0" : "1.7");
  trailer_entries = fmt::format("/ID [<{0}> <{0}>] ", "00112233445566778899AABBCCDDEEFF");

  const int metadata = add_stream("/Type /Metadata /Subtype /XML", make_xmp_packet(level));
  catalog_entries = fmt::format("/Metadata {} ", fixtures::ref(metadata));
  if (intent != Intent::None) {
    catalog_entries += fmt::format("/OutputIntents [{}] ", add_output_intent(intent));
  }
  if (conformance_of(level) == "A") {
    catalog_entries += fmt::format("/MarkInfo << /Marked true >> /Lang (en) /StructTreeRoot {} ",
                                   fixtures::ref(add("<< /Type /StructTreeRoot >>")));
  }
}

// `Intent::None` would end up with the RGB profile here, so the constructor tests for it before
// calling.
std::string ConformingFile::add_output_intent(Intent intent) {
  const int profile = intent == Intent::Gray ? add_stream("/N 1", make_icc_profile("GRAY"))
                      : intent == Intent::Cmyk
                          ? add_stream("/N 4", make_icc_profile("CMYK", "prtr"))
                          : add_stream("/N 3", make_icc_profile("RGB "));
  return fmt::format(
      "<< /Type /OutputIntent /S /GTS_PDFA1 /OutputConditionIdentifier (Custom) "
      "/DestOutputProfile {} >>",
      fixtures::ref(profile));
}

Findings findings(check::Check check, std::string_view file, PdfALevel level) {
  // Declared before the context so that it outlives it.
  const pdf_syntax::Pdf pdf = pdf_syntax::open_pdf(file);
  check::Context ctx(pdf, level);
  check(ctx);
  return as_texts(ctx.take_issues());
}

Findings findings(check::Check check, const ConformingFile& file) {
  return findings(check, file.build(), file.level());
}

Findings findings(std::string_view file, PdfALevel level) {
  return as_texts(validate_pdfa(pdf_syntax::open_pdf(file), level).issues);
}

Findings findings(const ConformingFile& file) { return findings(file.build(), file.level()); }

}  // namespace pdf_compliance
