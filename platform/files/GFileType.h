#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

// Where the platform's own names for kinds of files come from.
class GFileTypeImp {
  public:
    virtual ~GFileTypeImp() = default;
    // Both empty the output first and answer whether the platform has a name.
    virtual bool GetKindForExtension(const GString& extension, GString& kind) = 0;
    virtual bool GetKindForCodes(uint32_t creator, uint32_t type, GString& kind) = 0;
};

// A kind of file: its name, its extension and the four-character creator and type codes that some systems keep with a
// file ("????" stands for any). The registry owns all records until the foundation stops. It is filled at the first
// question and grows by a record for every kind that it didn't know.
class GFileType {
  public:
    GFileType(int32_t id, const GString& extension, uint32_t creator, uint32_t type, int32_t index,
              const GString& kind = {});

    // The message that names the kind; -1 for a kind that was not in the table.
    int32_t GetID() const { return id_; }
    int32_t GetIndex() const { return index_; }
    const GString& GetExtension() const { return extension_; }
    const GString& GetKind() const { return kind_; }
    uint32_t GetCreatorCode() const { return creator_; }
    uint32_t GetTypeCode() const { return type_; }

    enum Index : int32_t { kPDF = 1, kICCProfile = 6, kTemporaryFile = 9 };

    // Null when no record has the index.
    static const GFileType* FindByIndex(int32_t index);
    // These always find a record, a new one if need be.
    static const GFileType* FindByExtension(const GString& extension);
    static const GFileType* FindByCodes(const GBuffer& creator, const GBuffer& type, const GString& extension);
    static const GFileType* FindByCodes(uint32_t creator, uint32_t type, const GString& extension);

    static const GFileType* Register(std::unique_ptr<GFileType> record);
    static void SetPlatformImp(std::unique_ptr<GFileTypeImp> imp);
    static void ClearRegistry();

  private:
    int32_t id_;
    int32_t index_;
    uint32_t creator_;
    uint32_t type_;
    GString extension_;
    GString kind_;
};

// Registers the names of all kinds of files as messages.
void GFileTypeRegistry();
