/*
 * Sends byte strings through Base64 and PNG data URLs and back. The cases show that decoding
 * appends to its target and ends quietly at a character outside the alphabet, while the file
 * functions report failure by an empty string or by false.
 */
#include "foundation/base64.h"

#include <gtest/gtest.h>

#include "platform/temporary_folder.h"

TEST(Base64, BytesComeBackFromTheirText) {
  const struct {
    std::string bytes, text;
  } cases[] = {{"", ""}, {"a", "YQ=="}, {"ab", "YWI="}, {"abc", "YWJj"}, {{"\0\xff\xfb\xf0", 4}, "AP/78A=="}};
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(base64Encode(bytes), text);
    std::string decoded = "before";
    base64Decode(text, decoded);
    EXPECT_EQ(decoded, "before" + bytes);
  }
}

TEST(Base64, DecodingStopsAtTheFirstForeignCharacter) {
  const struct {
    const char *text, *bytes;
  } cases[] = {{"YW", "a"}, {"Y", ""}, {"YW*Jj", "a"}, {"YWI=YWJj", "ab"}, {"YWJj\xe9", "abc"}};
  // "YW" carries 12 bits, of which 8 make the byte "a"; "Y" alone has 6, too few for a byte.
  for (const auto& [text, bytes] : cases) {
    std::string decoded;
    base64Decode(text, decoded);
    EXPECT_EQ(decoded, bytes) << text;
  }
}

TEST(Base64, ImagesTravelAsDataUrls) {
  const TemporaryFolder folder;
  const std::string image("\x89PNG\0\r\n", 7);
  const std::string url = readFileAsDataUrlPng(folder.file("a.png", image));
  EXPECT_EQ(url, "data:image/png;base64,iVBORwANCg==");
  // The prefix has 22 characters. Question marks in their place show that only its length counts
  // when writing.
  EXPECT_TRUE(writeDataUrlPngFile(std::string(22, '?') + url.substr(22), folder / "b.png"));
  EXPECT_EQ(contentOf(folder / "b.png"), image);

  EXPECT_EQ(readFileAsDataUrlPng(folder.file("empty", "")), "");
  EXPECT_EQ(readFileAsDataUrlPng(folder / "none"), "");
  for (const std::string& text : {url.substr(0, 21), url.substr(0, 22), url.substr(0, 22) + "*"}) {
    EXPECT_FALSE(writeDataUrlPngFile(text, folder / "c.png"));
  }
  EXPECT_FALSE(std::filesystem::exists(folder / "c.png"));
}
