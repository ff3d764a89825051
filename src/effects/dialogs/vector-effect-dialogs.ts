import type { EffectType } from '../../core/live/effect-types';
import { openRasterizeEffectDialog } from '../raster/raster-dialogs';
import { openDeinterlaceDialog } from '../video/deinterlace-dialog';
import {
  openPuckerBloatDialog,
  openRoughenDialog,
  openTweakDialog,
  openTwistDialog,
  openZigZagDialog,
} from './distort-dialogs';
import { registerEffectIcons } from './effect-icons';
import { openFreeDistortDialog } from './free-distort-dialog';
import { openSoftMixDialog, openTrapDialog } from './mix-dialogs';
import { openScribbleDialog } from './scribble-dialog';
import { openConvertShapeDialog, openOffsetPathDialog } from './shape-dialogs';
import { openTransformEffectDialog } from './transform-effect-dialog';
import { openWarpDialog } from './warp-dialog';

registerEffectIcons();

/** The effects with custom dialogs, by type. */
export const VECTOR_EFFECT_DIALOGS = {
  freeDistort: openFreeDistortDialog,
  puckerBloat: openPuckerBloatDialog,
  roughen: openRoughenDialog,
  transform: openTransformEffectDialog,
  tweak: openTweakDialog,
  twist: openTwistDialog,
  zigzag: openZigZagDialog,
  offsetPath: openOffsetPathDialog,
  convertShape: openConvertShapeDialog,
  warp: openWarpDialog,
  scribble: openScribbleDialog,
  softMix: openSoftMixDialog,
  trap: openTrapDialog,
  rasterize: openRasterizeEffectDialog,
  deinterlace: openDeinterlaceDialog,
} satisfies Record<string, NonNullable<EffectType['openDialog']>>;
