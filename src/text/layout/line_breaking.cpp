#include "text/layout/line_breaking.h"

#include "text/layout/text_call.h"

namespace QvMText {

namespace {

// A line may be this much longer than the width: a word that just fits must not go to the next line by
// rounding. Text heights, in which tab stops may count, come in single precision.
constexpr double kJustFits = 1 + 1e-6;

// Fills the lines of one paragraph, word by word. The pen stands where the next word would start, and
// `visibleEnd_` where the last one ends without its trailing blanks. A word fits if its own visible end does:
// blanks may reach over the edge. A tab is a word that gets its width here, from the next tab stop. What
// doesn't fit:
//
//     a word that is wider than a whole line     is split (`split`), or has a line for itself (`takeAlone`)
//     any other word                             begins the next line (`takeOverflow`)
class LineBreaker {
 public:
  LineBreaker(MTextParagraph& paragraph, std::vector<MTextWord>& words, const MTextRendererData& data,
              FragmentList& fragments, void* context, bool isVertical)
      : paragraph_(paragraph),
        indent_(paragraph.properties),
        words_(words),
        data_(data),
        fragments_(fragments),
        context_(context),
        isVertical_(isVertical),
        isWrapping_((data.isWrapping && !isVertical) || data.hasUsableWidth()),
        hasLimit_(isWrapping_ && (data.width > 0 || (data.isWrapping && !isVertical))),
        available_(data.width * kJustFits - (isVertical ? 0 : indent_.paragraphRightIndentation())) {}

  void run() {
    if (words_.empty()) return;
    startLine(indent_.firstLineIndentation());
    noteTabBearing(words_.front());
    for (next_ = 0; next_ < words_.size();) take(words_[next_++]);

    const MTextWord& last = words_.back();
    const bool endsInLineFeed =
        last.isLineBreak() && !last.first().isParagraphBreak && !last.first().isColumnBreak;
    if (isLineEmpty() && endsInLineFeed) addWordToLine(line_, last);
    if (!isLineEmpty()) closeLine();
    if (!paragraph_.lines.empty()) paragraph_.lines.back().isLastLine = true;
  }

 private:
  bool isLineEmpty() const { return line_.segments.empty(); }

  void startLine(double indentation) {
    line_ = {};
    line_.isVertical = isVertical_;
    line_.startX = pen_ = visibleEnd_ = isVertical_ ? 0 : indentation;
    leadingCredit_ = 0;
  }

  void closeLine() {
    paragraph_.lines.push_back(std::move(line_));
    startLine(indent_.paragraphIndentation());
  }

  void noteTabBearing(const MTextWord& word) {
    if (word.first().isTtfFont()) tabBearing_ = word.first().inkMin.x;
  }

  void take(MTextWord& word) {
    word.isVertical = isVertical_;
    if (word.isTab() && !isVertical_ && !resolveTab(word)) return;
    word.measure(true);
    if (word.isLineBreak()) return takeLineBreak(word);
    if (data_.splitLongWords && isLineEmpty() && word.leadingSpace > kTextZero && isTiny(pen_) &&
        word.first().isTtfFont()) {
      leadingCredit_ = word.leadingSpace;
    }
    const double end = pen_ + word.visibleWidth - leadingCredit_;
    if (!hasLimit_ || !(end > available_) || endsWhereMeasured(word, end)) return add(word);
    if (isLineEmpty() && word.width > kTextZero) return data_.splitLongWords ? split(word) : takeAlone(word);
    takeOverflow(word);
  }

  // Whoever measures a line doesn't count the gap after its last letter. Made as wide, it must not break, nor
  // must a whole paragraph in a wider column. Elsewhere the gap counts, or many a text would break otherwise.
  bool endsWhereMeasured(const MTextWord& word, double end) {
    const double slack = (kJustFits - 1) * data_.width, beyond = end - (available_ - slack);
    if (isVertical_ || beyond > data_.textHeight) return false;
    const TextProps& last = *word.fragments.back();
    const std::u16string_view letters = !last.isStacked                        ? last.slice()
                                        : last.topAdvance > last.bottomAdvance ? last.topSlice()
                                                                               : last.bottomSlice();
    const double gap = IQvTextCall::getCall()->gapAfter(last, withoutTrailing(letters, u" "));
    const double missing = beyond - gap;
    return missing <= slack && (missing >= -slack || (paragraph_.lines.empty() && isRestBlank()));
  }

  bool isRestBlank() {
    return std::all_of(words_.begin() + next_, words_.end(), [](MTextWord& word) {
      word.measure(true);
      return isTiny(word.visibleWidth);
    });
  }

  void add(const MTextWord& word) {
    addWordToLine(line_, word);
    visibleEnd_ = pen_ + word.visibleWidth;
    pen_ += word.width;
    if (word.width - word.visibleWidth > data_.textHeight) {
      const double inkEnd = pen_ - (word.fragments.back()->advanceWidth - word.fragments.back()->inkWidth);
      visibleEnd_ = visibleEnd_ < inkEnd - kTextZero ? inkEnd : pen_;
    }
  }

