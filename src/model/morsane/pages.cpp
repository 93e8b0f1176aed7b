// The page tree of a Document, and the content of its pages.
#include <span>

#include "model/morsane/document.h"
#include "model/morsane/filters.h"
#include "model/pdf-syntax/filter/decoded.h"

namespace tavorine_morsane {
namespace {

// Bounds the memory of the walk in `page_ids`. With this many lists waiting, a further node is
// passed over together with its kids.
constexpr size_t kMaxPendingLists = 256;

enum class KidRole { Page, Node, Unusable };

// No save keeps an object with the number 0.
bool can_be_saved(const Lookup& object) { return object.id() && object.id()->number != 0; }

// A /Type that is a name settles the matter, whatever else the dictionary holds. Without one,
// /Linearized rules the kid out, /Kids makes it a node, and anything else counts as a page.
KidRole role_of(const Lookup& kid) {
  if (!can_be_saved(kid) || !kid.object()->is<Dictionary>()) return KidRole::Unusable;
  if (const auto type = kid["Type"].name()) {
    if (type == "Page") return KidRole::Page;
    return type == "Pages" ? KidRole::Node : KidRole::Unusable;
  }
  if (kid["Linearized"]) return KidRole::Unusable;
  return kid["Kids"] ? KidRole::Node : KidRole::Page;
}

// The span views the array where it lies, so it must not outlive a change to the document.
std::span<const Object> kids_of(const Lookup& node) {
  if (const Array* kids = node["Kids"].array()) return *kids;
  return {};
}

}  // namespace

// Walks the tree depth first, in page order, without recursion. `kids` is what is left of the
// current list, and `pending` holds what is left of the lists above it, innermost last.
std::vector<ObjectId> Document::page_ids() const {
  std::vector<ObjectId> pages;
  const Lookup root = lookup_catalog()["Pages"];
  if (!can_be_saved(lookup_catalog()) || !can_be_saved(root)) return pages;

  std::span<const Object> kids = kids_of(root);
  std::vector<std::span<const Object>> pending;
  // A true tree has no more kids than the document has objects, so this ends every cycle.
  for (size_t steps = objects_.size(); steps > 0; --steps) {
    if (kids.empty()) {
      if (pending.empty()) break;
      kids = pending.back();
      pending.pop_back();
    }
    const Object& written = kids.front();
    kids = kids.subspan(1);
    const Lookup kid = lookup(written);
    const KidRole role = role_of(kid);
    if (role == KidRole::Page) pages.push_back(*written.get_if<ObjectId>());
    if (role == KidRole::Node && pending.size() < kMaxPendingLists) {
      // An exhausted list is not kept, so a long chain of nodes with one kid each uses up none of
      // the limit.
      if (!kids.empty()) pending.push_back(kids);
      kids = kids_of(kid);
    }
  }
  return pages;
}

std::map<uint32_t, ObjectId> Document::get_pages() const {
  std::map<uint32_t, ObjectId> pages;
  // Page numbers start at 1 and keep growing, so the end is always the right hint.
  for (const ObjectId id : page_ids()) pages.emplace_hint(pages.end(), pages.size() + 1, id);
  return pages;
}

std::vector<ObjectId> Document::get_page_contents(ObjectId page) const {
  const auto dict = get_dictionary(page);
  const Object* written = dict ? (*dict)->find("Contents") : nullptr;
  if (!written) return {};

  const auto contents = dereference(*written);
  if (!contents) {
    // A reference to an object that does not exist is still reported, as the id that the page
    // names.
    if (contents.error() == Error::ObjectNotFound) return {*written->get_if<ObjectId>()};
    return {};
  }
  if (contents->id && contents->object->is<Stream>()) return {*contents->id};

  std::vector<ObjectId> ids;
  if (const Array* elements = contents->object->get_if<Array>()) {
    for (const Object& element : *elements) {
      if (const auto* id = element.get_if<ObjectId>()) ids.push_back(*id);
    }
  }
  return ids;
}

Result<ByteVector> Document::get_page_content(ObjectId page) const {
  using pdf_syntax::filter::kMaxDecodedSize;
  // A small file can list one large stream many times over. What its inner filters write does not
  // show in the result.
  DecodeBudget budget(2 * kMaxDecodedSize);
  // Empty until the first stream is decoded, which differs from a first stream without data: that
  // one is still followed by a line feed.
  std::optional<ByteVector> joined;
  for (const ObjectId id : get_page_contents(page)) {
    const Stream* stream = lookup(id).stream();
    if (!stream) continue;
    // Entries that are no streams are skipped, but one stream that fails to decode fails the whole
    // page.
    TRY_ASSIGN(ByteVector data, decode_within(budget, *stream));
    if (!joined) {
      joined = std::move(data);
      continue;
    }
    // With `>=` there is room for the line feed: parts that sum to one byte less than the maximum
    // just fit.
    if (joined->size() + data.size() >= kMaxDecodedSize) {
      return fail(Error(Error::StreamTooLarge, kMaxDecodedSize));
    }
    joined->push_back('\n');
    support::append(*joined, data);
  }
  return std::move(joined).value_or(ByteVector());
}

}  // namespace tavorine_morsane
