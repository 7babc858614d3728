#pragma once

#include "cloud/user/usersdk.h"
#include "support/loop.h"

#include <gtest/gtest.h>

namespace testing_support {

// The answer that a client hands to the completion, which must be called once.
//     answerTo([&](auto done) { sdk.mode_call(token, 5, done); })
template <typename Ask>
cloud::Answer answerTo(Ask ask)
{
    const auto answers = std::make_shared<QList<cloud::Answer>>();
    ask([answers](const cloud::Answer& answer) { *answers += answer; });
    EXPECT_TRUE(until([&] { return !answers->isEmpty(); }));
    EXPECT_EQ(answers->size(), 1);
    return answers->value(0);
}

// The same for an operation that answers with a model: nothing when it has failed.
template <typename Model, typename Ask>
std::optional<Model> foundBy(Ask ask)
{
    std::optional<Model> result;
    answerTo([&](auto done) {
        ask([&result, done](const std::optional<Model>& found, const cloud::Answer& answer) {
            result = found;
            done(answer);
        });
    });
    return result;
}

}  // namespace testing_support

using testing_support::answerTo;
using testing_support::foundBy;
