// The dictionaries of streams: filters, and data that lie outside the file.
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/lookup.h"

namespace pdf_compliance::check {
namespace {

constexpr std::string_view kStreamRule = "6.1.7.1";

// Gathers the dictionaries of those objects that are streams, so the checks below see neither
// plain dictionaries nor stream data.
std::vector<Dict> stream_dicts(Context& ctx) {
  std::vector<Dict> dicts;
  for (const auto& [id, object] : ctx.objects()) {
    if (const Stream* stream = object.get_if<Stream>()) dicts.push_back(stream->dict());
  }
  return dicts;
}

// The short names count as well, so /Fl passes like /FlateDecode. LZW is in the list too, which is
// why the caller must test for it beforehand.
bool is_standard_filter(std::string_view name) {
  return is_one_of(name, {"FlateDecode", "Fl", "LZWDecode", "LZW", "ASCIIHexDecode", "AHx",
                          "ASCII85Decode", "A85", "RunLengthDecode", "RL", "CCITTFaxDecode", "CCF",
                          "DCTDecode", "DCT", "JBIG2Decode", "JPXDecode", "Crypt"});
}

// Only an indirect reference under JBIG2Globals counts. The answer is kept per dictionary, so a
// filter array that names JBIG2Decode twice costs one lookup.
bool has_jbig2_globals(Context& ctx, const Dict& stream) {
  return ctx.memo(identity(stream), [&] {
    return std::ranges::any_of(
        linked_dicts(ctx, stream, "DecodeParms"),
        [](const Dict& parameters) { return parameters.get_ref("JBIG2Globals").has_value(); });
  });
}

void check_single_filter(Context& ctx, std::string_view name, const Dict& stream) {
  const std::string_view rule = ctx.part() == 1 ? "6.1.10" : "6.1.8";
  if (name == "LZWDecode" || name == "LZW") {
    ctx.error(rule, "LZWDecode filter is forbidden in PDF/A");
  } else if (name == "JPXDecode" && ctx.part() == 1) {
    ctx.error("6.1.9", "JPXDecode (JPEG2000) forbidden in PDF/A-1");
  } else if (name == "JBIG2Decode" && has_jbig2_globals(ctx, stream)) {
    ctx.warning(rule, "JBIG2Decode with global segments");
  } else if (!is_standard_filter(name)) {
    ctx.error(ctx.part() == 2 || ctx.part() == 3 ? "6.1.7.2" : rule,
              "Non-standard stream filter /{}", display_name(name));
  }
}

}  // namespace

void check_stream_filters_cached(Context& ctx) {
  for (const Dict& stream : stream_dicts(ctx)) {
    if (const auto name = ctx.get<Name>(stream, "Filter")) {
      check_single_filter(ctx, *name, stream);
    } else if (const auto names = ctx.get<Array>(stream, "Filter")) {
      // Elements are judged one by one, so [/ASCIIHexDecode /LZWDecode] gives a single error, for
      // the second.
      for (const Name& element : names->iter<Name>()) check_single_filter(ctx, element, stream);
    }
  }
}

void check_stream_external_refs_cached(Context& ctx) {
  for (const Dict& stream : stream_dicts(ctx)) {
    for (const std::string_view key : {"FFilter", "FDecodeParms"}) {
      if (!stream.contains_key(key)) continue;
      ctx.error(kStreamRule, "Stream dictionary contains /{} key (external file reference)", key);
    }
    // A stream without a Type is reported too, since a missing name differs from EmbeddedFile.
    if (stream.contains_key("F") && ctx.get<Name>(stream, "Type") != "EmbeddedFile") {
      ctx.error(kStreamRule,
                "Stream dictionary contains /F file specification (external file reference)");
    }
  }
}

void check_stream_empty_keys_cached(Context& ctx) {
  for (const Dict& stream : stream_dicts(ctx)) {
    // Returning here limits the document to one such error, however many streams have the fault.
    if (stream.get_raw("")) return ctx.error(kStreamRule, "Stream dictionary contains empty key");
  }
}

}  // namespace pdf_compliance::check
