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
        {"ends in token=", "ends in token=" + x},
        {"url=a%3Furl%3Db%253FX-Tavu-Token%253Dabc%2526c%253Dd%26e",
         "url=a%3Furl%3Db%253FX-Tavu-Token%253D" + x + "%2526c%253Dd%26e"},
        {"/proxy?url=a&password=b&cookies=c%3Dd%26e%3B%20f&g=1",
         "/proxy?url=a&password=" + x + "&cookies=" + x + "&g=1"},
        {"<Command queryToken=\"abc\" queryKey=\"1\"/>", "<Command queryToken=\"" + x + "\" queryKey=\"1\"/>"},
        {"[Lock] - token: 5", "[Lock] - token: 5"},
    };
    for (const auto& [text, masked] : texts) EXPECT_EQ(Obscure(text), masked);
}
