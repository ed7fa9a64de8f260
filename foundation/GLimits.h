#pragma once

#include <cstdint>

// Every limit for input that wasn't made to be read. Beyond a limit a value counts as absent, or its reader fails; no
// limit may be met by an honest file. Each has its reason, and the file that moved it where one did.

// Recursion: what a stack of 8 MiB carries with room to spare, far above what any producer nests.
inline constexpr int32_t kMaxNestedObjects = 256;  // arrays and dictionaries in one another
inline constexpr int32_t kMaxPageTreeDepth = 256;
inline constexpr int32_t kMaxNestedForms = 32;         // forms drawn inside forms
inline constexpr int32_t kMaxNestedPatterns = 4;       // patterns painted with patterns; each holds a picture
inline constexpr int32_t kMaxNestedColorSpaces = 8;    // PDF allows a pattern over Indexed over DeviceN over ICCBased
inline constexpr int32_t kMaxNestedFunctions = 32;     // stitched functions in one another
inline constexpr int32_t kMaxCalculatorNesting = 128;  // braces in a calculator function

// Pages that one import may find beyond those that the tree lists. Thirty nodes that each list the next one twice have
// a page at a billion places.
inline constexpr int32_t kMaxRepeatedPages = 1000;

// Forms inside forms for one page. Thirty forms that each draw the next one twice ask for a billion; a plot in a paper
// has one for each of its points, which may be a million.
inline constexpr int32_t kMaxFormsPerPage = 5'000'000;

// Each filter reads the one below it, in one nest of calls.
inline constexpr int32_t kMaxFilters = 25;

// What one colour function is stitched from. Gradients of drawing programs come to some hundred parts.
inline constexpr int32_t kMaxFunctionParts = 100'000;

// Samples of a function's grid: four inputs at 33 points with four outputs have 4.7 million.
inline constexpr int32_t kMaxFunctionSamples = 16 * 1024 * 1024;

// Corners of the triangles of one mesh shading that are kept, since they show: five for each cell of the finest grid on
// which a thumbnail of 384 pixels is painted. A mesh that shows more is painted so far, and reported.
inline constexpr int32_t kMaxMeshPoints = 6'000'000;
// Patches are cut coarser to stay below that many.
inline constexpr int32_t kMaxFineMeshPoints = 1'000'000;

// Dashes of one path that becomes a region, each counted once more for every pixel that the pen reaches. A sheet of A0
// at 600 dpi has room for 5,000 short ones from side to side.
inline constexpr int32_t kMaxRegionDashes = 100'000;
// How often the dash pattern of one painted path repeats. A longer line is drawn solid, and reported.
inline constexpr int32_t kMaxStrokeDashes = 100'000;

// The text of a calculator's program. Those that profile makers write have some 20 KB.
inline constexpr int32_t kMaxCalculatorText = 1024 * 1024;
// Entries of a calculator's stack. PDF grants 100.
inline constexpr int32_t kMaxCalculatorStack = 64 * 1024;

// Components of a colour: what PDF grants inks in one space.
inline constexpr int32_t kMaxColorComponents = 32;
// An Indexed space's palette. PDF ends at 256.
inline constexpr int32_t kMaxIndexedColors = 65536;

// States beyond this many saved ones are counted but not kept.
inline constexpr int32_t kMaxSavedStates = 1024;

// Decoded data that is wanted in one piece: object streams, meshes, palettes. Half of what a whole run may take.
inline constexpr int32_t kMaxDataInMemory = 256 * 1024 * 1024;

// A CMap that names every Unicode character one by one has 1.1 million entries; published ones have up to 30,000. A
// code may stand for 512 bytes of text, but nearly all stand for 2.
inline constexpr int32_t kMaxCMapEntries = 2'000'000;
inline constexpr int32_t kMaxCMapTextBytes = 32 * 1024 * 1024;
// How many codes of one character are looked at for one with a glyph; beyond them it counts as missing in the font.
// Fonts have a letter in a handful of forms, but a CMap can give all its codes to one.
inline constexpr int32_t kMaxCodesOfCharacter = 100;

