/*
 * Checks what the app learns from the system about battery, heat, memory, starting at log-in and
 * the way to the internet. Nearly all tests lay out small text files in a temporary folder, in the
 * form of the kernel's or the desktop's own, and point the class at it, so the results do not
 * depend on the computer. Files are changed between questions to the same object, which therefore
 * has to read them again each time. One test reads the real memory figures and can only check
 * their rough size.
 */
#include "base/Files.h"
#include "platform/linux/LinuxLoginItem.h"
#include "platform/linux/LinuxMemory.h"
#include "platform/linux/LinuxNetworkRoute.h"
#include "platform/linux/LinuxPower.h"
#include "platform/linux/LinuxSystemInfo.h"
#include "support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/mman.h>

namespace orvane {

TEST(SensorsTest, FindsTheComputersBatteryAndNotTheMouses) {
    TemporaryFolder folder;
    auto write = [&](const char* name, const char* value) { Files::write(folder.path(name), value); };
    LinuxPower power(folder.path());
    write("AC/type", "Mains\n");
    write("A-mouse/type", "Battery\n");
    // This scope marks a battery that feeds a device and not the computer. Its name sorts before
    // BAT0, so taking the first battery found would give the wrong one.
    write("A-mouse/scope", "Device\n");
    EXPECT_FALSE(power.battery());

    write("BAT0/type", "Battery\n");
    write("BAT0/status", "Charging\n");
    write("BAT0/capacity", "41\n");
    // Without charge files the percentage serves as the charge, out of 100.
    EXPECT_EQ(power.battery(), (Battery{.charge = 41, .full = 100, .charging = true}));
    write("BAT0/status", "Full\n");
    EXPECT_TRUE(power.battery()->charging) << "plugged in";
    write("BAT0/status", "Discharging\n");
    EXPECT_FALSE(power.battery()->charging);
    write("BAT0/charge_now", "2500000\n");
    write("BAT0/charge_full", "5000000\n");
    // The charge files now win over the capacity, which still says 41 although the charge is half
    // of the full one.
    EXPECT_EQ(power.battery(), (Battery{.charge = 2500000, .full = 5000000}));

    write("BAT1/type", "Battery\n");
    write("BAT1/status", "Full\n");
    write("BAT1/charge_now", "3000000\n");
    write("BAT1/charge_full", "3000000\n");
    // Charges are added up: 2,500,000 and 3,000,000 of 5,000,000 and 3,000,000. A full battery
    // alone counts as charging, but not while another one discharges.
    EXPECT_EQ(power.battery(), (Battery{.charge = 5500000, .full = 8000000})) << "the other one drains";
}

TEST(SensorsTest, TellsHowHotItIsByTheKernelsOwnLimits) {
    TemporaryFolder folder;
    LinuxSystemInfo system(folder.path());
    using State = SystemInfo::ThermalState;
    EXPECT_EQ(system.thermalState(), State::unknown);
    auto write = [&](const char* name, const char* value) {
        Files::write(folder.path("thermal_zone0/") + name, value);
    };
    // Temperatures are in thousandths of a degree. The critical limit comes first, so the limits
    // must be told apart by their type and not by their number.
    write("trip_point_0_type", "critical\n");
    write("trip_point_0_temp", "105000\n");
    write("trip_point_1_type", "passive\n");
    write("trip_point_1_temp", "90000\n");
    write("temp", "45000\n");
    EXPECT_EQ(system.thermalState(), State::nominal);
    write("temp", "91000\n");
    // 91 degrees lie above the passive limit of 90 and below the critical one of 105.
    EXPECT_EQ(system.thermalState(), State::fair);
    write("temp", "106000\n");
    EXPECT_EQ(system.thermalState(), State::critical);
}

TEST(SensorsTest, TellsOfShortMemoryAlsoWhereTheKernelWakesNobody) {
    // A file that can be opened but not written to, as the kernel's own is to people.
    Descriptor file(::memfd_create("pressure", MFD_ALLOW_SEALING));
    QByteArray text = "some avg10=45.00 avg60=0.00\nfull avg10=12.00 avg60=0.00\n";
    ASSERT_EQ(::write(file.fd, text.data(), size_t(text.size())), text.size());
    // From here on writing fails, even through a descriptor opened for it. A program asks the
    // kernel to wake it by writing to the pressure file, so that way is closed and the clock has
    // to drive the checks.
    ASSERT_EQ(::fcntl(file.fd, F_ADD_SEALS, F_SEAL_WRITE), 0);

    TemporaryFolder folder;
    auto left = [&](const char* kilobytes) {
        Files::write(folder.path("meminfo"),
                     QByteArray("MemTotal: 24000000 kB\nMemAvailable: ") + kilobytes + " kB\n");
    };
    // About 8 percent of the 24,000,000 kB are left; the 19,000,000 further down are 79 percent.
    left("2000000");
    ManualClock clock;
    LinuxMemory memory(clock, "/proc/self/fd/" + QString::number(file.fd), folder.path("meminfo"));
    int warnings = 0;
    auto watching =
        memory.pressed.connect([&](Memory::Pressure now) { warnings += now == Memory::Pressure::warning; });
    clock.advance(67s);
    EXPECT_EQ(warnings, 2) << "again while it lasts";
    left("19000000");
    clock.advance(67s);
    // The pressure text has not changed, so it is the available memory that keeps the count at 2.
    EXPECT_EQ(warnings, 2) << "programs wait, but not for want of memory";
}

TEST(SensorsTest, ReadsThisComputersMemory) {
    ManualClock clock;
    LinuxMemory memory(clock);
    EXPECT_GT(memory.physicalBytes(), 1 << 30);
    EXPECT_GT(memory.availableBytes(), 0);
    EXPECT_LT(memory.availableBytes(), memory.physicalBytes());
    EXPECT_GT(memory.footprintBytes(), 1 << 20);
}

TEST(SensorsTest, StartsAtLogInUntilSomebodySwitchesItOff) {
    TemporaryFolder folder;
    LinuxLoginItem item("/bin/ls", folder.path());
    EXPECT_EQ(item.status(), LoginItem::Status::off);
    item.set(true);
    EXPECT_EQ(item.status(), LoginItem::Status::on);
    // The line that switches an autostart entry off while its file stays, so the status has to
    // come from the contents.
    Files::appendLine(folder.path("orvane.desktop"), "Hidden=true");
    EXPECT_EQ(item.status(), LoginItem::Status::off);
    item.set(true);
    item.set(false);
    EXPECT_EQ(item.status(), LoginItem::Status::off);
    // The program is looked for as well, not only the entry.
    EXPECT_EQ(LinuxLoginItem("/no/such/program", folder.path()).status(), LoginItem::Status::notFound);
}

TEST(SensorsTest, FindsTheKernelsWayToTheInternet) {
    TemporaryFolder folder;
    EXPECT_FALSE(LinuxNetworkRoute::hasDefaultRoute(folder.path()));
    // An IPv6 address in the kernel's table is 32 hexadecimal digits; ZERO in the lines below is
    // replaced by this.
    const std::string zero(32, '0');
    const QByteArray head = "Iface Destination Gateway Flags RefCnt Use Metric Mask MTU Window IRTT\n";
    struct Case {
        const char* table;
        QByteArray line;
        bool isWay;
    };
    // A default route needs an all-zero destination and the lowest flag bit, which says that the
    // route is up. The second line has the bit but leads to one network; the third has the zeros,
    // but its flags 0200 lack the bit. The IPv6 lines repeat the three cases.
    const Case cases[] = {
        {"route", "eth0\t00000000\t010200C0\t0003\t0\t0\t100\t00000000\t0\t0\t0 \n", true},
        {"route", "eth0\t000200C0\t00000000\t0001\t0\t0\t0\t00FFFFFF\t0\t0\t0 \n", false},
        {"route", "*\t00000000\t00000000\t0200\t0\t0\t0\t00000000\t0\t0\t0 \n", false},
        {"ipv6_route", "ZERO 00 ZERO 00 fd000000000000000000000000000001 400 2 0 00000003 eth0\n", true},
        {"ipv6_route", "fe800000000000000000000000000000 40 ZERO 00 ZERO 100 2 0 00000001 eth0\n", false},
        {"ipv6_route", "ZERO 00 ZERO 00 ZERO ffffffff 1 0 00200200 lo\n", false},
    };
    // A copy, because filling in the zeros changes the line. Each case gets its own folder, so no
    // earlier table can answer for it.
    for (auto one : cases) {
        TemporaryFolder tables;
        Files::write(tables.path(one.table), head + one.line.replace("ZERO", zero.c_str()));
        EXPECT_EQ(LinuxNetworkRoute::hasDefaultRoute(tables.path()), one.isWay) << one.line.constData();
    }
}

} // namespace orvane
