// The limits on numbers, strings, names and containers, in objects and in content.
#include "model/pdf-syntax/page/page.h"
#include "verify/pdf-compliance/check/checks.h"
#include "verify/pdf-compliance/check/limits/extremes.h"
#include "verify/pdf-compliance/check/object_walk.h"
#include "verify/pdf-compliance/check/page/content_summary.h"
#include "verify/pdf-compliance/check/syntax/layout.h"
#include "verify/pdf-compliance/check/usage/painted.h"

namespace pdf_compliance::check {
namespace {

// The driver renumbers it for PDF/A-1.
constexpr std::string_view kLimitRule = "6.1.13";

// One pass over the object list serves all the checks.
struct ObjectExtremes : Extremes {
  // Nested values are visited one by one, so a container is measured by its own entries and not by
  // those of the containers inside it.
  explicit ObjectExtremes(Context& ctx) {
    for (const auto& [id, object] : ctx.objects()) {
      for_each_nested_value(object, [this](const Object& value) { add(value); });
    }
  }

  void add(const Object& value) {
    if (const Number* number = value.get_if<Number>()) {
      // The spelling decides which limit applies: 3000000000 is an integer beyond 32 bits, while
      // 3000000000.0 is a real that only PDF/A-1 finds too large.
      number->is_real() ? add_real(number->as_f64()) : add_integer(number->as_f64());
    } else if (const Name* name = value.get_if<Name>()) {
      add_name(name->view().size());
    } else if (const String* string = value.get_if<String>()) {
      add_string(string->view().size());
    } else if (const Dict* dict = value.get_if<Dict>()) {
      largest_dict = std::max(largest_dict, dict->size());
    } else if (const Array* array = value.get_if<Array>()) {
      // Each element takes at least one byte of text, so an array with no more bytes than the
      // longest count so far cannot beat it. With 100 elements found, an array of 80 bytes is
      // passed over without being parsed.
      if (array->raw_text().size() > longest_array) {
        longest_array = std::max(longest_array, array->count());
      }
    }
  }

