/*
 * Makes the streams that stand in for ToUnicode maps, and tells later readers what was behind
 * them. StubMaker adds either a stub for all codes of a map or a map of the texts still shown, and
 * files the text of each stubbed map under the id of its stub. map_behind_stub looks there first
 * and falls back on the marker.
 */
#include "edit/pdf-redact/stubs.h"

#include "edit/pdf-redact/tounicode.h"

namespace pdf_redact {
namespace {

constexpr std::string_view kStubMarker = "XfaRedactionStub";

ByteVector text_of(const Stream& map) {
  auto plain = map.get_plain_content();
  return plain ? *std::move(plain) : support::to_vector(map.content());
}

}  // namespace

// The marker alone proves nothing, since a map that carries it may still give real text, so the
// content is checked as well.
bool is_stub(const Lookup& to_unicode) {
  return to_unicode.stream() && to_unicode[kStubMarker].boolean() == true &&
         tounicode::is_safe_stub_cmap(support::as_text(text_of(*to_unicode.stream())));
}

std::optional<Object> map_behind_stub(const Lookup& font, const ReplacedMaps& replaced_maps) {
  const Lookup map = font["ToUnicode"];
  // This has to come before is_stub, which would answer Null for a stub whose map is still known.
  if (const auto replaced = replaced_maps.find(map.id().value_or(ObjectId()));
      replaced != replaced_maps.end()) {
    return replaced->second;
  }
  if (is_stub(map)) return Object();
  return std::nullopt;
}

Result<tounicode::TounicodeCodes> codes_of_map(const Lookup& font, std::string_view name) {
  const Stream* map = font["ToUnicode"].stream();
  if (!map) {
    return fail(
        RedactError::unsupported_to_unicode(name, "could not read /ToUnicode stream bytes"));
  }
  const auto kind =
      font["DescendantFonts"] ? tounicode::FontKind::Composite : tounicode::FontKind::Simple;
  return tounicode::extract_tounicode_codes(support::as_text(text_of(*map)), kind, name);
}

Result<std::optional<ObjectId>> StubMaker::map_for(const Lookup& font, std::string_view name) {
  const Lookup to_unicode = font["ToUnicode"];
  const Stream* map = to_unicode.stream();
  const auto* shown = shown_texts_.of(font);
  // Only stubs are shared between fonts with the same map. Shown texts belong to one font, so
  // their maps are built anew.
  if (const auto known = stubs_.find(map); !shown && known != stubs_.end()) return known->second;

  TRY_ASSIGN(const auto codes, codes_of_map(font, name));
  const auto add = [&](const std::string& cmap, Dictionary entries) {
    return document_.add_object(
        pdf_manip::content_editor::compressed_stream(std::move(entries), support::to_vector(cmap)));
  };
  if (codes.codes.empty() || (shown && shown->empty())) return std::nullopt;
  if (shown) return add(tounicode::build_cmap(*shown), {});

  const ObjectId stub = add(tounicode::build_stub_cmap(codes), {{kStubMarker, true}});
  stubs_.emplace(map, stub);

  // Without references, as what they lead to is about to be deleted.
  Dictionary entries;
  if (const auto base = to_unicode["UseCMap"].name()) entries.set("UseCMap", Name(*base));
  // The entries name no filter, since text_of gives the decoded content where it can.
  replaced_maps_.emplace(stub, Stream(std::move(entries), text_of(*map)));
  return stub;
}

}  // namespace pdf_redact
