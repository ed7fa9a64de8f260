#pragma once

// The library as the preview tool needs it: renderer, error reporter, fonts and colour settings. Starts with the
// object, ends with End; a failure while ending is printed.
class GPreviewSession {
  public:
    GPreviewSession();
    void End();

    // Ends the work of this thread's budget after so much processor time that no thumbnail is worth. Whoever starts the
    // program may have set another limit.
    static void LimitTime();
};
