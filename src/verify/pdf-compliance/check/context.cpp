/*
 * Builds the state that the checks of one validation share and charges for its use. The
 * constructor lists the objects and then the pages; later lookups search that list first and fall
 * back to a table of objects parsed on demand. Decoded streams, that table and the tallies of
 * findings are each made on first use through `shared`, which tells them apart by type. Findings
 * pass through `add`, which bounds them before any text is formatted.
 */
#include "verify/pdf-compliance/check/context.h"

#include <algorithm>
#include <array>
#include <functional>

#include "base/support/utf.h"
#include "model/pdf-syntax/pdf.h"
#include "verify/pdf-compliance/check/bounded_cache.h"

namespace pdf_compliance::check {
namespace {

// The limit is in bytes, because `Context::decoded` gives each vector's capacity as its size.
struct DecodedStreams : BoundedCache<ByteVector> {
  DecodedStreams() : BoundedCache(size_t{128} << 20) {}
};

struct ParsedObjects : std::unordered_map<ObjectIdentifier, Object> {};

// A message may quote a name or string of any length, which any number of objects may share.
constexpr size_t kMaxTextBytesPerRule = size_t{32} << 20;

struct Tally {
  size_t findings = 0;
  size_t text_bytes = 0;
};

// By rule, then by severity.
struct Tallies : std::unordered_map<std::string, std::array<Tally, 3>> {};

// The nearest dictionary is taken whole: entries of ancestors further up are not merged into it.
Dict effective_resources(const pdf_syntax::Page& page) {
  for (const auto* level = &page.resources(); level != nullptr; level = level->parent()) {
    if (level->dict()) return *level->dict();
  }
  return {};
}

std::span<const Dict> annotations_of(Context& ctx, const Dict& page) {
  const auto list = ctx.get<Array>(page, "Annots");
  if (!list) return {};
  // Pages that refer to the same array share one result. The span stays valid because the memo
  // table never moves or evicts its values.
  return ctx.memo(identity(*list), [&] { return list->filter<Dict>().collect(); });
}

// Whoever is handed an object goes on to copy or walk it.
const Object& handed_out(const Object& object) {
  // Charged at every lookup, not just at the first parse, since each caller may copy or walk the
  // object again.
  if (const auto* array = object.get_if<Array>()) spend_work(array->raw_text().size());
  if (const auto* name = object.get_if<Name>()) spend_memory(name->size());
  if (const auto* string = object.get_if<String>()) spend_memory(string->size());
  return object;
}

}  // namespace

std::string_view display_name(std::string_view name) {
  spend_work(name.size());
  return support::is_valid_utf8(name) ? name : "?";
}

std::optional<ByteVector> decode(const Stream& stream) {
  // The stream is rebuilt from the same data and dictionary only to impose the size limit.
  auto data = Stream(stream.stored_data(), stream.dict(), kMaxDecodedBytes).decoded();
  spend_work(data ? kWorkPerContentByte * data->size() : 0);  // for the caller's pass over them
  return data ? std::optional(*std::move(data)) : std::nullopt;
}

Context::Context(const pdf_syntax::Pdf& pdf, PdfALevel level) : pdf_(pdf), level_(level) {
  if (pdf.len() <= kMaxObjects) {
    objects_.reserve(pdf.len());
    for (const auto& [id, object] : pdf.objects(pdf_syntax::ObjectOrder::Numeric)) {
      spend_memory(kDictBytes);
      objects_.push_back({id, object});
    }
  }
  pages_.reserve(pdf.pages().size());
  // This has to follow the object list: `annotations_of` already looks objects up, and would parse
  // an indirect Annots a second time if the list were still empty.
  for (const pdf_syntax::Page& page : pdf.pages()) {
    const size_t number = pages_.size() + 1;
    pages_.push_back({page, number, fmt::format("page {}", number), page.dict(),
                      effective_resources(page), annotations_of(*this, page.dict())});
  }
}

Context::~Context() = default;

Bytes Context::file() const { return pdf_.data().bytes(); }
const Dict& Context::catalog() const { return pdf_.xref().catalog(); }
const Dict& Context::trailer() const { return pdf_.xref().trailer(); }

const Object& Context::object(ObjectIdentifier id) {
  // The search relies on the numeric order in which the constructor filled the list.
  const auto listed = std::ranges::lower_bound(objects_, id, {}, &ListedObject::id);
  if (listed != objects_.end() && listed->id == id) return handed_out(listed->object);

  // An object that fails to load is stored as a null one, so it is not tried again. References
  // into this map survive later insertions.
  const auto [entry, is_new] = shared<ParsedObjects>().try_emplace(id);
  if (is_new) {
    spend_memory(kDictBytes);
    entry->second = pdf_.xref().get(id).value_or(Object());
  }
  return handed_out(entry->second);
}

Object Context::resolve(const MaybeRef<Object>& value) {
  if (value.is_ref()) return object(*value.ref());
  if (value.direct()->is<Dict>()) spend_memory(kDictBytes);
  return *value.direct();
}

std::shared_ptr<const ByteVector> Context::decoded(const Stream& stream) {
  const auto make = [&] {
    auto data = decode(stream);
    return data ? std::make_shared<const ByteVector>(*std::move(data)) : nullptr;
  };
  return shared<DecodedStreams>().get(identity(stream), make, std::mem_fn(&ByteVector::capacity));
}

void Context::add(Severity severity, std::string_view rule,
                  std::optional<std::string_view> location, fmt::string_view message,
                  fmt::format_args args) {
  spend_work(kWorkPerLookup + location.value_or("").size());
  Tally& tally = shared<Tallies>()[std::string(rule)][static_cast<int>(severity)];
  // The text limit looks only at what earlier findings used, so one finding may overshoot it. With
  // messages of 1 MiB, 32 bring the tally to exactly the limit, the 33rd is still kept and the
  // 34th is dropped.
  if (++tally.findings > kMaxFindingsPerRule || tally.text_bytes > kMaxTextBytesPerRule) return;

  // Names and strings of the file find their way into both texts.
  issues_.push_back({std::string(rule), support::utf8_lossy(fmt::vformat(message, args)),
                     location ? std::optional(support::utf8_lossy(*location)) : std::nullopt,
                     severity});
  const size_t text_bytes = issues_.back().message.size() + location.value_or("").size();
  tally.text_bytes += text_bytes;
  spend_memory(sizeof(ComplianceIssue) + text_bytes);
}

}  // namespace pdf_compliance::check