// An embedded font. The largest whole ones, of all Chinese characters, have some 50 MB.
inline constexpr int32_t kMaxFontBytes = 256 * 1024 * 1024;
// What FreeType may take for all open fonts together, beside their data. It makes tables of a font's own sizes; CJK
// fonts come to some 20 MB.
inline constexpr int64_t kMaxFontMemory = int64_t{512} * 1024 * 1024;
// The character codes that are read from the maps of one font: all of Unicode once. Maps can claim each code again and
// again.
inline constexpr int32_t kMaxMappedCodes = 0x110000;
// The parts of which one glyph is put together, those of its parts counted too. Accented letters have two or three,
// some Chinese characters 20; FreeType tries a billion.
inline constexpr int32_t kMaxGlyphParts = 256;
// The errors, and the warnings, that a report about a font keeps. Every operator of every glyph may give one.
inline constexpr int32_t kMaxFontMessages = 10000;
// The entries of one DICT of a CFF font. There are some 60 operators, and an entry of 2 bytes takes 100 in memory.
inline constexpr int32_t kMaxCFFDictEntries = 1024;
// The dictionaries of a Type 1 font for CIDs: CFF has one byte for their number. Real fonts have up to 20.
inline constexpr int32_t kMaxCIDFontDicts = 256;
// Charstrings. Both formats allow subroutines to nest 10 deep. The largest blend of a multiple-master font has 98
// operands, the counters of 96 stems leave some 300 on the PostScript stack, and Type 2 has 32 places of storage.
inline constexpr int32_t kMaxCharStringCalls = 10;
inline constexpr int32_t kMaxCharStringOperands = 256;
inline constexpr int32_t kMaxCharStringPostScriptOperands = 1024;
inline constexpr int32_t kMaxCharStringStorage = 256;
// The numbers and operators that are run for a glyph, and for all glyphs of a font. A Chinese character has some 300,
// and a font 65,535 of them; ten levels of subroutines with many calls each run for years.
inline constexpr int64_t kMaxCharStringSteps = 200'000;
inline constexpr int64_t kMaxFontCharStringSteps = 40'000'000;
// Outlines reach some 3000 units from the origin, of 1000 to the font size; wilder ones hang the rasteriser.
inline constexpr double kMaxGlyphCoordinate = 1'000'000;

// Printer profiles with fine tables have some 4 MB.
inline constexpr int32_t kMaxProfileBytes = 32 * 1024 * 1024;
// One table of a profile in memory: four inks with 33 steps each take 14 MB.
inline constexpr uint32_t kMaxProfileBlock = 64 * 1024 * 1024;
// Transforms between profiles, and open profiles, that are kept for the next use. A page needs a handful; those of
// documents that were closed long ago take up to 1 MB each.
inline constexpr int32_t kMaxColorWorlds = 64;

// Objects that wait for one another while they are read: a member of an object stream waits for the stream, that for
// the object with its length.
inline constexpr int32_t kMaxNestedLoads = 16;

// Longer strings are written in the other form: some parsers refuse them in this one.
inline constexpr int32_t kMaxHexStringLength = 65535;

// White space between a stream's data and "endstream". Writers that pad leave some dozen bytes; what is longer counts
// as data.
inline constexpr int32_t kMaxSpaceBehindStream = 4096;

// Above this, a cross-reference table costs more memory than a thumbnail may take.
inline constexpr int32_t kMaxObjectNumber = 25165824;

// How often the scan of a damaged file may read it, on average. An object whose end is missing is read again from its
// beginning; in files where all lack it that makes two.
inline constexpr int64_t kMaxRescans = 8;
// What the object streams of a damaged file say about which objects they hold, together: some 14 bytes for each.
inline constexpr int32_t kMaxObjectListBytes = 64 * 1024 * 1024;
// The text of object streams that is searched for a catalog when no trailer leads to one. Documents of 10,000 pages
// have some 50 MB.
inline constexpr int64_t kMaxBytesToSearch = 256 * 1024 * 1024;

// The largest side of an image. JPEG ends at 65,535, scanners for posters reach about 100,000.
inline constexpr int32_t kMaxImageSide = 131071;
// One row of samples: the widest image with 32 components of 16 bits takes half of this.
inline constexpr int32_t kMaxRowBytes = 16 * 1024 * 1024;

