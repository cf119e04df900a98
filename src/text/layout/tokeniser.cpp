#include "text/layout/tokeniser.h"

#include "foundation/numbers.h"
#include "text/layout/escapes.h"

namespace QvMText {

namespace {

constexpr uint16_t kLeftToRightMark = 0x200E, kRightToLeftMark = 0x200F;

// No line begins with one of these after an East Asian character.
constexpr std::u16string_view kNoBreakBefore =
    u",.:;\u3001\u3002\u17D6\u203C\u203D\u2047\u2048\u2049\u3005\u301C\u303C\u303B\u309C\u309D\u309E\u30A0"
    u"\u30FB\u30FD\u30FE\uFE54\uFE55\uFF1A\uFF1B\uFF65\uFF70\uFF9E\uFF9F\uFE11\uFE12\uFE50\uFE51\uFF0C\uFE0E"
    u"\uFF61\uFF64";

// Each step leaves the reader on the last character that it has used.
class Tokeniser {
 public:
  Tokeniser(MTextIterator& reader, FragmentList& fragments, std::deque<TextProps>& properties,
            ParagraphList& paragraphs)
      : reader_(reader),
        fragments_(fragments),
        properties_(properties),
        paragraphs_(paragraphs),
        current_(&properties.back()) {}

  void run() {
    reader_.textHeight = current_->textSize();
    paragraphs_.emplace_back(current_->textSize());
    current_->sourceStart = reader_.begin;
    for (bool followsNoBreakSpace = false; reader_.nextChar() != 0;) {
      take(std::exchange(followsNoBreakSpace, reader_.code == kNoBreakSpace));
    }
    startText();
    close();
  }

 private:
  void startText() {
    if (!current_->textStart) current_->textStart = reader_.charStart;
  }
  void close() { closeFragment(reader_, fragments_, *current_); }
  // The character that was just read belongs to what comes next.
  void closeBeforeLast() {
    close();
    reader_.pushBack();
  }

  void take(bool isHeld) {
    switch (reader_.code) {
      case kLeftToRightMark:
      case kRightToLeftMark:
      case '\r':
        return close();
      case '\t':
        return takeTab();
      case '\n':
        close();
        return handleLineFeed(reader_, fragments_, *current_);
      case ' ':
        startText();
        while (reader_.nextChar() == ' ') continue;
        return closeBeforeLast();
      case '%':
        return takePercent();
      case '>':
        return isInField_ && *reader_.cursor == '%' ? endField() : startText();
      case '{':
        return openGroup();
      case '}':
        return closeGroup();
      case '\\':
        if (!isInField_) takeCode();
        return;
      default:
        if (reader_.cjkBreaking && !isHeld && (reader_.isCjk || current_->isCjkRun)) breakAroundCjk();
        startText();
    }
  }

  void takeTab() {
    current_->noMerge = true;
    close();
    handleTab(reader_, fragments_, *current_);
    current_->sourceStart = reader_.cursor;
  }

  void breakAroundCjk() {
    const bool stays =
        reader_.code == kNoBreakSpace || kNoBreakBefore.find(reader_.code) != kNoBreakBefore.npos;
    if (!reader_.isCjk && stays) return;
    close();
    current_->isCjkRun = reader_.isCjk;
  }

  void takePercent() {
    if (reader_.fieldSpans && *reader_.cursor == '<' && fieldEnds()) return beginField();
    startText();
    const char16_t symbol =
        *reader_.cursor == '%' ? percentSymbol(reader_.cursor[1], *current_->getFont()) : 0;
    if (symbol == 0) return;
    current_->text.append({current_->textStart, reader_.charStart}) += symbol;
    current_->textStart = reader_.cursor += 2;
  }

  // Whether the field that begins here ends before another one begins.
  bool fieldEnds() {
    const char16_t* start = reader_.charStart;
    const auto isAt = [this](char16_t first, char16_t second) {
      return reader_.code == first && *reader_.cursor == second;
    };
    while (reader_.nextChar() != 0 && !isAt('>', '%') && !isAt('%', '<')) continue;
    const bool ends = reader_.code == '>';
    reader_.cursor = start;
    reader_.nextChar();
    return ends;
  }

  void beginField() {
    close();
    reader_.nextChar();
    isInField_ = current_->isField = current_->noMerge = true;
  }

  void endField() {
    current_->isField = true;
    close();
    reader_.nextChar();
    isInField_ = current_->isField = false;
    current_->noMerge = true;
  }

