/*
 * Finds the text objects whose glyphs, if used as a clip, would have something painted through
 * them. One pass over the operators tracks the depth of saved states and a list of ended texts
 * that still wait for a painting operator. A painting operator settles all that wait, and a
 * restore drops those whose clip it undoes.
 */
#include "draw/pdf-interpret/interpret/clipped_text.h"

#include <utility>
#include <variant>

#include "base/support/work.h"
#include "model/pdf-syntax/content/typed_iter.h"

namespace pdf_interpret {
namespace {

namespace ops = pdf_syntax::content::ops;

// Text is left out: hardly any is painted through other text.
template <typename Op>
concept Painting =
    ops::OneOf<Op, ops::StrokePath, ops::CloseAndStrokePath, ops::FillPathNonZero,
               ops::FillPathNonZeroCompatibility, ops::FillPathEvenOdd, ops::FillAndStrokeNonZero,
               ops::FillAndStrokeEvenOdd, ops::CloseFillAndStrokeNonZero,
               ops::CloseFillAndStrokeEvenOdd, ops::Shading, ops::XObject, ops::InlineImage>;

class ClipFollower {
 public:
  void operator()(const auto&) {}
  void operator()(ops::SaveState) { ++depth_; }
  void operator()(ops::RestoreState) {
    // A clip lasts until the state it was set in is restored: one from depth 2 goes when the depth
    // falls to 1. A restore without a save is ignored.
    if (depth_ > 0) --depth_;
    while (!clips_.empty() && clips_.back().depth > depth_) clips_.pop_back();
  }
  void operator()(ops::BeginText) { is_painted.push_back(false); }
  void operator()(ops::EndText) {
    if (!is_painted.empty()) clips_.push_back({is_painted.size() - 1, depth_});
  }
  void operator()(const Painting auto&) {
    // Once marked, a text needs no more tracking, so clearing the list keeps later painting
    // operators cheap.
    for (const Clip& clip : clips_) is_painted[clip.text] = true;
    clips_.clear();
  }

  std::vector<bool> is_painted;

 private:
  struct Clip {
    size_t text;
    size_t depth;  // of saved states
  };

  std::vector<Clip> clips_;  // through which nothing is painted yet
  size_t depth_ = 0;
};

}  // namespace

std::vector<bool> find_texts_painted_through(support::Bytes content) {
  constexpr uint64_t kWorkPerByte = 15;
  support::spend_work(kWorkPerByte * content.size());
  ClipFollower follower;
  for (const auto& instruction : pdf_syntax::content::TypedIter(content)) {
    std::visit(follower, instruction);
  }
  return std::move(follower.is_painted);
}

}  // namespace pdf_interpret
