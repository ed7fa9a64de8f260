#pragma once

class GBuffer;
class GPathName;

// Gives a file a thumbnail as its content. Whoever looks finds the old one or the new one, and all of it, whenever this
// process fails or is killed; no other file is left behind. The file keeps its links, its owner and its access rights;
// a new one is this user's alone, and missing folders are made. Throws when the picture can't be written.
void GWritePreview(const GPathName& path, const GBuffer& picture);
