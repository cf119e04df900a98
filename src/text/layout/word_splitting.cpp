/*
 * Breaks a word into pieces that fit a given width, adding a line to the paragraph for each piece
 * that fills one. Fragments are taken in order: a stack stays whole, text is cut between
 * characters. Both collect in `pending_` and use up `room_`, until `flush` makes a line of them
 * and gives the full width back. What is pending at the end is returned, and may be without
 * fragments.
 */
#include "text/layout/escapes.h"
#include "text/layout/line_breaking.h"

namespace QvMText {

namespace {

class WordSplitter {
 public:
  WordSplitter(MTextParagraph& paragraph, double available, FragmentList& fragments, void* context,
               bool isVertical)
      : paragraph_(paragraph),
        available_(available),
        fragments_(fragments),
        context_(context),
        room_(available) {
    pending_.isVertical = isVertical;
  }

  MTextWord split(const MTextWord& word) {
    for (TextProps* fragment : word.fragments)
      fragment->isStacked ? takeStack(*fragment) : takeText(*fragment);
    pending_.measure(true);
    return std::move(pending_);
  }

 private:
  void flush() {
    MTextLine& line = paragraph_.lines.emplace_back();
    line.isVertical = pending_.isVertical;
    addWordToLine(line, pending_);
    pending_.fragments.clear();
    room_ = available_;
  }

  void takeStack(TextProps& stack) {
    // Too wide for the rest of a started line, a stack moves to a new one; too wide even there, it
    // gets that line alone.
    if (!pending_.fragments.empty() && stack.advanceWidth > room_) flush();
    pending_.fragments.push_back(&stack);
    if (stack.advanceWidth > room_) return flush();
    room_ -= stack.advanceWidth;
  }

  void takeText(const TextProps& whole) {
    const std::u16string_view text = whole.slice();
    starts_.assign(1, text.data());
    for (size_t at = 0; at < text.size();) {
      at += firstCharacterLength(text.substr(at));
      starts_.push_back(text.data() + at);
    }
    const size_t count = starts_.size() - 1;
    // Half as many again as fit a line at the fragment's average width.
    const double guess = 1.5 * available_ * static_cast<double>(count) / whole.advanceWidth;
    // Bounded before the cast, since a zero width makes the guess infinite. With 100 available and
    // 60 characters 300 wide in all, 1.5 * 100 * 60 / 300 = 30 are tried at most.
    size_t most = guess >= 1 ? static_cast<size_t>(std::min(guess, static_cast<double>(count))) : 1;

    TextProps piece = whole;
    for (size_t first = 0; first < count;) {
      const size_t tried = std::min(most, count - first), fitting = countFitting(piece, first, tried);
      if (fitting == 0 && !pending_.fragments.empty()) {
        flush();
        continue;
      }
      // Even when nothing fits an empty line one character is taken, or the loop would never end.
      const size_t taken = std::max<size_t>(fitting, 1);
      measure(piece, first, taken);
      // The word holds this address, so the list must not move its elements as it grows.
      pending_.fragments.push_back(&fragments_.emplace_back(piece));
      first += taken;
      const bool leavesRoom = fitting == tried && room_ > piece.advanceWidth;
      if (leavesRoom) most = count;
      if (leavesRoom && first == count) {
        room_ -= piece.advanceWidth;
      } else {
        flush();
      }
    }
  }

  void measure(TextProps& piece, size_t first, size_t count) const {
    piece.setSlice({starts_[first], starts_[first + count]});
    piece.calculateSize(context_);
  }

  // How many characters from `first` on fit the room, up to `most`. The number tried doubles until it is too
  // large, and then closes in, so that a line costs little more than its own characters.
  size_t countFitting(TextProps& piece, size_t first, size_t most) const {
    size_t fitting = 0, tooMany = most + 1;
    while (tooMany - fitting > 1) {
      // With 30 as the most and room for 20, this tries 1, 3, 7, 15, 30, then 22, 18, 20 and 21.
      const size_t count = tooMany > most ? std::min(2 * fitting + 1, most) : (fitting + tooMany) / 2;
      measure(piece, first, count);
      (piece.inkWidth - room_ > kTextZero ? tooMany : fitting) = count;
    }
    return fitting;
  }

  MTextParagraph& paragraph_;
  const double available_;
  FragmentList& fragments_;
  void* const context_;
  double room_;
  MTextWord pending_;
  std::vector<const char16_t*> starts_;  // of the present fragment's characters, and its end
};

}  // namespace

MTextWord splitWord(const MTextWord& word, MTextParagraph& paragraph, double availableWidth,
                    FragmentList& fragments, void* context) {
  return WordSplitter(paragraph, availableWidth, fragments, context, word.isVertical).split(word);
}

}  // namespace QvMText
