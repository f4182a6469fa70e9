#include "utility/error_code.h"

#include "utility/error_text.h"
#include "utility/exception_msg.h"
#include "utility/text_buffer.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

namespace {
thread_local bool memory_is_out = false;
}

void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    return memory_is_out ? nullptr : std::malloc(size > 0 ? size : 1);
}
void* operator new(std::size_t size)
{
    void* memory = operator new(size, std::nothrow);
    if (!memory) throw std::bad_alloc();
    return memory;
}
void operator delete(void* memory) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}

namespace TUtils {
namespace {

ErrorCode failed_start()
{
    return ErrorCode::wrap(ErrorCode::fromResultCode(3), "DialogManager::runUI", -1, "%s", "Failed: 100%");
}

TEST(ErrorCode, TellsTheChainFromTheOutermostOperationDown)
{
    const ErrorCode error = failed_start();
    EXPECT_EQ(error.toString().view(), "[DialogManager::runUI] -1: Failed: 100% | 3: error in file format");
    EXPECT_EQ(error.getCode(), -1);
    EXPECT_EQ(error.getCode(1), 3);
    EXPECT_EQ(error.getCode(2), 0);
    EXPECT_EQ(ErrorCode::make(nullptr, -1).toString().view(), "-1");
    EXPECT_EQ(ErrorCode().toString().view(), "No error");
    EXPECT_FALSE(ErrorCode::fromResultCode(0));
    EXPECT_EQ(ErrorCode::fromResultCode(9).toString().view(), "9: unknown error");
}

TEST(ErrorCode, BufferHoldsWholePieces)
{
    const struct {
        int size;
        const char* text;
    } cases[] = {
        {100, "[DialogManager::runUI] -1: Failed: 100% | 3: error in file format"},
        {50, "[DialogManager::runUI] -1: Failed: 100% | "},
        {41, "[DialogManager::runUI] -1: Failed: 100% "},
        {30, "[DialogManager::runUI] "},
        {1, ""},
    };
    for (const auto& [size, text] : cases) {
        char buffer[100] = "old";
        failed_start().format(buffer, size);
        EXPECT_STREQ(buffer, text) << size;
    }
    char buffer[6];
    ErrorCode().format(buffer, sizeof buffer);
    EXPECT_STREQ(buffer, "No er");
}

TEST(ErrorCode, CopiesShareTheChainAndLongOnesGoWithoutRecursion)
{
    ErrorCode error = ErrorCode::make("first", 1);
    const ErrorCode copy = error;
    for (int i = 0; i < 100000; ++i)
        error.push("later", 2);
    EXPECT_EQ(copy.toString().view(), "[first] 1");
    EXPECT_EQ(error.getCode(100000), 1);
    error.release();
    EXPECT_EQ(copy.getCode(), 1);
}

TEST(ErrorCode, WithoutMemoryAFailureStaysOne)
{
    ErrorCode chain = ErrorCode::make("first", 1);
    memory_is_out = true;
    const ErrorCode made = ErrorCode::make("second", 2, "%s", "text");
    chain = ErrorCode::wrap(std::move(chain), "second", 2);
    chain.push("second", 2);
    memory_is_out = false;
    EXPECT_EQ(made.toString().view(), "4: cannot allocate memory");
    EXPECT_EQ(ErrorCode::wrap(ErrorCode(made), "later", 2).getCode(1), 4);
    EXPECT_EQ(chain.toString().view(), "[first] 1");
}

TEST(ErrorCode, MessagesHaveALimit)
{
    const std::string text(2000, 'x');
    EXPECT_EQ(std::string_view(ErrorCode::make("", 1, "%s", text.c_str()).newest()->message).size(), 510U);
    EXPECT_EQ(std::string_view(ExceptionMsg("%s", text.c_str()).message()).size(), 1023U);
}

TEST(ErrorText, NamesSystemErrors)
{
    EXPECT_EQ(getWinErrorText(5).view(), "(5) Access is denied.");
    EXPECT_EQ(getWinErrorText(9999).view(), "(9999) ");
    EXPECT_TRUE(getWinErrorText(0).isNull());
    EXPECT_EQ(systemErrorText(ENOSPC).view(), "(112) There is not enough space on the disk.");
    EXPECT_EQ(systemErrorText(ESTALE).view(), "(31) Stale file handle");
    EXPECT_EQ(getCrtErrorText(2).view(), "(2) No such file or directory");
    EXPECT_EQ(getCrtErrorText(0).view(), "(0) ");
}

TEST(TextBuffer, KeepsToItsSize)
{
    char buffer[4] = "";
    EXPECT_EQ(formatToBuffer(buffer, 4, "%s", "abc"), 3);
    EXPECT_EQ(formatToBuffer(buffer, 4, "%s", "abcd"), -1);
    EXPECT_STREQ(buffer, "abc");
    EXPECT_EQ(copyStringN(buffer, "xy", 1), 1);
    EXPECT_STREQ(buffer, "");
    EXPECT_EQ(copyStringN(buffer, "xy", 0), 0);
    EXPECT_EQ(appendStringN(buffer, "xy", 4), 3);
    EXPECT_EQ(appendStringN(buffer, "xy", 4), 2);
    EXPECT_EQ(appendStringN(buffer, "xy", 4), 0);
    EXPECT_STREQ(buffer, "xyx");
}

} // namespace
} // namespace TUtils
