#include "edit/pdf-redact/scrub/metadata.h"

#include <ranges>

#include "edit/pdf-forms/tree.h"
#include "edit/pdf-redact/plan/annotation_texts.h"
#include "edit/pdf-redact/scrub/private_data.h"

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
// name.
bool is_structure_element(const Lookup& object) { return object["S"].name() && object["P"].dict(); }

void drop(Document& document, const Lookup& from, std::initializer_list<std::string_view> keys) {
  if (!from.dict()) return;
  Dictionary& dict = document.to_change(from);
  for (const std::string_view key : keys) dict.remove(key);
}

// Those of a mailing tell who gets each letter.
void scrub_document_parts(Document& document) {
  std::vector<ObjectId> parts;
  std::unordered_set<ObjectId> seen;
  const auto add = [&](const Lookup& part) {
    if (part.id() && seen.insert(*part.id()).second) parts.push_back(*part.id());
  };
  add(document.lookup_catalog()["DPartRoot"]["DPartRootNode"]);
  for (size_t i = 0; i < parts.size(); ++i) {
    const Lookup part = document.lookup(parts[i]);
    for (const Lookup& group : part["DParts"].elements()) {
      for (const Lookup& inner : group.elements()) add(inner);
    }
    drop_private_data(document, part, Keeper::DocumentPart);
  }
}

// What an entry of a structure element's /K stands for, unless it is an element itself.
std::optional<ContentItem> content_item(const Lookup& kid, const Lookup& page) {
  if (const auto mcid = kid.integer()) return ContentItem::sequence(page, *mcid);
  if (kid["Obj"]) return ContentItem::whole(kid["Obj"]);
  const auto mcid = kid["MCID"].integer();
  if (!mcid) return std::nullopt;
  return ContentItem::sequence(kid["Stm"] ? kid["Stm"] : kid["Pg"] ? kid["Pg"] : page, *mcid);
}

}  // namespace

void scrub_document_metadata(Document& document) {
  drop_private_data(document, document.lookup(document.trailer), Keeper::Trailer);
  drop_private_data(document, document.lookup_catalog(), Keeper::Catalog);
  // What one page keeps for an application can hold the text of them all.
  for (const ObjectId page : document.page_ids()) {
    drop_private_data(document, document.lookup(page), Keeper::Page);
  }
  scrub_document_parts(document);
  // So can what a form or an image keeps: a footer's often tells the header too. Some scans have
  // their text among the resources of the page, and a joined file the metadata of its parts in the
  // structure. A placed picture has its own, often with a thumbnail, in the properties of marked
  // content.
  for (const auto& [id, object] : document.objects()) {
    if (!object.dict_or_stream_dict()) continue;
    const Lookup keeper = document.lookup(id);
    drop_private_data(document, keeper["Resources"], Keeper::Resources);
    if (keeper.stream() && keeper["Type"].name() == "Metadata") {
      document.get_stream_mut(id).value()->set_plain_content(support::to_vector(kXmpPacket));
    }
    if (keeper.stream()) {
      drop_private_data(document, keeper, Keeper::Stream);
    } else if (is_structure_element(keeper)) {
      drop_private_data(document, keeper, Keeper::StructureElement);
    }
  }

  const auto catalog = document.catalog_mut();
  if (!catalog) return;
  if (Stream* packet = document.find_mut<Stream>(**catalog, "Metadata")) {
    packet->set_plain_content(support::to_vector(kXmpPacket));
  } else {
    Stream fresh({{"Type", "Metadata"}, {"Subtype", "XML"}}, kXmpPacket);
    (*catalog)->set("Metadata", document.add_object(std::move(fresh)));
  }
}

void erase_descriptions(Document& document, const Lookup& from) {
  for (const std::string_view key : description_keys(from)) {
    document.to_change(from).set(key, Null());
  }
}

void scrub_structure(Document& document, const std::set<ContentItem>& items,
                     const std::unordered_set<ObjectId>& cut_pages) {
  struct Element {
    Lookup dict;
    Lookup page;
    size_t parent = 0;
    bool owns_item = false;
  };
  std::vector<Element> elements = {{document.lookup_catalog()["StructTreeRoot"]}};
  std::unordered_set<const Dictionary*> seen = {elements[0].dict.dict()};
  std::vector<Lookup> cut_items;
  for (size_t i = 0; i < elements.size(); ++i) {
    const Lookup kids = elements[i].dict["K"];
    const Lookup page = elements[i].page;
    for (const Lookup& kid : kids.array() ? kids.elements() : std::vector{kids}) {
      if (const auto item = content_item(kid, page)) {
        const auto shown_on = (kid["Pg"] ? kid["Pg"] : page).id();
        // Where a page was cut from the file too, the items that it showed have none.
        const bool is_cut = shown_on ? cut_pages.contains(*shown_on) : !kid["Obj"];
        elements[i].owns_item |= is_cut || items.contains(*item);
        if (is_cut && kid.dict()) cut_items.push_back(kid);
      } else if (kid.dict() && seen.insert(kid.dict()).second) {
        elements.push_back({kid, kid["Pg"] ? kid["Pg"] : page, i});
      }
    }
  }

  for (const Element& element : std::views::reverse(elements)) {
    if (!element.owns_item) continue;
    elements[element.parent].owns_item = true;
    erase_descriptions(document, element.dict);
  }
  // The form that such an item lies in, or is.
  for (const Lookup& item : cut_items) {
    for (const std::string_view key : {"Stm", "Obj"}) {
      if (item[key].stream()) drop(document, item, {key});
    }
  }
}

void scrub_author(Document& document, const Lookup& annotation) {
  for (const Lookup& dict : {popup_of(annotation), annotation}) drop(document, dict, {"T"});
}

void scrub_annotation(Document& document, const Lookup& annotation, bool has_match) {
  for (const Lookup& dict : {popup_of(annotation), annotation}) {
    drop_private_data(document, dict, Keeper::Annotation);
    drop(document, dict, {"Contents", "RC", "Subj"});
  }
  // A widget's /T is the name of its field.
  if (annotation["Subtype"].name() != "Widget") return scrub_author(document, annotation);
  if (!has_match) return;
  // Viewers make a new appearance from the captions, the icons or the value.
  drop(document, annotation["MK"], {"CA", "RC", "AC", "I", "RI", "IX"});
  scrub_value(document, annotation);
}

void drop_certificates(Document& document, const Lookup& field) {
  const Lookup catalog = document.lookup_catalog();
  if (field.inherited("FT").name() != "Sig" || !field.inherited("V") || !catalog["DSS"]) return;
  // Not removed, which would move other entries: a hostile file can have the field among them.
  document.to_change(catalog).set("DSS", Null());
}

void scrub_value(Document& document, Lookup field) {
  drop_certificates(document, field);
  // It may be given by its place among the options. A list box shows them all.
  const bool is_list = is_list_box(field);
  for (int depth = 0; field && depth < tavorine_forms::kMaxFieldDepth;
       ++depth, field = field["Parent"]) {
    drop_private_data(document, field, Keeper::Annotation);
    // What a signature is to be like can name the signer.
    drop(document, field, {"V", "DV", "RV", "I", "SV"});
    if (is_list) drop(document, field, {"Opt"});
  }
}

}  // namespace pdf_redact
