// What helps to mend a failure and is no part of its message.
#pragma once

#include <string>
#include <string_view>

namespace tavorine {

inline std::string file_note(std::string_view path) { return std::string("File: ").append(path); }

// For calls that take no password.
inline constexpr const char* kDecryptFirst =
    "The file needs a password: decrypt it first, for instance with decrypt_pdf.";

// For those that do.
inline constexpr const char* kPasswordMissing =
    "The file needs a password: pass it as the second argument.";
inline constexpr const char* kPasswordWrong =
    "The password, which is the second argument, is wrong. An owner's may still work in "
    "decrypt_pdf.";

}  // namespace tavorine
