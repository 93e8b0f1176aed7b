// A template, read once. The merge copies each part of it as often as the data ask.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "xfa/pdf-xfa/error.h"
#include "xfa/pdf-xfa/merger/merger.h"
#include "xfa/pdf-xfa/merger/read/element.h"
#include "xfa/xfa-dom-resolver/som.h"

namespace pdf_xfa::merger {

struct PageBreak {
  OptionalText target;
};

// One element that becomes nodes. It borrows from the template's document.
struct Blueprint {
  form::FormNode node;  // without children
  form::FormNodeMeta meta;
  std::vector<Blueprint> children;
  size_t copied_bytes = 0;  // what each copy of `node` and `meta` adds in text

  // Absent also when it does not parse.
  std::optional<xfa_dom_resolver::som::SomExpression> ref;
  // Whether the data decide the number of its instances.
  bool repeats = false;

  // What the siblings before it ask of its first instance.
  std::optional<PageBreak> preceding_break;
  bool follows_content_area_break = false;
  // A break after its last child, which applies to whatever comes next.
  std::optional<PageBreak> trailing_break;
};

// Fails with BindingFailed if the template alone is beyond the limits of a merge.
Result<Blueprint> read_blueprint(Element template_element, const EmbeddedImages& embedded_images);

}  // namespace pdf_xfa::merger