  size_t longest_array = 0;
  size_t largest_dict = 0;
};

const ObjectExtremes& object_extremes(Context& ctx) { return ctx.shared<ObjectExtremes>(); }

// The upper limit depends on the part, 32767 in PDF/A-1 and 3.403e38 later, so 40000.0 fails in
// the first only. Reals too near to zero count from PDF/A-2 on.
bool has_real_out_of_range(const Extremes& values, int part) {
  return values.largest_real > max_real_magnitude(part) || (part > 1 && values.has_tiny_real);
}

void check_media_box_coordinates(Context& ctx, const PageView& page) {
  // The caller comes here for PDF/A-1 only, hence the fixed part.
  constexpr double kMax = max_real_magnitude(1);
  const auto& box = page.page.media_box();
  for (const double coordinate : {box.x0, box.y0, box.x1, box.y1}) {
    if (std::abs(coordinate) <= kMax) continue;
    ctx.error_at(kLimitRule, page.location, "Absolute real value {:.1f} exceeds maximum 32767.0",
                 std::abs(coordinate));
    // One error per page is enough for the coordinates, so the first that is too large ends the
    // loop.
    break;
  }
  const double width = std::abs(box.x1 - box.x0), height = std::abs(box.y1 - box.y0);
  // A box can be too wide though its coordinates are all in range: from -20000 to 20000 it
  // measures 40000.
  if (width > kMax || height > kMax) {
    ctx.error_at(kLimitRule, page.location, "Page dimensions {:.0f}x{:.0f} exceed maximum 32767.0",
                 width, height);
  }
}

// Works on the summary of the page's own content. The forms that the page paints have summaries of
// their own, from which only the reals are judged here.
void check_content_values(Context& ctx, const PageView& page) {
  const Extremes& values = summary_of(ctx, page).values;
  if (has_real_out_of_range(values, ctx.part())) {
    ctx.error_at(kLimitRule, page.location,
                 "Content stream contains real value exceeding 32767 or subnormal float");
  }
  if (values.has_wide_integer) {
    ctx.error_at(kLimitRule, page.location,
                 "Content stream contains integer outside ±2147483647 (32-bit signed range)");
  }
  if (values.longest_string > max_string_bytes(ctx.part())) {
    ctx.error_at(kLimitRule, page.location, "String length exceeded {}",
                 max_string_bytes(ctx.part()));
  }
  for_each_painted_form(ctx, page, [&](const Painted& form) {
    if (!has_real_out_of_range(summary_of(ctx, form).values, ctx.part())) return;
    // Located at the page that paints the form, as the form itself belongs to no page.
    ctx.error_at(kLimitRule, page.location,
                 "Form XObject {} contains real value exceeding 32767 or subnormal float",
                 display_name(form.name));
  });
}

void check_name_lengths(Context& ctx) {
  // The maximum of three sources: the values of the object list, the objects as written, and the
  // content of the pages. The document gets one error, which gives the longest length.
  size_t longest = object_extremes(ctx).longest_name;
  for (const WrittenObject& object : written_objects(ctx)) {
    longest = std::max(longest, object.spelling.longest_name);
  }
  for (const PageView& page : ctx.pages()) {
    longest = std::max(longest, summary_of(ctx, page).values.longest_name);
  }
  if (longest > kMaxNameBytes) {
    ctx.error(kLimitRule, "PDF name token exceeds 127 bytes ({} bytes)", longest);
  }
}

// Called for PDF/A-1 only, so the limits are those of part 1 throughout, also in the wording of
// the messages.
void check_object_sizes(Context& ctx) {
  const ObjectExtremes& values = object_extremes(ctx);
  if (values.longest_string > max_string_bytes(1)) {
    ctx.error(kLimitRule, "String object exceeds 65535 bytes ({})", values.longest_string);
  }
  if (values.longest_array > kMaxArrayElements) {
    ctx.error(kLimitRule, "Array object exceeds 8191 elements ({})", values.longest_array);
  }
  // So many pages may well have emptied the object list.
  const Dict page_tree = ctx.get<Dict>(ctx.catalog(), "Pages").value_or(Dict());
  // A missing page tree or /Kids counts as an empty array, and gives 0.
  const size_t kids = ctx.get<Array>(page_tree, "Kids").value_or(Array()).count();
  if (kids > kMaxArrayElements) {
    ctx.error(kLimitRule, "Pages /Kids array exceeds 8191 elements ({})", kids);
  }
  if (values.largest_dict > kMaxDictEntries) {
    ctx.error(kLimitRule, "Dictionary object exceeds 4095 entries ({})", values.largest_dict);
  }
}

void check_devicen_components(Context& ctx, const PageView& page) {
  for (const auto& entry : entries<Array>(ctx, page.resources, "ColorSpace")) {
    const Array& space = entry.value;
    // Remembered by the identity of the array, so a colour space that many pages share is counted
    // once. The error still comes for each page that lists it.
    const size_t count = ctx.memo(identity(space), [&] {
      // Other colour spaces count as 0 colorants and so pass any limit.
      return space.get<Name>(0) == "DeviceN" ? space.get<Array>(1).value_or(Array()).count() : 0;
    });
    if (count <= max_colorants(ctx.part())) continue;
    ctx.error_at(kLimitRule, page.location, "DeviceN has {} components (max {})", count,
                 max_colorants(ctx.part()));
  }
}

}  // namespace

// Findings come out in a fixed order: values page by page, then names and objects of the whole
// document, then nesting, then colorants. Merging the loops over the pages would change that
// order.
void check_page_dimensions_with_cache(Context& ctx) {
  for (const PageView& page : ctx.pages()) {
    if (ctx.part() == 1) check_media_box_coordinates(ctx, page);
    check_content_values(ctx, page);
  }
  check_name_lengths(ctx);
  if (ctx.part() == 1) check_object_sizes(ctx);
  for (const PageView& page : ctx.pages()) {
    // The deepest level that the content reaches, not the number of q operators: 28 of them
    // followed by Q q stay at 28 and pass, while 29 in a row fail.
    const int64_t depth = summary_of(ctx, page).deepest_save;
    if (depth <= kMaxSaveDepth) continue;
    ctx.error_at(kLimitRule, page.location, "Graphics state nesting depth {} exceeds maximum 28",
                 depth);
  }
  for (const PageView& page : ctx.pages()) check_devicen_components(ctx, page);
}

// Despite its name, this is about strings.
void check_name_length_limit_cached(Context& ctx) {
  // The limit is higher in PDF/A-1, at 65535 bytes, than in the later parts, at 32767.
  const size_t limit = max_string_bytes(ctx.part());
  if (object_extremes(ctx).longest_string > limit) {
    ctx.error(kLimitRule, "String length exceeded {}", limit);
  }
}

// Does not ask for the part. The limit holds in PDF/A-1 only, so running this for another part
// would report arrays that are allowed there.
void check_array_capacity_limit_cached(Context& ctx) {
  const size_t count = object_extremes(ctx).longest_array;
  if (count > kMaxArrayElements) ctx.error(kLimitRule, "Array capacity ({}) exceeded 8191", count);
}

void check_integer_range_cached(Context& ctx) {
  if (object_extremes(ctx).has_wide_integer) ctx.error(kLimitRule, "Integer value out of range");
}

void check_near_zero_reals_cached(Context& ctx) {
  // Gives one error at most. If the document has both a real too near to zero and one too large,
  // only the first kind is reported.
  const ObjectExtremes& values = object_extremes(ctx);
  if (values.has_tiny_real) {
    ctx.error(kLimitRule, "Non-zero real value too close to 0.0");
  } else if (values.largest_real > max_real_magnitude(2)) {
    ctx.error(kLimitRule, "Real value out of range (exceeds 3.403e38)");
  }
}

// Applies the limit of PDF/A-1 whatever the part is, and names its rule outright instead of using
// kLimitRule. The comparison is strict, so 32767.0 passes.
void check_real_value_limits_cached(Context& ctx) {
  if (object_extremes(ctx).largest_real > max_real_magnitude(1)) {
    ctx.error("6.1.12", "Real value out of range (exceeds 32767)");
  }
}

}  // namespace pdf_compliance::check
