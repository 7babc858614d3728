#include "devices/base/krcommoncontroller.h"
#include "support/application.h"

using namespace devices;

namespace {

struct GenericPage : ApplicationTest {
    // Any device can be worked with it.
    void open(const QString& name)
    {
        shown = device(name);
        openPage("KRCommonController", shown);
        wait(500ms);
    }
    QString path(int dpId) const { return QString("%1/%2/%3").arg(shown->appId, shown->epId()).arg(dpId); }
    template <class Control>
    Control& control(int dpId, const QString& key)
    {
        const auto* card = page<KRCommonController>().getDpViewForPointPath(path(dpId));
        if (!card || !card->controlFor(key))
            throw std::runtime_error("no control for " + key.toStdString());
        return dynamic_cast<Control&>(*card->controlFor(key));
    }
    void tell(const QString& path, const QString& command)
    {
        page<KRCommonController>().didReceiveNotifyMessageAtPointPath(path, 1, command, {});
    }
    void choose(ui::KRCombox& box, const QString& level)
    {
        tap(box);
        picture("generic page with an open list");
        tap(level);
    }

    Device shown;
};

}  // namespace

TEST_F(GenericPage, OpensForATypeWithoutAPageAndLeavesReadingsAlone)
{
    startAtHome();
    shown = device("阳台气象站");
    openDevice<KRCommonController>("阳台气象站");
    EXPECT_TRUE(shows("阳台气象站"));
    EXPECT_EQ(all<KRDPView>().size(), 5);
    EXPECT_EQ(control<KRSlider>(4, "co2").value(), 620);
    picture("generic page of readings");

    change("阳台气象站", 1, {{"temp", 31}});  // the hub writes its ids in capitals
    EXPECT_TRUE(reads("31"));
    auto& slider = control<KRSlider>(1, "temp");
    const QPointF thumb = slider.toWindow().map(slider.thumbRect().center());
    screen.drag(thumb, thumb - QPointF(60, 0));
    tap(control<KRTrigger>(5, "calibrate"));
    settle();
    EXPECT_EQ(slider.value(), 31);
    EXPECT_EQ(timesAsked("publish"), 0);

    tell(path(12), R"({"temp":5})");
    tell(shown->appId + "/00124b0000000001/1", R"({"temp":5})");
    tell(path(1), "5");
    EXPECT_EQ(slider.value(), 31);
    tapBack();
    EXPECT_EQ(pageName(), "KRMainVC");
}

TEST_F(GenericPage, WorksSwitchesSlidersAndLevelsThroughTheCloud)
{
    const QString name = "空气净化器";
    startAtHome();
    home.call("fault", {{"path", "/datapoint/get_info"}, {"delay", 200}, {"times", 1}});
    open(name);
    const auto top = [&](int dpId) {
        return page<KRCommonController>().getDpViewForPointPath(path(dpId))->frame().top();
    };
    EXPECT_TRUE(top(1) == 0 && top(1) < top(2) && top(2) < top(3) && top(3) < top(4))
        << "in the order of the list, not of the answers";
    picture("generic page");
    ASSERT_TRUE(control<KRSwitch>(1, "power").isOn());
    tap(control<KRSwitch>(1, "power"));
    EXPECT_TRUE(becomes(name, 1, {{"power", false}}));

    auto& slider = control<KRSlider>(3, "fanspeed");
    const QPointF thumb = slider.toWindow().map(slider.thumbRect().center());
    screen.press(thumb);
    screen.moveTo(thumb + QPointF(30, 0));
    screen.moveTo(thumb + QPointF(200, 0));
    settle();
    EXPECT_EQ(valueOf(name, 3)["fanspeed"], 2);
    screen.release();
    EXPECT_TRUE(becomes(name, 3, {{"fanspeed", 5}}));

    // A level goes back in the form in which it came.
    auto& box = control<ui::KRCombox>(2, "mode");
    choose(box, "sleep");
    EXPECT_TRUE(becomes(name, 2, {{"mode", "sleep"}}));
    change(name, 2, {{"mode", 1}});
    ASSERT_TRUE(sees([&] { return box.levelIndex() == 1; }));
    choose(box, "sleep");
    EXPECT_TRUE(becomes(name, 2, {{"mode", 2}}));
    tell(path(2), R"({"mode":"turbo"})");
    EXPECT_EQ(box.levelIndex(), 2);
    EXPECT_TRUE(home.call("commands", {{"hub", otherHub}}).toArray().isEmpty());

    setOnline(name, false);
    ASSERT_TRUE(control<KRSwitch>(4, "anion").isOn());
    tap(control<KRSwitch>(4, "anion"));
    EXPECT_TRUE(toasted("设备不在线"));
    EXPECT_TRUE(control<KRSwitch>(4, "anion").isOn());
}

