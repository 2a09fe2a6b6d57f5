// What people are told about an error code.
#include "player/core/format.h"
#include "player/core/resources.h"
#include "player/store/pieces/piece_file.h"

namespace player {
namespace {

struct ErrorText {
    uint16_t code;
    int text;  // in the string table
};
constexpr int kUnknownError = 7052;
// Codes may share a text, as 5005 and 5007 share 7068, but each code has one row: the search below
// doesn't stop at a match, so a later duplicate would win.
constexpr ErrorText kErrorTexts[] = {
    {0, 7053},    {2, 7055},    {3, 7073},    {5, 7072},    {6, 7088},    {7, 7064},    {8, 7054},
    {9, 7056},    {12, 7057},   {13, 7058},   {17, 7059},   {18, 7060},   {19, 7074},   {22, 7061},
    {24, 7062},   {28, 7063},   {32, 7065},   {500, 7074},  {5000, 7066}, {5001, 7067}, {5002, 7070},
    {5003, 7071}, {5004, 7069}, {5005, 7068}, {5007, 7068}, {5008, 7077}, {5009, 7075}, {5011, 7552},
    {5012, 7553}, {5013, 7087}, {6000, 7076}, {6002, 7094}, {7003, 7554}, {7004, 7555}, {8006, 7098},
    {8008, 7089}, {8009, 7089}, {8011, 7090}, {8012, 7091}, {8013, 7092}, {8016, 7095}, {8017, 7096},
    {8018, 7097},
};

}  // namespace

// Starts from the unknown text and lets a matching row replace it, so code 4, which has no row,
// still gets a message. The number goes to the formatter either way.
std::string FileErrorText(ErrorCode code) {
    int text = kUnknownError;
    for (const ErrorText& row : kErrorTexts) {
        if (row.code == Number(code)) text = row.text;
    }
    return FormatString(LoadResString(text), Number(code));
}

}  // namespace player
