/*
 * Binds text search and replacement in a PDF to Python. Each call first turns its keywords into a
 * TextQuery or ReplaceOptions, so a bad keyword raises ValueError before the document is asked for
 * anything. The document then answers with a Result, whose error becomes a RuntimeError and whose
 * value goes to Python by way of JSON. The ids that a search hands out are what replace_matches
 * takes, and edits stay in the editor's document until to_bytes or save writes them out.
 */
#include "api/tavorine/features/text_editor.h"

#include <fmt/core.h>

#include "api/tavorine/features/json.h"
#include "api/tavorine/notes.h"
#include "base/support/unicode.h"

namespace tavorine {
namespace {

using document::PdfDocument;
using namespace pdf_manip::text_edit;

using Keyword = std::optional<std::string_view>;
using PagesArgument = std::optional<std::tuple<uint32_t, uint32_t>>;
using RegionArgument = std::optional<std::tuple<uint32_t, std::array<double, 4>>>;
using FontArgument = std::optional<support::Bytes>;

// Success moves the value out of the Result, and an error raises RuntimeError with its message.
// Faults in an argument do not come this way: the builders below raise ValueError for those
// themselves.
template <typename T>
T or_runtime_err(error::Result<T> result) {
  if (!result) py::raise(PyExc_RuntimeError, error::message(result.error()));
  if constexpr (!std::is_void_v<T>) return *std::move(result);
}

// The value that a keyword names. The first choice is the default.
template <typename T>
T choose(std::string_view parameter, Keyword given,
         std::initializer_list<std::pair<std::string_view, T>> choices) {
  // Collects the names passed over so far, which the error needs only if none fits. With
  // fit="tight" it ends as "'exact', 'shrink_to_fit' or 'reflow'".
  std::string names;
  for (const auto& choice : choices) {
    // A keyword left out returns in the first round, so the order of a list matters: another entry
    // in front changes the default. Names must match exactly, case included, and an empty string
    // counts as given, so it is an error and not the default.
    if (!given || *given == choice.first) return choice.second;
    // The separator goes in front of a name, once there is one before it: " or " before the last
    // choice, a comma before those in between. Two choices thus read "'intersects' or
    // 'contained'".
    if (!names.empty()) names += &choice == choices.end() - 1 ? " or " : ", ";
    names += fmt::format("'{}'", choice.first);
  }
  // Reached only with a keyword given, as the loop has returned otherwise, so `*given` holds a
  // value here.
  py::raise(PyExc_ValueError,
            fmt::format("{} must be {}, got {}", parameter, names, support::debug_quoted(*given)));
}

// Optional parts stay unset in the query unless the caller gave them.
TextQuery build_query(std::string_view text, bool case_insensitive, const PagesArgument& pages,
                      const RegionArgument& region, Keyword relation, std::optional<size_t> limit) {
  TextQuery query{.text = std::string(text), .case_insensitive = case_insensitive, .limit = limit};
  // Pages count from 1, so a first page of 0 is raised to 1: (0, 3) searches the same pages as (1,
  // 3). The last page goes on as it is, since this function does not know how many there are.
  if (pages) query.pages = PageRange{std::max(std::get<0>(*pages), 1U), std::get<1>(*pages)};
  // The relation is looked at only along with a region, because it says how a match must lie to
  // that rectangle. The four numbers keep their order x0, y0, x1, y1.
  if (region) {
    const auto& [page, r] = *region;
    query.region = Region{page,
                          {r[0], r[1], r[2], r[3]},
                          choose<RegionRelation>("region_relation", relation,
                                                 {{"intersects", RegionRelation::Intersects},
                                                  {"contained", RegionRelation::Contained}})};
  }
  return query;
}

// `font_fallback` picks the kind, and then just the argument which that kind needs is read. So
// "explicit" without a name raises ValueError, while a name next to "deny" has no effect.
FontFallback build_fallback(Keyword font_fallback, Keyword font_name, FontArgument font) {
  enum Kind { Deny, Standard, Named, Embedded };
  const Kind kind = choose<Kind>("font_fallback", font_fallback,
                                 {{"deny", Deny},
                                  {"inject_standard", Standard},
                                  {"explicit", Named},
                                  {"embed_unicode", Embedded}});
  if (kind == Deny) return DenyFallback{};
  if (kind == Standard) return InjectStandardFont{};
  if (kind == Named) {
    if (font_name) return NamedFont{std::string(*font_name)};
    py::raise(PyExc_ValueError,
              "font_fallback='explicit' requires fallback_font_name=<resource name>");
  }
  // Only "embed_unicode" is left by now; a new kind needs its own return above this line, or it
  // would be asked for a font.
  if (!font) {
    py::raise(PyExc_ValueError,
              "font_fallback='embed_unicode' requires unicode_font=<TrueType font bytes>");
  }
  // The font is parsed here, before any search or edit, so unusable bytes raise even if no match
  // would have needed the font.
  auto parsed = pdf_manip::unicode_font::UnicodeFont::from_bytes(support::to_vector(*font));
  if (!parsed) {
    // ValueError instead of or_runtime_err's RuntimeError, since the trouble lies in an argument
    // and not in the document.
    py::raise(PyExc_ValueError, "unicode_font is not usable: " + parsed.error().message());
  }
  return *std::move(parsed);
}

// With no keywords the result is an exact fit, refusal of signed documents and a commit of all or
// nothing. Braced initialisers run from left to right, so of several wrong keywords the error
// names `fit` before `signature_policy` and that before `commit_policy`.
ReplaceOptions build_options(FontFallback fallback, Keyword fit, Keyword signature_policy,
                             Keyword commit_policy) {
  return {std::move(fallback),
          choose<FitPolicy>("fit", fit,
                            {{"exact", FitPolicy::Exact},
                             {"shrink_to_fit", FitPolicy::ShrinkToFit},
                             {"reflow", FitPolicy::Reflow}}),
          choose<SignaturePolicy>(
              "signature_policy", signature_policy,
              {{"reject", SignaturePolicy::Reject},
               {"allow_post_signature_change", SignaturePolicy::AllowPostSignatureChange}}),
          choose<CommitPolicy>("commit_policy", commit_policy,
                               {{"all_or_nothing", CommitPolicy::AllOrNothing},
                                {"best_effort", CommitPolicy::BestEffort}})};
}

// The common end of both ways to open a document.
PyTextEditor editor_of(error::Result<PdfDocument> opened) {
  // Null both for success and for an error of another kind, so a single test below singles out the
  // password.
  const auto* reason = opened ? nullptr : std::get_if<error::Decryption>(&opened.error());
  // Neither way of opening takes a password, so the message gets a note that points to decryption.
  // This has to come before or_runtime_err, which would raise the same message without the note.
  if (reason && *reason == error::Decryption::WrongPassword) {
    py::raise(PyExc_RuntimeError, error::message(opened.error()), {kDecryptFirst});
  }
  PyTextEditor editor;
  // Any other failure raises here, so an editor that gets out holds a document. The functions
  // below rely on that and dereference the pointer without a test.
  editor.document = std::make_unique<PdfDocument>(or_runtime_err(std::move(opened)));
  return editor;
}

PyTextEditor construct(const py::Path& path) { return editor_of(PdfDocument::open_with(path, {})); }
PyTextEditor from_bytes(support::Bytes data) { return editor_of(PdfDocument::from_bytes(data)); }

size_t page_count(const PyTextEditor& self) { return self.document->page_count(); }

py::Object find_text(PyTextEditor& self, std::string_view text, bool case_insensitive,
                     const PagesArgument& pages, const RegionArgument& region,
                     Keyword region_relation, std::optional<size_t> limit) {
  const TextQuery query =
      build_query(text, case_insensitive, pages, region, region_relation, limit);
  // One after another, as there may be very many.
  std::vector<py::Object> found;
  // or_runtime_err returns the matches by value, and the loop keeps that temporary alive until it
  // ends. If it returned a reference into the Result, the loop would read freed memory. A search
  // without matches gives an empty list.
  for (const TextMatch& match : or_runtime_err(self.document->find_text(query))) {
    found.push_back(json_to_py(match_to_json(match)));
  }
  return py::to_python(std::move(found));
}

// The report is ready before the edit is final: a caller who gets an error instead may try again.
template <typename Edit>
py::Object report_of(Edit edit) {
  // Stays None unless the edit calls the reviewer.
  py::Object report = py::Object::none();
  // The reviewer writes to a local variable by reference, so it may be called only while `edit`
  // runs. If the edit fails after the review, or_runtime_err raises and the report already built
  // is dropped with the stack.
  or_runtime_err(
      edit([&](const TextReplacementReport& made) { report = json_to_py(report_to_json(made)); }));
  return report;
}

py::Object replace_text(PyTextEditor& self, std::string_view text, std::string_view replacement,
                        bool case_insensitive, const PagesArgument& pages,
                        const RegionArgument& region, Keyword region_relation,
                        std::optional<size_t> limit, Keyword font_fallback,
                        Keyword fallback_font_name, FontArgument unicode_font, Keyword fit,
                        Keyword signature_policy, Keyword commit_policy) {
  // The search arguments are checked first, then the font, then the policies, which settles the
  // error a caller sees when several are wrong.
  const TextQuery query =
      build_query(text, case_insensitive, pages, region, region_relation, limit);
  const ReplaceOptions options =
      build_options(build_fallback(font_fallback, fallback_font_name, unicode_font), fit,
                    signature_policy, commit_policy);
  // Query and options are captured by reference, which holds because report_of runs the lambda
  // before it returns.
  return report_of([&](PdfDocument::Review review) {
    return self.document->replace_text(query, replacement, options, review);
  });
}

py::Object replace_matches(PyTextEditor& self,
                           const std::vector<std::tuple<std::string, std::string>>& pairs,
                           Keyword font_fallback, Keyword fallback_font_name,
                           FontArgument unicode_font, Keyword fit, Keyword signature_policy,
                           Keyword commit_policy) {
  // Fonts and policies are shared by the whole batch; a pair carries nothing but its id and new
  // text.
  const ReplaceOptions options =
      build_options(build_fallback(font_fallback, fallback_font_name, unicode_font), fit,
                    signature_policy, commit_policy);
  std::vector<PdfDocument::Edit> edits;
  edits.reserve(pairs.size());
  // Pairs go on in the order given, duplicates included. Nothing is checked here, so a stale or
  // unknown id is left to the document to judge.
  for (const auto& [id, replacement] : pairs) edits.emplace_back(id, replacement);
  // All pairs go in one call, so the commit policy spans the batch. One call per pair would not
  // do: the first applied edit ends the validity of the ids from the search, and the second pair
  // would name a match by an outdated id.
  return report_of([&](PdfDocument::Review review) {
    return self.document->replace_text_matches(edits, options, review);
  });
}

support::ByteVector to_bytes(const PyTextEditor& self) {
  return or_runtime_err(self.document->to_bytes());
}

// Uses the document's own writer and not write_output, so that a failure is a RuntimeError like
// the others of this class and not a TavorineIoError.
void save(const PyTextEditor& self, const py::Path& path) {
  or_runtime_err(self.document->save_with(path, {}));
}

// A document of three pages shows as TextEditor(pages=3).
std::string repr(const PyTextEditor& self) {
  return fmt::format("TextEditor(pages={})", page_count(self));
}

}  // namespace

// The parameters in each signature string stand in the order of the C++ function's own, so change
// both together. Keywords default to None there, and `choose` supplies the real default; the help
// texts name it in words and must follow if the first entry of a list changes.
void PyTextEditor::describe(py::Class<PyTextEditor>& c) {
  c.name("TextEditor", R"(Find and replace text in a PDF while preserving fonts, positioning and the
surrounding page content.

Searching never modifies anything.

It takes the path of a file that needs no password. Pages count from 1, and
failures raise `RuntimeError`.)",
         "tavorine");
  // Goes with or_runtime_err in keeping this class to built-in exceptions.
  c.faults_raise(PyExc_RuntimeError);
  c.constructor<"TextEditor(path)", construct>();
  c.static_method<"from_bytes(data)", from_bytes>("Open a PDF from raw bytes.");
  c.method<"page_count($self)", page_count>("Number of pages.");
  c.method<
      "find_text($self, text, *, case_insensitive=False, pages=None, region=None, "
      "region_relation=None, limit=None)",
      find_text>(R"(Find occurrences of `text`.

Returns a list of dicts. Each carries an opaque `id` that stays valid
until the next applied edit on this document, and an `editable` flag —
matches inside style-mixed spans or `/ActualText` regions are reported
rather than silently omitted.

Among the rest are the `page`, the `bbox` (x0, y0, x1, y1), in points on the
page before it is cropped or rotated, and in `unsupported` the reason why a
match is not editable. To mark a match, pass `page - 1` and `tuple(bbox)` to
``Document.add_annotation``.

Parameters
----------
text : str
    What to find. An apostrophe finds "’" too, a quotation mark or dash each other
    one, and so on, unless `text` has no letter or digit.
case_insensitive : bool, optional
    Whether "a" matches "A" too (default: no).
pages : tuple[int, int], optional
    The first and the last page to search (default: all pages). Those that do
    not exist hold no match.
region : tuple[int, tuple[float, float, float, float]], optional
    The one page to search, and the rectangle on it where a match must be, given
    like a `bbox`.
region_relation : str, optional
    ``"intersects"`` (the default) if a part of the match in the region is
    enough, ``"contained"`` if all of it must be there.
limit : int, optional
    How many matches to stop after (default: none).)");
  c.method<
      "replace_text($self, text, replacement, *, case_insensitive=False, pages=None, "
      "region=None, region_relation=None, limit=None, font_fallback=None, "
      "fallback_font_name=None, unicode_font=None, fit=None, signature_policy=None, "
      "commit_policy=None)",
      replace_text>(R"(Find and replace in one call; returns the replacement report as a dict.

Every occurrence found is accounted for in the report — applied, or
failed with a reason. Nothing is skipped silently. Form fields, comments and
bookmarks are not searched, so they keep their text.

Parameters
----------
text, case_insensitive, pages, region, region_relation, limit
    What to replace, as in `find_text`.
replacement : str
    The new text. An empty one deletes the old. Quotation marks, apostrophes and
    dashes are written like those of the old text: "O'Neill" in the place of
    "O’Brien" becomes "O’Neill". They are written as you type them if the old text
    has none, if nothing else changes, or if no keyboard has them, as with "—".
font_fallback : str, optional
    What happens where the text's own font lacks a character of the replacement:
    ``"deny"`` (the default) fails the match, ``"inject_standard"`` writes it in
    Helvetica, ``"explicit"`` in the page's font resource `fallback_font_name`,
    and ``"embed_unicode"`` in the TrueType font whose bytes are `unicode_font`.
    The other two parameters count only with the choice that names them.
fit : str, optional
    What happens if the replacement is wider than the old text: ``"exact"`` (the
    default) keeps its size, so it may run into what follows,
    ``"shrink_to_fit"`` makes it smaller, and ``"reflow"`` breaks it into lines
    of the old width.
signature_policy : str, optional
    What happens if the document is signed: ``"reject"`` (the default) refuses
    the edit, and ``"allow_post_signature_change"`` makes it, after which the
    signatures are no longer valid.
commit_policy : str, optional
    What happens if a match cannot be replaced: ``"all_or_nothing"`` (the
    default) raises and changes nothing, and ``"best_effort"`` replaces the
    others.

Returns
-------
dict
    Among the rest `replacements_applied`, `replacements_failed` and `results`,
    which says in `status` and `diagnostics` what became of each match: why it
    was not replaced, or what to look at, such as ``"overflow"`` where the new
    text is wider than the old, and ``"invisible_text"`` where the text is not
    painted (rendering mode 3) or has an opacity of 0. Mostly the page shows a
    picture or outlines of it, which stay as they are. Text that is painted under
    such a picture gets no warning.)");
  c.method<
      "replace_matches($self, edits, *, font_fallback=None, fallback_font_name=None, "
      "unicode_font=None, fit=None, signature_policy=None, commit_policy=None)",
      replace_matches>(R"(Apply replacements to matches located earlier with `find_text`.

`edits` is a sequence of `(match_id, replacement_text)` pairs. They
commit as one transaction; by default any invalid edit aborts the whole
batch, leaving the document untouched. The new texts and the options are
those of `replace_text`.)");
  c.method<"to_bytes($self)", to_bytes>("Serialize the (possibly edited) document to bytes.");
  c.method<"save($self, path)", save>(R"(Write the (possibly edited) document to `path`.

An existing file is never replaced.)");
  c.repr<repr>();
}

}  // namespace tavorine
