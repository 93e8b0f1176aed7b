/*
 * Checks that a signature's byte range covers the file except for the signature itself, and that
 * the covered bytes still have the digest held in the CMS data. check_byte_range must come first:
 * the other methods cut the file at the range's offsets without testing them. Digests are kept by
 * range and algorithm, so asking again does not hash the file again.
 */
#include "verify/pdf-sign/byte_range.h"

#include <algorithm>

#include "model/pdf-syntax/filter/ascii_hex.h"
#include "model/pdf-syntax/trivia.h"

namespace tavorine_sign {
namespace {

bool is_hexadecimal_string_of(Bytes text, Bytes value) {
  const std::string_view token = support::as_text(text);
  // The first ">" has to be the last byte, so nothing can follow the string within the gap. This
  // also turns down a lone "<", which leaves at least two bytes for the subspan below.
  if (!token.starts_with('<') || token.find('>') != token.size() - 1) return false;
  const auto decoded = pdf_syntax::filter::ascii_hex::decode(text.subspan(1, text.size() - 2));
  return decoded.status == pdf_syntax::filter::DecodeStatus::Complete &&
         std::ranges::equal(decoded.data, value);
}

}  // namespace

// The order of the tests matters: the bounds of both ranges come first, then the overlap, and only
// then can the gap be cut out without running past the end or below zero.
Result<> SignedFile::check_byte_range(const ByteRange& range, Bytes contents) const {
  if (!support::slice(file_, range.first_offset, range.first_length) ||
      !support::slice(file_, range.second_offset, range.second_length)) {
    return fail("byte range exceeds PDF size");
  }
  if (range.first_offset != 0) return fail("byte range does not start at offset 0");
  if (range.second_offset < range.first_length) return fail("overlapping byte ranges");
  // With ranges of 100 bytes at 0 and 50 bytes at 150, the gap is bytes 100 to 149: "<", 48 digits
  // for 24 bytes of contents, and ">". Ranges that touch leave an empty gap, which fails for want
  // of "<".
  const Bytes gap = file_.first(range.second_offset).subspan(range.first_length);
  if (!is_hexadecimal_string_of(gap, contents)) {
    return fail("byte range gap is not the signature contents");
  }
  return {};
}

// A failure means that the CMS data cannot be judged; false means that it can and the digest
// differs. The caller must have made sure that `cms.digest_algorithm` is set if there are signed
// attributes, since it is dereferenced here.
Result<bool> SignedFile::verify_byte_range_digest(const ByteRange& range, SubFilter sub_filter,
                                                  const CmsSignedData& cms) {
  // Anyone can replace the encapsulated content. It counts only where the format puts the digest
  // there, and then the signed attributes must vouch for it.
  const bool is_detached = sub_filter != SubFilter::AdbePkcs7Sha1;
  if ((cms.signed_attributes && cms.message_digests.empty()) ||
      (!is_detached && !cms.encapsulated_content)) {
    return fail("no message digest in CMS");
  }
  // With several digests it would be open which one counts, so none is picked.
  if (cms.message_digests.size() > 1) return fail("CMS signature structurally invalid");

  // For this format the encapsulated content is itself the SHA-1 digest of the ranges, whatever
  // algorithm the CMS data names.
  if (!is_detached && cms.encapsulated_content != digest(range, support::DigestAlgorithm::Sha1)) {
    return false;
  }
  if (!cms.signed_attributes) return true;
  // There is exactly one digest by now. It covers the file's ranges if the signature is detached,
  // and otherwise the encapsulated content, which was compared with the ranges above.
  return cms.message_digests.front() ==
         (is_detached ? digest(range, *cms.digest_algorithm)
                      : support::digest(*cms.digest_algorithm, {*cms.encapsulated_content}));
}

// True as well if nothing follows. The subspan needs an end within the file, which
// check_byte_range has established.
bool SignedFile::ends_with(const ByteRange& range) const {
  return std::ranges::all_of(file_.subspan(range.second_offset + range.second_length),
                             pdf_syntax::is_white_space);
}

const ByteVector& SignedFile::digest(const ByteRange& range, support::DigestAlgorithm algorithm) {
  // Looking up a new key inserts an empty value, and no digest is empty, so emptiness means not
  // yet computed. References into a std::map outlast later insertions, so the result can be
  // returned by reference.
  ByteVector& value = digests_[{range, algorithm}];
  if (value.empty()) {
    value = support::digest(algorithm, {file_.subspan(range.first_offset, range.first_length),
                                        file_.subspan(range.second_offset, range.second_length)});
  }
  return value;
}

}  // namespace tavorine_sign
