#pragma once

#include <QString>

namespace model {

// For whom the running code works. That is the user who is logged in. But an answer, and all that follows
// from it at once, is for the user who asked, even if somebody else has logged in since.
struct Login {
    QString user{}, token{};

    static Login atWork();
    bool isPresent() const;

    // While one of these lives, the work is for that login.
    class Work {
    public:
        explicit Work(const Login& login);
        Work(const Work&) = delete;
        ~Work();

    private:
        const Login* before_;
    };
};

}  // namespace model
