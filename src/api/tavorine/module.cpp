/*
 * Assembles the Python module `_native` by adding exceptions, classes and free functions, in this
 * order, to one module object, which the caller then owns.
 */
#include "api/tavorine/module.h"

#include "api/tavorine/classes/compliance.h"
#include "api/tavorine/classes/document.h"
#include "api/tavorine/classes/metadata.h"
#include "api/tavorine/classes/page.h"
#include "api/tavorine/classes/rendered_image.h"
#include "api/tavorine/classes/text.h"
#include "api/tavorine/features/annotations.h"
#include "api/tavorine/features/encryption.h"
#include "api/tavorine/features/forms.h"
#include "api/tavorine/features/merge.h"
#include "api/tavorine/features/redaction.h"
#include "api/tavorine/features/signatures.h"
#include "api/tavorine/features/text_editor.h"

namespace tavorine {

py::Object create_module() {
  // Static because Python keeps a pointer to the definition while the module lives. A size of -1
  // tells Python that the module has global state and does not support sub-interpreters.
  static PyModuleDef definition = {
      .m_base = PyModuleDef_HEAD_INIT,
      .m_name = "_native",
      .m_doc = "High-performance PDF engine — rendering, text extraction, forms, signatures.",
      .m_size = -1};
  // PyModule_Create returns a new reference, which `steal` takes over without counting it again.
  py::Object module = py::Object::steal(PyModule_Create(&definition));

  py::add_exceptions(module);
  py::add_classes<PyDocument, PyPage, PyRenderedImage, PyTextBlock, PyTextSpan, PyDocumentInfo,
                  PyBookmark, PyPageGeometry, PyComplianceIssue, PyComplianceReport, PyFormField,
                  PyAnnotation, PyRedactReport, PySignatureResult, PyTextEditor>(module);
  add_open_pdf(module);
  add_merge_pdfs(module);
  add_validate_pdfa(module);
  add_decrypt_pdf(module);
  return module;
}

}  // namespace tavorine
