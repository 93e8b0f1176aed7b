/*
 * Encrypts a small document with the qpdf command, opens it again and compares what comes out. The
 * document carries page content, a string in the catalog and a metadata stream, so the methods for
 * streams and strings and the metadata flag are all exercised. Further tests append entries to the
 * Encrypt dictionary of such a file and call `crypto::get` on the result, to check single
 * decisions and error codes. The tests need qpdf where the workspace runs its commands.
 */
#include "model/pdf-syntax/crypto/decryptor.h"

#include <fmt/core.h>
#include <gtest/gtest.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "model/pdf-syntax/object/object.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

using support::as_text;
using enum DecryptionError;

constexpr std::string_view kContent = "BT (Some text that is longer than one block) Tj ET\n";
constexpr std::string_view kMetadata = "<x:xmpmeta><rdf:RDF/></x:xmpmeta>";

// The owner password is "owner" throughout. The quotes keep an empty user password as an argument
// of its own, so `user_password` must not contain a single quote.
std::string encrypted(std::string_view user_password, std::string_view options) {
  fixtures::PdfBuilder pdf;
  pdf.add_page(kContent);
  const int metadata = pdf.add_stream("/Type /Metadata /Subtype /XML", kMetadata);
  pdf.catalog_entries = "/Lang (secret) /Metadata " + fixtures::ref(metadata);
  const fixtures::Workspace workspace;
  workspace.write("plain.pdf", pdf.build());
  workspace.run(fmt::format("qpdf --allow-weak-crypto --encrypt '{}' owner {} -- plain.pdf out.pdf",
                            user_password, options));
  return workspace.read("out.pdf");
}

void expect_plain(std::string_view file, std::string_view password) {
  const Pdf pdf = open_pdf(file, password);
  const Dict& catalog = pdf.xref().catalog();
  EXPECT_EQ(as_text(pdf.pages()[0].page_stream().value()), kContent);
  EXPECT_EQ(catalog.get<String>("Lang").value().view(), "secret");
  EXPECT_EQ(as_text(catalog.get<Stream>("Metadata").value().decoded().value()), kMetadata);
}

TEST(Decryptor, ReadsEveryRevision) {
  for (const std::string_view options : {"40", "128 --use-aes=n", "128 --force-V4 --use-aes=n",
                                         "128 --use-aes=y", "128 --use-aes=y --cleartext-metadata",
                                         "256 --force-R5", "256", "256 --cleartext-metadata"}) {
    SCOPED_TRACE(options);
    const std::string file = encrypted("user", options);
    expect_plain(file, "user");
    EXPECT_EQ(try_open_pdf(file, "wrong").error(), LoadPdfError::from(PasswordProtected));
    // The owner password opens the 256-bit files because `decryption_key_rev56` checks O as well.
    // For older revisions only U is compared, so it counts as wrong.
    if (options.starts_with("256")) {
      expect_plain(file, "owner");
    } else {
      EXPECT_EQ(try_open_pdf(file, "owner").error(), LoadPdfError::from(PasswordProtected));
    }
    expect_plain(encrypted("", options), "");
  }
}

TEST(Decryptor, LeavesClearMetadataThatAreDeclaredEncrypted) {
  std::string file = encrypted("", "256 --cleartext-metadata");
  constexpr std::string_view kFalse = "/EncryptMetadata false";
  // The trailing space keeps the length equal, so the file's byte offsets stay valid. A 256-bit
  // file is needed because its key does not depend on this flag, whereas up to revision 4 the flag
  // goes into deriving the key and the password would stop fitting.
  file.replace(file.find(kFalse), kFalse.size(), "/EncryptMetadata true ");
  expect_plain(file, "");
}

TEST(Decryptor, TriesThePasswordAsGivenAndAsPrepared) {
  const std::string old = encrypted("gr\u00FC\u20AC", "128 --use-aes=y");
  expect_plain(old, "gr\u00FC\u20AC");
  // The same password in PDFDocEncoding, where FC is the u with diaeresis and A0 the euro sign.
  expect_plain(old, "gr\xFC\xA0");
  // A combining diaeresis, a soft hyphen and a ligature.
  expect_plain(encrypted("gr\u00FCfi", "256"), "gru\u0308\u00AD\uFB01");
}

