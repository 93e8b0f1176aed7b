/*
 * Loads small files built in memory and checks what comes out, from intact ones to damaged,
 * cyclic, oversized and encrypted ones. In most tests a FileWriter gathers objects and their
 * entries in `pending` until `table` or `stream` writes these as a cross-reference section, so a
 * test fakes damage by editing `pending` before that call or the text after it. Tests of failure
 * go through `load_error`. The encryption test also needs the qpdf command.
 */
#include <fmt/core.h>
#include <gmock/gmock.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "base/support/deflate.h"
#include "model/morsane/encryption/state.h"
#include "model/morsane/references.h"
#include "model/morsane/testing/values.h"
#include "model/pdf-syntax/testing/file_writer.h"

namespace tavorine_morsane {
namespace {

using pdf_syntax::FileWriter;

// A load that succeeds gives Unimplemented, which no test here expects, so it fails the comparison
// instead of going unnoticed.
Error load_error(std::string_view file, std::string_view password = "") {
  const auto document = Document::load_mem_with_password(support::as_bytes(file), password);
  return document ? Error(Error::Unimplemented, "it loads") : document.error();
}

// Changes every occurrence. The search goes on behind the inserted text, so a new part that
// contains the old one is not replaced again. The old part must not be empty, as it would match
// forever.
std::string replaced(std::string text, std::string_view old_part, std::string_view new_part) {
  for (size_t at = 0; (at = text.find(old_part, at)) != std::string::npos; at += new_part.size()) {
    text.replace(at, old_part.size(), new_part);
  }
  return text;
}

std::string data_of(const Document& document, uint32_t number) {
  return plain_text(*document.get_stream({number}).value());
}

TEST(Load, ReadsTheFrameAndSharesStreamDataWithTheFile) {
  // Offsets count from "%PDF-", not from the junk before it. The bytes stay in a variable because
  // their addresses are compared below.
  const SharedBytes file(support::to_vector("junk" + fixtures::text_page("q Q")));
  const Document document = Document::load_mem(file).value();
  EXPECT_EQ(document.version, "1.7");
  EXPECT_EQ(document.binary_mark, (ByteVector{0xE2, 0xE3, 0xCF, 0xD3}));
  EXPECT_EQ(document.reference_table.kind, XrefKind::Table);
  const Stream* content = document.lookup(document.page_ids().at(0))["Contents"].stream();
  // Equal addresses, not just equal bytes, show that the content was not copied.
  EXPECT_EQ(content->content().data(), &file.bytes()[*support::find(file.bytes(), "q Q")]);
}

TEST(Load, TakesAnyWhiteSpaceInTablesAndTail) {
  FileWriter file;
  file.table();
  // The second and third change make table entries of 19 and 21 bytes instead of the usual 20. No
  // change moves the start of the section, so the offset after startxref stays right.
  const std::pair<std::string_view, std::string_view> changes[] = {{"\nxref\n", "\nxref \n"},
                                                                   {"n \n", "n\n"},
                                                                   {"n \n", "n \r\n"},
                                                                   {"startxref\n", "startxref\t"}};
  for (const auto& [usual, unusual] : changes) {
    EXPECT_EQ(load(replaced(file.text, usual, unusual)).objects().size(), 2) << unusual;
  }
}

TEST(Load, TakesTheNewestRevisionOfAFileThatWasCutShort) {
  FileWriter file;
  file.object(3, "(old)");
  file.table();
  file.object(3, "(new)");
  file.table();
  // These leave a damaged marker, no marker, and an offset that ends with the file. Falling back
  // on the first revision's intact tail would give "old".
  for (const std::string_view lost : {"F\n", "%%EOF\n", "\n%%EOF\n"}) {
    const std::string_view rest(file.text.data(), file.text.size() - lost.size());
    EXPECT_EQ(load(rest).lookup(ObjectId{3}).string(), "new") << lost;
  }
}

TEST(Load, UpdatesReplaceAndDeleteObjects) {
  FileWriter file;
  file.object(3, "(old)");
  file.object_stream(7, {{4, "(deleted)"}, {5, "(kept)"}, {6, "(old)"}});
  file.stream(8);
  file.object(3, "(new)");
  file.object(6, "(new)");
  // The free entry of the newest section must hide the older one that places 4 in object stream 7,
  // where its text still stands.
  file.free(4);
  file.table();
  const Document document = load(file.text);
  EXPECT_EQ(document.lookup(ObjectId{3}).string(), "new");
  EXPECT_EQ(document.lookup(ObjectId{5}).string(), "kept");
  EXPECT_EQ(document.lookup(ObjectId{6}).string(), "new");
  EXPECT_FALSE(document.objects().contains({4}));
  // An object stream is only a container: its members are kept, it is not.
  EXPECT_FALSE(document.objects().contains({7}));
  EXPECT_FALSE(document.trailer.has("Prev"));
}

TEST(Load, HybridSectionsRankTheirStreamBetweenUsedAndFreeEntries) {
  FileWriter file;
  file.object(4, "(oldest)");
  const size_t oldest = file.table();
  file.object_stream(5, {{3, "(hidden)"}, {4, "(hidden)"}, {6, "(hidden)"}});
  const size_t hidden = file.stream(7);
  // Links the table to the oldest section directly, so that the stream section is reached through
  // /XRefStm alone.
  file.previous = oldest;
  // Object 3 is free in the table but used in the stream, so the stream wins. Object 6 is used in
  // both, so the table wins. Object 4 is in the stream and the oldest section, and the stream wins
  // as part of the newer one.
  file.free(3);
  file.object(6, "(table)");
  file.table(fmt::format("/XRefStm {}", hidden));
  for (const bool is_newest : {true, false}) {
    // An empty section on top makes the hybrid one an older link of the chain, which `read_all`
    // handles in its loop rather than up front.
    if (!is_newest) file.table();
    const Document document = load(file.text);
    EXPECT_EQ(document.lookup(ObjectId{3}).string(), "hidden");
    EXPECT_EQ(document.lookup(ObjectId{4}).string(), "hidden");
    EXPECT_EQ(document.lookup(ObjectId{6}).string(), "table");
    EXPECT_FALSE(document.trailer.has("XRefStm"));
  }
}

TEST(Load, KeepsStreamDataWhateverTheLengthSays) {
  // Only 6 is right. The others are too short, too long, negative, of the wrong type, a reference
  // to the stream itself and one to nothing.
  for (const char* length : {"6", "2", "500", "-1", "/Name", "3 0 R", "99 0 R"}) {
    FileWriter file;
    // The data is the word "endobj", so a search for the end of the object must not stop there.
    // The line end before "endstream" does not count as data.
    file.object(3, fmt::format("<</Length {}>>stream \r\nendobj\r\nendstream", length));
    file.object(4, fixtures::stream("", "next"));
    file.table();
    const Document document = load(file.text);
    EXPECT_EQ(data_of(document, 3), "endobj") << length;
    EXPECT_EQ(document.lookup(ObjectId{3})["Length"].integer(), 6);
  }
}

TEST(Load, ResolvesWhatDecodingNeedsAcrossObjectStreams) {
  FileWriter file;
  // Length 9 makes the first "endstream" data. Without it the stream would seem empty.
  file.object(3, "<</Length 11 0 R>>stream\nendstream\nendstream");
  file.object(4, fixtures::stream("/Filter[12 0 R]/DecodeParms 13 0 R", "41"));
  file.object(5, "5");
  file.object_stream(6, {{10, "7"}});
  // To learn the length of object 3, 11 must be read from this object stream, whose own length is
  // object 10 in stream 6. Its First is 5, the size of the table "11 0 ".
  file.object_stream(7, {{11, "9"}}, "/Length 10 0 R/First 5 0 R");
  file.object_stream(8, {{12, "/AHx"}, {13, "[<</Columns 5 0 R>>]"}});
  file.stream(9);
  const Document document = load(file.text);
  EXPECT_EQ(data_of(document, 3), "endstream");
  EXPECT_EQ(data_of(document, 4), "A");
  EXPECT_EQ(*document.lookup(ObjectId{4}).dict()->find("DecodeParms"), parse("[<</Columns 5>>]"));
}

TEST(Load, GoesByObjectHeadersAndSurvivesWrongOffsets) {
  FileWriter file;
  file.object(3, "[(whole) 1 2]");
  // Leads into the middle of object 3, where no object header stands.
  file.pending[4] = {1, file.pending[3].second + 12, 0};
  file.pending[5] = {1, 1'000'000, 0};
  file.object(6, "<</Unreadable>>");
  file.object(50, "(stray)");
  // The entry of 7 now leads to an object whose header says 50, and 50 has no entry.
  file.pending[7] = file.pending.extract(50).mapped();
  file.object(1, "(newer)");
  file.pending[8] = {1, 0, 0};
  file.table();
  Document document = load(file.text);
  // These are 1, 2, 3 and 50: the header decides the number, not the entry.
  EXPECT_EQ(document.objects().size(), 4);
  EXPECT_EQ(document.objects().at({1}), parse("(newer)"));
  EXPECT_EQ(document.objects().at({3}), parse("[(whole) 1 2]"));
  // The highest entry is that of 8, yet the new number must lie above the stray 50.
  EXPECT_EQ(document.add_object(Null()), ObjectId{51});
}

TEST(Load, TakesFromTheReadSideWhatItCannotReadItself) {
  FileWriter file;
  file.object(3, "[4 0 R 1234 0 R 5 0 R 6 0 R 99 0 R]");
  file.object(4, "(own)");
  file.object(1234, "(misplaced)");
  // Only this object refers to 7, so 7 is found by following what was recovered.
  file.object(5, "<</Odd<4G>/Next 7 0 R>>");
  file.object(6, "<</Length 8 0 R/Filter[9 0 R]>>stream\n41 endstream\nendstream");
  file.object(7, fixtures::stream("/Filter 9 0 R", "42"));
  file.object(8, "12");
  file.object(9, "/AHx");
  // Three bytes into "1234 0 obj" stands "4 0 obj", so the wrong entry seems to lead to object 4,
  // which must keep its own value. For the one-digit numbers the offset lands behind the
  // generation.
  for (const int number : {1234, 7, 8, 9}) file.pending[number].second += 3;
  file.table();
  Document document = load(file.text);
  EXPECT_EQ(document.lookup(ObjectId{4}).string(), "own");
  EXPECT_EQ(document.lookup(ObjectId{1234}).string(), "misplaced");
  EXPECT_EQ(document.lookup(ObjectId{5})["Odd"].string(), "");
  // Twelve bytes take in the first "endstream", which proves that the misplaced length was used.
  EXPECT_EQ(support::as_text(document.get_stream({6}).value()->content()), "41 endstream");
  EXPECT_EQ(data_of(document, 7), "B");
  EXPECT_FALSE(document.objects().contains({99}));
}

TEST(Load, MissesNoOtherGenerationOfAnObjectThatItHas) {
  FileWriter file;
  file.object(2, "<</Type/Pages/Kids[7 0 R]>>");  // so that the read side opens nothing
  // Generation 5 is missing as an id of its own, which sets off the recovery. That must leave
  // generation 0 as it is.
  file.object(3, "[4 5 R]");
  file.object(4, "(own)");
  file.table();
  EXPECT_EQ(load(file.text).lookup(ObjectId{4}).string(), "own");
}

TEST(Load, NumbersNewObjectsAboveEveryReference) {
  FileWriter file;
  // Both are missing, but only 20 is reserved: the other exceeds kMaxReservedNumber and would
  // leave no room for new objects.
  file.object(3, "[20 0 R 2147483647 0 R]");
  file.table();
  EXPECT_EQ(load(file.text).add_object(Null()), ObjectId{21});
}

TEST(Load, ManyObjectsComeOutAsFromOneThread) {
  FileWriter file;
  // Each value is its own number, so a result stored under the wrong object shows.
  for (int number = 3; number < 17000; ++number) file.object(number, std::to_string(number));
  file.table();
  const Document document = load(file.text);
  for (uint32_t number = 3; number < 17000; ++number) {
    ASSERT_EQ(document.objects().at({number}), Object(number));
  }
}

TEST(Load, LargeObjectStreamsComeOutAsFromOneThread) {
  // Numbers 3 to 19 give the letters d to t, so each stream has a text of its own.
  const auto text_of = [](uint32_t number) { return std::string(40'000, 'a' + number); };
  FileWriter file;
  for (int number = 3; number < 20; ++number) {
    file.object_stream(number, {{100 + number, "(" + text_of(number) + ")"}});
  }
  file.stream(20);
  const Document document = load(file.text);
  for (uint32_t number = 3; number < 20; ++number) {
    ASSERT_EQ(document.objects().at({100 + number}), parse("(" + text_of(number) + ")"));
  }
}

TEST(Load, RefusesBrokenCrossReferenceData) {
  const auto with_table = [](std::string_view entries, int number = 3) {
    FileWriter file;
    file.object(number, "null");
    file.table(entries);
    return file.text;
  };
  const auto with_stream = [](std::string_view entries) {
    FileWriter file;
    file.stream(3, entries);
    return file.text;
  };
  // The 600 spaces push startxref out of the 576 bytes that are searched at the end. Offsets -1
  // and 99999 lie outside the file and fail in `follow`, while 9 lies inside it but no section
  // starts there. The number 2147483648 is one more than an int32_t holds. The huge /Index
  // promises more entries than the data has.
  const std::pair<std::string, Error> cases[] = {
      {"", ParseError::InvalidFileHeader},
      {with_table("") + std::string(600, ' '), XrefError::Start},
      {with_table("/Prev -1"), XrefError::PrevStart},
      {with_table("/XRefStm 99999"), XrefError::StreamStart},
      {with_table("/Size/None"), ParseError::InvalidTrailer},
      {with_table("/Prev 9"), ParseError::InvalidXref},
      {replaced(with_table("", INT32_MAX), "2147483647 1", "2147483648 1"),
       ParseError::InvalidXref},
      {replaced(with_table("", INT32_MAX), "47 0 obj", "48 0 obj"), ParseError::InvalidXref},
      {with_stream("/W[0 0 0]"), ParseError::InvalidXref},
      {with_stream("/W[1 9 1]"), ParseError::InvalidXref},
      {with_stream("/Index[0 9223372036854775807]"), {Error::IO, "failed to fill whole buffer"}},
      {with_table("/Encrypt 99 0 R"), DecryptionError::MissingEncryptDictionary},
      {with_table("/Encrypt<</Filter/Other>>"), Error::UnsupportedSecurityHandler},
  };
  for (const auto& [file, error] : cases) EXPECT_EQ(load_error(file).message(), error.message());
  // A null entry counts as none, so the file loads as one without encryption.
  EXPECT_FALSE(load(with_table("/Encrypt null")).trailer.has("Encrypt"));
}

TEST(Load, EndsOnCyclesAndLongChains) {
  FileWriter file;
  for (int number = 10; number < 3000; ++number) {
    // Each length refers to the next stream, down to 3000, which does not exist. Following the
    // chain by recursion would go almost 3,000 levels deep.
    file.object(number, fmt::format("<</Length {} 0 R/DecodeParms 4 0 R>>stream\nx\nendstream",
                                    number + 1));
  }
  // Holds itself twice, so putting values in place of references would double it at every level.
  file.object(4, "[4 0 R 4 0 R]");
  file.object(5, std::string(100'000, '['));
  // Its length is a member of the stream itself, and the next line places the stream inside itself
  // too.
  file.object_stream(6, {{6, "1"}, {7, "2"}}, "/Length 7 0 R");
  file.pending[6] = {2, 6, 0};
  // The section starts at the current end of the text, so its /Prev leads back to itself.
  file.stream(8, fmt::format("/Prev {}", file.text.size()));
  const Document document = load(file.text);
  EXPECT_EQ(data_of(document, 10), "x");
  for (const uint32_t number : {5, 6, 7}) EXPECT_FALSE(document.objects().contains({number}));
}

TEST(Load, OverlappingMembersCannotMultiplyAnObject) {
  FileWriter file;
  std::string table;
  for (int number = 10; number < 1010; ++number) {
    table += fmt::format("{} 0 ", number);
    // All thousand members start at offset 0 and so share one string of 100,000 characters.
    // Reading it for each would turn 100 KB into 100 MB.
    file.pending[number] = {2, 3, 0};
  }
  file.object(3, fixtures::stream(fmt::format("/Type/ObjStm/N 1000/First {}", table.size()),
                                  table + "(" + std::string(100'000, 'a') + ")"));
  file.stream(4);
  EXPECT_LT(load(file.text).objects().size(), 10);
}

TEST(Load, RefusesStreamsThatTogetherDecodeToFarMoreThanTheFile) {
  // Six MiB that the second filter reduces to nothing.
  const std::string bomb(support::as_text(support::deflate(ByteVector(6 << 20, ' '))));
  const auto with_containers = [&](int count) {
    FileWriter file;
    for (int number = 10; number < 10 + count; ++number) {
      file.object(number, fixtures::stream("/Type/ObjStm/Filter[/FlateDecode/AHx]", bomb));
      // The entry says that the object lies in the container, so the container must be decoded.
      file.pending[100 + number] = {2, static_cast<uint64_t>(number), 0};
    }
    file.stream(3);
    return file.text;
  };
  // Two containers decode to 12 MiB in their first filter, three to 18 MiB. What counts is that
  // output, not the empty final result.
  EXPECT_TRUE(load(with_containers(2)).catalog());
  EXPECT_EQ(load_error(with_containers(3)), Error::StreamTooLarge);

  const auto with_sections = [&](int count) {
    FileWriter file;
    size_t previous = file.table();
    for (int number = 10; number < 10 + count; ++number) {
      const auto entries =
          fmt::format("/Size 0/W[1 1 1]/Prev {}/Filter[/FlateDecode/AHx]", previous);
      previous = file.text.size();
      file.object(number, fixtures::stream(entries, bomb));
    }
    return file.text + fmt::format("startxref\n{}\n%%EOF", previous);
  };
  // Ten sections take 60 MiB and eleven 66 MiB, and SectionChain allows 64 MiB plus the file size.
  // The sections have no entries, so just the two objects of the first table remain.
  EXPECT_EQ(load(with_sections(10)).objects().size(), 2);
  EXPECT_EQ(load_error(with_sections(11)), Error::StreamTooLarge);
}

TEST(Load, DropsAnEncryptionDictionaryThatHasStreamData) {
  Document document = load(fixtures::text_page("q Q"));
  ASSERT_TRUE(document.encrypt(encryption::aes256_encryption_state("owner", "", 0).value()));
  const ObjectId id = document.trailer.reference("Encrypt").value();
  // As a stream it can still be read as a dictionary, so the file opens, but it must not stay
  // among the objects.
  document.set_object(id, Stream(*document.get_encrypted().value(), "data"));
  ByteVector file;
  ASSERT_TRUE(document.save_internal(file));
  const Document loaded = Document::load_mem(file).value();
  EXPECT_FALSE(loaded.objects().contains(id));
  EXPECT_EQ(loaded.get_page_content(loaded.page_ids().at(0)), support::to_vector("q Q"));
}

TEST(Load, DecryptsWithTheEmptyPasswordOrTheGivenOne) {
  fixtures::PdfBuilder pdf;
  pdf.catalog_entries = "/Lang (marker)";
  pdf.add_page("(endobj) Tj");
  const fixtures::Workspace workspace;
  workspace.write("plain.pdf", pdf.build());
  const auto encrypted = [&](std::string_view user, std::string_view options) {
    // The quotes keep an empty user password as an argument.
    return workspace.run(fmt::format("qpdf --encrypt '{}' owner {} plain.pdf -", user, options));
  };
  const auto expect_plain = [](const Document& document) {
    EXPECT_EQ(document.lookup_catalog()["Lang"].string(), "marker");
    EXPECT_EQ(document.get_page_content(document.page_ids().at(0)),
              support::to_vector("(endobj) Tj"));
    EXPECT_TRUE(document.encryption_state);
    EXPECT_FALSE(document.trailer.has("Encrypt"));
    // Nor does anything of the encryption stay behind.
    EXPECT_EQ(document.objects().size(), reachable_objects(document).size());
  };

  // The wrong password does no harm, as the empty one opens the file.
  expect_plain(load(encrypted("", "128 --use-aes=y --"), "wrong"));
  const std::string generate = "-- --object-streams=generate";
  const std::string locked = encrypted("user", "256 " + generate);
  expect_plain(load(locked, "user"));
  EXPECT_EQ(load_error(locked), Error::InvalidPassword);
  EXPECT_EQ(load_error(locked, "wrong"), Error::InvalidPassword);

  // Either password also opens what has to be searched for.
  for (const std::string scheme : {"128 --use-aes=y ", "256 "}) {
    std::string misplaced = encrypted("user", scheme + "--");
    // Builds the entry of object 4 as the table has it, to point it at offset 9 instead. The
    // object then has to be searched for and decrypted all the same.
    const std::string entry = fmt::format("{:010} 00000 n", misplaced.find("\n4 0 obj") + 1);
    misplaced = replaced(misplaced, entry, "0000000009 00000 n");
    for (const char* password : {"user", "owner"}) {
      expect_plain(load(misplaced, password));
      expect_plain(load(encrypted("user", scheme + generate), password));
    }
  }

  // A vector and a part of a block: what they held is lost.
  Document cut = load(pdf.build());
  ASSERT_TRUE(cut.encrypt(encryption::aes256_encryption_state("owner", "", 0).value()));
  // The 31 bytes are the 16 of the vector and 15 of a block that needs 16.
  cut.add_object(Stream({}, ByteVector(31)));
  EXPECT_EQ(load_error(saved(cut)), Error::Decryption);
}

}  // namespace
}  // namespace tavorine_morsane
