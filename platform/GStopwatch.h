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
    double start_ = 0;
    double total_ = 0;
    bool running_ = false;
};
