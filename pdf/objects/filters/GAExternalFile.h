#pragma once

#include <memory>

class GADoc;
class GAObject;
class GInStream;

// Opens the file that holds the data of a stream, named by the stream dictionary's "F".
//
// Whoever made the PDF file chose that name, so it may lead only to regular files in the document's own folder or
// below, after all links. Anything else reads as missing, and so does every file where GADocFactory forbids them:
// GAExLowLevelNative 1000116. Web addresses throw GASimpleException 1000117, files embedded in the PDF 1000118.
std::unique_ptr<GInStream> GAOpenExternalFile(const GAObject& value, const GADoc& doc);
