#include "model/pdf-syntax/xref/chain.h"

#include <unordered_map>

#include "model/pdf-syntax/object/number.h"

namespace pdf_syntax::xref {
namespace {

using support::fail;

// For all cross-reference streams of a file, decoded. Free and repeated entries do not count toward
// the size of the map, and a few hundred bytes can hold millions of them.
constexpr uint32_t kMaxStreamBytes = 64 << 20;

// The sections of a file, and the order in which their entries take effect.
class ChainWalk {
 public:
  struct Step {
    size_t section;
    EntrySelection selection;
  };

  explicit ChainWalk(Bytes file) : file_(file) {}

  // False if the chain breaks off or loops.
  bool run() {
    const auto start = find_startxref(file_);
    if (!start || !follow(*start)) return false;
    while (!path_.empty()) {
      if (!advance()) return false;
    }
    return true;
  }

  // As discovered, so the newest is first.
  std::vector<Section> sections;
  // The oldest first, so that newer entries replace older ones.
  std::vector<Step> steps;

 private:
  enum class Stage { FollowPrevious, FollowHybridStream, Enter, Done };

  bool follow(uint64_t offset) {
    const auto [known, is_new] = section_at_.try_emplace(offset, sections.size());
    // An update may repeat the XRefStm of the trailer before it; that is no loop.
    if (!is_new) return stages_[known->second] == Stage::Done;

    const auto section = Section::read(file_, offset);
    if (!section) return false;
    path_.push_back(sections.size());
    sections.push_back(*section);
    stages_.push_back(Stage::FollowPrevious);
    return true;
  }

  bool advance() {
    const size_t index = path_.back();
    const Section section = sections[index];
    Stage& stage = stages_[index];

    if (stage == Stage::FollowPrevious) {
      stage = section.hybrid_stream ? Stage::FollowHybridStream : Stage::Enter;
      return !section.previous || follow(*section.previous);
    }
    if (stage == Stage::FollowHybridStream) {
      stage = Stage::Enter;
      steps.push_back({index, EntrySelection::Free});
      return follow(*section.hybrid_stream);
    }
    stage = Stage::Done;
    steps.push_back({index, section.hybrid_stream ? EntrySelection::InUse : EntrySelection::All});
    path_.pop_back();
    return true;
  }

  Bytes file_;
  std::unordered_map<uint64_t, size_t> section_at_;
  std::vector<Stage> stages_;
  std::vector<size_t> path_;
};

}  // namespace

std::optional<uint64_t> find_startxref(Bytes file) {
  constexpr std::string_view kKeyword = "startxref";
  const size_t keyword = support::as_text(file).rfind(kKeyword);
  if (keyword == std::string_view::npos) return std::nullopt;

  Reader reader(file.subspan(keyword + kKeyword.size()));
  reader.skip_white_spaces_and_comments();
  return reader.read_without_context<size_t>();
}

std::vector<Section> find_sections(Bytes file) {
  ChainWalk walk(file);
  walk.run();
  return std::move(walk.sections);
}

LoadResult<Chain> read_chain(Bytes file) {
  ChainWalk walk(file);
  if (!walk.run()) return fail(LoadPdfError::invalid());

  Chain chain{.trailer = walk.sections.front().trailer};
  uint32_t stream_budget = kMaxStreamBytes;
  for (const auto& [section, selection] : walk.steps) {
    TRY(enter_entries(file, walk.sections[section], selection, chain.map, stream_budget));
  }
  return chain;
}

}  // namespace pdf_syntax::xref
