/*
 * Reads a shading dictionary or stream into a `Shading`, by way of the cache. `create` asks the
 * cache for the object's key and supplies `read_shading` to build what is not there. The colour
 * space has to come first, because the function is created for its number of components.
 * `read_type` then goes by the shading type to the reader for functions, gradients or meshes. If a
 * required part is missing the readers return nothing, and the shading becomes null.
 */
#include "draw/pdf-interpret/shading/shading.h"

#include <span>

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/function/clamper.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {
namespace {

using pdf_syntax::Dict;
using pdf_syntax::Object;
using pdf_syntax::Stream;

template <size_t N>
using Numbers = std::array<float, N>;

std::optional<ShadingType> read_function_based(const Dict& dict, ShadingFunction function) {
  // The entry lists both x limits before both y limits, while the rectangle takes two corners: [0
  // 2 0 3] becomes {0, 0, 2, 3}.
  const auto [x0, x1, y0, y1] = dict.get<Numbers<4>>("Domain").value_or(Numbers<4>{0, 1, 0, 1});
  return FunctionBased{std::move(function),
                       {x0, y0, x1, y1},
                       dict.get<geometry::Affine>("Matrix").value_or(geometry::Affine())};
}

// The centre and radius of both circles. The ends of an axis are circles without a radius.
std::optional<Numbers<6>> read_circles(const Dict& dict, bool is_axial) {
  if (!is_axial) return dict.get<Numbers<6>>("Coords");
  const auto axis = dict.get<Numbers<4>>("Coords");
  if (!axis) return std::nullopt;
  const auto [x0, y0, x1, y1] = *axis;
  return Numbers<6>{x0, y0, 0, x1, y1, 0};
}

std::optional<ShadingType> read_gradient(const Dict& dict, bool is_axial, ShadingFunction function,
                                         const ColorSpace& space) {
  const auto circles = read_circles(dict, is_axial);
  if (!circles) return std::nullopt;
  const auto [x0, y0, r0, x1, y1, r1] = *circles;
  // Two equal circles leave the colours no direction to run in. The result is an empty shading
  // rather than a failure, so its background and box are still read. An axis from (5, 5) to (5, 5)
  // ends here, but circles around one centre with radii 0 and 9 do not.
  if (x0 == x1 && y0 == y1 && r0 == r1) return EmptyShading{};
  const auto [t0, t1] = dict.get<Numbers<2>>("Domain").value_or(Numbers<2>{0, 1});
  // Without the entry both values are false, and neither end is extended.
  const auto extend = dict.get<std::array<bool, 2>>("Extend").value_or(std::array<bool, 2>{});
  return RadialAxial{.ramp = ColorRamp(std::move(function), {t0, t1}, space),
                     .start = {x0, y0},
                     .end = {x1, y1},
                     .start_radius = r0,
                     .end_radius = r1,
                     .extend_start = extend[0],
                     .extend_end = extend[1],
                     .is_axial = is_axial};
}

// What is missing becomes zero or empty, which `read_mesh` refuses if it is needed.
MeshFormat read_mesh_format(const Dict& dict, MeshKind kind) {
  return {.kind = kind,
          .bits_per_coordinate = dict.get<uint8_t>("BitsPerCoordinate").value_or(0),
          .bits_per_component = dict.get<uint8_t>("BitsPerComponent").value_or(0),
          .bits_per_flag = dict.get<uint8_t>("BitsPerFlag").value_or(0),
          .vertices_per_row = dict.get<uint32_t>("VerticesPerRow").value_or(0),
          .decode = read_intervals(dict, "Decode").value_or(Intervals())};
}

std::optional<ShadingType> read_type(const Dict& dict, const std::optional<Stream>& stream,
                                     const ColorSpace& space, const WarningSink& warning_sink) {
  // A missing type becomes 0, which no branch below accepts.
  const int type = dict.get<uint8_t>("ShadingType").value_or(0);
  // Types 1 to 3 fail without a function. For a mesh it is optional: with one, the stream holds
  // positions on a ramp, and without one, colours.
  auto function = ShadingFunction::create(dict.get("Function").value_or(Object()),
                                          space.num_components(), warning_sink);
  if (type >= 1 && type <= 3 && function) {
    if (type == 1) return read_function_based(dict, *std::move(function));
    return read_gradient(dict, type == 2, *std::move(function), space);
  }
  if (type >= 4 && type <= 7 && stream) {
    const auto data = decode_or_warn(*stream, warning_sink);
    if (!data) return std::nullopt;
    // The test above limits `type` to the four kinds that `MeshKind` names. The mesh owns its
    // vertices, triangles and patches, so they do not depend on `data` afterwards.
    return read_mesh(*data, read_mesh_format(dict, MeshKind{type}), space, std::move(function));
  }
  return std::nullopt;
}

std::shared_ptr<const Shading> read_shading(const Object& object, CacheKey key, Cache& cache,
                                            const WarningSink& warning_sink) {
  const auto parts = dict_or_stream(object);
  if (!parts) return nullptr;
  const Dict& dict = parts->dict;
  const auto space =
      ColorSpace::create(dict.get("ColorSpace").value_or(Object()), cache, warning_sink);
  auto type = space ? read_type(dict, parts->stream, *space, warning_sink) : std::nullopt;
  if (!type) return nullptr;
  const auto background = dict.get<pdf_syntax::Array>("Background");
  return std::make_shared<const Shading>(
      Shading{.type = *std::move(type),
              .color_space = *space,
              .background = background ? space->to_rgba8(background->to_vector<float>()) : Rgba8{},
              .bbox = dict.get<geometry::Rect>("BBox"),
              .cache_key = key});
}

}  // namespace

std::shared_ptr<const Shading> Shading::create(const Object& object, Cache& cache,
                                               const WarningSink& warning_sink) {
  const CacheKey key = pdf_interpret::cache_key(object);
  // The key both finds the entry and is kept in the shading. The lambda borrows the arguments, so
  // it has to run before this call ends, and it warns through the sink that it is handed.
  return cache.get_or_insert<Shading>(
      Cache::Store::Content, key, warning_sink,
      [&](const WarningSink& sink) { return read_shading(object, key, cache, sink); });
}

size_t Shading::memory_size() const {
  // An allowance for the function and for the colour tables that painting will add.
  size_t size = 8192;
  // A mesh is counted by its elements: 1000 triangles of three 32-bit indices add 12,000 bytes.
  // Other types count as the allowance alone.
  if (const auto* mesh = std::get_if<Mesh>(&type)) {
    size += std::span(mesh->vertices).size_bytes() + std::span(mesh->triangles).size_bytes() +
            std::span(mesh->patches).size_bytes();
  }
  return size;
}

}  // namespace pdf_interpret
