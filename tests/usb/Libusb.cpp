// What dfu-util finds in place of the system's libusb: a bus whose devices are folders, so that a
// test sees every byte that the program writes. emulator/Firmware.h tells what lies in them.

#include <libusb-1.0/libusb.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

namespace fs = std::filesystem;

// One device, in the only state that matters here: waiting for firmware.
struct libusb_device {
    fs::path folder;  // "1-2" is port 2 of bus 1
    // The device list holds one reference and each open handle another; libusb_unref_device
    // deletes the device when the last one goes.
    int references = 0;

    int bus() const { return std::stoi(folder.filename()); }
    // This skips exactly two characters, so the bus must have a single digit: "1-12" is port 12.
    int port() const { return std::stoi(folder.filename().string().substr(2)); }
    bool isThere() const { return fs::exists(folder / "waits"); }
    int number(const char* file) const {  // 0 when there is none
        int value = 0;
        std::ifstream(folder / file) >> value;
        return value;
    }
};

struct libusb_device_handle {
    libusb_device* device;
};

namespace {

enum Request { Download = 1, GetStatus = 3, ClearStatus = 4, GetState = 5, Abort = 6 };
enum State {
    Idle = 2,
    DownloadSync = 3,
    DownloadIdle = 5,
    ManifestSync = 6,
    Manifest = 7,
    Error = 10
};

// These belong to the process, not to a device: a run starts idle with no blocks and is meant for
// one device. What must outlast a run, such as the count in "breaks", lies in the folder.
int state = Idle, status = 0, blocks = 0;

// Everything is written: the register restarts with it.
void restart(libusb_device& device) {
    fs::remove(device.folder / "waits");
    std::ofstream(device.folder / "restarted");
}

int takeBlock(libusb_device& device, const unsigned char* data, int length) {
    // The wait comes before the block is looked at, so nothing of it is stored while the program
    // is held up here.
    if (device.number("hangs")) std::this_thread::sleep_for(std::chrono::hours(1));
    if (length == 0) {
        // A download of no bytes ends the firmware. With "vanishes" the device restarts at once
        // and the next request gets LIBUSB_ERROR_NO_DEVICE; otherwise the restart waits for
        // tellStatus. A refusal wins over vanishing.
        state = ManifestSync;
        if (!device.number("refuses") && device.number("vanishes")) restart(device);
        return 0;
    }
    // The first block of a run empties the memory and later ones are appended, so a new attempt
    // keeps no bytes of a broken one.
    std::ofstream memory(device.folder / "memory",
                         std::ios::binary | (blocks == 0 ? std::ios::trunc : std::ios::app));
    // The attempts that break off, each after its first block.
    const int broken = device.number("breaks");
    // With 2 in "breaks", two runs that give up at the error end at their second block, and the
    // third run gets through. The failing block is neither stored nor counted.
    if (blocks > 0 && broken > 0) {
        std::ofstream(device.folder / "breaks") << broken - 1;
        return LIBUSB_ERROR_PIPE;
    }
    ++blocks;
    memory.write(reinterpret_cast<const char*>(data), length);
    state = DownloadSync;
    return length;
}

int tellStatus(libusb_device& device, unsigned char* answer) {
    // Being asked is what moves the state on: DownloadSync becomes DownloadIdle here, and
    // ManifestSync below ends in Idle or Error.
    if (state == DownloadSync) state = DownloadIdle;
    if (state == ManifestSync) {
        // The number in "refuses" is itself the status that is reported. Anything but 0 leads to
        // Error and leaves "waits" in place.
        status = device.number("refuses");
        state = status ? Error : Idle;
        if (!status) restart(device);
    }
    // The three zeros behind the status are the poll timeout: the program need not wait before its
    // next request.
    const unsigned char bytes[] = {static_cast<unsigned char>(status), 0, 0, 0,
                                   static_cast<unsigned char>(state),  0};
    std::copy(std::begin(bytes), std::end(bytes), answer);
    return sizeof bytes;
}

}  // namespace

