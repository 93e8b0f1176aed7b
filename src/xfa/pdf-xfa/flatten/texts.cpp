#include "xfa/pdf-xfa/flatten/texts.h"

#include <algorithm>

namespace pdf_xfa {
namespace {

namespace form = xfa_layout_engine::form;

// Wrapping a text can take a hundred times its size.
constexpr size_t kMaxShownBytes = 8 << 20;

void normalise_line_ends(std::string& text) {
  static constexpr std::string_view kLineEnds[] = {"\r\n", "\r", "\u2028", "\u2029"};
  std::string out;
  for (std::string_view rest = text; !rest.empty();) {
    const auto* end = std::ranges::find_if(kLineEnds, [&](auto e) { return rest.starts_with(e); });
    const bool ends_line = end != std::end(kLineEnds);
    out += ends_line ? '\n' : rest.front();
    rest.remove_prefix(ends_line ? end->size() : 1);
  }
  text = std::move(out);
}

std::vector<std::string*> shown_texts(form::FormTree& tree) {
  std::vector<std::string*> texts;
  for (form::FormNodeId id = 0; id < tree.nodes.size(); ++id) {
    form::FormNode& node = tree.nodes[id];
    if (node.box_model.caption) texts.push_back(&node.box_model.caption->text);
    auto* field = node.as<form::Field>();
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
    if (total > kMaxShownBytes) return fail(XfaError::Kind::LayoutFailed, "too much text");
    normalise_line_ends(*text);
  }
  return {};
}

}  // namespace pdf_xfa
