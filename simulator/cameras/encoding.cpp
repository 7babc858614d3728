/*
 * Fetches the H.264 encoders from their module and ends the program without them.
 */
#include "simulator/cameras/encoding.h"

#include "platform/modules.h"

namespace simulator {

VideoEncoders& videoEncoders()
{
    auto* encoders = platform::module<VideoEncoders>("encoder");
    if (!encoders)
        qFatal("The cameras have no H.264 encoder");
    return *encoders;
}

}  // namespace simulator
