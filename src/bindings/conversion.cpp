/*
 * Turns script values into the engine's numbers, texts, colours and points, and turns results back
 * into script values. A reader for a lone value checks its type, fills the output and answers
 * false for another kind. The readers for arguments first look how many bare numbers stand in a
 * row, then take these or hand a single argument to the lone reader. They advance only past what
 * they have read, so the next parameter starts at the right place. When reading an element makes
 * the script throw, the flag in Script carries this through the helpers, and the answer is false.
 */
#include "bindings/conversion.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <limits>

#include "foundation/log.h"
#include "foundation/text.h"

namespace js {

namespace {

// The first whole number above the signed range. As a double it is exact, so comparisons against
// it don't round.
constexpr double kSignedEnd = 2147483648.0;  // of 32 bits

template <class Text>
void cutAtZero(Text& text) {
  // Without a zero, find gives npos, the largest size, so the minimum is the present size and the
  // text stays whole.
  text.resize(std::min(text.find(typename Text::value_type{}), text.size()));
}

bool isAscii(const std::string& bytes) {
  // Relies on a signed char, where bytes from 0x80 up are negative.
  return std::all_of(bytes.begin(), bytes.end(), [](char byte) { return byte >= 0; });
}

// Scripts often hand on a height that their points lack.
double heightOr0(double z) { return std::isnan(z) ? 0 : z; }

// The coordinates of an array of numbers: how many there are, up to three. The others stay 0.
int readCoordinates(Script& script, v8::Local<v8::Value> value, double (&xyz)[3]) {
  // The answer 0 stands both for a value that is no array and for a script that threw; callers
  // then try the value as an object.
  if (!value->IsArray()) return 0;
  int count = 0;
  const auto read = [&](auto element) {
    // NumberValue converts as scripts do, so an element "5" counts as 5 and undefined becomes NaN.
    // The limit of 3 below keeps the index inside xyz.
    return script.get(element->NumberValue(script.context()), xyz[count++]);
  };
  if (!visitElements(script, value.As<v8::Array>(), 3, read)) return 0;
  xyz[2] = heightOr0(xyz[2]);
  return count;
}

int numbersInARow(const Args& args, int most) {
  // Needs no check against the number of arguments: past the last one stands undefined, which is
  // no number and ends the loop.
  int count = 0;
  while (count < most && args[count]->IsNumber()) ++count;
  return count;
}

// How many of the next arguments make one value: the numbers in a row, or one argument that is no number. A
// point or vector needs two numbers at least, a colour one, three or four.
constexpr int kNoForm = -1;
int classifyArgumentForm(const Args& args, int coordinates = 3) {
  const int count = numbersInARow(args, coordinates);
  // For example, (1, 2, 3) gives 3, (1, 2, "a") gives 2 and (1, "a") gives kNoForm. A call with no
  // arguments left also gives 1, and takeOne refuses it then.
  return count == 0 ? 1 : count == 1 ? kNoForm : count;
}
// Stops at two, so in (1, 2, 3) the 3 is left for the next parameter.
int classifyArgumentForm2d(const Args& args) { return classifyArgumentForm(args, 2); }
// Unlike for a point, a lone number is valid here: 1 then means a colour index, which takeOne
// reads as it would a text or an array.
int getColorArgForm(const Args& args) {
  const int count = numbersInARow(args, 4);
  return count == 0 ? 1 : count == 2 ? kNoForm : count;
}

// The number in an argument that is known to be one.
double getArgNumberAt(const Args& args, int ahead) { return args[ahead].As<v8::Number>()->Value(); }

// Reads a point or vector from so many arguments.
template <class Value>
bool takeCoordinates(Args& args, int count, Value& value) {
  if (count == kNoForm) return false;
  if (count == 1) return takeOne(args, value);
  value = {getArgNumberAt(args, 0), getArgNumberAt(args, 1),
           count == 3 ? heightOr0(getArgNumberAt(args, 2)) : 0};
  // Skips only now, because the reads above count from the current argument.
  args.skip(count);
  return true;
}

const QvJSVector* unwrapJsVector(v8::Local<v8::Value> value) { return unwrapThis<QvJSVector>(value); }

// Colours keep the low byte of each number.
void setComponents(KyCmColor& color, const int32_t* components, int count) {
  // Reads three components unasked, so callers must have checked that there are at least three.
  color.setRGB(components[0], components[1], components[2]);
  if (count > 3) color.setN(components[3]);
}

// The number at the beginning of a text, up to the first character that doesn't fit, and cut to 32 bits.
int32_t leadingDecimal(const std::string& text) {
  constexpr long kLargest = std::numeric_limits<int32_t>::max();
  // A long may be wider than 32 bits, and a bare cast would wrap: "3000000000" must become
  // 2147483647, not a negative number. A text without digits at its start gives 0.
  return static_cast<int32_t>(std::clamp(std::strtol(text.c_str(), nullptr, 10), -kLargest - 1, kLargest));
}
int32_t leadingHexadecimal(const char* begin, const char* end) {
  uint32_t number = 0;
  // Only overflow is told apart. Where no digit is found, from_chars leaves the number at 0, and
  // that is the result.
  const bool fits = std::from_chars(begin, end, number, 16).ec != std::errc::result_out_of_range;
  constexpr uint32_t kLargest = std::numeric_limits<int32_t>::max();
  return static_cast<int32_t>(fits ? std::min(number, kLargest) : kLargest);
}

bool colorFromText(const std::string& text, KyCmColor& color) {
  if (text.size() < 2) return false;
  if (text[0] == '#') {
    const int32_t rgb = leadingHexadecimal(text.data() + 1, text.data() + text.size());
    // The shifted values still carry the higher bytes, which the colour drops. "#FF8000" gives
    // 0xFF, 0xFF80 and 0xFF8000, whose low bytes are 255, 128 and 0.
    color.setRGB(rgb >> 16, rgb >> 8, rgb);
    return true;
  }
  std::vector<std::string> pieces;
  QvT::splitString(text, ',', pieces);
  std::vector<int32_t> numbers;
  std::transform(pieces.begin(), pieces.end(), std::back_inserter(numbers), leadingDecimal);
  // One number is an index, three or more are components, of which the fifth and later are
  // ignored. Two leave the colour as it was.
  if (numbers.size() == 1) color.setColorIndex(numbers[0]);
  if (numbers.size() >= 3) setComponents(color, numbers.data(), static_cast<int>(numbers.size()));
  return true;
}

bool colorFromArray(Script& script, v8::Local<v8::Array> array, KyCmColor& color) {
  int32_t numbers[4];
  int count = 0;
  const auto read = [&](auto element) {
    return script.get(element->Int32Value(script.context()), numbers[count++]);
  };
  // The limit is the size of the array above; raising one without the other would write past its
  // end.
  if (!visitElements(script, array, 4, read)) return false;
  if (count >= 3) {
    setComponents(color, numbers, count);
  } else {
    // An empty array and one of two elements both end at index 7.
    color.setColorIndex(count == 1 ? numbers[0] : 7);
  }
  return true;
}

// Reads a whole number below `end` that 32 bits can hold.
bool readKept(Script& script, v8::Local<v8::Value> value, double end, int32_t& kept) {
  double number;
  if (!jsToDouble(script, value, number)) return false;
  // Cutting comes before the range check, so 2147483647.9 still fits, as 2147483647.
  number = std::trunc(number);
  const bool fits = -kSignedEnd <= number && number < end;  // never true for NaN
  // Goes through 64 bits because a double beyond the range of int32_t has no defined direct cast.
  // With an end of 2^32, 4294967295 is kept as the bits of -1. A refused number leaves the output
  // alone.
  if (fits) kept = static_cast<int32_t>(static_cast<int64_t>(number));
  return fits;
}

v8::Local<v8::Value> orEmpty(Script& script, v8::MaybeLocal<v8::String> text) {
  return text.FromMaybe(v8::String::Empty(script.isolate));
}

}  // namespace

bool jsToDouble(Script&, v8::Local<v8::Value> value, double& number) {
  // No conversion takes place: the text "5" is refused, while NaN and the infinities pass as
  // numbers.
  if (!value->IsNumber()) return false;
  number = value.As<v8::Number>()->Value();
  return true;
}

bool jsToInt(Script& script, v8::Local<v8::Value> value, int32_t& number) {
  // Numbers out of range wrap around as in script bit operations: 4294967297 becomes 1, and NaN
  // becomes 0. KeptInt is the type that refuses them.
  return value->IsNumber() && script.get(value->Int32Value(script.context()), number);
}

bool fromJs(Script& script, v8::Local<v8::Value> value, uint32_t& number) {
  int64_t wide;
  if (!fromJs(script, value, wide)) return false;
  // Keeps the low 32 bits, so -1 arrives as 4294967295.
  number = static_cast<uint32_t>(wide);
  return true;
}

bool fromJs(Script& script, v8::Local<v8::Value> value, int64_t& number) {
  return value->IsNumber() && script.get(value->IntegerValue(script.context()), number);
}

bool fromJs(Script& script, v8::Local<v8::Value> value, KeptInt& kept) {
  return readKept(script, value, kSignedEnd, kept.number);
}

bool fromJs(Script& script, v8::Local<v8::Value> value, KeptBits& kept) {
  // The upper end is 2^32 here, while negative numbers stay allowed down to -2^31.
  return readKept(script, value, 2 * kSignedEnd, kept.number);
}

bool fromJs(Script& script, v8::Local<v8::Value> value, SizeOrNone& kept) {
  double given = 0;
  if (!value->IsNullOrUndefined() && !jsToDouble(script, value, given)) return false;
  // The constructor of SizeOrNone turns NaN and the infinities into 0. A text or an object has
  // already been refused above.
  kept = given;
  return true;
}

bool jsToBool(Script&, v8::Local<v8::Value> value, bool& flag) {
  // The flag is written even when the value is refused, so callers must heed the answer. Null is
  // refused, unlike undefined.
  flag = value->IsTrue();
  return value->IsBoolean() || value->IsUndefined();
}

bool jsToLocalString(Script& script, v8::Local<v8::Value> value, QvStringA& text) {
  if (!value->IsString()) return false;
  const auto string = value.As<v8::String>();
  if (string->IsOneByte()) {
    // ASCII is the same in drawings.
    std::string& bytes = text.bytes();
    copyLatin1(script.isolate, string, bytes);
    // Cutting before the ASCII test lets a text take the short way even if other characters follow
    // its zero.
    cutAtZero(bytes);
    if (isAscii(bytes)) return true;
  }
  std::u16string wide;
  copyWide(script.isolate, string, wide);
  cutAtZero(wide);
  // Replaces what the short way may have left in the output: a text such as "é" can be one-byte
  // and still not ASCII.
  text = wideToAnsi(wide);
  return true;
}

bool fromJs(Script& script, v8::Local<v8::Value> value, std::string& utf8) {
  WholeText text;
  if (!fromJs(script, value, text)) return false;
  utf8 = std::move(text.utf8);
  cutAtZero(utf8);
  return true;
}

bool fromJs(Script& script, v8::Local<v8::Value> value, QvPathArgument& path) {
  WholeText text;
  if (!fromJs(script, value, text)) return false;
  path = std::move(text.utf8);
  // The path has been written by now, so it holds the refused text too when the answer is false.
  if (path.find('\0') == std::string::npos) return true;
  Qv::writeLog(QvStringUtils::Format("The path \"%s\" goes on behind a zero character", path.c_str()),
               Qv::kLogError);
  return false;
}

bool fromJs(Script& script, v8::Local<v8::Value> value, WholeText& text) {
  if (!value->IsString()) return false;
  copyUtf8(script.isolate, value.As<v8::String>(), text.utf8);
  return true;
}

bool jsToColor(Script& script, v8::Local<v8::Value> value, KyCmColor& color) {
  if (value->IsArray()) return colorFromArray(script, value.As<v8::Array>(), color);
  // A text is decided here for good: if it names no colour, it isn't tried as a number.
  if (std::string text; fromJs(script, value, text)) return colorFromText(text, color);
  KeptInt index;
  if (!fromJs(script, value, index)) return false;
  color.setColorIndex(index);
  return true;
}

bool jsToPoint3d(Script& script, v8::Local<v8::Value> value, KyGePoint3d& point) {
  double xyz[3] = {};
  const int count = readCoordinates(script, value, xyz);
  if (count >= 2) {
    point = {xyz[0], xyz[1], xyz[2]};
    return true;
  }
  // An array that was too short also arrives here and is refused, as it is no such object.
  const auto* native = QvNodeLibCall::getJsPoint(value);
  if (native) point = {native->value.x, native->value.y, heightOr0(native->value.z)};
  return native;
}

bool jsToVector3d(Script& script, v8::Local<v8::Value> value, KyGeVector3d& vector) {
  double xyz[3] = {};
  const int count = readCoordinates(script, value, xyz);
  if (count > 0) {
    // [5] gives (5, 5, 5), while [5, 6] gives (5, 6, 0).
    vector = count == 1 ? KyGeVector3d(xyz[0], xyz[0], xyz[0]) : KyGeVector3d(xyz[0], xyz[1], xyz[2]);
    return true;
  }
  const auto* native = unwrapJsVector(value);
  if (native) vector = {native->value.x, native->value.y, heightOr0(native->value.z)};
  return native;
}

bool jsArrayToColors(Script& script, v8::Local<v8::Value> value, std::vector<KyCmColor>& colors) {
  if (!value->IsArray()) return false;
  const auto array = value.As<v8::Array>();
  return visitElements(script, array, array->Length(), [&](auto element) {
    KyCmColor color;
    // The answer is ignored on purpose, so that one bad element doesn't end the list and positions
    // still match. If the script threw, visitElements sees the flag and answers false.
    fromJs(script, element, color);
    colors.push_back(color);
    return true;
  });
}

bool jsArrayToPoints(Script& script, v8::Local<v8::Value> value, std::vector<KyGePoint3d>& points) {
  if (!value->IsArray()) return false;
  const auto array = value.As<v8::Array>();
  std::optional<double> x;
  return visitElements(script, array, array->Length(), [&](auto element) {
    double number;
    // Stopping here is no failure: visitElements answers false only for a throw or an overlong
    // array, so the points read so far count.
    if (!fromJs(script, element, number)) return false;
    if (x) points.emplace_back(*x, number, 0);
    // Holds an x until its y comes. [1, 2, 3, 4, 5] gives (1, 2, 0) and (3, 4, 0), and the
    // unpaired 5 is dropped.
    x = x ? std::nullopt : std::optional(number);
    return true;
  });
}

// The test comes first because jsToBool would accept undefined as false.
bool getArgBool(Args& args, bool& flag) { return args[0]->IsBoolean() && takeOne(args, flag); }

bool getArgPoint3d(Args& args, KyGePoint3d& point) {
  return takeCoordinates(args, classifyArgumentForm(args), point);
}

bool getArgVector3d(Args& args, KyGeVector3d& vector) {
  return takeCoordinates(args, classifyArgumentForm(args), vector);
}

bool getArgPoint2d(Args& args, KyGePoint2d& point) {
  KyGePoint3d flat;
  if (!takeCoordinates(args, classifyArgumentForm2d(args), flat)) return false;
  point = flat.convertXYPlanar2d();
  return true;
}

bool getArgColor(Args& args, KyCmColor& color) {
  const int count = getColorArgForm(args);
  if (count == kNoForm) return false;
  if (count == 1) return takeOne(args, color);
  int32_t numbers[4];
  for (int i = 0; i < count; ++i) {
    // Each call moves on by one argument, so args[0] is the next component every time.
    if (!getArgInt(args, numbers[i])) return false;
  }
  setComponents(color, numbers, count);
  return true;
}

bool getArgDoubles(Args& args, std::vector<double>& numbers) {
  const auto append = [&](auto value) {
    double number;
    const bool isNumber = fromJs(args, value, number);
    if (isNumber) numbers.push_back(number);
    return isNumber;
  };
  if (args[0]->IsArray()) {
    const auto array = args[0].As<v8::Array>();
    args.skip(1);
    return visitElements(args, array, array->Length(), [&](auto element) {
      // Elements that are no numbers are passed over, so [1, "a", 2] gives 1 and 2, and an empty
      // array is accepted. Bare arguments instead end at the first that is no number, and need at
      // least one.
      append(element);
      return true;
    });
  }
  while (append(args[0])) args.skip(1);
  return !numbers.empty();
}

v8::Local<v8::Value> doubleToJs(Script& script, double number) {
  return v8::Number::New(script.isolate, number);
}

v8::Local<v8::Value> intToJs(Script& script, int32_t number) {
  return v8::Integer::New(script.isolate, number);
}

v8::Local<v8::Value> toJs(Script& script, uint32_t number) {
  return v8::Integer::NewFromUnsigned(script.isolate, number);
}

v8::Local<v8::Value> stringAToJs(Script& script, const QvStringA& text) {
  const std::string& bytes = text.bytes();
  // Only such texts are the same for scripts: a backslash may begin an escape.
  if (isAscii(bytes) && bytes.find('\\') == std::string::npos) return toJs(script, bytes);
  const std::u16string wide = ansiToWide(text);
  // Must come before the cast to int below, which a longer size might not survive. An overlong
  // text becomes an empty one.
  if (wide.size() > v8::String::kMaxLength) return v8::String::Empty(script.isolate);
  return orEmpty(script,
                 v8::String::NewFromTwoByte(script.isolate, reinterpret_cast<const uint16_t*>(wide.data()),
                                            v8::NewStringType::kNormal, static_cast<int>(wide.size())));
}

v8::Local<v8::Value> utf8StringToJs(Script& script, const std::string& utf8) {
  if (utf8.size() > v8::String::kMaxLength) return v8::String::Empty(script.isolate);
  return orEmpty(script, v8::String::NewFromUtf8(script.isolate, utf8.data(), v8::NewStringType::kNormal,
                                                 static_cast<int>(utf8.size())));
}

v8::Local<v8::Value> colorToJsString(Script& script, const KyCmColor& color) {
  // Room for "255,255,255", which is 11 characters, and the closing zero.
  char text[12];
  std::snprintf(text, sizeof text, "%d,%d,%d", color.red(), color.green(), color.blue());
  return toJs(script, std::string(text));
}

v8::Local<v8::Value> pointToJs(Script& script, const KyGePoint3d& point) {
  return newObject(script, "Point", std::make_unique<QvJSPoint>(point));
}

v8::Local<v8::Value> scaleToJs(Script& script, const KyGeScale3d& scale) {
  // Scripts have no class for scales, so the three factors travel as a "Point".
  return toJs(script, KyGePoint3d(scale.sx, scale.sy, scale.sz));
}

v8::Local<v8::Value> vectorToJs(Script& script, const KyGeVector3d& vector) {
  return newObject(script, "Vector", std::make_unique<QvJSVector>(vector));
}

v8::Local<v8::Value> matrixToJs(Script& script, const KyGeMatrix3d& matrix) {
  return newObject(script, "Matrix", std::make_unique<QvJSMatrix>(matrix));
}

}  // namespace js
