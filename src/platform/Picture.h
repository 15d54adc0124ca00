// A picture as a thermal printer needs it, black dots on white paper, and reading one from a file
// of any format that gdk-pixbuf knows. That library is loaded with the first picture: a till
// without it loses only pictures.
#pragma once

#include <vector>

#include "platform/Bytes.h"
#include "platform/FunctionRef.h"

namespace talvex {

class Picture {
  public:
    Picture(int width, int height)
        : width_(width), height_(height), dots_(std::size_t(width) * height) {}

    int Width() const { return width_; }
    int Height() const { return height_; }
    bool IsBlack(int x, int y) const { return dots_[place(x, y)]; }
    void Blacken(int x, int y) { dots_[place(x, y)] = true; }

  private:
    std::size_t place(int x, int y) const { return std::size_t(y) * width_ + x; }

    int width_, height_;
    std::vector<bool> dots_;
};

// Black is only what is wholly black: any other colour and whatever shines through stay white.
// `checkSize` is called before any dot is decoded, and refuses a picture by throwing.
Picture readPicture(ByteView file, FunctionRef<void(int width, int height)> checkSize);

}  // namespace talvex
