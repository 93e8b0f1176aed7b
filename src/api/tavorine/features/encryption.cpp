/*
 * Writes password-protected copies of an open document, and decrypted copies of encrypted ones.
 * The two directions start from different sources: encrypt takes the editable model with its
 * changes, while both ways to decrypt start from the bytes of a file and meet in write_decrypted.
 * There the bytes are loaded by the editable model and opened by the reader as well, and the copy
 * is written once the pages of the two are found to agree.
 */
#include "api/tavorine/features/encryption.h"

#include <algorithm>

#include "api/tavorine/binding/exceptions.h"
#include "api/tavorine/files.h"
#include "base/support/work.h"
#include "model/morsane/encryption/state.h"
#include "model/morsane/shown_pages.h"
#include "model/morsane/transaction.h"

namespace tavorine {
namespace {

using pdf_syntax::Page;
using pdf_syntax::Pdf;
using tavorine_morsane::Document;
using tavorine_morsane::Result;

// Print, modify, copy, annotate, fill, extract for accessibility, assemble, print in full quality.
constexpr uint64_t kAllPermissions = 0xF3C;

// Prepares the keys, encrypts the model in memory, writes it and commits, in that order. Without
// an owner password the user password serves as both.
void encrypt(PyDocument& self, const py::Path& output_path, std::string_view password,
             std::optional<std::string_view> owner_password) {
  Document& model = self.editable->init_morsane(*self.engine);
  // Done before the transaction starts, so a failure here has nothing to undo.
  const auto state = tavorine_morsane::encryption::aes256_encryption_state(
      owner_password.value_or(password), password, kAllPermissions);
  if (!state) py::raise(py::Exception::Base, "encryption setup failed: " + state.error().message());

  // Nothing is encrypted unless the file is written, so that a failed call can be tried again.
  tavorine_morsane::Transaction change(model, tavorine_morsane::Transaction::Copies::AllObjects);
  if (const auto done = model.encrypt(*state); !done) {
    py::raise(py::Exception::Base, "encryption failed: " + done.error().message());
  }
  write_output(output_path, model);
  // Reached once the file is written. From here on the model stays encrypted, which is why a later
  // save writes the encrypted form too.
  change.commit();
}

// Size of the page's content, or 0 if it cannot be had, so that a page whose content got lost
// compares as smaller than the one it came from.
size_t content_size(const Page& page) {
  const auto content = page.page_stream();
  return content ? content->size() : 0;
}

// Readers find pages that a damaged page tree does not lead to. Often they do so in the copy too,
// unless a damaged table hides what is on them. But the copy has its objects in another order.
Result<> check_pages(Document& plain, const Pdf* source) {
  // The cheaper comparison comes first. Its result is final if it succeeds, or if there is no
  // reader's view of the source to compare with; otherwise the copy is written to memory and read
  // back.
  auto matched = match_pages(plain, source);
  if (matched || !source) return matched;
  support::ByteVector copy;
  if (!plain.save_internal(copy)) return {};  // which writing it will report
  const auto reopened = Pdf::open(pdf_syntax::PdfData(std::move(copy)));
  // A shown page without an object id cannot be looked up by one and is let through. Any other
  // must have the same id in the copy and at least as much content: 900 bytes shown against 0 in
  // the copy fails, 900 against 950 passes.
  const auto is_whole = [](const Page& page, const Page& shown) {
    return !shown.obj_id() ||
           (page.obj_id() == shown.obj_id() && content_size(page) >= content_size(shown));
  };
  // The comparison goes pair by pair in page order, and a different number of pages fails it too.
  const bool is_faithful =
      reopened && std::ranges::equal(reopened->pages(), source->pages(), is_whole);
  // If the copy does not hold up, the caller gets the first mismatch, not an error about reading
  // the copy back.
  return is_faithful ? Result<>() : matched;
}

// Loads the source with the editable model, opens it a second time with the reader, and returns
// the model if their pages agree. A wrong password ends it at the first line.
Result<Document> load_plain(const pdf_syntax::PdfData& source, std::string_view password) {
  TRY_ASSIGN(Document plain, Document::load_mem_with_password(source, password));
  // Up to revision 4 of the security handler, reading takes only the user password.
  const auto& encryption = plain.encryption_state;
  // The given password may be the owner's. If a user password can be found from it, that one
  // replaces it for the reader.
  const auto user = encryption ? encryption->parameters.find_user_password(password) : std::nullopt;
  // From here password points into the storage of user, which therefore has to live until the
  // reader has opened the file.
  if (user) password = support::as_text(*user);
  // Tried without a password first, for files that open freely, and with it after that. If both
  // fail, check_pages gets a null source and is left with its first comparison.
  const auto opened =
      Pdf::open(source).or_else([&](const auto&) { return Pdf::open(source, password); });
  TRY(check_pages(plain, opened ? &*opened : nullptr));
  return plain;
}

// Common path of both ways to decrypt. Any failure of load_plain, a failed page check included, is
// reported as an encryption error, and nothing is written then.
void write_decrypted(const pdf_syntax::PdfData& source, std::string_view output_path,
                     std::string_view password) {
  // Scales with the size of the input and is kept in a variable so that it lasts through loading,
  // checking and writing.
  const auto limit = support::WorkLimit::for_file(source.bytes().size());
  const auto plain = load_plain(source, password);
  if (!plain) {
    py::raise(py::Exception::Encrypted, "failed to open with password: " + plain.error().message());
  }
  write_output(output_path, *plain);
}

void decrypt(const PyDocument& self, const py::Path& output_path, std::string_view password) {
  // Takes the bytes the document was opened from, not the editable model, so changes made since
  // are not in the copy.
  write_decrypted(self.engine->data(), output_path, password);
}

void decrypt_pdf(const py::Path& input_path, const py::Path& output_path,
                 std::string_view password) {
  write_decrypted(read_input(input_path), output_path, password);
}

}  // namespace

void add_encryption_methods(py::Class<PyDocument>& c) {
  c.method<"encrypt($self, output_path, password, owner_password=None)", encrypt>(
      R"(Save an encrypted (password-protected) copy of the document.

The copy holds all changes made so far, under AES-256 and with every
permission granted. From then on ``save`` writes the encrypted form too, and
further changes are refused.

Parameters
----------
output_path : str
    Where to write the copy.
password : str
    The user password.
owner_password : str, optional
    The owner password (default, also for an empty one: the user password).

Raises
------
TavorineError
    If the document cannot be edited or is encrypted already. One that needed
    a password to open must go through ``decrypt`` first.
TavorineIoError
    If the file cannot be written.)");
  c.method<"decrypt($self, output_path, password)", decrypt>(
      R"(Save a decrypted copy of an encrypted document.

The copy is the document as it was opened, without any changes made since,
redactions among them.

Parameters
----------
output_path : str
    Where to write the copy.
password : str
    The user or owner password. A document that opens without one takes any.

Raises
------
TavorineEncryptedError
    If the password does not open the document, or if the document is too
    damaged to be rewritten.
TavorineIoError
    If the file cannot be written.)");
}

void add_decrypt_pdf(const py::Object& module) {
  py::add_function<"decrypt_pdf(input_path, output_path, password)", decrypt_pdf>(
      module, R"(Decrypt a password-protected PDF and write the decrypted copy to a file.

Parameters
----------
input_path : str
    The encrypted file.
output_path : str
    Where to write the copy.
password : str
    The user or owner password. A file that opens without one takes any.

Raises
------
TavorineEncryptedError
    If the password does not open the file, or if the file is no PDF or too
    damaged to be rewritten.
TavorineIoError
    If a file cannot be read or written.)");
}

}  // namespace tavorine