  void openGroup() {
    close();
    current_ = &properties_.emplace_back(*current_);
    current_->noMerge = true;
  }

  void closeGroup() {
    close();
    const char16_t* source = current_->sourceStart;
    if (properties_.size() > 1) properties_.pop_back();
    current_ = &properties_.back();
    current_->sourceStart = source;
    current_->noMerge = true;
    reader_.takeFontsOf(*current_);
  }

  void takeCode() {
    close();
    const char16_t* backslash = reader_.charStart;
    const uint16_t letter = reader_.nextChar();
    if (letter != 'P') current_->noMerge = true;
    if (takeBreakCode(letter) || takePropertyCode(letter)) return;
    switch (letter) {
      case 'G':
        skipNumberCode(reader_);
        return reader_.pushBack();
      case 'S':
        handleStack(reader_, fragments_, *current_);
        return;
      case '\\':
      case '{':
      case '}':
        startText();
        reader_.nextChar();
        closeBeforeLast();
        current_->noMerge = true;
        return;
      case '%':
        current_->noMerge = false;
        current_->textStart = backslash;
        return closeBeforeLast();
      default:  // no code: it stays as it was written
        current_->textStart = backslash;
    }
  }

  bool takeBreakCode(uint16_t letter) {
    if (letter == 'P') {
      handleParagraph(reader_, fragments_, *current_, paragraphs_);
    } else if (letter == 'N') {
      handleColumnBreak(reader_, fragments_, *current_, paragraphs_);
    } else if (letter == 'p') {
      handleParagraphProps(reader_, fragments_, *current_, paragraphs_.back());
    } else {
      return false;
    }
    current_->sourceStart = reader_.cursor;
    return true;
  }

  bool takePropertyCode(uint16_t letter) {
    const bool isCapital = letter != lowerLetter(letter);
    switch (lowerLetter(letter)) {
      case 'a':
        handleAlignment(reader_, *current_);
        break;
      case 'b':
      case 'i':
        return takeBoldOrItalic(lowerLetter(letter) == 'b', isCapital);
      case 'c':
        takeColor(isCapital);
        break;
      case 'f':
        handleFont(reader_, *current_, isCapital);
        break;
      case 'h':
        handleHeight(reader_, *current_);
        break;
      case 'k':
        current_->setStriked(isCapital);
        break;
      case 'l':
        current_->setUnderlined(isCapital);
        break;
      case 'o':
        current_->setOverlined(isCapital);
        break;
      case 'q':
        current_->setObliquingAngle(radiansOf(readCodeNumber(reader_)));
        allowMergeIfUnchanged();
        break;
      case 't':
        current_->setTrackingPercent(readCodeNumber(reader_));
        break;
      case 'w':
        handleWidthFactor(reader_, *current_);
        break;
      default:
        return false;
    }
    return true;
  }

  void takeColor(bool isIndex) {
    const int32_t value = readCodeInt(reader_);
    TextColor& color = current_->color;
    color.method = isIndex ? TextColor::kByIndex : TextColor::kByComponents;
    if (isIndex) {
      color.index = static_cast<uint16_t>(value);
    } else {
      color.red = value & 0xFF, color.green = value >> 8 & 0xFF, color.blue = value >> 16 & 0xFF;
    }
    current_->isColorSet = true;
    allowMergeIfUnchanged();
  }

  void allowMergeIfUnchanged() {
    if (!fragments_.empty() && fragments_.back().isEqualToProperty(*current_, true))
      current_->noMerge = false;
  }

  bool takeBoldOrItalic(bool isBold, bool on) {
    if (!reader_.boldItalicCodes) return current_->noMerge = false;
    QvTtfDescriptor& face = current_->ttfdescriptor();
    if (current_->isShxFont() || (isBold ? face.isBold() : face.isItalic()) == on) return true;
    startText();
    close();
    current_->noMerge = true;
    isBold ? face.setBold(on) : face.setItalic(on);
    current_->getFont()->setFlags(QvFont::kByTypeface);
    current_->loadStyleRec();
    return true;
  }

  MTextIterator& reader_;
  FragmentList& fragments_;
  std::deque<TextProps>& properties_;
  ParagraphList& paragraphs_;
  TextProps* current_;
  bool isInField_ = false;
};

}  // namespace

void parseFragments(MTextIterator& reader, FragmentList& fragments, std::deque<TextProps>& properties,
                    ParagraphList& paragraphs) {
  Tokeniser(reader, fragments, properties, paragraphs).run();
}

}  // namespace QvMText
