// File specifications and the files that they embed.
#include "base/support/ascii.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/graph.h"
#include "verify/pdf-compliance/check/lookup.h"
#include "verify/pdf-compliance/check/object_walk.h"

namespace pdf_compliance::check {
namespace {

std::string_view file_rule(const Context& ctx) { return ctx.part() == 3 ? "6.8" : "6.9"; }

Dict name_dictionary(Context& ctx) {
  // Without a Names entry this is an empty dictionary, so callers can look up keys without testing
  // for it first.
  return ctx.get<Dict>(ctx.catalog(), "Names").value_or(Dict());
}

// Those in the EmbeddedFiles name tree that have an EF entry.
std::span<const Dict> registered_specifications(Context& ctx) {
  // The tree is walked once and the result is kept by the context, which is why a span can be
  // returned: it points into the kept vector.
  return ctx.memo(nullptr, [&] {
    std::vector<Dict> specifications;
    // The walk itself deals with nodes; this set deals with their Names arrays, so that two nodes
    // sharing one array do not register its files twice.
    VisitedSet lists;
    const std::vector<Dict> root = linked_dicts(ctx, name_dictionary(ctx), "EmbeddedFiles");
    walk_graph(ctx, root, {.children = "Kids"}, [&](const GraphNode& node) {
      const auto list = ctx.get<Array>(node.dict, "Names");
      if (!list || !lists.insert(*list)) return;
      // The array alternates between string keys and values. The keys are no dictionaries, so only
      // the values come through.
      for (const Dict& value : linked_dicts(ctx, node.dict, "Names")) {
        if (value.contains_key("EF")) specifications.push_back(value);
      }
    });
    return specifications;
  });
}

// Those that are indirect objects, wherever they are used.
std::span<const Dict> specification_objects(Context& ctx) {
  return ctx.memo(nullptr, [&] {
    std::vector<Dict> specifications;
    for_each_object(ctx, [&](const Object& object) {
      const Dict* dict = object.get_if<Dict>();
      const auto type = dict ? ctx.get<Name>(*dict, "Type") : std::nullopt;
      // Case is ignored, so that both Filespec and FileSpec match. A specification without Type is
      // not found here, though it may still be found through the name tree.
      if (type && support::equals_ignoring_ascii_case(*type, "Filespec")) {
        specifications.push_back(*dict);
      }
    });
    return specifications;
  });
}

bool embeds_file(const Dict& specification) { return specification.contains_key("EF"); }

std::optional<Stream> embedded_file(Context& ctx, const Dict& specification) {
  // A missing EF is replaced by an empty dictionary, which has no F, so both gaps give an empty
  // result. Only F is read, not UF.
  return ctx.get<Stream>(ctx.get<Dict>(specification, "EF").value_or(Dict()), "F");
}

// The specifications that the AF entry of any dictionary names.
std::unordered_set<Identity> associated_specifications(Context& ctx) {
  std::unordered_set<Identity> associated;
  VisitedSet lists;
  const auto add_from = [&](const Object& value) {
    const Dict* holder = value.get_if<Dict>();
    const auto list = holder ? ctx.get<Array>(*holder, "AF") : std::nullopt;
    if (!list || !lists.insert(*list)) return;
    // Specifications are kept by identity, so that a different dictionary with equal entries does
    // not count as associated.
    for (const Dict& file : linked_dicts(ctx, *holder, "AF")) associated.insert(identity(file));
  };
  // The nested values are visited as well, because an AF entry may sit in a dictionary that is
  // written directly inside another object.
  for_each_object(ctx, [&](const Object& object) { for_each_nested_value(object, add_from); });
  return associated;
}

}  // namespace

void check_embedded_file_streams(Context& ctx) {
  for (const Dict& specification : registered_specifications(ctx)) {
    const auto file = embedded_file(ctx, specification);
    // A stream without Type is accepted; only a value other than EmbeddedFile is an error.
    if (!file || !has_value(ctx, file->dict(), "Type")) continue;
    if (ctx.get<Name>(file->dict(), "Type") == "EmbeddedFile") continue;
    ctx.error(ctx.part() == 4 ? "6.9" : "6.1.7.1",
              "EmbeddedFile stream missing /Type /EmbeddedFile");
  }
}

void check_filespec_without_ef(Context& ctx) {
  // Passes when there are no such objects. Otherwise a single warning covers the document, however
  // many lack the key.
  if (std::ranges::all_of(specification_objects(ctx), embeds_file)) return;
  ctx.warning("6.9",
              "File specification has no /EF key (external file reference not allowed in PDF/A)");
}

void check_embedded_file_spec_keys(Context& ctx) {
  for (const Dict& specification : registered_specifications(ctx)) {
    for (const std::string_view key : {"F", "UF", "AFRelationship"}) {
      // A null value counts as missing, so /UF null is reported like no UF at all.
      if (has_value(ctx, specification, key)) continue;
      ctx.error(file_rule(ctx), "File specification missing /{} key", key);
    }
    const auto file = embedded_file(ctx, specification);
    if (!file) continue;
    const auto media_type = ctx.get<Name>(file->dict(), "Subtype");
    if (!media_type) {
      ctx.error(file_rule(ctx), "Embedded file stream missing /Subtype (MIME type)");
    } else if (const auto text = display_name(*media_type); !support::contains(text, "/")) {
      ctx.error(file_rule(ctx), "Embedded file stream has invalid MIME type '{}' (missing subtype)",
                text);
    }
  }
}

void check_embedded_file_af_association(Context& ctx) {
  const auto specifications = registered_specifications(ctx);
  // Spares documents without registered files the walk over all objects that follows.
  if (specifications.empty()) return;
  const auto associated = associated_specifications(ctx);
  const auto is_associated = [&](const Dict& file) { return associated.contains(identity(file)); };
  if (std::ranges::all_of(specifications, is_associated)) return;
  ctx.error(file_rule(ctx),
            "Embedded file specification not associated with document (no /AF array in catalog)");
}

void check_embedded_files_in_names_tree(Context& ctx) {
  // The cheap lookup comes first. Any value here ends the check, so it does not tell whether each
  // file is registered, only whether there is a tree at all.
  if (has_value(ctx, name_dictionary(ctx), "EmbeddedFiles")) return;
  if (std::ranges::none_of(specification_objects(ctx), embeds_file)) return;
  ctx.error(file_rule(ctx),
            "Document has embedded file streams not registered in /Names/EmbeddedFiles");
}

}  // namespace pdf_compliance::check
