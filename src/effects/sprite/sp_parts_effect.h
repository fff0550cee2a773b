// "sp_parts": a picture of parts that move, stand still or scroll, as a text describes them (parts_description.h). They
// stand on the page, or are painted over its background and move with that. With both pages every part is there twice,
// so that the picture stays when the pages change places. The effect ends when nothing moves any more.
#pragma once

#include <memory>
#include <vector>

#include "effects/effect_services.h"
#include "effects/layer/effect_background.h"
#include "effects/layer/layer_effect.h"
#include "effects/sprite/parts_description.h"

namespace vn {

class SpPartsEffect : public LayerEffect {
 public:
  explicit SpPartsEffect(const EffectServices& services);
  ~SpPartsEffect() override;

  std::string_view GetName() const override { return "sp_parts"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // The text's name, x and y by which all is moved, the priority of the first part, whether it goes on for ever, the
  // scale (a double), whether the game draws while idle, whether the parts are painted over the background, whether
  // they are on both pages, and then on which they are seen: on the first, on the second. 0; 1 no page or no name; 2 no
  // other page; 3 the text cannot be used.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  // 0 ends what goes on for ever, with its round; 1 and for the page shown now and the other one whether the parts are
  // seen there; 2, a part's number and whether it is seen. 0; 1 there is no such part or operation; 2 they are on one
  // page only.
  int32_t Control(const Args& args) override;
  DibSurface* GetPicture(int32_t part) override;
  bool Uses(const Watched* object) const override;  // the stage of its page, when it has only one

 private:
  struct Part;
  struct Page;
  struct Look;
  int read(std::string_view name, const Look& look);
  std::optional<PartPicture> open(const std::string& name, double scale);
  int setUp(Part& part, PartDescription& description, uint32_t priority, const Look& look);
  bool update(Part& part, uint32_t now);
  void show(Part& part);
  void paint();

  const EffectServices& services_;
  Weak<StageCanvas> canvas_;
  std::vector<std::unique_ptr<Page>> pages_;  // one or two
  std::vector<std::unique_ptr<Part>> parts_;
};

}  // namespace vn
