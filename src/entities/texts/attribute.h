#pragma once

#include "entities/texts/text.h"

// What an attribute and its definition share: a text with a tag and four flags. A new one is invisible.
class QvTaggedText : public KyDbText {
 public:
  using KyDbText::KyDbText;

  // The pointer is valid until the tag changes.
  const char* tagConst() const { return tag_.c_str(); }
  Kyad::ErrorStatus setTag(const char* tag) { return store(tag_, tag); }

  bool isInvisible() const { return flags_ & kInvisible; }
  Kyad::ErrorStatus setInvisible(bool on) { return setFlag(kInvisible, on); }
  bool isConstant() const { return flags_ & kConstant; }
  bool isVerifiable() const { return flags_ & kVerifiable; }
  bool isPreset() const { return flags_ & kPreset; }

  // The ready-made drawing data stands after all other fields.
  Kyad::ErrorStatus dwgInFields(KyDbDwgFiler* filer) override;
  Kyad::ErrorStatus dwgOutFields(KyDbDwgFiler* filer) const override;

 protected:
  enum Flag : int8_t { kInvisible = 1, kConstant = 2, kVerifiable = 4, kPreset = 8 };
  Kyad::ErrorStatus setFlag(Flag flag, bool on) {
    return store(flags_, static_cast<int8_t>(on ? flags_ | flag : flags_ & ~flag));
  }
  virtual void tagFields(QvFields& f);

  QvStringA tag_;
  int8_t flags_ = kInvisible;
};

// The value that one block reference has for a tag. The reference owns it.
class KyDbAttribute : public QvTaggedText {
 public:
  KY_RUNTIME_CLASS(KyDbAttribute)
  KyDbAttribute() = default;
  // A text of height 3.
  KyDbAttribute(const KyGePoint3d& position, const char* text, const char* tag, KyDbObjectId style = {});

  bool worldDraw(KyGiWorldDraw* draw) override;
  // The copy joins no block: it stays in the mapping until its reference takes it.
  Kyad::ErrorStatus deepClone(KyDbObject*& clone, KyDbCloneIdMapping& mapping) const override {
    return KyDbObject::deepClone(clone, mapping);
  }
};

// Stands in a block and describes a value that its references have. Its text is the value to begin with; by
// itself it shows its tag.
class KyDbAttributeDefinition : public QvTaggedText {
 public:
  KY_RUNTIME_CLASS(KyDbAttributeDefinition)

  const char* promptConst() const { return prompt_.c_str(); }
  Kyad::ErrorStatus setPrompt(const char* prompt) { return store(prompt_, prompt); }
  Kyad::ErrorStatus setConstant(bool on) { return setFlag(kConstant, on); }
  Kyad::ErrorStatus setVerifiable(bool on) { return setFlag(kVerifiable, on); }
  Kyad::ErrorStatus setPreset(bool on) { return setFlag(kPreset, on); }
  // No length is kept.
  uint16_t fieldLength() const { return 1; }
  Kyad::ErrorStatus setFieldLength(uint16_t) { return Kyad::eOk; }

  bool worldDraw(KyGiWorldDraw* draw) override;

 private:
  void tagFields(QvFields& f) override;

  QvStringA prompt_;
};

// Copies string, style, place, size and justification, but not whether the text is mirrored.
void copyLettering(const KyDbText& source, KyDbText& target);
