/*
 * Turns the XFA packets of a PDF into a new PDF: extract, merge template and data, run scripts,
 * prepare texts, lay out, draw, save. The steps from merging to drawing share one form tree, and
 * scripts, texts and caption room have to be settled before the layout reads it. A step that fails
 * returns an error that ends the chain. The public function runs the chain on a large stack and
 * turns exceptions other than a lack of memory or threads into errors.
 */
#include "xfa/pdf-xfa/flatten/flatten.h"

#include <new>
#include <system_error>

#include "base/support/parallel.h"
#include "model/morsane/document.h"
#include "xfa/pdf-xfa/dynamic/script_phase.h"
#include "xfa/pdf-xfa/extract/extract.h"
#include "xfa/pdf-xfa/flatten/embedded_images.h"
#include "xfa/pdf-xfa/flatten/texts.h"
#include "xfa/pdf-xfa/merger/merger.h"
#include "xfa/pdf-xfa/render/pages.h"
#include "xfa/pdf-xfa/render/regions.h"
#include "xfa/xfa-layout-engine/layout.h"

namespace pdf_xfa {
namespace {

using pdf_syntax::Pdf;
using support::ByteVector;
using xfa_dom_resolver::data_dom::DataDom;
using Kind = XfaError::Kind;

// Templates, layouts and scripts are bounded in depth, but not so tightly that every caller's stack
// would do.
constexpr size_t kStackBytes = 64 << 20;

// Makes a function for map_error that keeps the cause's message under the given kind.
auto as(Kind kind) {
  return [kind](const auto& cause) { return XfaError{kind, cause.message()}; };
}

// Needs a template packet, which flatten checks beforehand. Without datasets the form is merged
// with empty data.
Result<tavorine_morsane::Document> draw_anew(const Pdf& pdf, const extract::XfaPackets& packets) {
  DataDom data;
  if (const auto datasets = packets.datasets()) {
    TRY_ASSIGN(data, DataDom::from_xml(*datasets).map_error(as(Kind::XmlParse)));
  }
  TRY_ASSIGN(auto form, merger::merge(*packets.template_xml(), data, embedded_images(pdf)));
  js_runtime::NullRuntime host;
  TRY(dynamic::apply_dynamic_scripts_with_runtime(form.tree, form.root,
                                                  dynamic::ExecutionMode::BestEffort, host));
  TRY(prepare_texts(form.tree));
  render::reserve_room_for_captions(form.tree);

  const xfa_layout_engine::layout::LayoutEngine engine(form.tree);
  TRY_ASSIGN(const auto layout, engine.layout(form.root).map_error(as(Kind::LayoutFailed)));
  if (layout.pages.empty()) return fail(Kind::LayoutFailed, "the form has no page");
  return render::draw_pages(layout, form.tree);
}

Result<ByteVector> flatten(const Pdf& pdf) {
  TRY_ASSIGN(const auto packets, extract::extract_xfa(pdf));
  if (!packets.template_xml()) return fail(Kind::PacketNotFound, "template");

  TRY_ASSIGN(const auto document, draw_anew(pdf, packets));
  ByteVector bytes;
  TRY(document.save_internal(bytes).map_error(as(Kind::Io)));
  return bytes;
}

}  // namespace

Result<ByteVector> flatten_xfa_to_pdf(const Pdf& pdf) {
  try {
    Result<ByteVector> result;
    support::run_with_stack(kStackBytes, [&] { result = flatten(pdf); });
    return result;
  } catch (const std::bad_alloc&) {
    // Both rethrown types derive from std::exception, so their handlers have to come before the
    // general one.
    throw;  // no fault of the form, and neither is the next
  } catch (const std::system_error&) {
    throw;
  } catch (const std::exception& fault) {
    return fail(Kind::FlattenFailed, fault.what());
  }
}

}  // namespace pdf_xfa
