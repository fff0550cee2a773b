// Plug-ins of the second kind (".SPI", spi_plugin.h): gives those that read pictures to the image-loader host, and
// those that read archives to the file system. Nobody else knows where these come from. Owned by the application.
#pragma once

#include "display/images/ygp_plugin_host.h"

namespace vn {

class SpiPluginHost : public PluginLibraries {
 public:
  SpiPluginHost(FileSystem& files, YgpPluginHost& images)
      : PluginLibraries(files, "SPI"), files_(files), images_(images) {}

 private:
  int bind(Library& library) override;  // 3 no GetPluginInfo; 4 neither pictures nor archives; 5 an export is missing

  FileSystem& files_;
  YgpPluginHost& images_;
};

}  // namespace vn
