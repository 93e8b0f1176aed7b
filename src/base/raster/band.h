#pragma once

#include <vector>

#include "base/raster/display_list.h"
#include "base/raster/outline/scan.h"
#include "base/support/work.h"

namespace raster {

// Replays commands into some rows of a pixel map: few enough to stay in the processor's cache from
// the background to the last command. Different bands may run on different threads.
class Band {
 public:
  Band(const Pixmap& target, const Area& area) : area_(area), surfaces_{target} {}

  void clear(Pixel color);
  // Borrows the command until the next `replay`.
  void enqueue(const Command& command) { queue_.push_back(&command); }
  // Layers may stay open from one call to the next.
  void replay();
  void put_behind(Pixel color);

 private:
  struct ClipCoverage {
    const Clip* clip;
    Coverage coverage;
  };

  void run(const Draw& draw, const Area& area);
  void run(const BeginLayer& begin, const Area& area);
  void run(const EndLayer& end, const Area& area);

  void paint_clipped(const Draw& draw, const Span& span, const Coverage& clip);
  void paint(const Draw& draw, const Span& span, const Coverage* clip = nullptr);
  const Coverage& clip_coverage(const Clip& clip);

  Area area_;
  std::vector<const Command*> queue_;
  // The target, then the open layers.
  std::vector<Pixmap> surfaces_;
  // The clips last used, the latest at the back.
  std::vector<ClipCoverage> clips_;
  support::WorkTally work_;
  // Room for one row.
  std::vector<uint8_t> covers_;
  std::vector<Pixel> shaded_;
};

}  // namespace raster
