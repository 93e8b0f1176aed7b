#include "edit/pdf-redact/scrub/metadata.h"

#include <algorithm>

#include "edit/pdf-redact/plan/annotation_texts.h"
#include "edit/pdf-redact/scrub/jpeg_notes.h"
#include "edit/pdf-redact/scrub/private_data.h"
#include "edit/pdf-redact/visits.h"

namespace pdf_redact {
namespace {

constexpr std::string_view kXmpPacket =
    R"(<?xpacket begin="" id="W5M0MpCehiHzreSzNTczkc9d"?>
<x:xmpmeta xmlns:x="adobe:ns:meta/">
  <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
    <rdf:Description rdf:about="" xmlns:pdf="http://ns.adobe.com/pdf/1.3/">
      <pdf:Producer>tavorine</pdf:Producer>
    </rdf:Description>
  </rdf:RDF>
</x:xmpmeta>
<?xpacket end="w"?>)";
static_assert(kXmpPacket.size() == 344);

// Not by /Type, which is optional. Resources can have such names too, but none that stands for a
// name. What only a bookmark names may have no /P, and the /Info of an output intent is a string.
bool is_structure_element(const Lookup& object) {
  return object["S"].name() && (object["P"].dict() || object["Info"].dict());
}

// Whether it has an entry of ISO 32000-2, 14.3.3, and leads nowhere else, unlike a bookmark.
bool is_information(const Lookup& object) {
  constexpr std::string_view kKeys[] = {"Author",  "CreationDate", "Creator", "Keywords",
                                        "ModDate", "Producer",     "Subject", "Title"};
  if (!object.dict() || object.stream()) return false;
  bool has_any = false;
  for (const auto& entry : *object.dict()) {
    const Lookup value = object[entry.key.view()];
    if (value.dict() || value.array()) return false;
    has_any |= std::ranges::count(kKeys, entry.key.view()) != 0;
  }
  return has_any;
}

// Those of a mailing tell who gets each letter.
void scrub_document_parts(Document& document) {
  std::vector<ObjectId> parts;
  Visits visits;
  const auto add = [&](const Lookup& part) {
    if (part.id() && visits.is_new(part)) parts.push_back(*part.id());
  };
  add(document.lookup_catalog()["DPartRoot"]["DPartRootNode"]);
  // NOLINTNEXTLINE(modernize-loop-convert): the list grows meanwhile.
  for (size_t i = 0; i < parts.size(); ++i) {
    const Lookup part = document.lookup(parts[i]);
    for (const Lookup& group : visits.new_elements(part["DParts"])) {
      for (const Lookup& inner : visits.new_elements(group)) add(inner);
    }
    drop_private_data(document, part, Keeper::DocumentPart);
  }
}

}  // namespace

void scrub_document_metadata(Document& document) {
  // A damaged file can name it in other places too, or something else here.
  const Lookup information = document.lookup(document.trailer)["Info"];
  if (is_information(information)) document.to_change(information) = Dictionary();
  drop_private_data(document, document.lookup(document.trailer), Keeper::Trailer);
  drop_private_data(document, document.lookup_catalog(), Keeper::Catalog);
  // The titles and addresses of pages that were captured from the web.
  drop(document, document.lookup_catalog()["Names"], {"IDS", "URLS"});
  // An XFA form keeps all values a second time. A dynamic one has nothing else to show.
  if (document.lookup_catalog()["NeedsRendering"].boolean() != true) {
    drop(document, document.lookup_catalog()["AcroForm"], {"XFA"});
  }
  // What one page keeps for an application can hold the text of them all, and the copy that some
  // make of each comment an author whom it no longer names.
  Visits visits;
  for (const ObjectId id : document.page_ids()) {
    const Lookup page = document.lookup(id);
    drop_private_data(document, page, Keeper::Page);
    for (const Lookup& annotation : visits.new_elements(page["Annots"])) {
      if (is_comment(annotation)) drop_private_data(document, annotation, Keeper::Annotation);
    }
  }
  scrub_document_parts(document);
  // So can what a form or an image keeps: a footer's often tells the header too. Some scans have
  // their text among the resources of the page, and a joined file the metadata of its parts in the
  // structure. A placed picture has its own, often with a thumbnail, in the properties of marked
  // content.
  const auto packet_id = document.lookup_catalog()["Metadata"].id();
  for (const auto& [id, object] : document.objects()) {
    if (!object.dict_or_stream_dict()) continue;
    const Lookup keeper = document.lookup(id);
    drop_private_data(document, keeper["Resources"], Keeper::Resources);
    // Some packets have no /Type.
    const bool is_packet = keeper["Type"].name() == "Metadata" ||
                           (id == packet_id && keeper["Subtype"].name() == "XML");
    if (keeper.stream() && is_packet) {
      document.get_stream_mut(id).value()->set_plain_content(support::to_vector(kXmpPacket));
    }
    if (keeper.stream()) {
      drop_private_data(document, keeper, Keeper::Stream);
      drop_jpeg_notes(document, keeper);
    } else if (is_structure_element(keeper)) {
      drop_private_data(document, keeper, Keeper::StructureElement);
    }
  }

  // What the catalog names for its old packet can be the content of a page.
  if (const auto catalog = document.catalog_mut()) {
    Stream packet({{"Type", "Metadata"}, {"Subtype", "XML"}}, kXmpPacket);
    (*catalog)->set("Metadata", document.add_object(std::move(packet)));
  }
}

}  // namespace pdf_redact
