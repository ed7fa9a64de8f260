#pragma once

// Measures seconds that have passed, whatever happens to the clock on the wall.
class GStopwatch {
  public:
    void Reset() { *this = GStopwatch(); }
    void Restart();
    // Goes on from the time measured so far.
    void Start();
    void Stop();
    double Elapsed() const;

  private:
    double mStart = 0;
    double mTotal = 0;
    bool mRunning = false;
};
