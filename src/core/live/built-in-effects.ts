import type { EffectType } from './effect-types';

/** The effects that the core itself draws. Lengths are in points; opacity and darkness range from 0 to 1. */
export const BUILT_IN_EFFECTS: Readonly<Record<string, EffectType>> = {
  dropShadow: {
    label: 'Drop Shadow',
    command: 'effect.dropShadow',
    defaults: {
      mode: 'multiply',
      opacity: 0.75,
      x: 7,
      y: 7,
      blur: 5,
      color: '#000000',
      shadowFrom: 'color',
      darkness: 1,
    },
    ranges: { darkness: [0, 1] },
    enums: { shadowFrom: ['color', 'darkness'] },
  },
  innerGlow: {
    label: 'Inner Glow',
    command: 'effect.innerGlow',
    defaults: { mode: 'screen', opacity: 0.75, blur: 5, color: '#ffffff', source: 'edge' },
  },
  outerGlow: {
    label: 'Outer Glow',
    command: 'effect.outerGlow',
    defaults: { mode: 'screen', opacity: 0.75, blur: 5, color: '#ffff00' },
  },
  blur: { label: 'Gaussian Blur', command: 'effect.gaussianBlur', defaults: { radius: 5 } },
  feather: { label: 'Feather', command: 'effect.feather', defaults: { radius: 10 } },
  roundCorners: { label: 'Round Corners', command: 'effect.roundCorners', defaults: { radius: 10 } },
};
