#pragma once

#include <Object.h>
#include <Stream.h>

#include <cstdint>
#include <memory>

/// Unpacks a JPEG picture to the bytes that the PDF library gives for it. The library reads the file byte for byte,
/// which takes several times as long.
class JpegPicture {
public:
    /// Null where the stream is no JPEG or damaged: the library then unpacks it. The stream must outlive the result.
    static std::unique_ptr<JpegPicture> Open(Stream& stream);
    virtual ~JpegPicture() = default;
    /// Returns how many there were; fewer only at the end.
    virtual size_t Read(uint8_t* to, size_t count) = 0;
    /// Bytes that were read are sound up to this count. What follows is made up, since the packed data ended early.
    virtual size_t SoundBytes() const = 0;
};
