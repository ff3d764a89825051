import { lerp } from '../../base/numbers';
import type { AppearanceItem, Node, NodePatch } from '../../core/document/node';
import type {
  ColorFields,
  GradientPaint,
  GradientStop,
  Paint,
  SolidPaint,
} from '../../core/document/paint-types';
import { hexToHsv, hsvToHex, mixColors } from '../../engines/paint/color';
import { hasGradientVector, isGradientPaint, sortedStops } from '../../engines/paint/gradient';
import { mixInks } from '../../engines/paint/mix-inks';
import type { BlendOptions } from './blend-options';

export type ColorMode = BlendOptions['colorMode'];

/** Mixes two colors in RGB or along the hue wheel. */
export function blendMixColors(a: string, b: string, t: number, mode: ColorMode = 'rgb'): string {
  if (mode === 'rgb') return mixColors(a, b, t);
  const [from, to] = [hexToHsv(a), hexToHsv(b)];
  // Grays have no hue and use the one of the other color.
  const start = from.s < 1e-6 ? to.h : from.h;
  const end = to.s < 1e-6 ? from.h : to.h;
  let turn = ((((end - start) % 360) + 540) % 360) - 180;
  if (mode === 'hueLong' && turn) turn -= 360 * Math.sign(turn);
  return hsvToHex(start + turn * t, lerp(from.s, to.s, t), lerp(from.v, to.v, t));
}

/** Interpolates between two paints. Paints that can't be mixed switch halfway. */
export function interpolatePaint(
  a: Paint | null | undefined,
  b: Paint | null | undefined,
  t: number,
  mode: ColorMode = 'rgb',
): Paint | null {
  if (!a && !b) return null;
  if (a?.type === 'solid' && b?.type === 'solid') return mixSolids(a, b, t, mode);
  if (!a && b?.type === 'solid') return { ...b, opacity: (b.opacity ?? 1) * t };
  if (!b && a?.type === 'solid') return { ...a, opacity: (a.opacity ?? 1) * (1 - t) };
  if (isGradientPaint(a) && isGradientPaint(b) && a.type === b.type && a.stops.length === b.stops.length)
    return mixGradients(a, b, t, mode);
  return (t < 0.5 ? a : b) ?? null;
}

function mixSolids(a: SolidPaint, b: SolidPaint, t: number, mode: ColorMode): SolidPaint {
  const mixed: SolidPaint = { type: 'solid', ...mixInks(a, b, t, hueColor(a, b, t, mode)) };
  const [from, to] = [a.opacity ?? 1, b.opacity ?? 1];
  return from === 1 && to === 1 ? mixed : { ...mixed, opacity: lerp(from, to, t) };
}

/** Returns the mixed color for the hue modes, or undefined for RGB. */
function hueColor(a: ColorFields, b: ColorFields, t: number, mode: ColorMode): string | undefined {
  return mode === 'rgb' ? undefined : blendMixColors(a.color, b.color, t, mode);
}

function mixGradients(a: GradientPaint, b: GradientPaint, t: number, mode: ColorMode): GradientPaint {
  const others = sortedStops(b.stops);
  const stops = sortedStops(a.stops).map(
    (stop, i): GradientStop => ({
      offset: lerp(stop.offset, others[i].offset, t),
      ...mixInks(stop, others[i], t, hueColor(stop, others[i], t, mode)),
      opacity: lerp(stop.opacity ?? 1, others[i].opacity ?? 1, t),
    }),
  );
  const { swatchId: _, ...kept } = a;
  const mixed = { ...kept, stops, angle: lerp(a.angle ?? 0, b.angle ?? 0, t) };
  if (!hasGradientVector(a) || !hasGradientVector(b)) return mixed;
  return {
    ...mixed,
    x1: lerp(a.x1, b.x1, t),
    y1: lerp(a.y1, b.y1, t),
    x2: lerp(a.x2, b.x2, t),
    y2: lerp(a.y2, b.y2, t),
  };
}

/** Fields that can't be interpolated and switch halfway. */
const BLEND_SWITCH_KEYS = [
  'strokeCap',
  'strokeJoin',
  'strokeAlign',
  'dash',
  'blendMode',
  'effects',
  'arrowStart',
  'arrowEnd',
] as const;

/** Like `BLEND_SWITCH_KEYS`, but also taken from the nearer object if they are missing there. */
const STROKE_DRAWING_KEYS = ['brush', 'brushPressure', 'widthProfile'] as const;

/** Interpolates the style of two nodes. Colors have their own position `colorT`. */
export function interpolateStyle(
  a: Node,
  b: Node,
  t: number,
  colorT = t,
  mode: ColorMode = 'rgb',
): NodePatch {
  const style = mixPaints(a, b, t, colorT, mode);
  if (a.appearance || b.appearance) style.appearance = mixStacks(a.appearance, b.appearance, t, colorT, mode);
  return style;
}

type Painted = Node | AppearanceItem;

function mixPaints(a: Painted, b: Painted, t: number, colorT: number, mode: ColorMode): NodePatch {
  const style: NodePatch = {
    fill: interpolatePaint(a.fill, b.fill, colorT, mode),
    stroke: interpolatePaint(a.stroke, b.stroke, colorT, mode),
    strokeWidth: lerp(a.strokeWidth ?? 0, b.strokeWidth ?? 0, t),
    opacity: lerp(a.opacity ?? 1, b.opacity ?? 1, colorT),
    miterLimit: lerp(a.miterLimit ?? 10, b.miterLimit ?? 10, t),
  };
  const nearer = t < 0.5 ? a : b;
  const taken = style as Record<string, unknown>;
  for (const key of BLEND_SWITCH_KEYS) if (nearer[key] !== undefined) taken[key] = nearer[key];
  for (const key of STROKE_DRAWING_KEYS) if (a[key] || b[key]) taken[key] = nearer[key];
  return style;
}

/** Interpolates two appearance stacks if they have the same types of items; otherwise they switch halfway. */
function mixStacks(
  a: AppearanceItem[] | undefined,
  b: AppearanceItem[] | undefined,
  t: number,
  colorT: number,
  mode: ColorMode,
): AppearanceItem[] | undefined {
  const nearer = t < 0.5 ? a : b;
  const isAlike = (item: AppearanceItem, i: number) => item.type === b![i].type && !item.base === !b![i].base;
  if (a?.length !== b?.length || !a?.every(isAlike)) return nearer;
  return a.map((item, i) => {
    // Keep only fields that one of the items has: a fill item has no stroke.
    const mixed = Object.entries(mixPaints(item, b![i], t, colorT, mode)).filter(
      ([key]) => key in item || key in b![i],
    );
    return { ...nearer![i], ...Object.fromEntries(mixed) };
  });
}
