/*
 * Translates the identifier under which a check reports into the clause number of one part of the
 * standard. `clause_in_part` looks up the identifier's row, takes the column for the part and
 * resolves the two markers that a cell may hold instead of a number. Identifiers without a row
 * pass through unchanged, so the table needs only those that differ somewhere.
 */
#include "verify/pdf-compliance/clause.h"

#include <algorithm>

namespace pdf_compliance {
namespace {

// Stands for the identifier itself, so a row that uses it must have a plain clause number as its
// key.
constexpr std::string_view kSame = "=";
constexpr std::string_view kAbsent = "SUPPRESS";

// Suffixes such as "-len" keep identifiers apart even where their clauses agree.
struct Renumbering {
  std::string_view rule;
  std::string_view in_part_1;
  std::string_view in_parts_2_and_3;
  std::string_view in_part_4;
};

// Keys must be unique, since the search stops at the first match; the order of rows is otherwise
// free.
constexpr Renumbering kRenumberings[] = {
    {"6.1.6.1", "6.6.2", "6.5.2", "6.6.3"},
    {"6.1.7.1", "6.1.7", "6.1.7.1", "6.1.6.1"},
    {"6.1.7.1-len", "6.1.7", "6.1.7.1", "6.1.6.1"},
    {"6.1.7-names", kAbsent, "6.1.8", "6.1.7"},
    {"6.1.13", "6.1.12", kSame, kSame},
    {"6.1.13-ocprops", "6.1.13", kAbsent, kAbsent},
    {"6.2.3", "6.2.2", "6.2.3", "6.2.3"},
    {"6.2.3.3-iccver", "6.2.2", "6.2.3", "6.2.3"},
    {"6.2.3.3", "6.2.3.3", "6.2.4.3", "6.2.4.3"},
    {"6.2.4.3", "6.2.3.3", "6.2.4.3", "6.2.4.3"},
    {"6.2.4.4", "6.2.3.4", kSame, kSame},
    {"6.2.5-hto", kAbsent, kAbsent, "6.2.5"},
    {"6.2.6", "6.2.9", "6.2.6", "6.2.6"},
    {"6.2.6-img", "6.2.9", "6.2.6", "6.2.6"},
    {"6.2.7.1", "6.2.4", "6.2.8.1", "6.2.7.1"},
    {"6.2.8.1", "6.2.4", "6.2.8.1", "6.2.7.1"},
    {"6.2.8", kSame, "6.2.5", "6.2.5"},
    {"6.2.9-form-opi", "6.2.4", "6.2.9.1", "6.2.8.1"},
    {"6.2.9-form-ps", "6.2.5", "6.2.9.1", "6.2.8.1"},
    {"6.2.9-form-ref", "6.2.6", "6.2.9.2", "6.2.8.2"},
    {"6.2.10-tgroup", "6.4", "6.2.10", "6.2.9"},
    {"6.2.10.4.1", "6.2.8", "6.2.5", "6.2.5"},
    {"6.2.10.5", "6.2.8", "6.2.5", "6.2.5"},
    {"6.2.10.6", "6.4", kSame, kSame},
    {"6.2.10.7", "6.4", kSame, kSame},
    {"6.4.2", "6.4", kSame, kSame},
    {"6.2.10.3.1", "6.3.3.1", "6.2.11.3.1", kSame},
    {"6.3.7", "6.3.3.2", "6.2.11.3.2", "6.2.10.3.2"},
    {"6.3.7-absent", "6.3.3.2", "6.2.11.3.2", "6.2.10.3.2"},
    {"6.3.3.3", kSame, "6.2.11.3.3", "6.2.10.3.3"},
    {"6.3.3", "6.3.4", "6.2.11.4.1", "6.2.10.4.1"},
    {"6.3.3-nd", "6.3.4", "6.2.11.4.1", "6.2.10.4.1"},
    {"6.3.4", "6.3.4", "6.2.11.4.1", "6.2.10.4.1"},
    {"6.2.11", "6.3.4", "6.2.11.4.1", "6.2.10.4.1"},
    {"6.2.11.4.1", "6.3.5", kSame, "6.2.10.4.1"},
    {"6.2.11.4.2", "6.3.5", kSame, "6.2.10.4.1"},
    {"6.3.5-fw", "6.3.6", "6.2.11.5", "6.2.10.5"},
    {"6.2.11.6", "6.3.7", "6.2.11.6", "6.2.10.6"},
    {"6.3.7-se", "6.3.7", "6.2.11.6", "6.2.10.6"},
    {"6.3.7-cmap", "6.3.7", kAbsent, kAbsent},
    {"6.2.11.7.2", "6.3.8", kSame, "6.2.10.7"},
    {"6.2.11.7.3", "6.3.8", kSame, "6.2.10.9"},
    {"6.5.3", kSame, "6.3.3", "6.3.3"},
    {"6.6.2", kSame, "6.4.1", "6.4.1"},
    {"6.6.2.3.1", kSame, "6.5.1", kSame},
    {"6.6.4", "6.4", "6.9", kSame},
    {"6.6.4-id", "6.7.11", "6.6.4", "6.7.3"},
    {"6.8.2.2", kSame, "6.7.2.2", kSame},
    {"6.12", "6.8.3.4", "6.7.3.4", kSame},
    {"6.7.3.4", "6.8.3.4", "6.7.3.4", kSame},
};

}  // namespace

// Translate once only, because a result can itself be a key: in part 2 "6.6.4-id" gives "6.6.4",
// which would then give "6.9". For "6.1.13-ocprops", part 1 gives "6.1.13" and the other parts
// give nothing.
std::optional<std::string_view> clause_in_part(std::string_view rule, int part) {
  std::string_view clause = rule;
  const auto row = std::ranges::find(kRenumberings, rule, &Renumbering::rule);
  if (row != std::end(kRenumberings)) {
    // Any part other than 1 and 4 takes the shared column.
    clause = part == 1 ? row->in_part_1 : part == 4 ? row->in_part_4 : row->in_parts_2_and_3;
  }
  if (clause == kAbsent) return std::nullopt;
  // Where the identifier is kept, the result views the caller's characters and must not outlive
  // them.
  return clause == kSame ? rule : clause;
}

}  // namespace pdf_compliance
