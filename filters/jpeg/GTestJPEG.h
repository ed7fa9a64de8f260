#pragma once

// clang-format off
#include <cstdio>
#include <jpeglib.h>
// clang-format on

#include <string>
#include <vector>

// JPEG data for tests, made with libjpeg itself and without any conversion of colours.
struct GTestJPEG {
    int components = 3;
    // The space of the stored data; the samples that go in are of the same.
    J_COLOR_SPACE space = JCS_YCbCr;
    bool adobe = false;
    bool progressive = false;
    int quality = 95;
    int width = 50, height = 37;
    int across = 0, down = 0;  // the first component's sampling factors; 0 for the usual ones
    bool optimized = false;
    bool arithmetic = false;
    int restartInterval = 0;
    bool scanForEach = false;

    std::string Compress(std::string samples) const {
        jpeg_compress_struct jpeg{};
        jpeg_error_mgr errors;
        unsigned char* out = nullptr;
        unsigned long length = 0;
        jpeg.err = jpeg_std_error(&errors);
        errors.emit_message = [](j_common_ptr, int) {};
        jpeg_create_compress(&jpeg);
        jpeg_mem_dest(&jpeg, &out, &length);
        SetUp(jpeg);
        const std::vector<jpeg_scan_info> scans = ListScansForEach();
        if (scanForEach) {
            jpeg.scan_info = scans.data();
            jpeg.num_scans = static_cast<int>(scans.size());
        }
        jpeg_start_compress(&jpeg, TRUE);
        while (jpeg.next_scanline < jpeg.image_height) {
            JSAMPROW row = reinterpret_cast<JSAMPROW>(samples.data() + jpeg.next_scanline * width * components);
            jpeg_write_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_compress(&jpeg);
        jpeg_destroy_compress(&jpeg);
        std::string data(reinterpret_cast<char*>(out), length);
        free(out);
        return data;
    }

  private:
    void SetUp(jpeg_compress_struct& jpeg) const {
        jpeg.image_width = width;
        jpeg.image_height = height;
        jpeg.input_components = components;
        jpeg.in_color_space = space;
        jpeg_set_defaults(&jpeg);
        jpeg_set_colorspace(&jpeg, space);
        jpeg_set_quality(&jpeg, quality, FALSE);
        jpeg.write_JFIF_header = FALSE;
        jpeg.write_Adobe_marker = adobe;
        jpeg.optimize_coding = optimized;
        jpeg.arith_code = arithmetic;
        jpeg.restart_interval = restartInterval;
        for (int i = 0; i < components && across != 0; i++) {
            jpeg.comp_info[i].h_samp_factor = i == 0 ? across : 1;
            jpeg.comp_info[i].v_samp_factor = i == 0 ? down : 1;
        }
        if (progressive) jpeg_simple_progression(&jpeg);
    }

    std::vector<jpeg_scan_info> ListScansForEach() const {
        std::vector<jpeg_scan_info> scans;
        for (int i = 0; i < components; i++) {
            if (progressive) {
                scans.insert(scans.end(),
                             {{1, {i}, 0, 0, 0, 2}, {1, {i}, 0, 0, 2, 1}, {1, {i}, 1, 63, 0, 0}, {1, {i}, 0, 0, 1, 0}});
            } else {
                scans.push_back({1, {i}, 0, 63, 0, 0});
            }
        }
        return scans;
    }
};
