#pragma once

// The library as the preview tool needs it: renderer, error reporter, fonts and colour settings. Starts with the
// object, ends with End; a failure while ending is printed.
class GPreviewSession {
  public:
    GPreviewSession();
    void End();
};
