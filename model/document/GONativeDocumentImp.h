#pragma once

#include "model/document/GODocumentImp.h"
#include "pdf/objects/values/GADict.h"

class GOInteractiveFormField;
class GString;

// Edits the page tree. Nodes are kept small, so that a page is found soon: one that gets more than ten kids gives the
// last five to a new node beside it. Nodes that lose their last page go; others are never joined.
class GONativeDocumentImp : public GODocumentImp {
  public:
    explicit GONativeDocumentImp(GODocument& document) : document_(document) {}

    void RemovePage(GOPage& page) override;
    void InsertNewPage(int32_t index, const GRect& mediaBox) override;
    void InsertPage(int32_t index, GOPage& page) override;
    int32_t ImportPages(int32_t index, GODocument& source, int32_t first, int32_t count) override;
    GOBookmark* GetOutlines(bool create) override;
    void SaveAndSign(const GADocSaveParams& params, const GOSignatureRequest& request) override;

    // The last signature field with a widget that has this full name; null when there is none.
    static GSharedObject<GOInteractiveFormField> FindSignatureField(GODocument& document, const GString& name);
    static GSharedObject<GOInteractiveFormField> FindSignatureField(const GADoc& doc, const GString& name);

  private:
    void InsertIntoTree(int32_t index, const GADict& page);

    GODocument& document_;
    bool isOutlineMended_ = false;
};
