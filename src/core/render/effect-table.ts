import type { BlendMode, Effect } from '../document/node';
import { isBlendMode } from './blend-modes';

/**
 * What an effect does with its object. All that draws, prints or writes objects goes by this:
 *
 * | Act        | What lies beneath the object | The object's shape            | Its inks                                |
 * | ---------- | ---------------------------- | ----------------------------- | --------------------------------------- |
 * | `casts`    | gets a shadow or glow        | stays, and shapes the shadow  | stay; the shadow has its own            |
 * | `lights`   | stays                        | stays, and shapes the light   | are mixed with those of a light or shade |
 * | `fades`    | shows through the edges      | of the whole gets soft edges  | stay, each on its plate                 |
 * | `blurs`    | shows through the edges      | of each ink is blurred        | stay, each on its plate                 |
 * | `repaints` | may be covered               | may become any other          | are mixed before, but for spot inks     |
 */
export type EffectAct = 'casts' | 'lights' | 'fades' | 'blurs' | 'repaints';

interface EffectTraits {
  act: EffectAct;
  /** The colour and the blend mode of one that names none. */
  color?: string;
  mode?: BlendMode;
}

const EFFECTS: Readonly<Record<string, EffectTraits>> = {
  dropShadow: { act: 'casts', color: '#000000', mode: 'normal' },
  outerGlow: { act: 'casts', color: '#ffff00', mode: 'normal' },
  innerGlow: { act: 'lights', color: '#ffffff', mode: 'screen' },
  feather: { act: 'fades' },
  blur: { act: 'blurs' },
};

/** All others, such as Color Halftone, make new pixels of those that an object has. */
export const actOf = ({ type }: Effect): EffectAct => EFFECTS[type]?.act ?? 'repaints';

/** Whether an effect lies beneath its object, which it leaves as it is. */
export const liesBeneath = (effect: Effect): boolean => actOf(effect) === 'casts';

/** The colour of a shadow, glow or light; other effects have none. */
export const effectColor = ({ type, color }: Effect): string | undefined =>
  typeof color === 'string' ? color : EFFECTS[type]?.color;

/** On white these look as on nothing at all, and each ink can be mixed so by itself. */
const LIKE_INK = new Set(['normal', 'multiply']);

/** Whether colours are mixed in a mode that no ink follows. */
export const isLightMode = (mode: unknown): boolean => isBlendMode(mode) && !LIKE_INK.has(mode);

/** Whether a shadow or glow is mixed as light with what lies beneath, or a light within an object with that. */
export const isLight = ({ type, mode, hidden }: Effect): boolean => {
  const usual = EFFECTS[type]?.mode;
  return !hidden && !!usual && isLightMode(isBlendMode(mode) ? mode : usual);
};
