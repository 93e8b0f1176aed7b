/*
 * Collects pointers to the caption, field and draw texts of a form tree, then rewrites each in
 * place while a running total guards the cost.
 */
#include "xfa/pdf-xfa/flatten/texts.h"

#include "xfa/xfa-dom-resolver/xhtml.h"

namespace pdf_xfa {
namespace {

namespace form = xfa_layout_engine::form;

// Wrapping a text can take a hundred times its size.
constexpr size_t kMaxShownBytes = 8 << 20;

std::vector<std::string*> shown_texts(form::FormTree& tree) {
  std::vector<std::string*> texts;
  for (form::FormNodeId id = 0; id < tree.nodes.size(); ++id) {
    form::FormNode& node = tree.nodes[id];
    if (node.box_model.caption) texts.push_back(&node.box_model.caption->text);
    auto* field = node.as<form::Field>();
    // An image field holds picture data, so its value is neither rewritten nor counted.
    if (field != nullptr && tree.metas[id].field_kind != form::FieldKind::ImageEdit) {
      texts.push_back(&field->value);
    }
    auto* draw = node.as<form::Draw>();
    if (auto* text = draw ? std::get_if<form::Text>(&draw->content) : nullptr) {
      texts.push_back(&text->text);
    }
  }
  return texts;
}

}  // namespace

Result<> prepare_texts(form::FormTree& tree) {
  size_t total = 0;
  for (std::string* text : shown_texts(tree)) {
    total += text->size();
    // Checked before the text is converted: exactly 8 MiB passes, one byte more fails, and the
    // texts before it stay converted.
    if (total > kMaxShownBytes) return fail(XfaError::Kind::LayoutFailed, "too much text");
    *text = xfa_dom_resolver::xhtml::with_line_feeds(*text);
  }
  return {};
}

}  // namespace pdf_xfa
