/*
 * Checks how the data of a stream are found, decrypted and decoded, from short handwritten texts
 * up to a file encrypted by the qpdf tool. Most tests parse a text into a Stream and then ask it
 * for stored or decoded bytes. A Stream borrows its text, so texts built at run time stay in a
 * named string until decoding is done.
 */
#include "model/pdf-syntax/object/stream.h"

#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "base/support/binary_text.h"
#include "base/support/deflate.h"
#include "model/pdf-syntax/leniency.h"
#include "model/pdf-syntax/testing/open.h"
#include "model/pdf-syntax/testing/parse.h"

namespace pdf_syntax {
namespace {

using support::as_bytes;
using support::as_text;
using support::to_vector;

// A Length that fits wins even if the data contain the keyword, as in the third case. With Length
// 2 for "abc" the reader stands at "c" instead of "endstream", so the search takes over. It strips
// a single line end, which is why "abc \n\n" keeps its space and first newline.
TEST(Stream, FindsItsData) {
  const struct {
    std::string_view text;
    std::optional<std::string_view> data;
    bool by_search;
  } cases[] = {
      {"<</Length 3>>stream\r\nabc\nendstream", "abc", false},
      {"<</Length 3>>%c\nstream\rabcendstream", "abc", false},
      {"<</Length 9>>stream \t\nendstream endstream", "endstream", false},
      {"<</Length 2>>stream\nabc\r\nendstream", "abc", true},
      {"<</Length 99>>stream\nabc \n\nendstream", "abc \n", true},
      {"<</Length -1>>stream\nendstream", "", true},
      {"<</Length 3>> junk stream\nabc\rendstream", "abc", true},
      {"<</Length 3>>streamabc\nendstream", std::nullopt, true},
      // Without an "endstream" of their own, and data that only look so
      {"<<>>stream\nabc\nendobj\n2 0 obj 5 endobj 3 0 obj<<>>stream\nx\nendstream", "abc", true},
      {"<<>>stream\nabc\n12 0 obj%\n<<>>stream\nx", "abc", true},
      {"<<>>stream\nabc\nendobj\n2 0 obj 5", "abc", true},
      {"<<>>stream\nabc\n2 0 obj 5 endobj", "abc", true},
      {"<</Length 99>>stream\nabc 12 0", "abc 12 0", true},
      {"<<>>stream\nan object upstream\n1 0 obj\nendstream", "an object upstream\n1 0 obj", true},
      // Plain dictionaries, which must not take the data of a later object
      {"<<>>endobj stream\nabc\nendstream", std::nullopt, false},
      {"<<>> 2 0 obj<<>>stream\nabc\nendstream", std::nullopt, false},
      {"<<>> abc endstream\n2 0 obj<<>>stream\nabc\nendstream", std::nullopt, false},
      {"<<>>", std::nullopt, false},
  };
  for (const auto& c : cases) {
    // Made anew before each parse, so that events of one case do not count for the next.
    const leniency::Collector leniencies;
    const auto stream = parse_object<Stream>(c.text);
    EXPECT_EQ(stream ? std::optional(as_text(stream->stored_data())) : std::nullopt, c.data)
        << c.text;
    // The fallback emits its event before it searches, so by_search is true even where the search
    // then fails, as for "streamabc". Plain dictionaries emit nothing, because no "stream" turns
    // up before their object ends.
    EXPECT_EQ(!leniencies.events().empty(), c.by_search) << c.text;
  }
}

TEST(Stream, PairsFiltersWithTheirParameters) {
  // Two rows of two bytes, the second stored as its difference from the first.
  const ByteVector packed = support::deflate(ByteVector{0, 'a', 'b', 2, 2, 2});
  const std::string flate(as_text(packed));
  const std::string hex = support::to_hex(packed);
  // With two columns a row is one tag byte and two data bytes. The first row stays "ab"; the
  // second adds 2 to the bytes above it, giving "cd".
  const std::string params = "<</Predictor 12/Columns 2>>";
  const std::string texts[] = {
      fixtures::stream("/Filter/FlateDecode/DecodeParms" + params, flate),
      fixtures::stream("/Filter[/FlateDecode]/DecodeParms" + params, flate),
      fixtures::stream("/Filter/FlateDecode/DecodeParms[" + params + "]", flate),
      fixtures::stream("/Filter[/AHx/Bogus/Fl]/DecodeParms[null<</K 1>>" + params + "]", hex),
      fixtures::stream("/Filter[/AHx/Fl]/DecodeParms[9 0 R" + params + "]", hex),
      fixtures::stream("/Filter/Bogus", "abcd"),
  };
  // Parameters are matched by position among all names. Bogus is dropped as a filter but still
  // uses up the second slot, so Fl gets the third; likewise the reference that leads nowhere must
  // use up the first. With Bogus alone no filter is left, and the bytes come out as stored.
  for (const std::string& text : texts) {
    EXPECT_EQ(parse_object<Stream>(text).value().decoded(), to_vector("abcd")) << text;
  }
}

TEST(Stream, RefusesAnEndlessChainOfFilters) {
  const auto decodes = [](int count) {
    std::string names;
    while (count-- > 0) names += "/AHx";
    const std::string text = fixtures::stream("/Filter[" + names + "]", "");
    return parse_object<Stream>(text).value().decoded().has_value();
  };
  // Empty data give the filters nothing to trip over, so the length of the chain alone decides: 16
  // run, and 17 are refused before the first one starts.
  EXPECT_TRUE(decodes(16));
  EXPECT_FALSE(decodes(17));
}

TEST(Stream, TakesFAsAFilterOnlyInAnInlineImage) {
  // Outside a content stream F refers to an external file, so it adds no filter and decoding fails
  // instead of returning the bytes at hand.
  const Stream external = parse_object<Stream>("<</F/AHx>>stream\n41\nendstream").value();
  EXPECT_TRUE(external.filters().empty());
  EXPECT_EQ(external.decoded().error().kind, DecodeFailure::Decode);

  Reader reader("/F/AHx ID");
  // The dictionary carries its content stream context along, and that is what the stream consults
  // when it looks for filters. Hex 41 then decodes to "A".
  const Stream image(as_bytes("41"),
                     Dict::read_inline_image(reader, ReaderContext::content_stream()).value());
  EXPECT_EQ(image.decoded(), to_vector("A"));
}

TEST(Stream, ObeysTheLoadLimits) {
  const ReaderContext context(LoadLimits{.max_image_pixels = 100, .max_stream_bytes = 3});
  const auto decode = [&](std::string_view entries, std::string_view data,
                          const ImageDecodeParams& image = {}) {
    const std::string text = fixtures::stream(entries, data);
    return Reader(text).read<Stream>(context).value().decoded_image(image);
  };
  // Both limits are inclusive: 10 x 10 is exactly 100 pixels, and six hex digits give exactly 3
  // bytes. The six stored bytes do not count against the limit, only the decoded ones.
  EXPECT_TRUE(decode("/Filter/AHx", "414243", {.width = 10, .height = 10}));
  EXPECT_EQ(decode("", "abcd").error(), (DecodeFailure{DecodeFailure::StreamTooLarge, 4, 3}));
  EXPECT_EQ(decode("/Filter/AHx", "41424344").error().kind, DecodeFailure::StreamTooLarge);
  // 65536 x 65536 is 2^32, which would wrap to 0 in 32 bits and pass, so the product must be
  // formed in 64. The single byte of data keeps the size limit out of play.
  EXPECT_EQ(decode("", "a", {.width = 1 << 16, .height = 1 << 16}).error().kind,
            DecodeFailure::ImageDecode);
}

TEST(Stream, LeavesAloneWhatAnEncryptedFileStoresInClear) {
  fixtures::PdfBuilder builder;
  builder.add_page("");
  const int metadata = builder.add_stream("/Type/Metadata/Subtype/XML", "<xmp/>");
  const int secret = builder.add_stream("", "secret");
  // 48 bytes are three whole AES blocks, so the length alone does not show that the string is
  // stored in clear.
  const int signature = builder.add("<</Type/Sig/ByteRange[0 1 2 3]/Name(signer)/Contents(" +
                                    std::string(48, 's') + ")>>");
  // The catalog has to refer to all three, since qpdf drops objects that nothing reaches.
  builder.catalog_entries = "/Metadata " + fixtures::ref(metadata) + "/Secret " +
                            fixtures::ref(secret) + "/Sig " + fixtures::ref(signature);
  const fixtures::Workspace workspace;
  workspace.write("plain.pdf", builder.build());
  // Generated object streams bring a cross-reference stream with them, which the end of this test
  // reads.
  workspace.run(
      "qpdf --static-id --object-streams=generate "
      "--encrypt '' owner 128 --use-aes=y --cleartext-metadata -- plain.pdf out.pdf");

  const Pdf pdf = open_pdf(workspace.read("out.pdf"));
  const Dict& catalog = pdf.xref().catalog();
  // Metadata takes the path in raw_data() that returns the stored bytes, while Secret has to be
  // decrypted.
  EXPECT_EQ(catalog.get<Stream>("Metadata").value().decoded(), to_vector("<xmp/>"));
  EXPECT_EQ(catalog.get<Stream>("Secret").value().decoded(), to_vector("secret"));
  EXPECT_EQ(catalog.get<Dict>("Sig").value().get<String>("Name"), "signer");
  // Name in the same dictionary is decrypted, but Contents must be handed out as written.
  EXPECT_EQ(catalog.get<Dict>("Sig").value().get<String>("Contents"), std::string(48, 's'));

  // The cross-reference stream comes last. The identifier is the fixed one of --static-id.
  const Stream xref =
      pdf.xref().get<Stream>(pdf.xref().object_ids(ObjectOrder::File).back()).value();
  // Decrypting the strings of this dictionary would garble the identifier.
  EXPECT_EQ(xref.dict().get<Array>("ID").value().get<String>(1),
            fixtures::from_hex("31415926535897932384626433832795"));
  // Its data are not encrypted either: raw_data() recognises the type XRef and passes them on to
  // the filters unchanged.
  EXPECT_TRUE(xref.decoded());
}

}  // namespace
}  // namespace pdf_syntax
