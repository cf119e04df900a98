#pragma once

#include <string>

#include "database/drawing/reactors.h"
#include "database/values/result_buffer.h"

class KyDbDatabase;
class QvDocArx;

// An open drawing as an application sees it.
class KyApDocument : public KyRxObject {
 public:
  KY_ABSTRACT_CLASS(KyApDocument)
  virtual QvDocArx* docObject() const = 0;
  virtual KyDbDatabase* database() const = 0;
  // The path in UTF-8; empty when there is none, never null.
  virtual const char* fileName() const = 0;
  virtual void setFileName(const char* path) = 0;
};

// The document that each `QvDocArx` has for applications.
class KyApDocumentImp final : public KyApDocument {
 public:
  KY_ABSTRACT_CLASS(KyApDocumentImp)
  explicit KyApDocumentImp(QvDocArx& document) : document_(document) {}
  QvDocArx* docObject() const override { return &document_; }
  KyDbDatabase* database() const override;
  const char* fileName() const override { return fileName_.c_str(); }
  void setFileName(const char* path) override { fileName_ = path ? path : ""; }

 private:
  QvDocArx& document_;
  std::string fileName_;
};

class KyApDocManagerImp;

// All documents of the process, and who wants to know of them.
class KyApDocManager {
 public:
  virtual ~KyApDocManager() = default;
  static KyApDocManagerImp* kyDocManager();

  // The current document, and the one of a drawing. They answer null when there is none.
  virtual KyApDocument* curDocument() const = 0;
  virtual KyApDocument* document(const KyDbDatabase* database) const = 0;
  // There is no command line: nothing runs, and no command has parameters.
  virtual Kyad::ErrorStatus sendStringToExecute(KyApDocument*, const char*, bool = true, bool = false,
                                                resbuf* = nullptr, bool = true) = 0;
  virtual resbuf* getCommandParam() const = 0;
  // What the last command returned. Each " becomes a '.
  virtual const QvStringA& getCommandReturn() const = 0;
  virtual void setCommandReturn(const QvStringA& text) = 0;
  // A reactor must be removed before it ends.
  virtual void addReactor(KyApDocManagerReactor* reactor) = 0;
  virtual void removeReactor(KyApDocManagerReactor* reactor) = 0;
};

// Documents don't announce themselves: whoever makes and ends them does it here.
class KyApDocManagerImp final : public KyApDocManager {
 public:
  KyApDocument* curDocument() const override;
  KyApDocument* document(const KyDbDatabase* database) const override;
  Kyad::ErrorStatus sendStringToExecute(KyApDocument*, const char*, bool = true, bool = false,
                                        resbuf* = nullptr, bool = true) override {
    return Kyad::eOk;
  }
  resbuf* getCommandParam() const override { return nullptr; }
  const QvStringA& getCommandReturn() const override { return commandReturn_; }
  void setCommandReturn(const QvStringA& text) override;
  void addReactor(KyApDocManagerReactor* reactor) override { reactors_.RegisterReactor(reactor); }
  void removeReactor(KyApDocManagerReactor* reactor) override { reactors_.RemoveReactor(reactor); }

  void FireDocumentCreatedEvent(KyApDocument* document) const;
  void FireDocumentBeDestroyedEvent(KyApDocument* document) const;
  void FireDocumentDestroyedEvent(const char* fileName) const;

 private:
  CReactorControl<KyApDocManagerReactor> reactors_;
  QvStringA commandReturn_;
};

namespace Qv {

inline KyApDocManagerImp* kyDocManager() { return KyApDocManager::kyDocManager(); }
// Null when there is none.
inline KyApDocument* ActiveDocument() { return kyDocManager()->curDocument(); }

}  // namespace Qv
