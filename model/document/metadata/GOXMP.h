#pragma once

// Start and stop of the XMP toolkit, for the whole process; neither is counted, and each does nothing the second time.
// The first packet starts it and GOTerminate stops it, so packets must be gone by then. A thumbnail never needs one.
//
// The toolkit's archive does work before main in every program that names one of its functions. So only this file's
// source and GOXMPMetadata's do, and those who just keep packets reach them through virtual operations.
void GOXMPInitialize();
void GOXMPTerminate();

// A schema's URI, and the prefix that it usually goes by.
struct GOXMPNamespace {
    const char* uri;
    const char* prefix;
};

inline constexpr GOXMPNamespace kGOXMPDublinCore{"http://purl.org/dc/elements/1.1/", "dc:"};
inline constexpr GOXMPNamespace kGOXMPPDF{"http://ns.adobe.com/pdf/1.3/", "pdf:"};
inline constexpr GOXMPNamespace kGOXMPBasic{"http://ns.adobe.com/xap/1.0/", "xmp:"};
inline constexpr GOXMPNamespace kGOXMPMediaManagement{"http://ns.adobe.com/xap/1.0/mm/", "xmpMM:"};
inline constexpr GOXMPNamespace kGOXMPPDFXID{"http://www.npes.org/pdfx/ns/id/", "pdfxid:"};
inline constexpr GOXMPNamespace kGOXMPPDFAID{"http://www.aiim.org/pdfa/ns/id/", "pdfaid:"};
inline constexpr GOXMPNamespace kGOXMPPDFVTID{"http://www.npes.org/pdfvt/ns/id/", "pdfvtid:"};
inline constexpr GOXMPNamespace kGOXMPXML{"http://www.w3.org/XML/1998/namespace", "xml:"};
