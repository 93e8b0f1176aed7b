/*
 * Turns glyphs into paths and lists their names through FreeType. The constructor opens the face
 * with an allocator that caps the size of a block; if it cannot, the face stays null, and outline
 * and glyph_names return nothing. For an outline, the glyph's components are first walked one
 * level at a time within fixed bounds, then the whole glyph is loaded and its contours are fed to
 * a sink that builds the path. A face has one slot, which the next load overwrites, so callers
 * lock the face while they use it.
 */
#include "fonts/sfnt/glyph_reader.h"

#include <freetype/freetype.h>
#include <freetype/ftmodapi.h>
#include <freetype/ftoutln.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "base/support/handle.h"
#include "base/support/work.h"

namespace sfnt {
namespace {

constexpr int kEm = 1000;

// FreeType follows the components of a glyph to any depth and in any number, by recursion.
constexpr int kMaxComponentDepth = 16;
constexpr size_t kMaxComponents = 1024;
constexpr long kMaxAllocation = 32 << 20;

constexpr FT_Int32 kUnscaled = FT_LOAD_NO_SCALE | FT_LOAD_NO_AUTOHINT;
constexpr FT_Int32 kHinted = FT_LOAD_NO_BITMAP | FT_LOAD_NO_AUTOHINT | FT_LOAD_TARGET_MONO;

// Also serves as the allocator, with a null block. When the size is refused the old block is left
// as it was, as realloc itself does on failure.
void* reallocate(FT_Memory, long /*old_size*/, long size, void* block) {
  return size <= kMaxAllocation ? std::realloc(block, size) : nullptr;
}

constinit FT_MemoryRec_ bounded_memory = {
    .alloc = [](FT_Memory memory, long size) { return reallocate(memory, 0, size, nullptr); },
    .free = [](FT_Memory, void* block) { std::free(block); },
    .realloc = reallocate};

// Loads the glyph without its components, and then each of those, as far as the bounds allow.
bool load_parts(FT_Face face, FT_UInt glyph, int depth, size_t& components_left) {
  if (FT_Load_Glyph(face, glyph, kUnscaled | FT_LOAD_NO_RECURSE) != 0) return false;
  if (face->glyph->format != FT_GLYPH_FORMAT_COMPOSITE) return true;
  // The glyph asked for is at depth 0. The count is compared before it is subtracted below, since
  // the unsigned budget would wrap.
  if (depth == kMaxComponentDepth || face->glyph->num_subglyphs > components_left) return false;

  // The indices are copied out before any recursion, which overwrites the slot that holds the
  // component records.
  std::vector<FT_Int> components(face->glyph->num_subglyphs);
  components_left -= components.size();
  for (size_t i = 0; i < components.size(); ++i) {
    FT_UInt flags = 0;
    FT_Int x = 0;
    FT_Int y = 0;
    FT_Matrix matrix;
    FT_Get_SubGlyph_Info(face->glyph, i, &components[i], &flags, &x, &y, &matrix);
  }
  return std::ranges::all_of(components, [&](FT_Int component) {
    // The budget is shared by the whole tree: a glyph of 2 components with 3 each spends 2 + 3 + 3
    // = 8, and a component used twice counts twice.
    return load_parts(face, component, depth + 1, components_left);
  });
}

// Leaves the whole glyph in the face's slot.
bool load_outline(FT_Face face, FT_UInt glyph, FT_Int32 flags) {
  size_t components_left = kMaxComponents;
  if (!load_parts(face, glyph, 0, components_left)) return false;
  // An untouched budget means that no component was loaded over the glyph, so an unscaled one is
  // still in the slot. Otherwise it must be loaded again, this time whole.
  const bool is_loaded = flags == kUnscaled && components_left == kMaxComponents;
  if (!is_loaded && FT_Load_Glyph(face, glyph, flags) != 0) return false;
  return face->glyph->format == FT_GLYPH_FORMAT_OUTLINE;
}

struct PathSink {
  geometry::Path path;
  double scale = 1;

