#pragma once

#include <map>
#include <string>
#include <unordered_map>

#include "edit/pdf-manip/object_graph.h"

namespace pdf_manip::pages {

// Keeps the files that are attached to joined documents (ISO 32000-2, 7.11.4 and 14.13).
class Attachments {
 public:
  // Starts with those of `base`, which it borrows.
  explicit Attachments(Document& base);

  // Adds those of a document whose pages `copier` copied. A file whose name is taken gets a number.
  void append(const Document& source, ObjectCopier& copier);

  // Changes nothing if no other document has any.
  void store() &&;

 private:
  // Tells names apart as "data.xml", "data (2).xml", and so on.
  class UniqueNames {
   public:
    std::string add(const std::string& name);

   private:
    std::unordered_map<std::string, int> uses_;
  };

  Document& base_;
  std::multimap<std::string, Object> files_;  // as in the name tree
  UniqueNames keys_;
  UniqueNames file_names_;
  bool has_more_ = false;
};

}  // namespace pdf_manip::pages
