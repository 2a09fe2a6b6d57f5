/*
 * Checks that starting the script host and creating its security object turns an older settings
 * file in the plug-in folder into one in the Windows folder, and that the older file is then gone.
 */
#include "player/host/scripting/script_modlets.h"
#include "tests/modlets/modlet_fixture.h"

using namespace player;

namespace {

TEST_F(ModletTest, OlderTrustSettingsAreTakenOver) {
    // copy_file makes no folders, so these come first. The plug-in lies two levels down and must
    // be in place before Start.
    std::filesystem::create_directories(drives_.Host("d/MODLETS/A/B"));
    std::filesystem::copy_file(BuiltFile("Hestrow"), drives_.Host("d/MODLETS/A/B/Hestrow.k16"));
    ASSERT_TRUE(
        WriteText("D:\\MODLETS\\PREFS.INI", "VERSION 2\nWarnTrusted = ON\nTrustedSite = b\nTrustedSite = A"));
    ASSERT_EQ(Start(), ZelError::kOk);
    ScriptModletHostInit(*session_);
    ScriptModletNewObject("SecurityInstaller", {});
    ScriptModletHostShutdown();
    EXPECT_EQ(TextOf("C:\\WINDOWS\\TSTHNDL.INI"),
              "# Security settings:\r\nVERSION 2\r\nSecurity = TrustOnlyListed\r\nWarnNonTrusted = ON\r\n"
              "WarnTrusted = OFF\r\nTrustedSite = A\r\nTrustedSite = b\r\n");
    EXPECT_FALSE(std::filesystem::exists(drives_.Host("d/MODLETS/PREFS.INI")));
}

}  // namespace
