import type { EffectDialogOptions } from '../../core/live/effect-types';
import type { App } from '../../shell/app/app';
import { rasterizeEffectDialog } from '../raster/raster-dialogs';
import { deinterlaceDialog } from '../video/deinterlace-dialog';
import { type EffectDialog, openCustomEffectDialog } from './custom-effect-dialog';
import { puckerBloatDialog, roughenDialog, tweakDialog, twistDialog, zigZagDialog } from './distort-dialogs';
import { registerEffectIcons } from './effect-icons';
import { freeDistortDialog } from './free-distort-dialog';
import { softMixDialog, trapDialog } from './mix-dialogs';
import { scribbleDialog } from './scribble-dialog';
import { convertShapeDialog, offsetPathDialog } from './shape-dialogs';
import { transformEffectDialog } from './transform-effect-dialog';
import { warpDialog } from './warp-dialog';

registerEffectIcons();

const DIALOGS = {
  freeDistort: freeDistortDialog,
  puckerBloat: puckerBloatDialog,
  roughen: roughenDialog,
  transform: transformEffectDialog,
  tweak: tweakDialog,
  twist: twistDialog,
  zigzag: zigZagDialog,
  offsetPath: offsetPathDialog,
  convertShape: convertShapeDialog,
  warp: warpDialog,
  scribble: scribbleDialog,
  softMix: softMixDialog,
  trap: trapDialog,
  rasterize: rasterizeEffectDialog,
  deinterlace: deinterlaceDialog,
} satisfies Record<string, EffectDialog<object>>;

/** The types of the effects with custom dialogs. */
export type TypeWithDialog = keyof typeof DIALOGS;

export function openVectorEffectDialog(
  app: App,
  type: TypeWithDialog,
  options: EffectDialogOptions,
): Promise<boolean> {
  return openCustomEffectDialog<object>(app, type, DIALOGS[type], options);
}
