#pragma once

#include <cstdint>
#include <memory>

#include "foundation/streams/GStreamSource.h"
#include "pdf/objects/values/GAObject.h"

template <class T>
class GArray;
class GAFilter;
class GBuffer;
class GPathName;

// Opens documents, and turns the filter entries of stream dictionaries into chains of streams and back.
//
// A list in decoding order begins with the filter that comes first when stored data is read, as the Filter array does;
// one in encoding order begins with the filter that comes first when plain data is written.
class GADocFactory {
  public:
    virtual ~GADocFactory() = default;

    // The process-wide factory; null before the layer is started.
    static GADocFactory* Get();
    static void Set(std::unique_ptr<GADocFactory> factory);

    virtual GADoc NewDocument() = 0;
    // Throws GAExLowLevelNative 1000127 when there is no such file.
    virtual GADoc OpenDocument(const GPathName& path, const GBuffer& password, bool writable) = 0;
    virtual void GetTempFolder(GPathName& out) = 0;

    // A PDF may say that the data of a stream lie in another file of its folder, and so shows what the user keeps there
    // to whoever gets its pictures or texts. A program that opens files from strangers for others forbids that first.
    void SetReadsOtherFiles(bool reads) { readsOtherFiles_ = reads; }
    bool ReadsOtherFiles() const { return readsOtherFiles_; }

    // Replaces list by the filters of a stream or inline image, in decoding order.
    static void GetFilters(const GADict& dict, GArray<GAFilter>& list);
    // Writes a list in encoding order into the filter entries. LZW and JBIG2 become Flate, as their data does in
    // NewEncodeStream.
    static void SetFilters(const GADict& dict, const GArray<GAFilter>& list);
    // For data that was encoded elsewhere: every filter keeps its kind.
    static void SetFiltersOfEncodedData(const GADict& dict, const GArray<GAFilter>& list);
    // The same for inline images and for data in other files; the lists are in decoding order.
    static void SetInlineFilters(const GADict& dict, const GArray<GAFilter>& list);
    static void SetExternalFilters(const GADict& dict, const GArray<GAFilter>& list);
    // Appends the filter of that name. params may be empty; dict tells the size and colour space of an image.
    static void NewFilter(GArray<GAFilter>& list, const GBuffer& name, const GADict& params, const GADict& dict);

    // The list is in decoding order. Throws GSimpleException 2452 when a filter can't be made.
    static std::unique_ptr<GInStream> NewDecodeStream(std::unique_ptr<GInStream> source, const GArray<GAFilter>& list);
    // The list is in encoding order. The source must outlive the stream.
    static std::unique_ptr<GInStream> NewEncodeStream(GInStream& source, const GArray<GAFilter>& list);

  private:
    bool readsOtherFiles_ = true;
};

// By the parameters of a filter "Crypt", which may be unset: whether it leaves data as it is.
bool GAIsIdentityCryptFilter(const GADict& params);
// By a stream's dictionary: whether the crypt filter "Identity", which is also the one without a name, keeps its data
// out of the document's encryption.
bool GAStaysClear(const GADict& dict);

// -1 for colour spaces whose components can't be told from the entry alone.
int32_t GAColorSpaceComponentCount(const GAObject& colorSpace);
