import type { WarpOptions } from '../../engines/distortion/effect-options';
import type { EffectDialog } from './custom-effect-dialog';
import { warpOptionControls } from './warp-controls';

export const warpDialog: EffectDialog<WarpOptions> = {
  title: 'Warp Options',
  className: 'fx-warp',
  build({ start, changed }) {
    const { elements, ...controls } = warpOptionControls(start, changed);
    return { body: elements, ...controls };
  },
};
