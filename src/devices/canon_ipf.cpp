#include "devices/canon_ipf.h"

int CCanonIPFInterface::LoadMediaTypes() {
    static constexpr MediaType kMedia[] = {{3, "Plain Paper"},        {36, "Coated Paper"},  {37, "Heavy Coated Paper"},
                                           {39, "Glossy Paper"},      {38, "SemiGlossy Paper"}, {13, "Glossy Film"},
                                           {44, "Film"}};
    SetMediaTypes(kMedia);
    return 0;
}

std::vector<_tagMediaInfo> CCanonIPFInterface::GetMediaTypes() {
    LoadMediaTypes();
    return CGenericDeviceInterface::GetMediaTypes();
}
