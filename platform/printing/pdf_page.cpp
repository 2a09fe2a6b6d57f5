/*
 * Writes a PDF file with a single page that shows one picture. The five objects refer to each
 * other by number, so their order in the array is fixed. The file is put together in one pass
 * while a table of each object's position grows beside it, to be added behind them.
 */
#include "platform/printing/pdf_page.h"

#include <iomanip>
#include <sstream>

namespace platform {

namespace {

template <class... Parts>
std::string Joined(const Parts&... parts) {
    std::ostringstream text;
    text.imbue(std::locale::classic());
    // Two decimals apply to fractions only. The zeros fill the positions, whose width is set to 10
    // for each entry, and the classic locale keeps the decimal sign a point.
    text << std::fixed << std::setprecision(2) << std::setfill('0');
    (text << ... << parts);
    return text.str();
}

std::string Stream(const std::string& entries, const std::string& data) {
    // The length counts the data alone, without the line breaks around it.
    return Joined("<< ", entries, " /Length ", data.size(), " >>\nstream\n", data, "\nendstream");
}

std::string Image(const Surface& picture) {
    std::string rows;
    rows.reserve(static_cast<size_t>(picture.width()) * static_cast<size_t>(picture.height()) * 3);
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            const Color color = picture.ColorAt(x, y);
            for (int part : {Red(color), Green(color), Blue(color)}) rows += static_cast<char>(part);
        }
    }
    return Stream(Joined("/Type /XObject /Subtype /Image /Width ", picture.width(), " /Height ",
                         picture.height(), " /BitsPerComponent 8 /ColorSpace /DeviceRGB"),
                  rows);
}

}  // namespace

std::string MakePdfPage(const Surface& picture, const PdfLayout& layout) {
    // PDF measures upwards from the lower edge: on paper 842 high, a picture 200 high and 50 from
    // the top starts at 592.
    const double bottom = layout.paper.height - layout.top - layout.height;
    const std::string objects[] = {
        "<< /Type /Catalog /Pages 2 0 R >>",
        "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
        Joined("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ", layout.paper.width, ' ', layout.paper.height,
               "] /Contents 4 0 R /Resources << /XObject << /Picture 5 0 R >> >> >>"),
        Stream("", Joined(layout.width, " 0 0 ", layout.height, ' ', layout.left, ' ', bottom,
                          " cm /Picture Do")),
        Image(picture),
    };
    const size_t count = std::size(objects) + 1;  // they count from 1
    std::string file = "%PDF-1.4\n%\xE2\xE3\xCF\xD3\n";
    std::string places = Joined("xref\n0 ", count, "\n0000000000 65535 f \n");
    for (size_t number = 1; number < count; ++number) {
        // The position must be taken before the object is appended, as it is where the object
        // begins.
        places += Joined(std::setw(10), file.size(), " 00000 n \n");
        file += Joined(number, " 0 obj\n", objects[number - 1], "\nendobj\n");
    }
    // The table directly follows the objects, so the file's size without it is the table's own
    // position.
    return file + places +
           Joined("trailer\n<< /Size ", count, " /Root 1 0 R >>\nstartxref\n", file.size(), "\n%%EOF\n");
}

}  // namespace platform
