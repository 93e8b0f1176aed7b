/*
 * Evaluates a PDF function that is given as a table of samples. `create` checks the dictionary,
 * gives each input axis its stride through the table and keeps the sample bytes packed. `eval`
 * turns the inputs into the index of a first sample and a list of gaps, the axes on which the
 * input falls between two samples. `interpolate` then walks the gaps recursively down to `sample`,
 * once for each output. `sample` checks no bounds: it relies on the comparison with
 * `point_samples_` that `eval` makes first.
 */
#include "draw/pdf-interpret/function/sampled.h"

#include <algorithm>
#include <array>

#include "base/support/checked.h"
#include "base/support/log.h"
#include "base/support/work.h"
#include "model/pdf-syntax/object/object.h"

namespace pdf_interpret {
namespace {

constexpr uint8_t kSampleWidths[] = {1, 2, 4, 8, 12, 16, 24, 32};

// Each interpolated axis doubles the work. On any further one the nearest sample is taken.
constexpr size_t kMaxGaps = 10;

}  // namespace

std::optional<Type0> Type0::create(const pdf_syntax::Stream& stream, Clamper clamper,
                                   const WarningSink& warning_sink) {
  const pdf_syntax::Dict& dict = stream.dict();
  const auto bits = dict.get<uint8_t>("BitsPerSample");
  const auto sizes = dict.get<pdf_syntax::Array>("Size");
  if (!bits || !sizes || !clamper.range) return std::nullopt;
  if (std::ranges::count(kSampleWidths, *bits) == 0) {
    LOG_ERROR("invalid bits per sample: {}", *bits);
    return std::nullopt;
  }
  const size_t outputs = clamper.range->size();
  if (outputs == 0) {
    LOG_WARN("encountered Type0 function with invalid range length 0.");
    return std::nullopt;
  }

  Type0 function;
  const auto encode = read_intervals(dict, "Encode");
  uint64_t expected = outputs;
  for (const uint32_t size : sizes->iter<uint32_t>()) {
    const size_t index = function.axes_.size();
    // The outputs of a point lie side by side and the first axis varies fastest. With 2 outputs
    // and sizes 3 and 4 the strides are 2 and 6, and 24 samples are expected.
    Axis& axis = function.axes_.emplace_back(Axis{size, expected, std::nullopt});
    if (!encode) axis.encode = {0, static_cast<float>(std::max(size, 1U) - 1)};
    // An axis that a short Encode array leaves out has no interval, so its clamped input serves as
    // the sample position directly.
    if (encode && index < encode->size()) axis.encode = (*encode)[index];
    const auto product = support::checked_mul<uint64_t>(expected, size);
    if (!product) {
      LOG_WARN("Type0 function /Size product overflows; rejecting function.");
      return std::nullopt;
    }
    expected = *product;
  }

  auto data = decode_or_warn(stream, warning_sink);
  if (!data) return std::nullopt;
  const uint64_t present = uint64_t{data->size()} * 8 / *bits;
  if (present != expected) {
    LOG_WARN("Type0 function didn't have the expected number of sample entries.");
  }
  // Rounded down to whole points: of 10 samples with 3 outputs, 9 count. A size of 0 makes this 0,
  // and `eval` then stops before it computes `axis.size - 1`.
  function.point_samples_ = std::min(present, expected) / outputs * outputs;
  function.data_ = *std::move(data);
  // Lets `sample` load eight bytes wherever a sample starts.
  function.data_.resize(function.data_.size() + sizeof(uint64_t));
  function.bits_per_sample_ = *bits;
  function.decode_ = read_intervals(dict, "Decode").value_or(*clamper.range);
  function.decode_.resize(std::min(function.decode_.size(), outputs));
  function.clamper_ = std::move(clamper);
  return function;
}

float Type0::encode(size_t axis, float input) const {
  float value = clamper_.clamp_input(axis, input);
  if (axes_[axis].encode && axis < clamper_.domain.size()) {
    const Interval domain = clamper_.domain[axis];
    value = axes_[axis].encode->at(value - domain.min, domain.max - domain.min);
  }
  // Also turns NaN into 0, so that `eval` can convert the position to an unsigned integer.
  return value > 0 ? value : 0;
}

float Type0::sample(uint64_t index) const {
  if (bits_per_sample_ == 8) return data_[index];
  const uint64_t bit = index * bits_per_sample_;
  const auto window = support::load_big_endian<uint64_t>(&data_[bit / 8]);
  // With 12 bits, sample 1 starts at bit 12: the load begins at byte 1, the left shift drops 4
  // bits and the right shift by 52 leaves the 12 wanted.
  return static_cast<float>(window << bit % 8 >> (64 - bits_per_sample_));
}

float Type0::interpolate(uint64_t index, std::span<const Gap> gaps) const {
  if (gaps.empty()) return sample(index);
  const float below = interpolate(index, gaps.subspan(1));
  const float above = interpolate(index + gaps[0].stride, gaps.subspan(1));
  return (above - below) * gaps[0].fraction + below;
}

std::optional<Components> Type0::eval(std::span<const float> inputs) const {
  if (inputs.size() != axes_.size()) {
    LOG_WARN("wrong number of arguments for sampled function");
    return std::nullopt;
  }
  if (inputs.empty() || point_samples_ == 0) return std::nullopt;
  clamper_.check_input_count(inputs.size());

  std::array<Gap, kMaxGaps> gaps;
  size_t gap_count = 0;
  uint64_t first = 0;
  uint64_t extent = 0;
  for (size_t i = 0; i < inputs.size(); ++i) {
    const Axis& axis = axes_[i];
    const double position = std::min<double>(encode(i, inputs[i]), axis.size - 1);
    const bool can_interpolate = gap_count < kMaxGaps;
    const auto point = static_cast<uint32_t>(can_interpolate ? position : position + 0.5);
    first += point * axis.stride;
    // A position right on a sample needs no neighbour. This also keeps the last sample of an axis
    // from reaching for one beyond it.
    if (can_interpolate && position > point) {
      gaps[gap_count++] = {axis.stride, static_cast<float>(position - point)};
      extent += axis.stride;
    }
  }
  // This is the farthest corner that `interpolate` reads for the first output. Both sides are
  // multiples of the output count, so the other outputs of that point fit as well.
  if (first + extent >= point_samples_) return std::nullopt;

  constexpr uint64_t kWorkPerSample = 5;
  const uint64_t samples_per_output = uint64_t{1} << gap_count;
  support::spend_work(kWorkPerSample * samples_per_output * decode_.size());
  const auto largest = static_cast<float>((uint64_t{1} << bits_per_sample_) - 1);
  Components outputs;
  for (size_t i = 0; i < decode_.size(); ++i) {
    outputs.push_back(decode_[i].at(interpolate(first + i, {gaps.data(), gap_count}), largest));
  }
  clamper_.clamp_output(outputs);
  return outputs;
}

}  // namespace pdf_interpret
