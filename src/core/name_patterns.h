#pragma once

#include <ctime>
#include <memory>
#include <string>
#include <vector>

// Names of output files from the patterns that operators type: "Job###" or "<F:0,8>_<N:####>_<D:Ymd>". The result is a
// text, not yet a safe file name.

/// Every run of markers becomes the number, padded with zeros to at least the length of the run.
std::string ExpandHashCounter(const std::string& pattern, int number, char marker = '#');

/// Literal text, and the base of the tokens between "<" and ">".
class CPatternToken {
public:
    explicit CPatternToken(std::string text = {}) : m_text(std::move(text)) {}
    virtual ~CPatternToken() = default;
    virtual std::string GetText() const { return m_text; }
    virtual bool Parse(const std::string& token);
    virtual char GetType() const { return m_type; }

protected:
    std::string m_text;
    char m_type = 0;
};

class CTokenStaticString : public CPatternToken {
public:
    using CPatternToken::CPatternToken;
};

/// "###", "N", "N:####", "P:##".
class CTokenNumber : public CPatternToken {
public:
    bool Parse(const std::string& token) override;
    std::string Format(int number) const;

private:
    int m_width = -1;
};

/// "F", "F:2", "F:2,5"; positions count characters from 0.
class CTokenString : public CPatternToken {
public:
    bool Parse(const std::string& token) override;
    std::string Format(const std::string& text) const;

private:
    int m_start = -1;
    int m_count = -1;
};

/// "D", "D:Y-m-d".
class CTokenDate : public CPatternToken {
public:
    bool Parse(const std::string& token) override;
    std::string Format(const std::tm& time) const;

private:
    std::string m_format;
};

class CPatternString {
public:
    explicit CPatternString(const std::string& pattern) { Parse(pattern); }
    virtual ~CPatternString() = default;
    /// False when a "<" is never closed; what stands before it is kept.
    bool Parse(const std::string& pattern);
    /// The texts stand for the tokens of the same letter.
    std::string Expand(int N, int P, const std::string& F, const std::string& C, const std::string& A,
                       const std::string& J, const std::string& X, const std::tm& time) const;

private:
    std::vector<std::unique_ptr<CPatternToken>> m_tokens;
};
