#pragma once

#include <iterator>
#include <memory>
#include <optional>
#include <string_view>
#include <variant>
#include <vector>

#include "base/support/once.h"
#include "model/pdf-syntax/crypto/decryptor.h"
#include "model/pdf-syntax/data.h"
#include "model/pdf-syntax/load_error.h"
#include "model/pdf-syntax/metadata.h"
#include "model/pdf-syntax/object/indirect.h"
#include "model/pdf-syntax/object/object.h"
#include "model/pdf-syntax/xref/id_map.h"
#include "model/pdf-syntax/xref/object_stream.h"

namespace pdf_syntax {

class ObjectRange;

enum class ObjectOrder {
  File,     // as stored, with the members of an object stream at the place of their container
  Numeric,  // by ascending object number
};

// The text of a trailer dictionary, which may be empty, or the catalog of a file without a trailer.
using TrailerSource = std::variant<Bytes, ObjectIdentifier>;

// Finds the objects of one document. Safe to call from any thread.
//
// When an object is not where the cross-reference data say, the file is scanned for what they miss,
// once per document. Objects borrow from the XRef they were read through, which thus never moves.
class XRef {
 public:
  // Checks the password and, unless the map is `repaired`, that the catalog has a Pages entry.
  static LoadResult<std::unique_ptr<const XRef>> create(const PdfData& data, IdMap map,
                                                        const TrailerSource& trailer, bool repaired,
                                                        std::string_view password,
                                                        const LoadLimits& limits);

  // One that knows no trailer and only looks objects up, for use while a document is loaded.
  XRef(PdfData data, IdMap map, bool repaired, Decryptor decryptor, const LoadLimits& limits);
  XRef(const XRef&) = delete;
  XRef& operator=(const XRef&) = delete;

  // The object as a T, parsed anew by each call. Nothing if it is absent, free, of another
  // generation, unreadable or no T. Its chain starts afresh, so links back and long lists resolve.
  template <typename T = Object>
  std::optional<T> get(ObjectIdentifier id) const {
    return context_.resolve<T>(id);
  }
  // The same, but going on with the chain of `context`, which refuses an object that is on it.
  template <typename T = Object>
  std::optional<T> get_with(ObjectIdentifier id, const ReaderContext& context) const {
    return (context.xref() == this ? context : context_).resolve<T>(id);
  }
  // Whether an object that is not null should be there, though it may be unreadable.
  bool names_object(ObjectIdentifier id) const;
  // The lookup behind both.
  bool read_object(ObjectIdentifier id, const ReaderContext& context, ValueReader read) const;

  // The newest trailer, or the dictionary of the newest cross-reference stream. Empty if the file
  // has none. For the sections themselves, see xref/chain.h.
  const Dict& trailer() const { return trailer_; }
  ObjectIdentifier root_id() const { return root_id_; }
  const Dict& catalog() const { return catalog_; }
  // The root of the page tree.
  ObjectIdentifier pages_id() const { return pages_id_; }
  const Metadata& metadata() const { return metadata_; }

  // The number of entries in use.
  size_t len() const { return current().map.size(); }
  std::vector<ObjectIdentifier> object_ids(ObjectOrder order) const;
  ObjectRange objects(ObjectOrder order = ObjectOrder::File) const;
  // Where the object's header starts. Nothing for a member of an object stream.
  std::optional<uint64_t> object_offset(ObjectIdentifier id) const;
  // Whether the entries come from a scan of the file, made on opening or since.
  bool is_repaired() const { return current().repaired; }

  const PdfData& data() const { return data_; }
  const LoadLimits& limits() const { return limits_; }
  const Decryptor& decryptor() const { return decryptor_; }
  // Bound to this document, with an empty chain.
  const ReaderContext& context() const { return context_; }

 private:
  // One version of the entries, with the object streams that were found through it.
  struct Index {
    Index(IdMap map, bool repaired) : map(std::move(map)), repaired(repaired) {}

    IdMap map;
    bool repaired;
    ObjectStreamCache object_streams;
  };
  enum class Lookup { Found, Nothing, Misplaced };

  LoadResult<> read_trailer(const TrailerSource& source);
  const Index& current() const;
  const Index& repair() const;
  Lookup read_entry(const Index& index, ObjectIdentifier id, const ReaderContext& context,
                    ValueReader read) const;

  PdfData data_;
  LoadLimits limits_;
  Decryptor decryptor_;
  // A repair adds a second index and changes nothing in the first, so lookups need no lock.
  Index opened_;
  support::Once<std::unique_ptr<const Index>> rebuilt_;
  ReaderContext context_;

  Dict trailer_;
  ObjectIdentifier root_id_;
  Dict catalog_;
  ObjectIdentifier pages_id_;
  Metadata metadata_;
};

// Objects with their identifiers, each loaded when it is reached. Those that do not load are passed
// over.
//
//   for (const auto& [id, object] : xref.objects()) ...
class ObjectRange {
 public:
  class Iterator {
   public:
    using value_type = IndirectObject<Object>;
    using difference_type = std::ptrdiff_t;

    explicit Iterator(const ObjectRange& range) : range_(&range) { ++*this; }

    const value_type& operator*() const { return *current_; }
    const value_type* operator->() const { return &*current_; }
    Iterator& operator++();
    void operator++(int) { ++*this; }
    bool operator==(std::default_sentinel_t) const { return !current_; }

   private:
    const ObjectRange* range_;
    size_t next_ = 0;
    std::optional<value_type> current_;
  };

  ObjectRange(const XRef& xref, std::vector<ObjectIdentifier> ids)
      : xref_(&xref), ids_(std::move(ids)) {}

  Iterator begin() const { return Iterator(*this); }
  std::default_sentinel_t end() const { return {}; }

 private:
  const XRef* xref_;
  std::vector<ObjectIdentifier> ids_;
};

}  // namespace pdf_syntax
