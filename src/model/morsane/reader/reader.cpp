// Loading a Document. Objects are read in stages, each of which looks things up only in what the
// earlier ones have stored, so no read ever starts another:
//
//   1. everything at an offset of the file, but of a stream only its dictionary;
//   2. the file's key, if it is encrypted;
//   3. the object streams;
//   4. what something refers to but none of this has found, from pdf-syntax;
//   5. the data of the other streams, whose lengths can now be resolved;
//   6. the decryption of what the first stage read;
//   7. a catalog that lies in the trailer.
#include <algorithm>
#include <ranges>
#include <set>

#include "base/support/log.h"
#include "base/support/parallel.h"
#include "model/morsane/document.h"
#include "model/morsane/parser/object_stream.h"
#include "model/morsane/parser/xref_section.h"
#include "model/morsane/reader/decode_entries.h"
#include "model/morsane/reader/decryption.h"
#include "model/morsane/reader/file_objects.h"
#include "model/morsane/reader/recovery.h"
#include "model/morsane/reader/structure.h"

namespace tavorine_morsane {
namespace reader {

Journal::Objects& objects_of(Document& document) { return document.objects_; }

namespace {

// Less than this of object streams is expanded sooner on the calling thread alone.
constexpr size_t kMinContainerBytesForPool = 512 << 10;

// Every member is parsed, and takes many times its text in memory. A file whose object streams hold
// more than this is refused: leaving members out would lose them on saving.
size_t max_container_bytes(Bytes file) { return (size_t{16} << 20) + 32 * file.size(); }

// A stream whose dictionary has been read.
struct PendingStream {
  ObjectId id;
  Object* value;
  size_t start;
  size_t limit;

  Dictionary& dict() const { return *value->get_if<Dictionary>(); }
};

// The state of one load.
class Reader {
 public:
  Reader(std::shared_ptr<const void> owner, Bytes file, Document structure)
      : owner_(std::move(owner)),
        file_(file),
        overlap_budget_(file),
        decode_budget_(max_container_bytes(file)),
        document_(std::move(structure)) {}

  Result<Document> read(std::string_view password) && {
    file_objects_ = parse_file_objects(file_, document_.reference_table, overlap_budget_);
    TRY(store_file_objects());
    const SharedBytes file(owner_, file_);
    TRY(unlock(document_, file, password));
    // The encryption dictionary is gone, even if it was that of a stream.
    if (document_.encryption_state) {
      std::erase_if(streams_, [&](const PendingStream& stream) {
        return !document_.objects().contains(stream.id);
      });
    }
    const std::vector<ObjectId> encrypted =
        document_.encryption_state ? stored_ids() : std::vector<ObjectId>();

    // A container's length may lie in another container.
    const auto postponed = std::ranges::stable_partition(
        containers_, [&](const PendingStream& stream) { return length_of(stream).has_value(); });
    TRY(expand_containers({containers_.begin(), postponed.begin()}));
    TRY(expand_containers(postponed));

    TRY(recover_missing_objects(document_, file));
    bool is_complete = true;
    for (const PendingStream& stream : streams_) {
      if (attach_data(stream, /*is_container=*/false)) continue;
      objects_of(document_).erase(stream.id);
      is_complete = false;
    }
    for (const ObjectId id : encrypted) {
      const auto stored = objects_of(document_).find(id);
      if (stored != document_.objects().end()) TRY(decrypt(document_, id, stored->second));
    }
    if (!is_complete) TRY(recover_missing_objects(document_, file));
    make_catalog_indirect();
    return std::move(document_);
  }

 private:
  // The standard wants it so (ISO 32000-2, 7.5.5), and whatever changes a document relies on it.
  void make_catalog_indirect() {
    if (auto* catalog = document_.trailer.find<Dictionary>("Root")) {
      document_.trailer.set("Root", document_.add_object(std::move(*catalog)));
    }
  }

  std::vector<ObjectId> stored_ids() const {
    std::vector<ObjectId> ids;
    ids.reserve(document_.objects().size());
    for (const auto& stored : document_.objects()) ids.push_back(stored.first);
    return ids;
  }

  std::set<uint32_t> container_numbers() const {
    std::set<uint32_t> numbers;
    for (const Xref::Row& row : document_.reference_table.entries()) {
      if (const auto* entry = std::get_if<xref_entry::InObjectStream>(&row.entry)) {
        numbers.insert(numbers.end(), entry->container);
      }
    }
    return numbers;
  }

  // Whether the entry of the object's own number leads elsewhere. A wrong offset can land on
  // another object, or in the middle of a number: three bytes into "1234 0 obj" stands "4 0 obj".
  bool is_misplaced(const FileObject& object) const {
    const uint32_t number = object.parsed->id.number;
    if (number == object.number) return false;
    const XrefEntry* entry = document_.reference_table.find(number);
    const auto* in_use = std::get_if<xref_entry::InUse>(entry);
    return entry && !(in_use && in_use->offset == object.offset);
  }

