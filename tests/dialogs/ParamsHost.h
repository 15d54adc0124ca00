// A host that opens the driver's settings dialog at one of its pages.
#pragma once

#include "dialogs/WindowHost.h"

class ParamsHost : public WindowHost {
  protected:
    static constexpr auto title = "Дополнительные параметры";

    void openPage(std::string_view page) {
        open(&talvex::ITalvex48::ShowAdditionalParams);
        person.sees(title);
        person.chooses(title, page);
    }
};
