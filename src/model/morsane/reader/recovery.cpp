#include "model/morsane/reader/recovery.h"

#include <algorithm>
#include <set>

#include "base/support/work.h"
#include "model/morsane/parser/tolerant.h"
#include "model/morsane/reader/decode_entries.h"
#include "model/morsane/reader/decryption.h"
#include "model/morsane/references.h"
#include "model/pdf-syntax/xref/chain.h"
#include "model/pdf-syntax/xref/rebuild.h"

namespace tavorine_morsane::reader {
namespace {

// Damage can turn any number into a reference. Many readers accept no object above 8,388,607
// (ISO 32000-1, C.2), so half of the numbers are kept for new ones.
constexpr uint32_t kMaxReservedNumber = 4'000'000;

Object adopt(const pdf_syntax::Object& value, const SharedBytes& file) {
  const auto* stream = value.get_if<pdf_syntax::Stream>();
  if (!stream) return parser::adopt(value);
  Dictionary dict = parser::adopt(stream->dict());
  pdf_syntax::RawData data = stream->raw_data();
  const bool is_in_file = data.bytes().data() == stream->stored_data().data();
  if (!is_in_file) return Stream(std::move(dict), std::move(data).into_vector());
  return Stream(std::move(dict),
                SharedBytes(std::make_shared<SharedBytes>(file), stream->stored_data()));
}

// Those that something refers to.
std::set<ObjectId> missing_objects(const Document& document) {
  // Every load comes by here, and most references lead to generation 0 of one of the first numbers.
  constexpr size_t kMaxNumbersPerObject = 8;
  std::vector<bool> is_stored(kMaxNumbersPerObject * document.objects().size());
  for (const auto& [id, object] : document.objects()) {
    if (id.generation == 0 && id.number < is_stored.size()) is_stored[id.number] = true;
  }
  std::set<ObjectId> missing;
  for_each_reference(document, [&](ObjectId id) {
    if (id.generation == 0 && id.number < is_stored.size() && is_stored[id.number]) return;
    if (!document.objects().contains(id)) missing.insert(id);
  });
  return missing;
}

// Stores those of the `missing` objects that `xref` finds, and what they refer to in turn. The rest
// stays in the set.
void recover(Document& document, const pdf_syntax::XRef& xref, const SharedBytes& file,
             std::set<ObjectId>& missing) {
  std::vector<Stream*> streams;
  const auto find = [&](ObjectId id) -> Object* {
    const auto found = xref.get({static_cast<int32_t>(id.number), id.generation});
    if (!found || found->is_null()) return nullptr;
    Object& stored = objects_of(document).emplace(id, adopt(*found, file)).first->second;
    if (auto* stream = stored.get_if<Stream>()) streams.push_back(stream);
    return &stored;
  };

  // The first object that is misplaced has the whole file searched, which can also bring to light
  // what was asked for before.
  bool was_repaired = false;
  do {
    was_repaired = xref.is_repaired();
    std::vector<ObjectId> pending(missing.begin(), missing.end());
    while (!pending.empty()) {
      const ObjectId id = pending.back();
      pending.pop_back();
      const Object* object = find(id);
      if (!object) continue;
      missing.erase(id);
      for_each_value(*object, [&](const Object& value) {
        const auto* next = value.get_if<ObjectId>();
        if (next && !document.objects().contains(*next) && missing.insert(*next).second) {
          pending.push_back(*next);
        }
      });
    }
  } while (xref.is_repaired() != was_repaired);
  for (Stream* stream : streams) inline_decode_entries(document, stream->dict, false);
}

}  // namespace

Result<> recover_missing_objects(Document& document, const SharedBytes& file) {
  std::set<ObjectId> missing = missing_objects(document);
  if (missing.empty()) return {};

  const pdf_syntax::Decryptor decryptor = decryptor_of(document);
  auto chain = pdf_syntax::xref::read_chain(file.bytes());
  auto map = chain ? std::move(chain->map) : pdf_syntax::xref::rebuild_map(file, decryptor, {});
  if (!map) {
    return fail(Error(Error::DocumentTooLarge, map.error().entries, pdf_syntax::kMaxXRefEntries));
  }
  const pdf_syntax::XRef xref(file, *std::move(map), /*repaired=*/!chain, decryptor, {});
  recover(document, xref, file, missing);

  const auto reserve = [&](uint32_t number) {
    document.max_id = std::max(document.max_id, number);
  };
  if (!document.objects().empty()) reserve(document.objects().rbegin()->first.number);
  for (const ObjectId id : missing) {
    if (id.number <= kMaxReservedNumber) reserve(id.number);
  }
  return {};
}

}  // namespace tavorine_morsane::reader