  // An object goes by the identifier in its own header. Of two with the same, the later entry's
  // counts. What holds cross-reference data or other objects never enters the document, and object
  // streams without a live member are dropped.
  Result<> store_file_objects() {
    std::set<uint32_t> containers = container_numbers();
    auto& objects = objects_of(document_);
    for (FileObject& object : std::views::reverse(file_objects_)) {
      if (!object.parsed || is_misplaced(object)) continue;
      auto& [id, value, start_position, is_terminated] = *object.parsed;
      if (id.number > parser::kMaxObjectNumber) return fail(ParseError::InvalidXref);
      document_.max_id = std::max(document_.max_id, id.number);

      const Dictionary* stream = start_position ? value.get_if<Dictionary>() : nullptr;
      if (stream && stream->has_type("XRef")) continue;
      if (stream && stream->has_type("ObjStm")) {
        if (containers.erase(id.number) != 0) {
          containers_.push_back({id, &value, *start_position, object.limit});
        }
        continue;
      }
      const size_t count = objects.size();
      const auto stored = objects.try_emplace(objects.begin(), id, std::move(value));
      if (start_position && objects.size() > count) {
        streams_.push_back({id, &stored->second, *start_position, object.limit});
      }
    }
    return {};
  }

  std::optional<int64_t> length_of(const PendingStream& stream) const {
    return document_.lookup(stream.dict())["Length"].integer();
  }

  std::optional<Bytes> find_data(const PendingStream& stream) {
    const auto length = length_of(stream);
    if (!length) {
      LOG_ERROR("stream dictionary of '{} {} R' is missing the Length entry", stream.id.number,
                stream.id.generation);
    }
    if (const auto data = parser::declared_stream_data(file_, stream.start, length)) {
      if (stream.start + data->size() <= stream.limit) return data;
      overlap_budget_.spend(data->size());
      if (!overlap_budget_.is_exhausted()) return data;
    }
    if (length) {
      LOG_WARN("stream {} {} has a wrong Length entry", stream.id.number, stream.id.generation);
    }
    return parser::search_stream_data(file_.first(stream.limit), stream.start);
  }

  // Turns the dictionary into a Stream, unless its data have no end.
  bool attach_data(const PendingStream& stream, bool is_container) {
    const auto data = find_data(stream);
    if (!data) return false;
    inline_decode_entries(document_, stream.dict(), is_container);
    *stream.value = Stream(std::move(stream.dict()), SharedBytes(owner_, *data));
    return true;
  }

  // Those that the cross-reference data place in this container.
  std::vector<parser::ObjectStreamMember> members_of(const PendingStream& container) {
    const Stream* stream = container.value->get_if<Stream>();
    if (!stream) return {};
    auto members = parser::expand_object_stream(*stream, decode_budget_, [&](uint32_t number) {
      const auto* entry =
          std::get_if<xref_entry::InObjectStream>(document_.reference_table.find(number));
      return entry && entry->container == container.id.number;
    });
    if (members) return *std::move(members);
    LOG_ERROR("object stream {}: {}", container.id.number, members.error().message());
    return {};
  }

  Result<> expand_containers(std::span<const PendingStream> containers) {
    size_t total_size = 0;
    for (const PendingStream& container : containers) {
      if (!attach_data(container, /*is_container=*/true)) continue;
      if (document_.encryption_state) TRY(decrypt(document_, container.id, *container.value));
      total_size += container.value->get_if<Stream>()->content().size();
    }

    std::vector<std::vector<parser::ObjectStreamMember>> members(containers.size());
    support::parallel_for(
        containers.size(), [&](size_t i) { members[i] = members_of(containers[i]); },
        total_size < kMinContainerBytesForPool ? 1 : support::processor_count());
    if (decode_budget_.is_exceeded()) {
      return fail(Error(Error::StreamTooLarge, decode_budget_.limit()));
    }

    // Nothing is replaced, so going backwards lets the later of two members count. Numbers mostly
    // ascend, which makes each insertion a good hint for the next.
    auto& objects = objects_of(document_);
    auto hint = objects.end();
    for (auto& list : members) {
      for (auto& [number, value] : std::views::reverse(list)) {
        hint = objects.try_emplace(hint, {number}, std::move(value));
      }
    }
    return {};
  }

  std::shared_ptr<const void> owner_;
  Bytes file_;
  OverlapBudget overlap_budget_;
  DecodeBudget decode_budget_;
  Document document_;
  std::vector<FileObject> file_objects_;
  std::vector<PendingStream> containers_;  // their values lie in `file_objects_`
  std::vector<PendingStream> streams_;     // theirs in the document
};

}  // namespace
}  // namespace reader

Result<Document> Document::load_mem_with_password(const SharedBytes& file,
                                                  std::string_view password) {
  // Offsets count from the header, whatever precedes it.
  const Bytes bytes = file.bytes().subspan(support::find(file.bytes(), "%PDF-").value_or(0));
  TRY_ASSIGN(Document structure, reader::read_structure(bytes));
  return reader::Reader(std::make_shared<SharedBytes>(file), bytes, std::move(structure))
      .read(password);
}

Result<Document> Document::load_mem_with_password(Bytes file, std::string_view password) {
  return load_mem_with_password(SharedBytes(support::to_vector(file)), password);
}

Result<Document> Document::load_mem(const SharedBytes& file) {
  return load_mem_with_password(file, "");
}

Result<Document> Document::load_mem(Bytes file) { return load_mem_with_password(file, ""); }

}  // namespace tavorine_morsane
