/*
 * Signs data with SHA-256 and the private key of a PEM file and returns the signature as Base64.
 * The key is read anew for each signature, then OpenSSL's steps follow in fixed order: init,
 * update and final. Smart pointers own the OpenSSL objects, so they are freed when a step raises
 * too.
 */
#include "fiscaldata/cloud/SignSHA256.h"

#include <fmt/format.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>

#include <memory>

#include "foundation/Base64.h"
#include "foundation/DriverError.h"

namespace talvex {

namespace {

template <auto Function>
struct Free {
    void operator()(auto* object) const { Function(object); }
};
using Key = std::unique_ptr<EVP_PKEY, Free<EVP_PKEY_free>>;

Key ReadKeyFile(const Path& file) {
    const std::unique_ptr<BIO, Free<BIO_free>> source(BIO_new_file(file.c_str(), "r"));
    // Without a function of ours OpenSSL would ask for a pass phrase on the terminal.
    const auto noPassPhrase = [](char*, int, int, void*) { return -1; };
    // A file that cannot be opened and one without a usable key both end as a null key and give
    // the same error.
    Key key(source ? PEM_read_bio_PrivateKey(source.get(), nullptr, noPassPhrase, nullptr)
                   : nullptr);
    ERR_clear_error();  // what is left would confuse the host's own connections
    if (!key) RaiseError(result::OtherFailure, "Unable to read private key");
    return key;
}

// Success is exactly 1; zero and negative results are failures. The error queue is emptied first
// because RaiseError does not return.
void check(int result, std::string_view function) {
    if (result == 1) return;
    ERR_clear_error();
    RaiseError(result::OtherFailure, fmt::format("{} failed: {}", function, result));
}

}  // namespace

std::string SHASign(const Path& keyFile, ByteView data) {
    const Key key = ReadKeyFile(keyFile);
    const std::unique_ptr<EVP_MD_CTX, Free<EVP_MD_CTX_free>> context(EVP_MD_CTX_new());
    if (!context) RaiseError(result::OtherFailure, "OpenSSL CTX create error");
    check(EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, key.get()),
          "EVP_DigestSignInit");
    check(EVP_DigestSignUpdate(context.get(), data.data(), data.size()), "EVP_DigestSignUpdate");
    std::size_t size = 0;
    // Without a buffer this only reports the largest size the signature can have.
    check(EVP_DigestSignFinal(context.get(), nullptr, &size), "EVP_DigestFinal");
    Bytes signature(size);
    check(EVP_DigestSignFinal(context.get(), signature.data(), &size), "EVP_DigestFinal");

    // The second call sets the real length, which can be smaller, as with ECDSA keys; the unused
    // rest must not get into the Base64 text.
    signature.resize(size);
    return EncodeBase64(signature);
}

}  // namespace talvex
