import type { BlendMode, Effect } from '../document/node';
import { isBlendMode } from './blend-modes';

/**
 * What an effect does with its object. All code that draws, prints or writes objects uses this table:
 *
 * | Act        | What is below the object     | The object's shape            | Its inks                                |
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
  /** The color and blend mode of an effect that sets none itself. New effects set all `defaults` of their type. */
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

/**
 * Returns how an effect acts on its object. Effects that aren't in the table create new pixels from those of
 * the object.
 */
export const actOf = ({ type }: Effect): EffectAct => EFFECTS[type]?.act ?? 'repaints';

/** Whether an effect lies below its object and leaves the object unchanged. */
export const liesBeneath = (effect: Effect): boolean => actOf(effect) === 'casts';

/** Returns the color of a shadow, glow or light. Undefined for other effects. */
export const effectColor = ({ type, color }: Effect): string | undefined =>
  typeof color === 'string' ? color : EFFECTS[type]?.color;

/**
 * Modes that look the same on white as on a transparent background, and that can be applied to each ink
 * separately.
 */
const LIKE_INK = new Set(['normal', 'multiply']);

/** Whether a blend mode can't be applied to inks separately. */
export const isLightMode = (mode: unknown): boolean => isBlendMode(mode) && !LIKE_INK.has(mode);

/** Whether a shadow, glow or inner light is blended in such a mode. */
export const isLight = ({ type, mode, hidden }: Effect): boolean => {
  const usual = EFFECTS[type]?.mode;
  return !hidden && !!usual && isLightMode(isBlendMode(mode) ? mode : usual);
};
