#pragma once

#include <cstdint>
#include <initializer_list>

// The status that every operation on a drawing answers with. Numbers reach scripts, logs and other modules,
// so they are fixed; no bare number stands in the code.
namespace Kyad {

enum ErrorStatus : int32_t {
  eOk = 0,
  eNotImplementedYet = 1,
  eNotApplicable = 2,
  eInvalidInput = 3,
  eOutOfMemory = 4,
  eInvalidOpenState = 5,
  eNotInList = 9,       // a close of an object that stands in no drawing; a handle that nobody has
  eNothingOpened = 10,  // an object pointer that never had anything to open
  eNoObject = 11,       // a null id, or one whose object is gone
  eNoSuchKey = 15,      // no entry of that name or key
  eNoSuchIndex = 17,    // also for updating a shared text in place
  eAlreadyInDatabase = 19,
  eNotOpened = 32,       // an object that this one refers to can't be opened
  eBlockNotOpened = 33,  // the block for the entities of a file can't be opened
  eWrongClass = 34,
  eErased = 47,
  eOpenForWrite = 50,
  eMemberNotOpened = 55,  // a group's member that can't be opened
  eNoDatabase = 57,
  eNotImplemented = 58,
  eAtEnd = 59,  // an iterator past its last item
  eNotInDrawing = 65,
  eNoOffset = 67,  // the curve has no side to move to
  eNoTextStyle = 68,
  eUnsupported = 69,  // the object has no such thing, or nothing was done
  eNoVertices = 71,
  eDataShort = 72,      // the data ended before the value
  eNoHash = 73,         // a file shorter than the head of a drawing
  eIteratorAlive = 74,  // a table can't change under a living iterator
  eAlreadyCloned = 3001,

  // Drawing files.
  eImpossibleFile = 3200,  // no writer makes such a file
  eCoderFailed = 3201,
  ePackedDataDamaged = 3202,
  eCoderOutOfMemory = 3203,
  ePackedHeadDamaged = 3205,
  eSnappyFileNotWritten = 3206,  // the file can't be created, or not be written to its end
  ePackedHeadShort = 3207,
  eLzmaFileNotWritten = 3210,
  eLzmaFileNotMade = 3232,
  eNoTemporaryFile = 3250,     // it can't be created, or not be written to its end
  eNoApplicationTable = 3251,  // this and the next: the drawing has no such table, or it can't be opened
  eNoTextStyleTable = 3252,
  eNoLinetypeTable = 3253,
  eNoLayerTable = 3254,
  eNoBlockTable = 3255,
  eNoDimStyleTable = 3256,
  eNoViewportTable = 3257,
  eNoNamedObjects = 3258,
  eTargetNotWritten = 3259,  // the file can't be created, or not be written to its end
  eFileNotOpened = 3262,
  eOtherFormat = 3264,  // a later version of the format, or none that exists
  eOtherSubFormat = 3265,
  eNoMaxHandle = 3266,
  eProxyOfUnknownClass = 3269,
  ePartOfExtension = 3270,  // an extension's object has parts that aren't of the engine's own classes
  eOtherTableClass = 3273,  // the file has another table or dictionary here than the one that is due
  eOtherRecordClass = 3274,
  eOtherEntryClass = 3276,  // the drawing has an object of another class under the same key
  eNoSuchBlock = 3278,      // entities of a block that isn't in the table
  eNoSystemVariables = 3279,
  eNoSuchClass = 3280,        // nothing in a drawing can be made from the record
  eOtherClassName = 3281,     // the record names another class than that of the object it is read into
  eOtherClassNumber = 3282,   // the record has the number of another class than the one that is due
  eOtherRecordLength = 3283,  // the object has read more or less than the record has
  eRecordTooShort = 3284,     // the object has read more than the record has
  eNoExtensionDictionary = 3285,
  eOtherCoding = 3287,  // an unknown object came from a file that stores numbers in another way
  eHeadShort = 3291,
  eNoDrawingFile = 3292,  // some other kind of file
};

}  // namespace Kyad

namespace KyDb {

enum OpenMode : int32_t { kForRead = 0, kForWrite = 1 };

enum Visibility : int32_t { kVisible = 0, kInvisible = 1 };

// Hundredths of a millimetre, or one of the three named values.
enum LineWeight : int32_t { kWeightByLayer = -1, kWeightByBlock = -2, kDefaultWeight = -3 };

constexpr bool isLineWeight(double number) {
  for (const int weight : {-3, -2, -1, 0,  5,  9,  13,  15,  18,  20,  25,  30,  35, 40,
                           50, 53, 60, 70, 80, 90, 100, 106, 120, 140, 158, 200, 211}) {
    if (number == weight) return true;
  }
  return false;
}

// Which of two operands an intersection may extend.
enum Intersect : int32_t { kExtendNeither = 0, kExtendThis = 1, kExtendOther = 2, kExtendBoth = 3 };

// Which points of an entity `getOsnapPoints` is asked for.
enum OsnapMode : int32_t {
  kSnapEnd = 1,
  kSnapMiddle = 2,
  kSnapCenter = 3,
  kSnapNode = 4,
  kSnapQuadrant = 5,
  kSnapInsertion = 7,
  kSnapPerpendicular = 8,  // as seen from the last point
  kSnapTangent = 9,        // as seen from the last point
  kSnapNearest = 10,       // to the picked point
  kSnapCentroid = 12,
};

// Which point of a line of text lies at its anchor. Aligned and fit texts fill the way between two points: by
// their height, or by their width factor.
enum TextHorzMode : int32_t { kTextLeft, kTextCenter, kTextRight, kTextAligned, kTextMiddle, kTextFitted };
enum TextVertMode : int32_t { kTextBaseline, kTextBottom, kTextHalfHeight, kTextTop };

// What a filer is for. By this an object decides which of its fields it files; see database/values/filer.h.
enum FilerType : int32_t {
  kFileFiler = 0,
  kCopyFiler = 1,
  kUndoFiler = 2,
  kReferencesFiler = 6,
  kSkipFiler = 10,
  kWholeCopyFiler = 11,  // of other modules; carries what copies do
  kShareFiler = 13,
};

// The version of the fields that objects file. Later versions only have more fields.
using KyDbQvEntityFileVersion = int32_t;
inline constexpr KyDbQvEntityFileVersion kCurrentEntityFileVersion = 15;

}  // namespace KyDb