// Of equal keys the last counts, so `entries` overrides what the file's Encrypt dictionary has.
support::Result<Decryptor, DecryptionError> with_entries(const Pdf& pdf, std::string_view entries) {
  const Dict& trailer = pdf.xref().trailer();
  const auto original = as_text(trailer.get<Dict>("Encrypt").value().raw_text());
  // Cuts off the closing ">>", adds the entries and closes the dictionary again.
  const auto text = fmt::format("{} {} >>", original.substr(0, original.size() - 2), entries);
  const String id = trailer.get<Array>("ID").value().get<String>(0).value();
  return crypto::get(Reader(text).read_without_context<Dict>().value(), id.bytes(), {});
}

TEST(Decryptor, RefusesMalformedAndForeignHandlers) {
  const Pdf aes128 = open_pdf(encrypted("", "128 --use-aes=y"));
  // The first case shows that Filter is judged before V, which is null here. Revision 6 fails
  // because this file's O and U are shorter than the 48 bytes it needs. A short U under revision 4
  // is simply no match, so it looks like a wrong password.
  const std::pair<std::string_view, DecryptionError> cases[] = {
      {"/Filter /Other /V null", UnsupportedAlgorithm},
      {"/V 3", UnsupportedAlgorithm},
      {"/CF << /StdCF << /CFM /Future >> >>", UnsupportedAlgorithm},
      {"/R 1", InvalidEncryption},
      {"/R 6", InvalidEncryption},
      {"/P null", InvalidEncryption},
      {"/U (short)", PasswordProtected},
  };
  for (const auto& [entries, error] : cases) {
    EXPECT_EQ(with_entries(aes128, entries).error(), error) << entries;
  }
  // The empty password passes the check against U first, so it is the length of UE that fails.
  EXPECT_EQ(with_entries(open_pdf(encrypted("", "256")), "/UE (short)").error(), InvalidEncryption);
}

TEST(Decryptor, FindsTheLengthOfTheKeyWhateverTheDictionaryStates) {
  const Pdf aes128 = open_pdf(encrypted("", "128 --use-aes=y"));
  // In turn: the length given in bytes, one that is too short, none at all, and one that is not a
  // whole number of bytes.
  for (const char* entries : {"/Length 16", "/Length 40", "/Length null", "/Length 7"}) {
    EXPECT_TRUE(with_entries(aes128, entries)) << entries;
  }
  EXPECT_TRUE(with_entries(open_pdf(encrypted("", "128 --use-aes=n")), "/Length 16"));

  // Version 1 has a key of 5 bytes and no crypt filters, but works alike.
  const Pdf rc4 = open_pdf(encrypted("", "40"));
  const Decryptor decryptor =
      with_entries(rc4, "/V 4/Length 48/CF<</StdCF<</CFM/V2>>>>/StmF/StdCF/StrF/StdCF").value();
  // RC4 takes data of any length, and equal results show that both decryptors hold the same key
  // and method.
  const ByteVector data(15, 'x');
  EXPECT_EQ(decryptor.decrypt(1, 0, data, /*is_stream=*/true),
            rc4.xref().decryptor().decrypt(1, 0, data, /*is_stream=*/true));
}

TEST(Decryptor, ChoosesMethodsForStringsAndStreamsApart) {
  const Pdf pdf = open_pdf(encrypted("", "128 --use-aes=y"));
  // One byte fewer than an AES vector, so AES must return nothing while Identity returns the
  // input. The result thus tells which method was chosen.
  const ByteVector data(15, 'x');
  for (const char* entries : {"/StmF /Identity", "/StmF null"}) {
    const Decryptor decryptor = with_entries(pdf, entries).value();
    EXPECT_EQ(decryptor.decrypt(1, 0, data, /*is_stream=*/true), data);
    EXPECT_EQ(decryptor.decrypt(1, 0, data, /*is_stream=*/false), std::nullopt);
  }
}

}  // namespace
}  // namespace pdf_syntax