extern "C" {

int libusb_init(libusb_context** context) {
    *context = nullptr;
    return 0;
}
void libusb_exit(libusb_context*) {}
int libusb_set_option(libusb_context*, libusb_option, ...) { return 0; }
const libusb_version* libusb_get_version() {
    static const libusb_version version = {1, 0, 26, 0, "", ""};
    return &version;
}
// This knows just the two codes that the functions here return; a third would be called
// LIBUSB_ERROR_PIPE.
const char* libusb_error_name(int code) {
    return code == LIBUSB_ERROR_NO_DEVICE ? "LIBUSB_ERROR_NO_DEVICE" : "LIBUSB_ERROR_PIPE";
}

ssize_t libusb_get_device_list(libusb_context*, libusb_device*** list) {
    std::vector<fs::path> folders;
    const char* bus = std::getenv("TALVEX_TEST_USB");
    if (bus && fs::exists(bus))
        for (const auto& entry : fs::directory_iterator(bus))
            if (fs::exists(entry.path() / "waits")) folders.push_back(entry.path());
    // A directory is listed in no certain order; sorting makes the list the same each time. It
    // goes by text, so "1-10" comes before "1-2".
    std::sort(folders.begin(), folders.end());
    *list = new libusb_device* [folders.size() + 1] {};
    // The array has one element more than there are folders. It stays null, and
    // libusb_free_device_list stops at it.
    for (std::size_t i = 0; i < folders.size(); ++i) (*list)[i] = new libusb_device{folders[i], 1};
    return static_cast<ssize_t>(folders.size());
}
void libusb_free_device_list(libusb_device** list, int unreference) {
    // With unreference 0 only the array goes, and the devices stay with whoever took over their
    // references.
    for (libusb_device** device = list; unreference && *device; ++device)
        libusb_unref_device(*device);
    delete[] list;
}
libusb_device* libusb_ref_device(libusb_device* device) {
    ++device->references;
    return device;
}
void libusb_unref_device(libusb_device* device) {
    if (--device->references == 0) delete device;
}

std::uint8_t libusb_get_bus_number(libusb_device* device) { return device->bus(); }
std::uint8_t libusb_get_device_address(libusb_device* device) { return device->port() + 10; }
int libusb_get_port_numbers(libusb_device* device, std::uint8_t* ports, int) {
    // One port means that no hub lies between: bus 1 and port 2 give the folder's name "1-2"
    // again.
    ports[0] = device->port();
    return 1;
}

int libusb_get_device_descriptor(libusb_device* device, libusb_device_descriptor* descriptor) {
    *descriptor = {};
    descriptor->bLength = LIBUSB_DT_DEVICE_SIZE;
    descriptor->bDescriptorType = LIBUSB_DT_DEVICE;
    descriptor->idVendor = 0x0483;
    descriptor->idProduct = 0xDF11;
    descriptor->bcdDevice = 0x2200;
    descriptor->bNumConfigurations = 1;
    // The descriptor is filled in either way; the result tells whether the device still waits.
    return device->isThere() ? 0 : LIBUSB_ERROR_NO_DEVICE;
}

int libusb_get_config_descriptor(libusb_device*, std::uint8_t, libusb_config_descriptor** result) {
    // What DFU adds: downloads allowed, works on afterwards, blocks of 1024 bytes, version 1.1.
    static const unsigned char functional[] = {9, 0x21, 0x05, 0xFF, 0, 0x00, 0x04, 0x10, 0x01};
    // The result points to this after the return, so it is static, and
    // libusb_free_config_descriptor has nothing to free.
    static libusb_interface_descriptor setting = {};
    setting.bLength = LIBUSB_DT_INTERFACE_SIZE;
    setting.bDescriptorType = LIBUSB_DT_INTERFACE;
    setting.bInterfaceClass = 0xFE;
    setting.bInterfaceSubClass = 1;
    setting.bInterfaceProtocol = 2;
    setting.extra = functional;
    setting.extra_length = sizeof functional;
    static const libusb_interface interface = {&setting, 1};
    static libusb_config_descriptor configuration = {};
    configuration.bLength = LIBUSB_DT_CONFIG_SIZE;
    configuration.bDescriptorType = LIBUSB_DT_CONFIG;
    configuration.bNumInterfaces = 1;
    configuration.bConfigurationValue = 1;
    configuration.interface = &interface;
    *result = &configuration;
    return 0;
}
void libusb_free_config_descriptor(libusb_config_descriptor*) {}

int libusb_open(libusb_device* device, libusb_device_handle** handle) {
    *handle = new libusb_device_handle{libusb_ref_device(device)};
    return 0;
}
void libusb_close(libusb_device_handle* handle) {
    // This comes before the handle is deleted, because the device is read from it. It may be the
    // last reference if the list is already freed.
    libusb_unref_device(handle->device);
    delete handle;
}
int libusb_claim_interface(libusb_device_handle*, int) { return 0; }
int libusb_release_interface(libusb_device_handle*, int) { return 0; }
int libusb_set_interface_alt_setting(libusb_device_handle*, int, int) { return 0; }
int libusb_reset_device(libusb_device_handle*) { return 0; }

// The unnamed parameters are ignored, among them the block number: blocks are stored in the order
// in which they arrive.
int libusb_control_transfer(libusb_device_handle* handle, std::uint8_t type, std::uint8_t request,
                            std::uint16_t, std::uint16_t, unsigned char* data, std::uint16_t length,
                            unsigned) {
    libusb_device& device = *handle->device;
    // Once tellStatus has restarted the device, "waits" is gone, but the state is Idle and blocks
    // were counted, so closing requests still get answers. After a restart by "vanishes" the state
    // is ManifestSync, and they fail.
    if (!device.isThere() && !(state == Idle && blocks > 0)) return LIBUSB_ERROR_NO_DEVICE;
    // The mask drops direction and recipient: 0x21 and 0xA1 both leave 0x20, the class type.
    const bool isClass = (type & 0x60) == LIBUSB_REQUEST_TYPE_CLASS;
    if (!isClass) return LIBUSB_ERROR_PIPE;  // it has no names
    switch (request) {
        case Download:
            return takeBlock(device, data, length);
        case GetStatus:
            return tellStatus(device, data);
        case GetState:
            *data = static_cast<unsigned char>(state);
            return 1;
        case ClearStatus:
        case Abort:
            state = Idle, status = 0;
            return 0;
        default:
            return LIBUSB_ERROR_PIPE;
    }
}

}  // extern "C"