// What a decoder may take that holds a whole image. A JPEG in several scans is held as coefficients, two bytes a
// sample, unless an eighth of its size will do: this is a photo of 130 megapixels. JPEG 2000 takes six bytes for each
// sample of the size that is wanted.
inline constexpr int64_t kMaxImageMemory = 384 * 1024 * 1024;
// At an eighth of its size an image is held as up to three bytes for each block: a photo of 1,400 megapixels.
inline constexpr int64_t kMaxJPEGBlockMeans = 32 * 1024 * 1024;
// The zeros that stand in for the missing end of a JPEG 2000 image: one for each packet, and the rest of the one that
// is cut off, which may have three quarters of all data.
inline constexpr int64_t kMaxJPXFilling = 16 * 1024 * 1024;
// Each scan goes through the whole image. The most that encoders write are about 20.
inline constexpr int32_t kMaxJPEGScans = 200;
// The memory that the decoder of a bilevel page may ask for while it works, in all: every region that it paints costs
// its size, and 10 MB of them up to two seconds. An A0 sheet at 600 dpi takes 140 MB, half for the page and half for a
// region of its size, even if there is next to nothing on it. Only a large file has more to say; a small one, which
// could ask for the same in vain, gets the first number beside these two, and the second for each of its bytes.
inline constexpr int64_t kMaxJBIG2MemoryOfSmallFile = 24 * 1024 * 1024;
inline constexpr int64_t kMaxJBIG2MemoryPerByte = 512;
inline constexpr int64_t kMaxJBIG2Memory = 160 * 1024 * 1024;

// Every spot channel makes every raster larger. Printed matter uses a handful; the inks of a file that names more go
// through their alternate colours.
inline constexpr int32_t kMaxSpotChannels = 64;

// The numbers that one raster keeps for pixels that are painted in part, beyond as many as it has for all its pixels:
// enough for every pixel of a thumbnail with ten spot colours, and every second one of any picture. Groups inside
// groups each have a raster. Beyond it, shapes that abut leave a faint seam.
inline constexpr uint32_t kMaxSplitPixelSamples = 512 * 1024;

// An XMP packet beyond one of these counts as not parsed, and stays in its document as it is. The largest of 271 real
// ones has 78 KB. The toolkit's stack ends at 100,000 levels and it indents every one that it writes; it compares each
// property with all its siblings, for 11 s with 20,000 long names, and needs a second for a few thousand namespaces
// that ask for one prefix. Every break in a text costs it some 200 bytes. Items of arrays are cheap, and editing
// histories have many. Names and URIs are copied wherever they are used.
inline constexpr int32_t kMaxXMPBytes = 8 * 1024 * 1024;
inline constexpr int32_t kMaxXMPDepth = 48;
inline constexpr int32_t kMaxXMPProperties = 20'000;
inline constexpr int32_t kMaxXMPSiblings = 1'000;
inline constexpr int32_t kMaxXMPBreaks = 500'000;
inline constexpr int32_t kMaxXMPItems = 150'000;
inline constexpr uint32_t kMaxXMPNamespaces = 500;
inline constexpr uint32_t kMaxXMPNameLength = 256;
// Form fields below one another. Real forms have up to ten levels.
inline constexpr int32_t kMaxFieldDepth = 100;

// A stored report: values, groups and identifiers in one another, with the records and slices around them. Checks nest
// a text in a text at most.
inline constexpr int32_t kMaxReportNesting = 48;
// What one reading of a report may meet more than once, in numbers' worth. No writer shares anything but
// configurations; a save that merges equal objects does, and 1,000 equal pages with 500 findings each take half of it.
inline constexpr int64_t kMaxRepeatedReportParts = 4'000'000;
// One text of a report. Templates that name each other many times ask for any length.
inline constexpr int32_t kMaxReportTextBytes = 16 * 1024 * 1024;

// Page content that has so many operators that can't be carried out is something else.
inline constexpr int32_t kMaxFailedOperators = 10000;
// An inline image doesn't say where its data ends: with a filter, it is decoded at every "EI" that may be the end. All
// these trials together may take so many bytes; one whole image of this size belongs elsewhere.
inline constexpr int64_t kMaxInlineImageTrials = 256 * 1024 * 1024;

// The work of a whole run, for GWorkBudget: each of the three takes some two seconds, and the memory for page content
// stays below 500 MB. A file of 5 KB can ask for years of it. Of 1,600 pages from all kinds of sources, one with
// 250,000 shapes (tikzfill.pdf) takes a quarter of the operations, and none takes a tenth of the rest.
inline constexpr int64_t kMaxOperations = 20'000'000;
inline constexpr int64_t kMaxDecodedBytes = 1'500'000'000;  // beside those of the file
inline constexpr int64_t kMaxPixels = 2'000'000'000;
// Whatever these don't see ends after so many seconds of processor time.
inline constexpr int32_t kMaxSeconds = 3;
// What the other limits allow one by one may not add up to more. With the program's own pages it stays below 512 MB.
inline constexpr int64_t kMaxMemory = 490 * 1024 * 1024;
// Files of more than some 15 MB may have more to say, and get so much for each of their bytes.
inline constexpr int64_t kMaxMemoryPerByte = 32;
