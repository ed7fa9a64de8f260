#pragma once

#include <cstdint>
#include <vector>

#include "renderer/images/GprImageSource.h"

// The part of an axis of source pixels that falls on one cell of a target grid.
struct GprImageSpan {
    int32_t cell;
    int32_t first, last;            // the last pixel counts too
    float firstWeight, lastWeight;  // all between them weigh 1; of a single pixel, only the first weight counts
    double total;

    float GetWeight(int32_t pixel) const { return pixel == first ? firstWeight : pixel == last ? lastWeight : 1; }
};

// One axis of an image as it is delivered, whose pixel i of `size` begins at origin + i * step on the target axis.
// Gives the spans of the cells from `from` to `to` that any pixel touches, in the order of the source.
std::vector<GprImageSpan> GprMakeImageSpans(double origin, double step, int32_t size, const GprImageSource& source,
                                            int32_t from, int32_t to);

// Averages the pixels of an image over the cells of a grid that lies along its rows and columns.
//
// The image is read once, from the top, and never held: rows are added up until those of one row of cells are there,
// and then the columns of the sums are added up, so that a large image costs one addition for each sample. Rows of
// single bits are counted first, eight places in one addition, and added up then. Reading ends with the last row that
// is needed.
// Where pixels have an alpha, a colour counts as much as it shows.
class GprImageAverager {
  public:
    GprImageAverager(GprImageSource& source, std::vector<GprImageSpan> columns, std::vector<GprImageSpan> rows);

    // Moves on to the next row of cells. False when there is none, or no data for it.
    bool Next();

    const std::vector<GprImageSpan>& GetColumns() const { return columns_; }
    int32_t GetRowCell() const { return rows_[row_].cell; }
    // The components of that row's cells side by side, in the ranges of the image's colour space.
    const std::vector<double>& GetMeans() const { return means_; }

  private:
    void AddRows(const GprImageSpan& span);
    template <class Sample>
    void Add(const Sample* samples, float weight);
    template <class Sample>
    void AddRow(const Sample* samples, float weight);
    template <size_t kCount, class Sample>
    void AddByAlpha(const Sample* samples, float weight);
    void CountBits(const uint8_t* row, float weight);
    void AddCounts();
    // kCount is the number of components, or 0 for any.
    template <size_t kCount>
    void MakeMeans(double weight);
    void DivideByAlpha();

    GprImageSource& source_;
    std::vector<GprImageSpan> columns_, rows_;
    size_t row_ = static_cast<size_t>(-1);
    size_t sampleCount_;  // in a pixel
    size_t begin_ = 0;    // the first sample of a row that is needed
    double addedWeight_ = 0;
    std::vector<float> sums_;       // of the samples in each place of a row
    std::vector<uint64_t> counts_;  // a byte for each place: the zeros in rows of bits that aren't added yet
    int32_t countedRows_ = 0;
    float countedWeight_ = 0;  // of each of these rows
    std::vector<double> means_;
};
