/*
 * Times bulk AES-256 decryption with a chosen engine, and the opening of an encrypted file with
 * its user password. Writing that file and encrypting it with the qpdf command happen before the
 * timed loop.
 */
#include <benchmark/benchmark.h>

#include "base/fixtures/pdf_builder.h"
#include "base/fixtures/workspace.h"
#include "model/pdf-syntax/crypto/aes.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_syntax {
namespace {

using crypto::AESCipher;

void Aes256(benchmark::State& state, AESCipher::Engine engine) {
  // The same 1 MiB buffer supplies the data, the 32-byte key and the 16-byte initialisation
  // vector. Its length is a multiple of 16, as CBC needs.
  const ByteVector data(1 << 20, 1);
  const AESCipher cipher = AESCipher::create(Bytes(data).first(32), engine).value();
  for (auto _ : state) {
    benchmark::DoNotOptimize(
        cipher.decrypt_cbc(data, Bytes(data).first<16>(), AESCipher::Padding::Keep));
  }
  state.SetBytesProcessed(state.iterations() * data.size());
}
BENCHMARK_CAPTURE(Aes256, fastest, AESCipher::Engine::Fastest);
BENCHMARK_CAPTURE(Aes256, tables, AESCipher::Engine::Tables);

void OpenRevision6(benchmark::State& state) {
  const fixtures::Workspace workspace;
  workspace.write("plain.pdf", fixtures::text_page(""));
  workspace.run("qpdf --encrypt user owner 256 -- plain.pdf encrypted.pdf");
  const std::string file = workspace.read("encrypted.pdf");
  for (auto _ : state) benchmark::DoNotOptimize(open_pdf(file, "user"));
}
BENCHMARK(OpenRevision6);

}  // namespace
}  // namespace pdf_syntax
