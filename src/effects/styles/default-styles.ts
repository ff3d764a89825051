/*
 * Builds a fixed list of graphic styles from small helpers for paints, strokes and effects. Each
 * entry names just the fields that differ from a shared blank base, and spreading merges the two.
 * The finished list is held in a module variable, so all callers in the program get the same array
 * and the same style objects.
 */
import type { Effect, StyleFields } from '../../core/document/node';
import type { GradientStop, Paint } from '../../core/document/paint-types';
import { makeEffect } from '../../core/live/effect-types';
import type { GraphicStyle, GraphicStyleFields } from './graphic-styles';

/** The base of all styles below. */
const BLANK: GraphicStyleFields = Object.freeze({
  fill: null,
  stroke: null,
  strokeWidth: 0,
  opacity: 1,
  blendMode: 'normal',
  effects: [],
});

/** Creates a list of effects. Unknown types are skipped. */
export function effectList(...described: [type: string, params?: Record<string, unknown>][]): Effect[] {
  // A nullish result becomes an empty array, which flatMap drops, so the list can be shorter than
  // the arguments but keeps their order.
  return described.flatMap(([type, params]) => makeEffect(type, params) ?? []);
}

export function graphicStyleEntry(id: string, name: string, fields: GraphicStyleFields): GraphicStyle {
  // Later spreads win, so given fields replace the blank ones. The copy is shallow: entries
  // without effects share the one empty array of BLANK, which must be replaced, not changed in
  // place.
  return { id, name, style: { ...BLANK, ...fields } };
}

export function solid(color: string): Paint {
  return { type: 'solid', color };
}

/** Creates a gradient. Stops without an offset are spaced evenly. */
export function gradient(
  type: 'linear' | 'radial',
  angle: number,
  ...stops: (string | [color: string, offset: number])[]
): Paint {
  const placed = stops.map((stop, i): GradientStop => {
    // Even spacing uses the index among all stops, including those with their own offset: three
    // plain colors get 0, 0.5 and 1. A plain color needs at least one other stop, since the
    // divisor is the count minus one.
    const [color, offset] = Array.isArray(stop) ? stop : [stop, i / (stops.length - 1)];
    return { color, offset, opacity: 1 };
  });
  return { type, angle, stops: placed };
}

/** Creates the fields of a solid stroke, with optional further fields. */
export function line(color: string, strokeWidth: number, more: GraphicStyleFields = {}): GraphicStyleFields {
  // Because the further fields come last, they can also override the color and width given here.
  return { stroke: solid(color), strokeWidth, ...more };
}

export const ROUND: Pick<StyleFields, 'strokeCap' | 'strokeJoin'> = Object.freeze({
  strokeCap: 'round',
  strokeJoin: 'round',
});

let styles: readonly GraphicStyle[] | null = null;

/** Returns the graphic styles of new documents. Created on first use, when all effects are registered. */
export function defaultGraphicStyles(): readonly GraphicStyle[] {
  // Effects registered after the first call no longer change the list.
  styles ??= [
    graphicStyleEntry('gs-default', 'Default Graphic Style', {
      fill: solid('#ffffff'),
      ...line('#000000', 1, { dash: [] }),
    }),
    graphicStyleEntry('gs-soft-shadow', 'Soft Shadow', {
      fill: solid('#ffffff'),
      effects: effectList(['dropShadow', { x: 4, y: 6, blur: 8, opacity: 0.35 }]),
    }),
    graphicStyleEntry('gs-neon', 'Neon Glow', {
      ...line('#29e3ff', 4, ROUND),
      effects: effectList(['outerGlow', { color: '#29e3ff', blur: 6, opacity: 0.9, mode: 'normal' }]),
    }),
    graphicStyleEntry('gs-sunset', 'Sunset Fade', { fill: gradient('linear', 90, '#ffb347', '#e0457b') }),
    graphicStyleEntry('gs-dashed', 'Dashed Outline', {
      ...line('#333333', 2, { dash: [6, 4], dashAlign: 'corners', strokeCap: 'round' }),
    }),
    graphicStyleEntry('gs-button', 'Soft Button', {
      fill: solid('#3d7bfd'),
      effects: effectList(
        ['roundCorners', { radius: 8 }],
        ['innerGlow', { color: '#ffffff', opacity: 0.45, blur: 6, mode: 'screen' }],
        ['dropShadow', { x: 0, y: 3, blur: 4, opacity: 0.3 }],
      ),
    }),
    graphicStyleEntry('gs-haze', 'Haze', {
      fill: solid('#7f5af0'),
      opacity: 0.8,
      blendMode: 'multiply',
      effects: effectList(['blur', { radius: 4 }]),
    }),
    graphicStyleEntry('gs-paper', 'Paper Cutout', {
      fill: solid('#f4efe6'),
      ...line('#d9cfc0', 1),
      effects: effectList(['dropShadow', { x: 2, y: 2, blur: 1, opacity: 0.4 }]),
    }),
  ];
  return styles;
}
