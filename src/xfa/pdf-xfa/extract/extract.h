// Finding the XFA packets of a PDF. Safe to call from any thread.
#pragma once

#include <optional>

#include "model/pdf-syntax/pdf.h"
#include "xfa/pdf-xfa/error.h"
#include "xfa/pdf-xfa/extract/packets.h"

namespace pdf_xfa::extract {

// What the AcroForm's XFA entry holds, and no more. A document without one pays two lookups.
std::optional<XfaPackets> extract_xfa_from_acroform(const pdf_syntax::Pdf& pdf);

// The same, but it searches the other streams of the file when the XFA stream is unreadable, and
// when the datasets packet is missing or a stub. Fails with PacketNotFound.
Result<XfaPackets> extract_xfa(const pdf_syntax::Pdf& pdf);

// The same for a file that opens without a password. Any other fails with LoadFailed.
Result<XfaPackets> extract_xfa_from_bytes(pdf_syntax::PdfData data);

// From pairs of a name and a stream or string. Unreadable pairs are left out.
XfaPackets extract_from_array(const pdf_syntax::Array& entries);

}  // namespace pdf_xfa::extract
