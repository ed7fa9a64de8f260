#include "tools/analytics-agent/GsaUploader.h"

#include <curl/curl.h>
#include <zlib.h>

#include <cstdlib>
#include <utility>

namespace {

constexpr long kSecondsToConnect = 10;
constexpr long kSecondsToAnswer = 30;

std::string Compress(const std::string& text) {
    constexpr int kGzip = 15 + 16;
    z_stream stream = {};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kGzip, 8, Z_DEFAULT_STRATEGY) != Z_OK) return {};
    std::string compressed(deflateBound(&stream, text.size()), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
    stream.avail_in = static_cast<uInt>(text.size());
    stream.next_out = reinterpret_cast<Bytef*>(compressed.data());
    stream.avail_out = static_cast<uInt>(compressed.size());
    deflate(&stream, Z_FINISH);
    compressed.resize(stream.total_out);
    deflateEnd(&stream);
    return compressed;
}

size_t IgnoreAnswer(char*, size_t size, size_t count, void*) {
    return size * count;
}

// Not for its address, its headers or the time, but for what it holds.
bool IsRefusedForEver(long status) {
    constexpr long kBadRequest = 400, kTooLarge = 413, kUnprocessable = 422;
    return status == kBadRequest || status == kTooLarge || status == kUnprocessable;
}

}  // namespace

struct GsaUploader::Connection : GNonCopyable {
    ~Connection() {
        curl_multi_remove_handle(multi, easy);
        curl_easy_cleanup(easy);
        curl_multi_cleanup(multi);
        curl_slist_free_all(headers);
    }

    CURLM* const multi = curl_multi_init();
    CURL* const easy = curl_easy_init();
    curl_slist* headers = nullptr;
};

GsaUploader::GsaUploader(const std::string& serviceURL) : connection_(std::make_unique<Connection>()) {
    CURL* easy = connection_->easy;
    curl_easy_setopt(easy, CURLOPT_URL, serviceURL.c_str());
    curl_easy_setopt(easy, CURLOPT_PROTOCOLS_STR, "https");
    curl_easy_setopt(easy, CURLOPT_CONNECTTIMEOUT, kSecondsToConnect);
    curl_easy_setopt(easy, CURLOPT_TIMEOUT, kSecondsToAnswer);
    curl_easy_setopt(easy, CURLOPT_WRITEFUNCTION, IgnoreAnswer);
    // Otherwise giving up would wait until a name server answers or doesn't.
    curl_easy_setopt(easy, CURLOPT_QUICK_EXIT, 1L);
    if (const char* certificates = std::getenv("SSL_CERT_FILE")) {
        curl_easy_setopt(easy, CURLOPT_CAINFO, certificates);
        curl_easy_setopt(easy, CURLOPT_CAPATH, nullptr);
    }
}

GsaUploader::~GsaUploader() = default;

void GsaUploader::Send(const std::string& key, const std::string& json) {
    CURL* easy = connection_->easy;
    body_ = Compress(json);
    curl_slist_free_all(std::exchange(connection_->headers, nullptr));
    // Without the last, curl announces what is large, and some proxies refuse every announcement.
    for (const std::string& header : {std::string("Content-Type: application/json"),
                                      std::string("Content-Encoding: gzip"), "Idempotency-Key: " + key,
                                      std::string("Expect:")})
        connection_->headers = curl_slist_append(connection_->headers, header.c_str());
    curl_easy_setopt(easy, CURLOPT_HTTPHEADER, connection_->headers);
    curl_easy_setopt(easy, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body_.size()));
    curl_easy_setopt(easy, CURLOPT_POSTFIELDS, body_.data());
    curl_multi_remove_handle(connection_->multi, easy);
    curl_multi_add_handle(connection_->multi, easy);
    state_ = State::Sending;
}

GsaUploader::State GsaUploader::Advance(int milliseconds) {
    if (state_ != State::Sending) return state_;
    int count = 0;
    if (milliseconds > 0) curl_multi_poll(connection_->multi, nullptr, 0, milliseconds, nullptr);
    curl_multi_perform(connection_->multi, &count);
    const CURLMsg* message = curl_multi_info_read(connection_->multi, &count);
    if (!message || message->msg != CURLMSG_DONE) return state_;
    long status = 0;
    curl_easy_getinfo(connection_->easy, CURLINFO_RESPONSE_CODE, &status);
    if (IsRefusedForEver(status)) return state_ = State::Refused;
    const bool isConfirmed = message->data.result == CURLE_OK && status >= 200 && status < 300;
    return state_ = isConfirmed ? State::Confirmed : State::Failed;
}
