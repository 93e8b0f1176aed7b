/*
 * Gets the XFA packets out of a PDF. The XFA entry of the AcroForm is tried first, as an array of
 * names and packets or as one stream with the whole document. If that works, a missing or very
 * short datasets packet is supplemented from the other streams of the file; if not, those streams
 * may be searched for a whole XDP. Each walk or array has its own reader, whose running total can
 * end the work early.
 */
#include "xfa/pdf-xfa/extract/extract.h"

#include <algorithm>
#include <utility>

#include "base/support/utf.h"
#include "xfa/pdf-xfa/extract/stream_reader.h"

namespace pdf_xfa::extract {
namespace {

using pdf_syntax::Array;
using pdf_syntax::Dict;
using pdf_syntax::Filter;
using pdf_syntax::Object;
using pdf_syntax::Pdf;
using pdf_syntax::Stream;

constexpr size_t kMaxStreamsSearchedForXdp = 2000;
// A shorter datasets packet is taken for a stub.
constexpr size_t kMinDatasetsSize = 200;

// Nothing unless it decodes to UTF-8.
std::optional<std::string> read_text(StreamReader& reader, const Stream& stream) {
  const auto bytes = reader.read(stream);
  if (!bytes || !support::is_valid_utf8(support::as_text(*bytes))) return std::nullopt;
  return std::string(support::as_text(*bytes));
}

// One image filter anywhere in the chain is enough, so such a stream is never decoded in the
// search for text.
bool is_image(const Stream& stream) {
  return std::ranges::any_of(stream.filters(), [](Filter filter) {
    return filter == Filter::CcittFax || filter == Filter::Jbig2 || filter == Filter::Dct ||
           filter == Filter::Jpx;
  });
}

// Calls `visit` with the text of each stream, for as long as it returns true.
template <typename Visit>
void visit_text_streams(const Pdf& pdf, size_t max_streams, Visit visit) {
  // One reader serves the whole walk, so that the cost of all its streams adds up.
  StreamReader reader;
  for (const auto& [id, object] : pdf.objects(pdf_syntax::ObjectOrder::Numeric)) {
    const Stream* stream = object.template get_if<Stream>();
    if (stream == nullptr || is_image(*stream)) continue;
    // Images were passed over before this and do not count, but streams that turn out not to be
    // text do. With a limit of 2000, the walk ends at the 2001st.
    if (max_streams-- == 0 || reader.is_spent()) return;
    if (auto text = read_text(reader, *stream); text && !visit(*std::move(text))) return;
  }
}

bool mentions(std::string_view text, std::string_view part) {
  return support::find(support::as_bytes(text), part).has_value();
}

// The longest element wins, provided it beats the packet already there. With 50 bytes known and
// elements of 40, 300 and 250, the one of 300 is added. It goes to the end of the list, and the
// short packet is not removed.
void supplement_datasets(const Pdf& pdf, XfaPackets& packets) {
  const size_t known_size = packets.datasets().value_or("").size();
  if (known_size >= kMinDatasetsSize) return;

  std::string longest;
  visit_text_streams(pdf, SIZE_MAX, [&](const std::string& text) {
    if (!mentions(text, "<xfa:datasets")) return true;
    const std::string_view element = find_element(text, "xfa:datasets").value_or("");
    // The element is a view into the text of this one visit, so it has to be copied to outlive it.
    if (element.size() > std::max(known_size, longest.size())) longest = element;
    return true;
  });
  if (!longest.empty()) packets.packets.push_back({"datasets", std::move(longest)});
}

std::optional<XfaPackets> search_for_xdp(const Pdf& pdf) {
  std::optional<XfaPackets> packets;
  visit_text_streams(pdf, kMaxStreamsSearchedForXdp, [&](std::string text) {
    // A stream that mentions the tag but does not parse leaves this empty, and the search goes on
    // to the next.
    if (mentions(text, "<xdp:xdp")) packets = parse_xfa_xml(std::move(text));
    return !packets;
  });
  return packets;
}

// Null if there is none.
Object xfa_entry(const Pdf& pdf) {
  const auto form = pdf.xref().catalog().get<Dict>("AcroForm");
  return form ? form->get("XFA").value_or(Object()) : Object();
}

std::optional<XfaPackets> read_entry(const Object& entry) {
  // An array gives a result even if no packet could be read from it, so extract_xfa does not
  // search for an XDP then.
  if (const auto* array = entry.get_if<Array>()) return extract_from_array(*array);
  if (const auto* stream = entry.get_if<Stream>()) {
    StreamReader reader;
    if (auto text = read_text(reader, *stream)) return parse_xfa_xml(*std::move(text));
  }
  return std::nullopt;
}

}  // namespace

XfaPackets extract_from_array(const Array& entries) {
  XfaPackets result;
  StreamReader reader;
  std::optional<std::string> key;
  // Keys and values alternate. Before a key is found, entries that are neither strings nor names
  // are skipped.
  for (const Object& entry : entries.iter()) {
    const auto* string = entry.get_if<pdf_syntax::String>();
    if (!key) {
      if (string != nullptr) key = support::utf8_lossy(string->view());
      if (const auto* name = entry.get_if<pdf_syntax::Name>()) {
        key = support::utf8_lossy(name->view());
      }
      // Keys and literal strings do not pass through the reader, so their size is charged by hand.
      if (key) reader.charge(key->size());
      continue;
    }
    if (reader.is_spent()) break;

    std::optional<std::string> xml;
    if (string != nullptr) {
      xml = support::utf8_lossy(string->view());
      reader.charge(xml->size());
    } else if (const auto* stream = entry.get_if<Stream>()) {
      xml = read_text(reader, *stream);
    }
    if (xml) result.packets.push_back({*key, *std::move(xml)});
    // The key is dropped even if its value could not be read. Otherwise the next key would be
    // taken for the value, and all later pairs would be out of step.
    key.reset();
  }
  return result;
}

std::optional<XfaPackets> extract_xfa_from_acroform(const Pdf& pdf) {
  return read_entry(xfa_entry(pdf));
}

Result<XfaPackets> extract_xfa(const Pdf& pdf) {
  const Object entry = xfa_entry(pdf);
  std::optional<XfaPackets> packets = read_entry(entry);
  if (packets) {
    supplement_datasets(pdf, *packets);
  } else if (entry.is<Stream>() || pdf.xref().catalog().empty()) {
    // Reached if the entry is a stream that gave no packets or if the catalog is empty. A PDF with
    // a catalog but no XFA entry fails without the cost of a search.
    packets = search_for_xdp(pdf);
  }
  if (!packets) return fail(XfaError::Kind::PacketNotFound, "no XFA content found");
  return *std::move(packets);
}

Result<XfaPackets> extract_xfa_from_bytes(pdf_syntax::PdfData data) {
  const auto pdf = Pdf::open(std::move(data));
  // A PDF that cannot be opened is LoadFailed, which callers can tell from PacketNotFound for one
  // that opens but holds no form.
  if (!pdf) return fail(XfaError::Kind::LoadFailed, pdf.error().message());
  return extract_xfa(*pdf);
}

}  // namespace pdf_xfa::extract
