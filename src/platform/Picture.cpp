#include "platform/Picture.h"

#include <exception>
#include <memory>
#include <stdexcept>

#include "platform/DynamicLibrary.h"

namespace talvex {

namespace {

// What is used of the library. Its development package would bring forty others for these lines.
struct GError {
    std::uint32_t domain;
    int code;
    char* message;
};
struct Loader;
struct Pixels;
using SizePrepared = void (*)(Loader*, int width, int height, void* data);

struct Library {
    Library() {
        const DynamicLibrary library("libgdk_pixbuf-2.0.so.0");
        const auto find = [&]<class Function>(Function*& function, const char* name) {
            function = library.function<Function>(name);
        };
        find(newLoader, "gdk_pixbuf_loader_new");
        find(write, "gdk_pixbuf_loader_write");
        find(close, "gdk_pixbuf_loader_close");
        find(setSize, "gdk_pixbuf_loader_set_size");
        find(pixels, "gdk_pixbuf_loader_get_pixbuf");
        find(width, "gdk_pixbuf_get_width");
        find(height, "gdk_pixbuf_get_height");
        find(bytesInRow, "gdk_pixbuf_get_rowstride");
        find(channels, "gdk_pixbuf_get_n_channels");
        find(data, "gdk_pixbuf_read_pixels");
        find(connect, "g_signal_connect_data");
        find(release, "g_object_unref");
        find(freeError, "g_error_free");
    }

    Loader* (*newLoader)();
    int (*write)(Loader*, const std::uint8_t* bytes, std::size_t count, GError**);
    int (*close)(Loader*, GError**);
    void (*setSize)(Loader*, int width, int height);
    Pixels* (*pixels)(Loader*);
    int (*width)(const Pixels*);
    int (*height)(const Pixels*);
    int (*bytesInRow)(const Pixels*);
    int (*channels)(const Pixels*);
    const std::uint8_t* (*data)(const Pixels*);
    unsigned long (*connect)(Loader*, const char* signal, SizePrepared, void* data,
                             void* destroyData, int flags);
    void (*release)(void*);
    void (*freeError)(GError*);
};

// The exception must not pass through the library.
struct SizeCheck {
    const Library& library;
    FunctionRef<void(int, int)> check;
    std::exception_ptr refusal;

    static void onSize(Loader* loader, int width, int height, void* data) {
        auto& self = *static_cast<SizeCheck*>(data);
        try {
            self.check(width, height);
        } catch (...) {
            self.refusal = std::current_exception();
            self.library.setSize(loader, 0, 0);  // ends the decoding
        }
    }
};

}  // namespace

Picture readPicture(ByteView file, FunctionRef<void(int, int)> checkSize) {
    static const Library library;
    const std::unique_ptr<Loader, void (*)(void*)> loader(library.newLoader(), library.release);
    SizeCheck size{library, checkSize, nullptr};
    library.connect(loader.get(), "size-prepared", SizeCheck::onSize, &size, nullptr, 0);

    // A loader that was not closed complains when it goes. The first failure tells most.
    GError* error = nullptr;
    const bool written = library.write(loader.get(), file.data(), file.size(), &error);
    const bool closed = library.close(loader.get(), written ? &error : nullptr);
    const std::unique_ptr<GError, void (*)(GError*)> failure(error, library.freeError);
    if (size.refusal) std::rethrow_exception(size.refusal);
    const Pixels* pixels = written && closed ? library.pixels(loader.get()) : nullptr;
    if (!pixels) throw std::runtime_error(failure ? failure->message : "not a picture");

    Picture picture(library.width(pixels), library.height(pixels));
    const int channels = library.channels(pixels), bytesInRow = library.bytesInRow(pixels);
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) {
            const std::uint8_t* dot =
                library.data(pixels) + std::ptrdiff_t(y) * bytesInRow + x * channels;
            const bool opaque = channels < 4 || dot[3] == 0xFF;
            if (opaque && dot[0] == 0 && dot[1] == 0 && dot[2] == 0) picture.Blacken(x, y);
        }
    return picture;
}

}  // namespace talvex