  // Right after a line has ended by itself, a line feed makes no empty one.
  void takeLineBreak(const MTextWord& word) {
    MTextLine* before = paragraph_.lines.empty() ? nullptr : &paragraph_.lines.back();
    if (isTiny(pen_) && before && before->segments.size() == 1 &&
        !before->segments.back().fragments.back()->isLineBreak) {
      return addWordToLine(*before, word);
    }
    addWordToLine(line_, word);
    closeLine();
  }

  // A word that is wider than a line has one for itself and for the spaces after it.
  void takeAlone(const MTextWord& word) {
    addWordToLine(line_, word);
    for (; !isVertical_ && next_ < words_.size(); ++next_) {
      MTextWord& spaces = words_[next_];
      spaces.measure(true);
      if (spaces.first().isCjkRun || !spaces.first().isHasText() || spaces.visibleWidth > kTextZero) break;
      addWordToLine(line_, spaces);
    }
    closeLine();
  }

  void split(const MTextWord& word) {
    const MTextWord rest = splitWord(word, paragraph_, available_, fragments_, context_);
    startLine(indent_.paragraphIndentation());
    addWordToLine(line_, rest);
    pen_ = rest.width;
    visibleEnd_ = rest.visibleWidth;
  }

  void takeOverflow(MTextWord& word) {
    const MTextWord* only = line_.segments.size() == 1 ? &line_.segments.front() : nullptr;
    if ((only && only->isTab() && !word.isTab()) || isTiny(word.visibleWidth)) return add(word);
    if (only && only->fragments.size() == 1 && only->first().slice().starts_with(' ') &&
        withoutTrailing(only->first().slice(), u" ").empty() && !paragraph_.lines.empty()) {
      return replaceSpaces(word);
    }
    closeLine();
    if (word.isTab() && !isVertical_) resolveTabAgain(word);
    word.measure(true);
    if (data_.splitLongWords && word.width > kTextZero && word.visibleWidth > available_) return split(word);
    add(word);
    if (word.width - word.visibleWidth > data_.textHeight) visibleEnd_ = pen_;
  }

  void replaceSpaces(const MTextWord& word) {
    startLine(indent_.paragraphIndentation());
    if (data_.splitLongWords && !isVertical_) {
      split(word);
    } else {
      addWordToLine(line_, word);
      noteTabBearing(word);
    }
    isLineEmpty() ? startLine(indent_.paragraphIndentation()) : closeLine();
  }

  Tabulation nextStop(bool defaultOnly) const {
    Tabulation stop;
    indent_.getTabulation(pen_, visibleEnd_, stop, defaultOnly);
    return stop;
  }
  Tabulation nextStop() const { return nextStop(!isWrapping_ && !indent_.isBullet()); }

  // Takes the tab off the front of a word. False when nothing is left.
  static bool dropTab(MTextWord& word) {
    if (word.fragments.size() == 1) return false;
    word.fragments.erase(word.fragments.begin());
    return true;
  }

  // Gives a tab the width up to its stop. False when the word is to be left out.
  bool resolveTab(MTextWord& word) {
    Tabulation stop = nextStop();
    if (isWrapping_ && stop.position > available_ && (isLineEmpty() || stop.isExplicit))
      stop = nextStop(true);
    if (stop.position > available_ && isLineEmpty()) return dropTab(word);
    const bool hangs = mayHang_ && hangsAt(stop);
    if (hangs) mayHang_ = false;
    placeTab(word, stop, hangs, std::max(0.0, std::exchange(tabBearing_, 0)));
    return true;
  }

  void resolveTabAgain(MTextWord& word) {
    const Tabulation stop = nextStop();
    if (stop.position > available_) {
      dropTab(word);
    } else {
      placeTab(word, stop, hangsAt(stop), 0);
    }
  }

  // After a bullet the first tab leads to the paragraph's edge.
  bool hangsAt(const Tabulation& stop) const {
    const double edge = indent_.paragraphIndentation();
    return indent_.isBullet() &&
           ((edge > pen_ && stop.position > edge) || (!stop.isExplicit && stop.position < edge));
  }

  void placeTab(MTextWord& word, const Tabulation& stop, bool hangs, double bearing) {
    TextProps& tab = word.first();
    const auto setWidth = [&tab](double width) {
      tab.advanceWidth = tab.inkWidth = tab.trailingSpace = tab.scoreTo = tab.overlineTo = width;
    };
    tab.advance = hangs ? indent_.paragraphIndentation() : stop.position;
    if (!hangs && stop.type != Tabulation::kLeft) {
      setWidth(0);
      word.measure(true);
      tab.advance = word.alignedPosition(pen_, stop.position, alignedWidth(word), stop.type);
    }
    setWidth(tab.advance - pen_ + bearing);
  }

