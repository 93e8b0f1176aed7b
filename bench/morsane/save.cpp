/*
 * Times two whole edits of a document: adding a note to its first page, from loading to saving,
 * and encrypting it. Both take their input from make_file, which runs before the timed loop.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/pdf_builder.h"
#include "model/morsane/encryption/state.h"
#include "model/morsane/testing/values.h"
#include "model/morsane/text_string.h"

namespace tavorine_morsane {
namespace {

std::string make_file(int64_t pages) {
  fixtures::PdfBuilder pdf;
  for (int64_t i = 0; i < pages; ++i) {
    const int link = pdf.add(
        "<< /Type /Annot /Subtype /Link /Rect [72.5 690.25 140.125 702] /Dest (section.1) >>");
    // Each page brings 3,000 bytes of blank content and one link, so the number of objects and the
    // number of bytes grow together.
    pdf.add_page(std::string(3000, ' '), "", "/Annots [" + fixtures::ref(link) + "]");
  }
  return pdf.build();
}

void load_annotate_and_save(benchmark::State& state) {
  const SharedBytes file(support::to_vector(make_file(state.range(0))));
  for (auto _ : state) {
    Document document = Document::load_mem(file).value();
    const ObjectId note = document.add_object(Dictionary{{"Subtype", "FreeText"},
                                                         {"Rect", geometry::Rect{0, 0, 99, 20}},
                                                         {"Contents", text_string("Hello")}});
    Dictionary& page = *document.get_dictionary_mut(document.page_ids().front()).value();
    // The pages from make_file have an /Annots array already, so the note is put after the link.
    document.ensure<Array>(page, "Annots").push_back(note);
    ByteVector out;
    if (!document.save_internal(out)) state.SkipWithError("not saved");
  }
  state.SetBytesProcessed(state.iterations() * std::ssize(file.bytes()));
}
BENCHMARK(load_annotate_and_save)->Arg(100)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void encrypt_with_aes256(benchmark::State& state) {
  const Document plain = load(make_file(1000));
  for (auto _ : state) {
    // Each pass encrypts its own copy, because the next one has to start from plain data. The copy
    // and the making of the keys are inside the measured time.
    Document document = plain;
    const auto keys = encryption::aes256_encryption_state("owner", "user", 0).value();
    if (!document.encrypt(keys)) state.SkipWithError("not encrypted");
  }
}
BENCHMARK(encrypt_with_aes256)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace tavorine_morsane
