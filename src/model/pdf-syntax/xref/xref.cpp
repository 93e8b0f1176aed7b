#include "model/pdf-syntax/xref/xref.h"

#include <algorithm>
#include <limits>

#include "base/support/log.h"
#include "base/support/work.h"
#include "model/pdf-syntax/object/debug_text.h"
#include "model/pdf-syntax/xref/encryption.h"
#include "model/pdf-syntax/xref/rebuild.h"

namespace pdf_syntax {
namespace {

using support::fail;

// The identifier of object `number`. Its own header counts for more than the generation in `entry`.
ObjectIdentifier identify(Bytes file, int32_t number, const XRefEntry& entry) {
  constexpr uint64_t kLongestHeader = 64;
  if (entry.kind == XRefEntry::Kind::InFile && entry.position < file.size()) {
    const Bytes start = file.first(std::min(file.size(), entry.position + kLongestHeader));
    const auto header = Reader(start, entry.position).read<ObjectIdentifier>({});
    if (header && header->obj_number == number) return *header;
  }
  return {number, entry.generation};
}

const XRefEntry* find_entry(Bytes file, const IdMap& map, ObjectIdentifier id) {
  const XRefEntry* entry = map.find(id.obj_number);
  if (!entry || entry->generation == id.gen_number) return entry;
  return identify(file, id.obj_number, *entry) == id ? entry : nullptr;
}

std::optional<uint64_t> find_offset(Bytes file, const IdMap& map, ObjectIdentifier id) {
  const XRefEntry* entry = find_entry(file, map, id);
  if (!entry || entry->kind != XRefEntry::Kind::InFile) return std::nullopt;
  return entry->position;
}

// Sorts a container before its members, and members without a container last.
std::pair<uint64_t, uint64_t> place_in_file(Bytes file, const IdMap& map, const XRefEntry& entry) {
  if (entry.kind == XRefEntry::Kind::InFile) return {entry.position, 0};
  const auto container = find_offset(file, map, {entry.container, 0});
  if (!container) return {std::numeric_limits<uint64_t>::max(), 0};
  return {*container, support::saturating_add(entry.position, 1)};
}

// One misplaced object says nothing against the others. Where an entry of the file's own table
// leads to its object, that is the copy that counts, and not the last one in the file.
void restore_sound_entries(const XRef& as_opened, const IdMap& table, IdMap& rebuilt) {
  table.for_each([&](int32_t number, const XRefEntry& entry) {
    const XRefEntry* found = rebuilt.find(number);
    const bool is_same_copy = found && found->kind == entry.kind &&
                              found->container == entry.container &&
                              found->position == entry.position;
    if (is_same_copy) return;
    const ObjectIdentifier id = identify(as_opened.data().bytes(), number, entry);
    if (as_opened.get(id)) rebuilt.set(number, entry);
  });
}

// Reads the value of object `id`, which starts at the reader after any white space.
bool read_value(Reader reader, ObjectIdentifier id, bool in_object_stream,
                const ReaderContext& caller, ValueReader read) {
  constexpr uint64_t kWorkPerLookup = 100;
  support::spend_work(kWorkPerLookup);
  const size_t start = reader.position();
  reader.skip_white_spaces_and_comments();
  auto context = caller.enter(id, reader.tail().data());
  if (!context) return false;
  context->set_in_content_stream(false);
  context->set_in_object_stream(in_object_stream);
  const bool is_read = read(reader, *context);
  // Elsewhere the reader may have jumped over the data of a stream.
  if (in_object_stream) reader.pay_since(start);
  return is_read;
}

}  // namespace

LoadResult<std::unique_ptr<const XRef>> XRef::create(const PdfData& data, IdMap map,
                                                     const TrailerSource& trailer, bool repaired,
                                                     std::string_view password,
                                                     const LoadLimits& limits) {
  Decryptor decryptor;
  if (const Bytes* text = std::get_if<Bytes>(&trailer)) {
    TRY_ASSIGN(decryptor, xref::read_decryptor(data, map, *text, repaired, password, limits));
  }
  auto xref = std::make_unique<XRef>(data, std::move(map), repaired, std::move(decryptor), limits);
  TRY(xref->read_trailer(trailer));
  return xref;
}

XRef::XRef(PdfData data, IdMap map, bool repaired, Decryptor decryptor, const LoadLimits& limits)
    : data_(std::move(data)),
      limits_(limits),
      decryptor_(std::move(decryptor)),
      opened_(std::move(map), repaired),
      context_(*this) {}

LoadResult<> XRef::read_trailer(const TrailerSource& source) {
  if (const Bytes* text = std::get_if<Bytes>(&source)) {
    trailer_ = Reader(*text).read<Dict>(context_).value_or(Dict());
    root_id_ = trailer_.get_ref("Root").value_or(ObjRef());
  } else {
    root_id_ = std::get<ObjectIdentifier>(source);
  }

  catalog_ = get<Dict>(root_id_).value_or(Dict());
  // Some files have it in the trailer itself, and open only by a repair.
  if (opened_.repaired && catalog_.empty()) {
    catalog_ = trailer_.get<Dict>("Root").value_or(Dict());
  }
  const auto pages = catalog_.get_ref("Pages");
  // After a scan of the whole file there is nothing better to try, and it may still have pages.
  if (!pages && !opened_.repaired) return fail(LoadPdfError::invalid());
  pages_id_ = pages.value_or(ObjRef());

  if (const auto info = trailer_.get<Dict>("Info")) metadata_ = Metadata::from_info(*info);
  return {};
}

const XRef::Index& XRef::current() const {
  const auto* rebuilt = rebuilt_.get();
  return rebuilt ? **rebuilt : opened_;
}

const XRef::Index& XRef::repair() const {
  return *rebuilt_.get_or_init([&] {
    LOG_WARN("broken xref, attempting to repair");
    IdMap map = xref::rebuild_map(data_, decryptor_, limits_).value_or(opened_.map);
    // Lookups in this document would wait for the repair that is under way.
    const XRef as_opened(data_, opened_.map, /*repaired=*/true, decryptor_, limits_);
    restore_sound_entries(as_opened, opened_.map, map);
    return std::make_unique<const Index>(std::move(map), /*repaired=*/true);
  });
}

bool XRef::read_object(ObjectIdentifier id, const ReaderContext& context, ValueReader read) const {
  const Index& index = current();
  Lookup lookup = read_entry(index, id, context, read);
  if (lookup == Lookup::Found) return true;

  // A repair can also have come about on the way, or on another thread.
  if (!index.repaired && (lookup == Lookup::Misplaced || is_repaired())) {
    lookup = read_entry(repair(), id, context, read);
  }
  if (lookup == Lookup::Misplaced) {
    LOG_ERROR("attempt was made at repairing xref, but object {} still couldn't be read",
              debug_text(id));
  }
  return lookup == Lookup::Found;
}

XRef::Lookup XRef::read_entry(const Index& index, ObjectIdentifier id, const ReaderContext& context,
                              ValueReader read) const {
  const XRefEntry* entry = find_entry(data_.bytes(), index.map, id);
  if (!entry) return Lookup::Nothing;

  if (entry->kind == XRefEntry::Kind::InObjectStream) {
    const ObjectStream* container = index.object_streams.get(entry->container, *this);
    const auto* member = container ? container->find(id.obj_number, entry->position) : nullptr;
    if (!member) return Lookup::Nothing;
    const Reader reader(container->data(), member->position);
    return read_value(reader, id, true, context, read) ? Lookup::Found : Lookup::Nothing;
  }

  Reader reader(data_.bytes(), entry->position);
  if (reader.read<ObjectIdentifier>({}) != id) return Lookup::Misplaced;
  if (read_value(reader, id, false, context, read)) return Lookup::Found;
  // A sound object of another type is the caller's concern, and no reason to repair.
  reader.skip_white_spaces_and_comments();
  return reader.skip_not_in_content_stream<Object>() ? Lookup::Nothing : Lookup::Misplaced;
}

bool XRef::names_object(ObjectIdentifier id) const {
  const auto object = get(id);
  return object ? !object->is_null() : find_entry(data_.bytes(), opened_.map, id) != nullptr;
}

std::optional<uint64_t> XRef::object_offset(ObjectIdentifier id) const {
  return find_offset(data_.bytes(), current().map, id);
}

std::vector<ObjectIdentifier> XRef::object_ids(ObjectOrder order) const {
  const IdMap& map = current().map;
  std::vector<ObjectIdentifier> ids;
  ids.reserve(map.size());
  map.for_each([&](int32_t number, const XRefEntry& entry) {
    ids.push_back(identify(data_.bytes(), number, entry));
  });
  if (order == ObjectOrder::File) {
    std::ranges::stable_sort(ids, {}, [&](ObjectIdentifier id) {
      return place_in_file(data_.bytes(), map, *map.find(id.obj_number));
    });
  }
  return ids;
}

ObjectRange XRef::objects(ObjectOrder order) const { return {*this, object_ids(order)}; }

ObjectRange::Iterator& ObjectRange::Iterator::operator++() {
  current_.reset();
  while (!current_ && next_ < range_->ids_.size()) {
    const ObjectIdentifier id = range_->ids_[next_++];
    if (auto object = range_->xref_->get(id)) current_ = value_type{id, *std::move(object)};
  }
  return *this;
}

}  // namespace pdf_syntax