TEST_F(GenericPage, SendsTextsAndTriggers)
{
    const QString name = "厨房开关";
    const auto info = R"({"dp_type": "obj", "dp_mode": "rw", "dp_schema": {"fields":
        {"ring": {"type": "trigger"}, "word": {"type": "string"}, "note": {"type": "string"}}}})";
    home.call("fault", {{"path", "/datapoint/get_info"}, {"status", 200}, {"body", info}});
    open(name);
    home.call("requests");
    fill(control<KRTextField>(1, "word"), "");
    screen.key(Qt::Key_Return);
    settle();
    EXPECT_FALSE(screen.window().firstResponder());
    EXPECT_EQ(timesAsked("publish"), 0);
    fill(control<KRTextField>(1, "word"), R"(a"b)");
    tell(path(1), R"({"word":"c"})");  // doesn't replace what is being typed
    wait(0ms);
    screen.key(Qt::Key_Return);
    EXPECT_TRUE(becomes(name, 1, {{"word", R"(a"b)"}}));
    tap(control<KRTrigger>(1, "ring"));
    EXPECT_TRUE(becomes(name, 1, {{"ring", ""}}));
    picture("generic page with a text");

    // A refused text is taken back, but not what was typed beside it or in its place.
    const auto& word = control<KRTextField>(1, "word");
    const auto& note = control<KRTextField>(1, "note");
    home.call("fault", {{"path", "/publish"}, {"status", 500}});
    fill(note, "beside");
    fill(word, "refused");
    screen.key(Qt::Key_Return);
    EXPECT_TRUE(toasted("操作失败"));
    EXPECT_EQ(word.text() + ' ' + note.text(), R"(a"b beside)");
    home.call("fault", {{"path", "/publish"}, {"status", 500}, {"hold", true}});
    timesAsked("");
    fill(word, "refused");
    screen.key(Qt::Key_Return);
    EXPECT_TRUE(until([&] { return timesAsked("/publish") == 1; }));
    fill(word, "again");
    fill(note, "more");
    home.call("fault", {{"path", "/publish"}});
    EXPECT_TRUE(toasted("操作失败"));
    EXPECT_EQ(word.text() + ' ' + note.text(), "again more");
}

TEST_F(GenericPage, SaysWhatItCannotRead)
{
    startAtHome();
    home.call("fault", {{"path", "/endpoint/list_dp"}, {"status", 500}, {"times", 1}});
    open("场景面板");
    EXPECT_TRUE(toasted("获取信息失败"));
    tapBack();

    home.call("fault", {{"path", "/datapoint/get_info"}, {"status", 500}, {"times", 1}});
    open("场景面板");
    EXPECT_EQ(toasts().size(), 1);
    ASSERT_EQ(all<KRDPView>().size(), 1) << "the other covers nothing";
    EXPECT_EQ(all<KRDPView>()[0]->frame().top(), 0);
}

TEST_F(GenericPage, ShowsWhatIsReportedBeforeItCanBeDescribed)
{
    startAtHome();
    home.call("fault", {{"path", "/datapoint/get_info"}, {"status", 502}});
    open("场景面板");
    change("场景面板", 1, {{"sw", true}});
    EXPECT_TRUE(becomes("场景面板", 1, {{"sw", true}}));
    settle();
    home.call("fault", {{"path", "/datapoint/get_info"}});
    wait(10s);
    EXPECT_TRUE(sees([&] { return all<KRDPView>().size() == 2 && control<KRSwitch>(1, "sw").isOn(); }));
}

TEST_F(GenericPage, SaysAtOnceThatItsDeviceIsOffLine)
{
    startAtHome();
    device("场景面板");
    setOnline("场景面板", false);
    home.call("fault", {{"path", "/endpoint/list_dp"}, {"delay", 200}, {"times", 1}});
    home.call("fault", {{"path", "/datapoint/get_info"}, {"point", 2}, {"status", 500}, {"times", 1}});
    open("场景面板");
    EXPECT_TRUE(reads("离线"));
    EXPECT_TRUE(sees([&] { return all<KRDPView>().size() == 2; }))
        << "though the list came after that, and a description only when it was asked for again";
    setOnline("场景面板", true);
    wait(65s);
    EXPECT_TRUE(sees([&] { return !shows("离线") && !shows("状态未知"); }));
}

TEST_F(GenericPage, NumbersADataPointWithoutASchema)
{
    startAtHome();
    const auto raw = R"({"dp_type": "raw", "dp_mode": "rw"})";
    home.call("fault", {{"path", "/datapoint/get_info"}, {"status", 200}, {"body", raw}, {"times", 1}});
    open("场景面板");
    ASSERT_EQ(all<KRDPView>().size(), 2);
    EXPECT_TRUE(shows("1") && shows("2"));
    picture("generic page with a bare number");
}
