#include "model/pdf-syntax/testing/file_writer.h"

#include <fmt/core.h>

namespace pdf_syntax {

FileWriter::FileWriter() {
  object(1, "<< /Type /Catalog /Pages 2 0 R >>");
  object(2, "<< /Type /Pages /Kids [] >>");
}

void FileWriter::object(int number, std::string_view value, int generation) {
  pending[number] = {1, text.size(), static_cast<uint64_t>(generation)};
  text += fmt::format("{} {} obj\n{}\nendobj\n", number, generation, value);
}

void FileWriter::object_stream(int number, const Members& members, std::string_view entries) {
  std::string header;
  std::string body;
  for (uint64_t index = 0; const auto& [member, value] : members) {
    pending[member] = {2, static_cast<uint64_t>(number), index++};
    header += fmt::format("{} {} ", member, body.size());
    body += value + '\n';
  }
  object(number, fmt::format("<< /Type /ObjStm /N {} /First {} /Length {} {} >>\n"
                             "stream\n{}{}\nendstream",
                             members.size(), header.size(), header.size() + body.size(), entries,
                             header, body));
}

size_t FileWriter::table(std::string_view entries) {
  const size_t offset = text.size();
  text += "xref\n";
  for (const auto& [number, entry] : pending) {
    text += fmt::format("{} 1\n{:010} {:05} {} \n", number, entry.second, entry.third,
                        entry.type == 1 ? 'n' : 'f');
  }
  text += fmt::format("trailer\n<< {} >>\n", trailer_entries(entries));
  return finish_section(offset);
}

size_t FileWriter::stream(int number, std::string_view entries, int type_width, int width) {
  std::string index;
  std::string data;
  const auto put = [&](uint64_t value, int bytes) {
    while (bytes-- > 0) data += static_cast<char>(value >> (8 * bytes));
  };
  for (const auto& [listed, entry] : pending) {
    index += fmt::format("{} 1 ", listed);
    put(entry.type, type_width);
    put(entry.second, width);
    put(entry.third, width);
  }
  const size_t offset = text.size();
  object(number,
         fmt::format("<< /Type /XRef /W [{} {} {}] /Index [{}] /Length {} {} >>\n"
                     "stream\n{}\nendstream",
                     type_width, width, width, index, data.size(), trailer_entries(entries), data));
  return finish_section(offset);
}

std::string FileWriter::trailer_entries(std::string_view entries) const {
  const std::string link = previous != 0 ? fmt::format("/Prev {}", previous) : "";
  return fmt::format("/Size 1000 /Root 1 0 R {} {}", link, entries);
}

size_t FileWriter::finish_section(size_t offset) {
  text += fmt::format("startxref\n{}\n%%EOF\n", offset);
  pending.clear();
  return previous = offset;
}

}  // namespace pdf_syntax
