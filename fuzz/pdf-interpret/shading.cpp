// The input is one direct object, tried as a function, a colour space and a shading. What follows
// a dictionary is the data of its stream.
#include "draw/pdf-interpret/shading/shading.h"

#include "draw/pdf-interpret/cache.h"
#include "draw/pdf-interpret/pattern/pattern.h"
#include "model/pdf-syntax/object/object.h"

using namespace pdf_interpret;
using namespace pdf_syntax;

void fuzz_one(const uint8_t* data, size_t size) {
  Reader reader(Bytes(data, size));
  auto object = reader.read<Object>(ReaderContext());
  if (!object) return;
  if (const auto dict = object->as<Dict>()) object = Stream(reader.tail(), *dict, 1 << 20);

  if (const auto function = Function::create(*object)) {
    const float inputs[] = {0.3f, 1, -7, 1e30f};
    for (size_t count = 0; count <= std::size(inputs); ++count) function->eval({inputs, count});
  }
  Cache cache;
  std::array<uint8_t, 4 * 24> row;
  if (const auto space = ColorSpace::create(*object, cache, ignore_warning)) {
    space->to_rgba8(space->initial_color());
    space->convert_u8({data, size}, row);
  }
  if (const auto shading = Shading::create(*object, cache, ignore_warning)) {
    const auto encoded = ShadingPattern{shading, {20, 1, -2, 20, 3, 0}}.encode({0, 0, 20, 20});
    for (int y = -1; y < 22; ++y) encoded.eval_row(-2, y, row);
  }
}
