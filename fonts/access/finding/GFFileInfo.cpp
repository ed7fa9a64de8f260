#include "fonts/access/finding/GFFileInfo.h"

#include <string>

#include "fonts/access/programs/GFFontCFF.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "fonts/access/programs/GFFontMMType1.h"
#include "fonts/access/programs/GFFontType1.h"
#include "fonts/formats/cmaps/GFCMap.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "platform/files/GFileSystem.h"

namespace {

GString NameKey(int32_t index) {
    return ("Name" + std::to_string(index)).c_str();
}

}  // namespace

GFFileInfo::GFFileInfo(const GPathName& path, const GFParsedStream& stream, const GDateTime& date)
    : file_(path), kind_(stream.GetKind()), modificationDate_(date) {
    if (GFFont::IsCompatible(stream)) {
        DescribeFont(stream);
    } else if (GFFontMMType1::IsCompatible(stream)) {
        std::string name;
        GFFontMMType1(stream).GetPostScriptName(name);
        names_.Append(name.c_str());
    } else if (GFCMap::IsCompatible(stream)) {
        const GFCMap cmap(stream);
        names_.Append(cmap.GetName().c_str());
        writingMode_ = cmap.GetWritingMode();
    }
}

GFFileInfo::GFFileInfo(const GPathName& path, const GFFontCollection& collection, int32_t index, const GDateTime& date)
    : file_(path), modificationDate_(date), collectionIndex_(index) {
    const GFFont font = collection.GetFont(index);
    kind_ = font.GetKind();
    DescribeFont(font);
}

void GFFileInfo::DescribeFont(const GFParsedStream& stream) {
    const GFFont font(stream);
    font.GetImp().GetFSType(fsType_);
    isCIDFont_ = GFIsCIDFont(font);
    glyphCount_ = font.GetGlyphCount();
    font.GetNames(names_);
}

void GFFileInfo::Write(GDictionary& block, const GPathName& cacheFolder) const {
    const GString folder = cacheFolder.GetPlatformPath() + "/";
    GString path = file_.GetPlatformPath();
    if (path.Find(folder) == 0) path = path.Substring(folder.GetCharCount());
    block.Put("File", path);
    for (int32_t i = 0; i < names_.GetCount(); ++i) block.Put(NameKey(i), names_[i]);
    block.Put("Type", GString(kind_.GetBuffer(), GASCIIEncoding::GetGlobal(), true));
    if (isCIDFont_) block.Put("CIDFont", "true");
    if (collectionIndex_ >= 0) block.Put("CollectionIndex", GString(collectionIndex_));
    if (glyphCount_ > 0) block.Put("GlyphCount", GString(glyphCount_));
    if (writingMode_ == 1) block.Put("WritingMode", "Vertical");
    GBuffer date;
    modificationDate_.FormatPDF(date);
    block.Put("ModDate", GString(date, GASCIIEncoding::GetGlobal(), true));
    if (fsType_ != 0) block.Put("FSTypeLicense", GString(fsType_));
}

void GFFileInfo::Read(const GDictionary& block, const GPathName& cacheFolder) {
    const auto number = [&](const char* key, int32_t missing) {
        const GString* value = block.Find(key);
        return value ? value->ToLong() : missing;
    };
    file_.Clear();
    if (const GString* path = block.Find("File")) {
        file_.SetPathString(*path);
        if (!file_.IsEmpty() && file_.IsRelative()) file_ = cacheFolder.Combine(file_);
    }
    names_.RemoveAll();
    while (const GString* name = block.Find(NameKey(names_.GetCount()))) names_.Append(*name);
    const GString* kind = block.Find("Type");
    kind_ = kind ? GNameKey(kind->EncodeToBuffer(GASCIIEncoding::GetGlobal())) : GFKinds::Get().unknown;
    isCIDFont_ = block.Contains("CIDFont");
    collectionIndex_ = number("CollectionIndex", -1);
    glyphCount_ = number("GlyphCount", 0);
    writingMode_ = block.Contains("WritingMode");
    fsType_ = number("FSTypeLicense", 0);
    const GString* date = block.Find("ModDate");
    if (!date || !modificationDate_.ParsePDF(date->EncodeToBuffer(GASCIIEncoding::GetGlobal()))) {
        modificationDate_ = GDateTime(true);
    }
}

bool GFFileInfoCached::IsStale() {
    if (isStale_ || !IsUsable()) return isStale_;
    try {
        isStale_ = GetModificationDate().Compare(GFileSystem::GetModificationDate(file_)) < 0;
    } catch (const GException&) {
        isStale_ = true;
    }
    return isStale_;
}
