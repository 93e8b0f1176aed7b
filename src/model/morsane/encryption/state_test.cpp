/*
 * Checks encryption in both directions against other programs, and the handling of odd or damaged
 * files in memory. Most tests start from one small sample whose strings and streams contain a
 * marker, encrypt it, perhaps alter the stored result, and then compare what decrypting gives
 * back. The tests with a workspace run qpdf, and one also pdftotext and mutool, so these tools
 * have to be installed.
 */
#include "model/morsane/encryption/state.h"

#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "model/morsane/testing/values.h"

namespace tavorine_morsane::encryption {
namespace {

using ::testing::HasSubstr;
using ::testing::Not;

// The strings of the sample have a space after "marker", but its metadata has none. A search for
// "marker " thus finds text left in clear without stumbling over metadata that is meant to be.
constexpr std::string_view kContent = "BT /F1 12 Tf 20 99 Td (marker on page) Tj ET";
constexpr Access kAccess{"owner", "user", 0xF3C};

// Without /ID.
std::string sample_file() {
  // The strings sit in an array of the catalog and in the dictionary of a stream, so a walk over
  // the objects that stays at the top level would miss them.
  fixtures::PdfBuilder pdf;
  pdf.add_page(kContent, "/Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>");
  pdf.catalog_entries =
      "/Note [(marker in array)] /Extra " +
      fixtures::ref(pdf.add_stream("/Params << /Note (marker in stream dictionary) >>", "data")) +
      " /Metadata " + fixtures::ref(pdf.add_stream("/Type /Metadata /Subtype /XML", "<marker/>"));
  return pdf.build();
}

void expect_sample(const Document& document) {
  const Lookup catalog = document.lookup_catalog();
  EXPECT_EQ(catalog["Note"].at(0).string(), "marker in array");
  EXPECT_EQ(catalog["Extra"]["Params"]["Note"].string(), "marker in stream dictionary");
  ASSERT_TRUE(catalog["Metadata"].stream());
  EXPECT_EQ(plain_text(*catalog["Metadata"].stream()), "<marker/>");
  EXPECT_THAT(support::as_text(document.get_page_content(document.page_ids().at(0)).value()),
              HasSubstr(kContent));
}

// One filter under one name, for streams and strings alike.
FilterChoice standard(CryptFilter filter) { return {{{"StdCF", filter}}, "StdCF", "StdCF"}; }

// The sample under AES-128, in memory.
Document encrypted_sample() {
  Document document = load(sample_file());
  // V4 refers to the document that is about to be encrypted. That works because the state is
  // complete before encrypt() is entered.
  const V4 version{document, kAccess, standard(CryptFilter::Aes128)};
  EXPECT_TRUE(document.encrypt(EncryptionState::try_from(version).value()));
  return document;
}

// The result points into the document, which must be encrypted already, or there is nothing to
// dereference.
Dictionary& encryption_dictionary(Document& document) {
  return *document.find_mut<Dictionary>(document.trailer, "Encrypt");
}

TEST(Decryption, OpensWhatQpdfEncryptedWithEitherPassword) {
  const fixtures::Workspace folder;
  folder.write("plain.pdf", sample_file());
  // From top to bottom these give revisions 2, 3 and 4 with RC4, 4 with AES, the same with
  // metadata in clear, 5, and 6. The é takes one byte in PDFDocEncoding and two in UTF-8, so the
  // encoding of the password matters as well.
  for (const std::string scheme :
       {"40", "128 --use-aes=n", "128 --force-V4 --use-aes=n", "128 --use-aes=y",
        "128 --use-aes=y --cleartext-metadata", "256 --force-R5", "256"}) {
    SCOPED_TRACE(scheme);
    const std::string file =
        folder.run("qpdf --allow-weak-crypto --encrypt usér owner " + scheme + " -- plain.pdf -");
    expect_sample(load(file, "usér"));
    expect_sample(load(file, "owner"));
    // Loading reports a wrong password with an error of its own, not with IncorrectPassword.
    EXPECT_EQ(Document::load_mem_with_password(support::as_bytes(file), "other").error(),
              Error::InvalidPassword);
  }
}

TEST(Encryption, WritesEveryVersionSoThatQpdfDecryptsIt) {
  const fixtures::Workspace folder;
  const Document plain = load(sample_file());
  // The versions below only borrow the key, so it has to outlive the loop.
  const ByteVector key(32, 9);
  const EncryptionVersion versions[] = {V1{plain, kAccess},
                                        V2{plain, kAccess, 128},
                                        V4{plain, kAccess, standard(CryptFilter::Rc4)},
                                        V4{plain, kAccess, standard(CryptFilter::Aes128), false},
                                        R5{{key, kAccess, standard(CryptFilter::Aes256)}},
                                        V5{key, kAccess, standard(CryptFilter::Aes256), false}};
  for (const EncryptionVersion& version : versions) {
    // The distance from the start of the array is the index, 0 to 5, which names the version in a
    // failure message.
    SCOPED_TRACE(&version - versions);
    Document document = plain;
    ASSERT_TRUE(document.encrypt(EncryptionState::try_from(version).value()));
    ASSERT_TRUE(document.save(folder.path("out.pdf")));
    // The space matters: two of the versions leave the metadata, <marker/>, in clear.
    EXPECT_THAT(folder.read("out.pdf"), Not(HasSubstr("marker ")));
    for (const std::string password : {"user", "owner"}) {
      expect_sample(load(folder.run("qpdf --decrypt --password=" + password + " out.pdf -")));
      // This comes before the decryption below, while the document still has its encryption
      // dictionary.
      EXPECT_TRUE(document.authenticate_password(password));
    }
    ASSERT_TRUE(document.decrypt("user"));
    // Whatever encrypting added to the objects has to be gone again, not just the ciphertext.
    EXPECT_EQ(document.objects(), plain.objects());
    EXPECT_FALSE(document.trailer.has("Encrypt"));
  }
}

TEST(Encryption, Aes256OpensElsewhereWithItsPasswordsAlone) {
  const fixtures::Workspace folder;
  Document document = load(sample_file());
  // Cyrillic has no place in PDFDocEncoding, so these passwords work only from revision 5 on,
  // where they are UTF-8.
  const EncryptionState state = aes256_encryption_state("владелец", "пароль", 0xF3C).value();
  ASSERT_TRUE(document.encrypt(state));
  EXPECT_EQ(document.encrypt(state).error(), Error::AlreadyEncrypted);
  ASSERT_TRUE(document.save(folder.path("out.pdf")));
  // Here the metadata is encrypted too, so the bare word must not turn up either.
  EXPECT_THAT(folder.read("out.pdf"), Not(HasSubstr("marker")));
  // 0xF3C with all the reserved bits set is -4.
  EXPECT_THAT(folder.run("qpdf --password=пароль --check out.pdf"), HasSubstr("P = -4"));
  // Each command ends where the password goes. pdftotext wants the file before it, the other two
  // after.
  for (const std::string reader : {"pdftotext out.pdf - -upw ", "mutool draw -q -F txt -o - -p ",
                                   "qpdf --check --password="}) {
    const std::string file = reader.starts_with("pdftotext") ? "" : " out.pdf";
    EXPECT_TRUE(folder.succeeds(reader + "пароль" + file)) << reader;
    // Without this, a reader that ignored the password would pass as well.
    EXPECT_FALSE(folder.succeeds(reader + "other" + file)) << reader;
  }
  // pdftotext has an option of its own for the owner password, while mutool takes either one with
  // -p.
  EXPECT_THAT(folder.run("pdftotext -opw владелец out.pdf -"), HasSubstr("marker on page"));
  EXPECT_THAT(folder.run("mutool draw -q -F txt -o - -p владелец out.pdf"),
              HasSubstr("marker on page"));
}

TEST(Encryption, RefusesParametersThatWouldWeakenIt) {
  const Document document;
  const auto error = [](const EncryptionVersion& version) {
    return EncryptionState::try_from(version).error();
  };
  // The encoding is checked before a key is derived, so no key length comes into play.
  EXPECT_EQ(error(V2{document, {"owner", "пароль", 0}}), Error::CharacterEncoding);
  // 32 is a multiple of 8 but below the minimum of 40.
  EXPECT_EQ(error(V2{document, kAccess, 32}), DecryptionError::InvalidKeyLength);
  // The passwords and the key are fine here. The name has no entry in the empty table, which shows
  // only when try_from resolves the filters at its end.
  EXPECT_EQ(error(V4{document, kAccess, {{}, "StdCF", "StdCF"}}),
            DecryptionError::UnsupportedEncryption);
  EXPECT_EQ(error(V5{ByteVector(16), kAccess, {}}), DecryptionError::InvalidKeyLength);
  // SASLprep, which revision 6 applies to passwords, prohibits control characters.
  EXPECT_EQ(aes256_encryption_state("\x07", "", 0).error(), DecryptionError::StringPrep);
}

TEST(Decryption, ToleratesUnusualButValidDictionaries) {
  Document document = encrypted_sample();
  Dictionary& dict = encryption_dictionary(document);
  dict.remove("Length");
  // This makes 32 + 7 = 39 bytes, of which only the 16 of the hash are compared.
  dict.set("U", String(dict.find<String>("U")->to_string() + "padding"));
  // As 32 bits this equals the -4 that was written, so the derived key stays the same.
  dict.set("P", 0xFFFFFFFC);
  dict.set("CF", document.add_object(*dict.find("CF")));
  // The owner password takes the longer way, through /O to the user password and from there to the
  // key, so it depends on all the entries changed above.
  ASSERT_TRUE(document.decrypt("owner"));
  expect_sample(document);
}

TEST(Decryption, FindsTheLengthOfTheKeyWhateverTheDictionaryStates) {
  // The key has 16 bytes throughout. The first value counts bytes instead of bits, the second is
  // too small, and the last is no number; the right size is found by testing candidates against
  // /U.
  for (const char* length : {"16", "40", "128", "null"}) {
    Document document = encrypted_sample();
    encryption_dictionary(document).set("Length", parse(length));
    ASSERT_TRUE(document.decrypt("user")) << length;
    expect_sample(document);
  }
  // Version 1 has a key of 5 bytes and no crypt filters, but works alike.
  Document document = load(sample_file());
  ASSERT_TRUE(document.encrypt(EncryptionState::try_from(V1{document, kAccess}).value()));
  Dictionary& dict = encryption_dictionary(document);
  // Only /V changes, and /R stays at 2. The key is thus still derived by the old rules, while the
  // ciphers are now looked up by name.
  dict.set("V", 4);
  // 48 bits would be 6 bytes, one more than the key has.
  dict.set("Length", 48);
  dict.set("CF", parse("<</StdCF<</CFM/V2>>>>"));
  // With no names the filters would be Identity, and the data would stay encrypted.
  for (const char* key : {"StmF", "StrF"}) dict.set(key, "StdCF");
  ASSERT_TRUE(document.decrypt("owner"));
  expect_sample(document);
}

// After text of whole blocks, the last block is nothing but padding.
TEST(Decryption, TakesWhatWasStoredWithoutPadding) {
  // The length of 32 is essential: padding then fills a block of its own, which can be cut off
  // without touching the text.
  const std::string text = "exactly two blocks of sixteen...";
  fixtures::PdfBuilder pdf;
  pdf.add_page("");
  pdf.catalog_entries = "/Note (" + text + ") /Data " + fixtures::ref(pdf.add_stream("", text)) +
                        " /Longer " + fixtures::ref(pdf.add_stream("", text));
  const Document plain = load(pdf.build());
  const ByteVector key(32, 9);
  for (const EncryptionVersion& version :
       {EncryptionVersion(V4{plain, kAccess, standard(CryptFilter::Aes128)}),
        EncryptionVersion(V5{key, kAccess, standard(CryptFilter::Aes256)})}) {
    Document document = plain;
    ASSERT_TRUE(document.encrypt(EncryptionState::try_from(version).value()));
    Dictionary& catalog = *document.catalog_mut().value();
    const auto without_padding = [&](Bytes stored) {
      // The initialization vector of 16 bytes and the text of 32 are kept, 48 in all; the 16 bytes
      // of padding after them go.
      return support::to_vector(stored.first(16 + text.size()));
    };
    catalog.set("Note", String(without_padding(catalog.find<String>("Note")->bytes())));
    // Set after encrypting, so it is plain text. Its 23 bytes are no whole number of blocks, so it
    // can't be decrypted and has to come back as it is.
    catalog.set("Clear", String("D:20261227214339+00'00'"));
    Stream& data = *document.find_mut<Stream>(catalog, "Data");
    data.set_content(without_padding(data.content()));
    // Here the line end was counted in.
    Stream& longer = *document.find_mut<Stream>(catalog, "Longer");
    // The padding stays this time, so the content has 16 + 32 + 16 + 1 = 65 bytes, and the odd one
    // must not spoil the result.
    longer.set_content(support::to_vector(std::string(support::as_text(longer.content())) + "\n"));

    const Document decrypted = load(saved(document), "user");
    const Lookup entries = decrypted.lookup_catalog();
    EXPECT_EQ(entries["Note"].string(), text);
    EXPECT_EQ(entries["Clear"].string(), "D:20261227214339+00'00'");
    EXPECT_EQ(support::as_text(entries["Data"].stream()->content()), text);
    EXPECT_EQ(support::as_text(entries["Longer"].stream()->content()), text);
  }
}

// Some writers declare them encrypted all the same.
TEST(Decryption, KeepsMetadataThatWereLeftInClear) {
  const Document plain = load(sample_file());
  const std::string xmp = "<?xpacket begin=''?><x:xmpmeta><rdf:RDF/></x:xmpmeta>";
  const V2 rc4{plain, kAccess, 128};
  const V4 aes{plain, kAccess, standard(CryptFilter::Aes128)};
  const std::pair<EncryptionVersion, std::string> cases[] = {
      {rc4, xmp},
      {aes, xmp},
      {aes, xmp + std::string(64 - xmp.size(), ' ')},  // whole blocks, like encrypted data
      {aes, "compressed, and no whole block"}};
  for (const auto& [version, clear] : cases) {
    Document document = plain;
    ASSERT_TRUE(document.encrypt(EncryptionState::try_from(version).value()));
    Stream& metadata = *document.find_mut<Stream>(*document.catalog_mut().value(), "Metadata");
    // Puts clear text in place of the encrypted content, while the dictionary goes on declaring it
    // encrypted.
    metadata.set_content(support::to_vector(clear));
    const Document decrypted = load(saved(document), "user");
    const Lookup stored = decrypted.lookup_catalog()["Metadata"];
    EXPECT_EQ(support::as_text(stored.stream()->content()), clear);
  }
}

TEST(Decryption, FailsWithoutChangingAnything) {
  const Document encrypted = encrypted_sample();
  // The document is taken by value, so each case works on its own copy, and the objects are
  // compared before the error is returned.
  const auto error = [](Document document, std::string_view password = "user") {
    const auto before = document.objects();
    const Error failure = document.decrypt(password).error();
    EXPECT_EQ(document.objects(), before);
    return failure;
  };
  // Spoils a single entry of the encryption dictionary, so that the error can be traced to it.
  const auto with = [&](std::string_view key, Object value) {
    Document document = encrypted;
    encryption_dictionary(document).set(key, std::move(value));
    return document;
  };
  EXPECT_EQ(error(Document()), Error::NotEncrypted);
  EXPECT_EQ(error(encrypted, "other"), DecryptionError::IncorrectPassword);
  EXPECT_EQ(error(with("Filter", "Other")), Error::UnsupportedSecurityHandler);
  EXPECT_EQ(error(with("O", String("short"))), DecryptionError::InvalidHashLength);
  EXPECT_EQ(error(with("V", 3)), DecryptionError::InvalidVersion);
  EXPECT_EQ(error(with("R", 1)), DecryptionError::UnsupportedRevision);
  EXPECT_EQ(error(with("StmF", "Other")), DecryptionError::UnsupportedEncryption);

  Document damaged = encrypted;
  // Added after encrypting. The password is right, and the 14 bytes of this stream can't be AES
  // data, so the failure comes while objects are being decrypted, and those done before it must
  // not show.
  damaged.add_object(Stream({}, "no whole block"));
  EXPECT_EQ(error(damaged), DecryptionError::InvalidCipherTextLength);
}

TEST(Decryption, ChecksPermissionsForTheUserPasswordOnly) {
  Document document;
  ASSERT_TRUE(document.encrypt(aes256_encryption_state("owner", "user", 0).value()));
  // Granting 0 was stored as -3904, in /P and in /Perms. Now the two differ in their lowest bytes,
  // C0 F0 against FC FF, which the user's path compares and the owner's does not.
  encryption_dictionary(document).set("P", -4);
  EXPECT_EQ(document.decrypt("user").error(), DecryptionError::IncorrectPassword);
  EXPECT_TRUE(document.decrypt("owner"));
}

TEST(Decryption, AddsTheMembersOfObjectStreamsThatAreMissing) {
  Document document;
  document.set_object({1}, "Newer");
  // The header "1 0 2 4 " takes the 8 bytes of /First and places object 1 at offset 0, (a), and
  // object 2 at offset 4, (b). Object 1 exists already and must win over the member; object 2
  // comes only from here, once the stream is decrypted.
  document.set_object({3}, Stream({{"Type", "ObjStm"}, {"N", 2}, {"First", 8}}, "1 0 2 4 (a) (b)"));
  ASSERT_TRUE(document.encrypt(aes256_encryption_state("", "", 0).value()));
  ASSERT_TRUE(document.decrypt(""));
  EXPECT_EQ(document.lookup(ObjectId{1}).name(), "Newer");
  EXPECT_EQ(document.lookup(ObjectId{2}).string(), "b");
}

TEST(CryptFilters, AreChosenPerStreamAndRemovedByDecrypting) {
  const Document document;
  FilterChoice filters = standard(CryptFilter::Aes128);
  // Differs from the default, so it shows which of the two a stream was given.
  filters.crypt_filters["Other"] = CryptFilter::Rc4;
  const EncryptionState state = EncryptionState::try_from(V4{document, kAccess, filters}).value();
  const struct {
    std::string_view before, after;
    bool stays_plain;
  } cases[] = {
      {"<</Filter/Crypt>>", "<<>>", true},
      {"<</Filter[/Crypt/X]/DecodeParms<</Name/Identity>>>>", "<</Filter[/X]>>", true},
      {"<</Filter[/Crypt/X]/DecodeParms<</K 1>>>>", "<</Filter[/X]/DecodeParms<</K 1>>>>", true},
      {"<</Filter[/Crypt/X]/DecodeParms[<</Name/Other>><</K 1>>]>>",
       "<</Filter[/X]/DecodeParms[<</K 1>>]>>", false},
  };
  for (const auto& c : cases) {
    Object object = Stream(*parse(c.before).get_if<Dictionary>(), "data");
    ASSERT_TRUE(encrypt_object(state, {1}, object));
    const std::string_view stored = support::as_text(object.get_if<Stream>()->content());
    // RC4 and Identity keep the length of 4. The default AES would make it 32, with an
    // initialization vector and a padded block, so this proves that the stream's own filter was
    // used.
    EXPECT_EQ(stored.size(), 4U) << c.before;
    EXPECT_EQ(stored == "data", c.stays_plain) << c.before;
    ASSERT_TRUE(decrypt_object(state, {1}, object));
    // /Crypt is gone along with its parameters, while those of the filter after it keep their
    // place.
    EXPECT_EQ(object, Object(Stream(*parse(c.after).get_if<Dictionary>(), "data")));
  }
}

TEST(Encryption, LeavesSignatureValuesAlone) {
  // There is no /Type, so the signature has to be recognized by its other entries.
  Object signature = parse("<</Contents<AB>/ByteRange[0 1 2 3]/Name(Ann)>>");
  ASSERT_TRUE(encrypt_object(aes256_encryption_state("", "", 0).value(), {1}, signature));
  EXPECT_EQ(signature.get_if<Dictionary>()->find<String>("Contents")->view(), "\xAB");
  // The name is encrypted as usual: 16 bytes of initialization vector and "Ann" padded to 16.
  EXPECT_EQ(signature.get_if<Dictionary>()->find<String>("Name")->size(), 32U);
}

}  // namespace
}  // namespace tavorine_morsane::encryption
