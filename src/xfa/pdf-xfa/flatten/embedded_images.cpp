/*
 * Walks the name tree under the catalog's XFAImages with a stack instead of recursion, and
 * collects the decoded files under their names. StreamReader counts the bytes, and reaching its
 * limit ends the walk with the images found so far.
 */
#include "xfa/pdf-xfa/flatten/embedded_images.h"

#include <unordered_set>

#include "base/support/text_string.h"
#include "xfa/pdf-xfa/extract/stream_reader.h"

namespace pdf_xfa {
namespace {

using namespace pdf_syntax;

// Of all nodes together, which can share their arrays.
constexpr size_t kMaxEntries = 100'000;

std::string name_of(const String& key) {
  return support::decode_marked_text(key.bytes()).value_or(key.to_string());
}

}  // namespace

merger::EmbeddedImages embedded_images(const Pdf& pdf) {
  const Dict names = pdf.xref().catalog().get<Dict>("Names").value_or(Dict());
  std::vector<Dict> pending{names.get<Dict>("XFAImages").value_or(Dict())};
  std::unordered_set<const uint8_t*> visited;
  merger::EmbeddedImages images;
  extract::StreamReader reader;

  for (size_t entries = 0; !pending.empty() && entries < kMaxEntries;) {
    const Dict node = std::move(pending.back());
    pending.pop_back();
    for (Dict& kid : node.get<std::vector<Dict>>("Kids").value_or(std::vector<Dict>())) {
      ++entries;
      // Nodes are told apart by the address of their text, so a kid that is shared or part of a
      // cycle is queued once.
      if (visited.insert(kid.raw_text().data()).second) pending.push_back(std::move(kid));
    }
    using Entries = std::vector<std::pair<String, Stream>>;
    for (const auto& [key, stream] : node.get<Entries>("Names").value_or(Entries())) {
      ++entries;
      reader.charge(key.size());
      auto file = reader.read(stream);
      // The file that exhausts the budget is dropped, even if it was decoded.
      if (reader.is_spent()) return images;
      if (!file) continue;
      images.emplace(name_of(key), std::make_shared<const support::ByteVector>(*std::move(file)));
    }
  }
  return images;
}

}  // namespace pdf_xfa