  // How wide the words up to the next tab or break are that a tab stop aligns, as far as they fit the line.
  double alignedWidth(const MTextWord& word) {
    double width = word.width, trailing = word.width - word.visibleWidth;
    for (size_t i = next_; i < words_.size() && !words_[i].isTab() && !words_[i].isLineBreak(); ++i) {
      MTextWord& following = words_[i];
      following.measure(true);
      if (!(pen_ + width + following.visibleWidth < available_)) break;
      width += following.width;
      trailing = following.width - following.visibleWidth;
    }
    return width - trailing;
  }

  MTextParagraph& paragraph_;
  const TextIndent& indent_;
  std::vector<MTextWord>& words_;
  const MTextRendererData& data_;
  FragmentList& fragments_;
  void* const context_;
  const bool isVertical_, isWrapping_, hasLimit_;
  const double available_;

  size_t next_ = 0;
  MTextLine line_;
  double pen_ = 0, visibleEnd_ = 0;
  double leadingCredit_ = 0, tabBearing_ = 0;  // gaps before the first letter of TrueType text
  bool mayHang_ = true;
};

// Joins fragments to words, and hands the words of each paragraph to the line breaker. A blank ends a word,
// an East Asian character is one by itself, and tabs and breaks stand for themselves.
class ParagraphBuilder {
 public:
  ParagraphBuilder(void* context, const MTextRendererData& data, FragmentList& fragments,
                   const ParagraphList& properties, std::vector<MTextParagraph>& paragraphs)
      : context_(context),
        data_(data),
        fragments_(fragments),
        properties_(properties),
        paragraphs_(paragraphs) {}

  void run() {
    // `fragments_` grows meanwhile: pieces of split words are added after its end.
    const size_t count = fragments_.size();
    platform::reserveInLargePages(words_, count);
    for (size_t i = 0; i < count; ++i) take(fragments_[i]);
    closeWord();
    // An empty text has a line all the same. After the last break there is none without text.
    closeParagraph(closed_ == 0 && count > 0 ? &fragments_[count - 1] : nullptr);
  }

 private:
  void take(TextProps& fragment) {
    if (!fragment.isHasText()) return takeMarker(fragment);
    if (fragment.isStacked) return word_.fragments.push_back(&fragment);
    const bool followsText = !word_.fragments.empty() && word_.fragments.back()->isHasText();
    if (fragment.slice().starts_with(' ') || (fragment.isCjkRun && followsText)) closeWord();
    word_.addFragment(&fragment, nullptr);
    if (fragment.slice().ends_with(' ') || fragment.isCjkRun) closeWord();
  }

  void takeMarker(TextProps& marker) {
    closeWord();
    const bool endsParagraph = marker.isParagraphBreak || marker.isColumnBreak;
    if (!endsParagraph || marker.isColumnBreak) word_.fragments.push_back(&marker);
    if (marker.isLineBreak) closeWord();
    if (endsParagraph) closeParagraph(&marker);
  }

  // Fragments are measured only when their word is complete: measuring again with each piece that joins would
  // take long for a word of many.
  void closeWord() {
    if (word_.fragments.empty()) return;
    for (TextProps* fragment : word_.fragments) {
      if (fragment->isHasText()) fragment->calculateSize(context_);
    }
    words_.push_back(std::exchange(word_, {}));
  }

  // A paragraph that shows nothing has one line, as high as `marker`; without that it is left out.
  void closeParagraph(TextProps* marker) {
    MTextParagraph paragraph{.properties = properties_[closed_++]};
    paragraph.properties.setUseIndentation(data_.width != 0);
    breakLines(paragraph, words_, data_, fragments_, context_);
    if (paragraph.lines.empty() && marker) {
      marker->isLineBreak = marker->isParagraphBreak = true;
      words_.assign(1, {});
      words_.front().fragments = {marker};
      breakLines(paragraph, words_, data_, fragments_, context_);
    }
    words_.clear();
    if (!paragraph.lines.empty()) paragraphs_.push_back(std::move(paragraph));
  }

  void* const context_;
  const MTextRendererData& data_;
  FragmentList& fragments_;
  const ParagraphList& properties_;
  std::vector<MTextParagraph>& paragraphs_;
  size_t closed_ = 0;
  std::vector<MTextWord> words_;
  MTextWord word_;
};

}  // namespace

void buildParagraphs(void* context, const MTextRendererData& data, FragmentList& fragments,
                     const ParagraphList& properties, std::vector<MTextParagraph>& paragraphs) {
  ParagraphBuilder(context, data, fragments, properties, paragraphs).run();
}

void breakLines(MTextParagraph& paragraph, std::vector<MTextWord>& words, const MTextRendererData& data,
                FragmentList& fragments, void* context) {
  if (data.isVerticalLayout) return breakVerticalLines(paragraph, words, data, fragments, context);
  LineBreaker(paragraph, words, data, fragments, context, false).run();
}

void breakVerticalLines(MTextParagraph& paragraph, std::vector<MTextWord>& words,
                        const MTextRendererData& data, FragmentList& fragments, void* context) {
  LineBreaker(paragraph, words, data, fragments, context, true).run();
}

}  // namespace QvMText
