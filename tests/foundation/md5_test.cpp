/*
 * Checks MD5 against known digests by way of files, then feeds one context the same bytes in
 * pieces of several sizes. The second test brings no digests of its own: a single update is the
 * measure for the piecewise ones.
 */
#include "foundation/md5.h"

#include <gtest/gtest.h>

#include "foundation/file.h"
#include "platform/temporary_folder.h"

// The digests are those of the algorithm's published test suite and, for the long text, of `md5sum`.
TEST(Md5, DigestsAreTheStandardOnes) {
  const TemporaryFolder folder;
  const struct {
    std::string text, digest;
  } cases[] = {
      {"a", "0cc175b9c0f1b6a831c399e269772661"},
      {"abc", "900150983cd24fb0d6963f7d28e17f72"},
      {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
       "57edf4a22be3c955ac49da2e2107b67a"},
      {std::string(1'000'003, 'x'), "55a76be3046fa1e602ae663deccfcd78"},
  };
  for (const auto& [text, digest] : cases) EXPECT_EQ(QvT::getFileMd5(folder.file("file", text)), digest);
}

TEST(Md5, PiecesOfAnySizeGiveTheSameDigest) {
  const std::string text(200, 'x');
  for (size_t length = 0; length <= text.size(); ++length) {
    Md5Digest whole, pieces;
    // Used without md5Init at first, so the comparison also covers the state a new context starts
    // in.
    Md5Context context;
    md5Update(context, text.data(), length);
    md5Final(context, whole);
    // MD5 works on blocks of 64 bytes, and 55 is the longest rest that still has room for the
    // padding byte and the 8 bytes of length.
    for (const size_t piece : {1, 55, 63, 64, 65}) {
      md5Init(context);
      for (size_t at = 0; at < length; at += piece)
        md5Update(context, &text[at], std::min(piece, length - at));
      md5Final(context, pieces);
      EXPECT_EQ(pieces, whole) << length << " in pieces of " << piece;
    }
  }
}
