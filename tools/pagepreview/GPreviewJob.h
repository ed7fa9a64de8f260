#pragma once

#include "platform/files/GPathName.h"

class GException;
class GOPage;

// One thumbnail: what it is made of and where it goes.
struct GPreviewJob {
    GPathName input;
    GPathName output;

    // In bytes; 0 when there is no file.
    int64_t GetInputSize() const;
    // Makes it. Failures are printed and answered by false.
    bool Run() const;

  private:
    // False when the picture, though a whole JPEG, shows only what was painted until the work allowed was used up.
    bool WriteThumbnail(GOPage& page) const;
};

void GPrintException(const GException& exception);