  geometry::Point point(const FT_Vector* p) const {
    return {static_cast<double>(p->x) * scale, static_cast<double>(p->y) * scale};
  }
  // FreeType reports no end of a contour, so the next move_to or the end of the outline closes it.
  // Before the first contour the path is still empty.
  void close_contour() {
    if (!path.empty()) path.close();
  }
};

PathSink& sink_of(void* user) { return *static_cast<PathSink*>(user); }

geometry::Path to_path(FT_Outline& outline, double scale) {
  static constexpr FT_Outline_Funcs kCallbacks = {
      .move_to =
          [](const FT_Vector* to, void* user) {
            PathSink& sink = sink_of(user);
            sink.close_contour();
            sink.path.move_to(sink.point(to));
            return 0;
          },
      .line_to =
          [](const FT_Vector* to, void* user) {
            PathSink& sink = sink_of(user);
            sink.path.line_to(sink.point(to));
            return 0;
          },
      .conic_to =
          [](const FT_Vector* control, const FT_Vector* to, void* user) {
            PathSink& sink = sink_of(user);
            sink.path.quad_to(sink.point(control), sink.point(to));
            return 0;
          },
      .cubic_to =
          [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* user) {
            PathSink& sink = sink_of(user);
            sink.path.curve_to(sink.point(first), sink.point(second), sink.point(to));
            return 0;
          },
      // Doubled coordinates keep the implied points, halfway between two others, exact.
      .shift = 1,
  };
  // Halving the scale undoes the shift. Control points at 1 and 2 arrive as 2 and 4 with 3 between
  // them, which becomes 1.5 times `scale`.
  PathSink sink{.scale = scale / 2};
  FT_Outline_Decompose(&outline, &kCallbacks, &sink);
  sink.close_contour();
  return std::move(sink.path);
}

}  // namespace

// A library for each face costs little, and leaves nothing shared between threads.
struct GlyphReader::FreeTypeFace {
  support::Handle<FT_LibraryRec_, FT_Done_Library> library;
  FT_Face face = nullptr;  // the library owns it
  bool is_hinted = false;
  std::mutex mutex;
};

GlyphReader::GlyphReader(const Face& face) : face_(std::make_unique<FreeTypeFace>()) {
  FT_Library library = nullptr;
  if (FT_New_Library(&bounded_memory, &library) != 0) throw std::bad_alloc();
  face_->library.reset(library);
  FT_Add_Default_Modules(library);

  constexpr uint64_t kWorkPerFace = 100'000;
  support::spend_work(kWorkPerFace);
  FT_Face opened = nullptr;
  const auto size = static_cast<FT_Long>(face.data().size());
  if (FT_New_Memory_Face(library, face.data().data(), size, face.index(), &opened) != 0) return;
  // outline divides by this value. The opened face stays with the library and is freed with it.
  if (opened->units_per_EM == 0) return;
  face_->face = opened;
  face_->is_hinted = FT_IS_TRICKY(opened) && FT_Set_Pixel_Sizes(opened, kEm, kEm) == 0;
}

GlyphReader::GlyphReader(GlyphReader&&) noexcept = default;
GlyphReader::~GlyphReader() = default;

bool GlyphReader::is_readable() const { return face_->face != nullptr; }

geometry::Path GlyphReader::outline(uint32_t glyph) const {
  FT_Face face = face_->face;
  if (face == nullptr) return {};
  // Hinted coordinates are 64ths of a pixel at 1000 pixels per em, so 32000 gives 500. Unscaled
  // ones are font units: with 2048 per em, 1024 gives 500 too.
  const double scale = face_->is_hinted ? 1.0 / 64 : double{kEm} / face->units_per_EM;

  const std::scoped_lock lock(face_->mutex);
  // Instructions may run for any time. Spending this much has the clock read for each glyph.
  constexpr uint64_t kWorkPerOutline = 20'000;
  support::spend_work(face_->is_hinted ? support::kWorkBetweenAudits : kWorkPerOutline);
  if (!load_outline(face, glyph, face_->is_hinted ? kHinted : kUnscaled)) return {};
  // The path is built before the lock is released, as the outline lies in the slot.
  return to_path(face->glyph->outline, scale);
}

std::vector<std::string> GlyphReader::glyph_names() const {
  FT_Face face = face_->face;
  if (face == nullptr || !FT_HAS_GLYPH_NAMES(face)) return {};
  const std::scoped_lock lock(face_->mutex);
  support::spend_memory(face->num_glyphs * sizeof(std::string));
  std::vector<std::string> names(face->num_glyphs);
  for (size_t glyph = 0; glyph < names.size(); ++glyph) {
    char name[256];
    if (FT_Get_Glyph_Name(face, glyph, name, sizeof name) != 0) continue;
    // FreeType gives this name to every glyph that has none.
    if (glyph != 0 && std::string_view(name) == ".notdef") continue;
    names[glyph] = name;
    // All glyphs may share one long name.
    support::spend_memory(names[glyph].size());
  }
  return names;
}

}  // namespace sfnt
