#include <Net/Tracing/SensitiveLogDataObfuscator.h>

#include <gtest/gtest.h>

using TavuNet::SensitiveLogDataObfuscator::Obscure;

TEST(SensitiveLogDataObfuscator, MasksTheWholeTokenAndNothingElse) {
    const std::string x(20, 'x');
    const std::vector<std::pair<std::string, std::string>> texts{
        {"Nothing to hide", "Nothing to hide"},
        {"http://attic/?X-Tavu-Token=abcdefghij0123456789&type=1", "http://attic/?X-Tavu-Token=" + x + "&type=1"},
        {"/?X-Tavu-Token=transient-0123456789-0123456789-0123 OK", "/?X-Tavu-Token=" + x + " OK"},
        {"/?X-Tavu-Token=short&a=1 and /?X-Tavu-Token=b", "/?X-Tavu-Token=" + x + "&a=1 and /?X-Tavu-Token=" + x},
        {"url=%2Fa%3FX-Tavu-Token%3Dabc%26type%3D1&b=2", "url=%2Fa%3FX-Tavu-Token%3D" + x + "%26type%3D1&b=2"},
        {"X-Tavu-Token: abcde", "X-Tavu-Token: " + x},
        {"X-Tavu-Token: a, Accept: b", "X-Tavu-Token: " + x + ", Accept: b"},
        {"<a href=\"/?X-Tavu-Token=abc\">", "<a href=\"/?X-Tavu-Token=" + x + "\">"},
        {"X-Tavu-Token=\"abc\"", "X-Tavu-Token=\"" + x + "\""},
        {"ends in Token: ", "ends in Token: " + x},
    };
    for (const auto& [text, masked] : texts) EXPECT_EQ(Obscure(text), masked);
}
