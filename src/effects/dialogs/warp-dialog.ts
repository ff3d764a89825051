import type { EffectDialogOptions } from '../../core/live/effect-types';
import type { WarpOptions } from '../../engines/distortion/effect-options';
import type { App } from '../../shell/app/app';
import { openCustomEffectDialog } from './custom-effect-dialog';
import { warpControls } from './warp-controls';

export function openWarpDialog(app: App, options: EffectDialogOptions = {}): Promise<boolean> {
  return openCustomEffectDialog<WarpOptions>(app, 'warp', {
    ...options,
    title: 'Warp Options',
    className: 'fx-warp',
    build({ start, changed }) {
      const { elements, ...controls } = warpControls(start, changed);
      return { body: elements, ...controls };
    },
  });
}
