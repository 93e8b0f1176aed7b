#include "draw/pdf-interpret/testing/recording_device.h"
#include "model/pdf-syntax/testing/open.h"

// The device throws if clips and groups do not balance.
void fuzz_one(const uint8_t* data, size_t size) {
  const auto pdf =
      pdf_syntax::try_open_pdf(support::as_text({data, size}), "",
                               {.max_image_pixels = 1 << 22, .max_stream_bytes = 1 << 22});
  if (pdf && !pdf->pages().empty()) pdf_interpret::RecordingDevice().run(pdf->pages()[0]);
}
