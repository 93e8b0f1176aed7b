#include "verify/pdf-compliance/check/syntax/layout.h"

#include "base/support/ascii.h"
#include "model/pdf-syntax/pdf.h"
#include "model/pdf-syntax/xref/chain.h"

namespace pdf_compliance::check {
namespace {

using pdf_syntax::Reader;
namespace xref = pdf_syntax::xref;

// The file up to each following offset, with a reader that stands at the offset itself. Parts that
// cannot overlap are read in linear time.
std::vector<Reader> split_at(Bytes file, std::vector<uint64_t> offsets) {
  std::erase_if(offsets, [&](uint64_t offset) { return offset >= file.size(); });
  offsets.push_back(file.size());
  std::sort(offsets.begin(), offsets.end());
  std::vector<Reader> parts;
  for (size_t i = 1; i < offsets.size(); ++i) {
    if (offsets[i - 1] < offsets[i]) parts.emplace_back(file.first(offsets[i]), offsets[i - 1]);
  }
  return parts;
}

struct StatedPlace {
  ObjectIdentifier id;
  std::optional<uint64_t> offset;  // none for a member of an object stream
};

// By the file's own cross-reference data: a repair also finds objects that the file no longer
// names, and serves only where those data cannot be read.
std::span<const StatedPlace> stated_places(Context& ctx) {
  return ctx.memo(nullptr, [&] {
    std::vector<StatedPlace> places;
    if (const auto chain = xref::read_chain(ctx.file())) {
      chain->map.for_each([&](int32_t number, const pdf_syntax::XRefEntry& entry) {
        const bool is_in_file = entry.kind == pdf_syntax::XRefEntry::Kind::InFile;
        places.push_back({{number, entry.generation},
                          is_in_file ? std::optional(entry.position) : std::nullopt});
      });
      return places;
    }
    const pdf_syntax::XRef& found = ctx.pdf().xref();
    for (const ObjectIdentifier id : found.object_ids(pdf_syntax::ObjectOrder::Numeric)) {
      places.push_back({id, found.object_offset(id)});
    }
    return places;
  });
}

// The data may hold the keyword themselves, so the one after the declared length is preferred.
std::optional<size_t> find_endstream(Reader data, std::optional<uint64_t> declared_length) {
  const size_t start = data.position();
  if (declared_length && data.read_bytes(*declared_length)) {
    data.skip_white_spaces();
    if (data.peek_tag("endstream")) return data.position();
  }
  return support::find(data.data(), "endstream", start);
}

// The reader stands after "stream", and is left after "endstream".
WrittenStream read_stream(Context& ctx, Reader& reader, Reader dictionary) {
  WrittenStream stream{};
  stream.has_proper_line_end = reader.forward_tag("\n") || reader.forward_tag("\r\n");
  stream.data_start = reader.position();
  dictionary.skip_white_spaces_and_comments();
  if (const auto dict = dictionary.read<Dict>(ctx.pdf().xref().context())) {
    stream.declared_length = ctx.get<uint64_t>(*dict, "Length");
    stream.is_embedded_file = ctx.get<Name>(*dict, "Type") == "EmbeddedFile";
  }
  stream.endstream = find_endstream(reader, stream.declared_length);
  if (stream.endstream) {
    reader.seek(*stream.endstream);
    reader.forward_tag("endstream");
    reader.skip_white_spaces_and_comments();
  }
  return stream;
}

std::optional<WrittenObject> read_object(Context& ctx, Reader reader) {
  const auto digits = [&] { return !reader.forward_while(support::is_ascii_digit).empty(); };
  const auto spaces = [&] { return reader.forward_while(pdf_syntax::is_white_space).size(); };

  reader.skip_white_spaces_and_comments();
  WrittenObject object{};
  object.start = reader.position();
  if (!digits()) return std::nullopt;
  object.spaces_before_generation = spaces();
  if (!digits()) return std::nullopt;
  object.spaces_before_keyword = spaces();
  if (!reader.forward_tag("obj")) return std::nullopt;
  object.header_end = reader.position();

  const Reader value = reader;
  object.spelling = read_spelling(reader);
  if (reader.forward_tag("stream")) object.stream = read_stream(ctx, reader, value);
  if (reader.peek_tag("endobj")) object.endobj = reader.position();
  return object;
}

}  // namespace

std::span<const WrittenObject> written_objects(Context& ctx) {
  return ctx.memo(nullptr, [&] {
    std::vector<uint64_t> offsets;
    for (const StatedPlace& place : stated_places(ctx)) {
      if (place.offset) offsets.push_back(*place.offset);
    }
    std::vector<WrittenObject> objects;
    for (const Reader& part : split_at(ctx.file(), std::move(offsets))) {
      if (const auto object = read_object(ctx, part)) objects.push_back(*object);
    }
    return objects;
  });
}

std::optional<ObjectIdentifier> first_misplaced_object(Context& ctx) {
  const auto is_misplaced = [&](const StatedPlace& place) {
    if (!place.offset) {
      return !ctx.objects().empty() &&
             !std::ranges::binary_search(ctx.objects(), place.id, {}, &ListedObject::id);
    }
    Reader reader(ctx.file(), *place.offset);
    // Some writers count the line end before it.
    reader.skip_white_spaces_and_comments();
    return reader.read<ObjectIdentifier>({}) != place.id;
  };
  const auto places = stated_places(ctx);
  const auto found = std::ranges::find_if(places, is_misplaced);
  return found != places.end() ? std::optional(found->id) : std::nullopt;
}

CrossReferences::CrossReferences(Context& ctx) : newest_trailer(ctx.trailer()) {
  // By the links, not by the sections, which leave out the very table that is malformed.
  std::vector<uint64_t> offsets;
  if (const auto start = xref::find_startxref(ctx.file())) offsets.push_back(*start);

  const std::vector<xref::Section> sections = xref::find_sections(ctx.file());
  for (const xref::Section& section : sections) {
    if (section.previous) offsets.push_back(*section.previous);
    const Dict trailer =
        Reader(section.trailer).read<Dict>(ctx.pdf().xref().context()).value_or(Dict());
    if (&section == &sections.front()) newest_trailer = trailer;
    if (section.kind == xref::Section::Kind::Table) {
      table_trailers.push_back(trailer);
    } else {
      has_stream = true;
    }
  }
  for (Reader& part : split_at(ctx.file(), std::move(offsets))) {
    part.skip_white_spaces_and_comments();
    if (part.forward_tag("xref")) tables.push_back(part.tail());
  }
}

}  // namespace pdf_compliance::check
