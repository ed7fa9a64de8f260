#pragma once

class GBuffer;
class GPathName;

// Gives a file a thumbnail as its content. When that fails, or a signal ends this process, the old one is there as it
// was; only SIGKILL in the moment of writing may leave a part. The file keeps its links, its owner and its access
// rights; a new one is this user's alone, and missing folders are made. Throws when the picture can't be written.
void GWritePreview(const GPathName& path, const GBuffer& picture);
