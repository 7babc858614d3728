#pragma once

namespace ui {

// Reads the system's fonts and the picture catalogues on threads, while the main thread starts the rest.
// Stands in main, soon after the application object. Without it both are read when first needed.
class ReadAhead {
public:
    ReadAhead();
    ~ReadAhead();  // waits for the threads
    ReadAhead(const ReadAhead&) = delete;
};

// To be called before a font is used for the first time.
void awaitFonts();

}  // namespace ui
