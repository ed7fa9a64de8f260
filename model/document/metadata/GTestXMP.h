#pragma once

#include <string>

// A packet with these properties, of the schemas dc, pdf, xmp and pdfvtid.
inline std::string GMakeTestXMP(const std::string& properties) {
    return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
           "<rdf:Description rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/' "
           "xmlns:pdf='http://ns.adobe.com/pdf/1.3/' xmlns:xmp='http://ns.adobe.com/xap/1.0/' "
           "xmlns:pdfvtid='http://www.npes.org/pdfvt/ns/id/'>" +
           properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}
