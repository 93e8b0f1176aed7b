#pragma once

#include <string_view>

#include "draw/pdf-interpret/settings.h"
#include "draw/pdf-render/render.h"
#include "model/pdf-syntax/testing/open.h"

namespace pdf_render {

// The first page of a file, with cold caches.
inline Result<raster::Pixmap> render_file(std::string_view file,
                                          const RenderSettings& request = {}) {
  RenderCache cache;
  return render(pdf_syntax::open_pdf(file).pages()[0], {}, request, cache);
}

}  // namespace pdf_render
