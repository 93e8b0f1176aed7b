// Merging a template with its data into a form tree:
//
//   TRY_ASSIGN(MergedForm form, merger::merge(*packets.template_xml(), data, images));
#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "base/support/bytes.h"
#include "xfa/pdf-xfa/error.h"
#include "xfa/xfa-dom-resolver/data_dom.h"
#include "xfa/xfa-layout-engine/form.h"

namespace pdf_xfa::merger {

// Encoded images by the name that a template's "href" gives them. None is null.
using EmbeddedImages =
    std::map<std::string, std::shared_ptr<const support::ByteVector>, std::less<>>;

// Instance counts come from the file and multiply with nesting, so a merge is held to so many. The
// text that they copy spends from the limit of work.
inline constexpr size_t kMaxNodes = 200'000;

// It borrows nothing. All uses of one image share their bytes, so `Image::data` identifies it.
struct MergedForm {
  xfa_layout_engine::form::FormTree tree;
  xfa_layout_engine::form::FormNodeId root = 0;
};

// Fails with ParseFailed on malformed or too deeply nested XML, with PacketNotFound without a
// template element, and with BindingFailed beyond that many nodes. Whatever else is missing or
// unreadable takes its default. Safe to call from any thread.
Result<MergedForm> merge(std::string_view template_xml,
                         const xfa_dom_resolver::data_dom::DataDom& data,
                         const EmbeddedImages& embedded_images = {});

}  // namespace pdf_xfa::merger
