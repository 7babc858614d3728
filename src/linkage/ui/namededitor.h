#pragma once

#include "linkage/newhubs.h"
#include "linkage/rules.h"
#include "ui/kit/textfield.h"
#include "ui/pages/krnavigationcontroller.h"
#include "ui/widgets/loadingview.h"

namespace linkage {

// Base of the editors of linkages and scenes: the name stands in the bar, whose right button saves. A stored
// record can be changed and saved only once all of it has been read.
class NamedEditorVC : public ui::KRNavigationController {
public:
    void touchesBegan(ui::Touch&) override { view()->endEditing(); }

    // A save has ended after the page was left, so that what lists the records has to read them again.
    platform::Task savedLate;

protected:
    void setUpEditor(const QString& saveTitle);
    ui::TextField& titleField() { return *titleField_; }

    // For a stored record: reads the end points, and then has readRecord() read it. A failure is said.
    void load(bool coversPage);
    virtual void readRecord(Finished done) = 0;
    // False when a hub couldn't be read: the data cache may lack its end points.
    bool areDevicesKnown_ = true;
    // Whether the record has devices at other hubs than the lists at hand. An earlier list can't tell which
    // is right, nor can that of a hub that a device has left.
    template <class Record>
    static bool mayNameWrongHubs(Record record)
    {
        return replaceHubs(record, hubsAtHand());
    }

    // To be asked before each change. If it says no, it has told the user, and tries a failed load again.
    bool mayChange();
    // The same before a save, of which there is one at a time. A name that is too long has been cut then.
    bool maySave();
    ui::SingleWait saving_;
    // For the end of each save.
    void tellIfLeft();

private:
    enum class Record { AtHand, Loading, Failed };

    void loaded(bool ok, const cloud::Answer& answer);
    static NewHubs hubsAtHand();

    std::shared_ptr<ui::TextField> titleField_;
    Record record_ = Record::AtHand;
    bool coversPage_ = false;
};

}  // namespace linkage
