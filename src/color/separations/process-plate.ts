import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields, GradientStop, Paint } from '../../core/document/paint-types';
import { actOf, effectColor, isLight, liesBeneath } from '../../core/render/effect-table';
import { registerRasterEffect } from '../../core/render/raster-effects';
import { type Press, showInk } from '../../engines/color/icc/press';
import { LEAST_INK, PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
import { hexToRgb } from '../../engines/paint/color';
import {
  colorsOf,
  gradientColorAt,
  isGradientPaint,
  sortStops,
  withColors,
} from '../../engines/paint/gradient';
import { mapNodePaints, paintsOf } from '../plain-paints';
import { isGrayPicture } from './gray-pictures';
import { overprintsIn, ownInksIn } from './own-inks';
import {
  grayOf,
  isSpotIn,
  isStandInIn,
  knockout,
  leavesInk,
  type NodeOnPlate,
  overprints,
  plain,
  tileId,
  WHITE,
  withEffects,
  withoutOverprint,
} from './plate-paints';

const NO_INK: readonly number[] = [0, 0, 0, 0];
const convertedBy = new WeakMap<Press, Map<string, ArrayLike<number>>>();

/**
 * Returns a function that finds the process inks of a color, from 0 to 1. Uses the color's own inks or
 * converts it. Spot colors have none.
 */
export function processInksIn(doc: DocumentView, press: Press): (color: ColorFields) => ArrayLike<number> {
  const isSpot = isSpotIn(doc);
  const inksOf = ownInksIn(doc);
  const converted = convertedBy.get(press) ?? new Map<string, ArrayLike<number>>();
  convertedBy.set(press, converted);
  return color => {
    if (isSpot(color)) return NO_INK;
    const named = inksOf(color);
    if (named) return press.numbers?.convert(named) ?? named;
    let inks = converted.get(color.color);
    if (!inks) {
      const { r, g, b } = hexToRgb(color.color);
      converted.set(color.color, (inks = press.convert([r / 255, g / 255, b / 255])));
    }
    return inks;
  };
}

/** The number of steps that approximate the transition between two converted colors. */
const STEPS = 16;

/** Converts nodes for a process plate: the more ink, the darker. Images are converted when they are drawn. */
export function onProcessPlate(doc: DocumentView, press: Press, ink: ProcessInk): NodeOnPlate {
  const channel = PROCESS_INKS.indexOf(ink);
  const toInk = inInk(press, ink);
  const isNamed = ownInksIn(doc);
  const isSpot = isSpotIn(doc);
  const isStandIn = isStandInIn(doc);
  const inksOf = processInksIn(doc, press);
  const amountOf = (color: ColorFields) => {
    const amount = inksOf(color)[channel];
    return amount < LEAST_INK ? 0 : amount;
  };
  const inGray = <C extends ColorFields>(color: C): C => plain(color, grayOf(1 - amountOf(color)));
  // Colors are interpolated before they are converted.
  const stopsOf = (stops: readonly GradientStop[]): GradientStop[] => {
    const isConverted = (stop: GradientStop) => !isNamed(stop);
    return sortStops(stops).flatMap((stop, i, sorted): GradientStop[] => {
      const next = sorted[i + 1];
      if (!next || next.color === stop.color || !isConverted(stop) || !isConverted(next))
        return [inGray(stop)];
      return Array.from({ length: STEPS }, (_, step) => {
        const offset = stop.offset + ((next.offset - stop.offset) * step) / STEPS;
        return { offset, ...inGray(gradientColorAt([stop, next], offset)) };
      });
    });
  };
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture: false, isOver }) };
    const colors = colorsOf(paint);
    const isMixed = !colors.some(isSpot);
    // Freeform gradients are interpolated before conversion. Other paints of the object keep their inks.
    if (paint.type === 'freeform' && isMixed)
      return { ...paint, onPlate: pixels => showInk(pixels, press, channel) };
    if (isOver && colors.every(color => !amountOf(color))) return null;
    if (isGradientPaint(paint) && isMixed && !isOver) return { ...paint, stops: stopsOf(paint.stops) };
    return withColors(paint, inGray);
  };
  const cast = (effect: Effect): Effect | [] => {
    // Glows are applied to the artwork below or to the object itself, and converted there.
    if (isLight(effect)) return liesBeneath(effect) ? [] : effect;
    if (effect.shadowFrom === 'darkness')
      return { ...effect, black: grayOf(1 - amountOf({ color: '#000000' })) };
    const color = effectColor(effect);
    if (!color) return effect;
    const shade = { ...effect, color: grayOf(1 - amountOf({ color })) };
    return !liesBeneath(effect) && leavesInk(shade) ? [] : shade;
  };
  return node => {
    if (node.type === 'root') return node;
    const effects = node.effects?.flatMap(cast);
    const shaded = withoutOverprint(effects ? withEffects(node, effects) : node);
    if (node.type === 'layer' || node.type === 'group') return shaded;
    // Grayscale images print with black ink only.
    if (isGrayPicture(doc, node)) return ink === 'k' ? shaded : knockout(shaded);
    if (isPicture(node)) return { ...shaded, effects: [toInk, ...(effects ?? [])] } as Node;
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    // Process inks that replace a varnish are added to the inks below, like the varnish.
    const isOnTop = (node.blendMode ?? 'normal') === 'normal' && overprintsIn(node, isStandIn);
    const printed = { ...shaded, ...patch, ...(isOnTop && { blendMode: 'multiply' }) } as Node;
    // An inner shadow also darkens the artwork below if the object overprints and has none of this ink.
    const isShade = !paintsOf(printed).length && effects?.some(isShadeWithin);
    return isShade ? shadeOf(shaded) : printed;
  };
}

const PAINTED = new Set<string>(['path', 'compound', 'text']);

/** Whether a node has no paints that could be converted separately. */
const isPicture = (node: Node): boolean => !PAINTED.has(node.type);

/** Whether an inner effect prints this ink. */
const isShadeWithin = (effect: Effect): boolean =>
  actOf(effect) === 'lights' && !isLight(effect) && (effect.mode === 'multiply' || effect.color !== WHITE);

/** Returns a transparent version of a node that shows only its inner shadows. */
function shadeOf(node: Node): Node {
  const white = mapNodePaints(node, () => ({ type: 'solid', color: WHITE }));
  return { ...node, ...white, blendMode: 'multiply' } as Node;
}

/**
 * Converts nodes within an image that is blended in color before conversion. Spot inks become white there.
 */
export function inPicture(doc: DocumentView): NodeOnPlate {
  const isSpot = isSpotIn(doc);
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture: true, isOver }) };
    const colors = colorsOf(paint);
    if (!colors.some(isSpot)) return paint;
    if (isOver && colors.every(isSpot)) return null;
    return withColors(paint, color => (isSpot(color) ? plain(color, WHITE) : color));
  };
  return node => {
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    if (!patch) return node;
    // A glow with an RGB blend mode would be invisible on white.
    const effects = node.effects?.map(each =>
      isLight(each) && !liesBeneath(each) ? { ...each, mode: 'normal' } : each,
    );
    return { ...node, ...patch, ...(effects && { effects }) } as Node;
  };
}

/** An effect that converts the pixels of an object to the amount of one ink. */
const IN_INK = 'inInk';

export const inInk = (press: Press, ink: ProcessInk): Effect => ({
  type: IN_INK,
  press,
  ink: PROCESS_INKS.indexOf(ink),
});

registerRasterEffect(IN_INK, ({ canvas, context }, effect) => {
  const { press, ink } = effect as unknown as { press: Press; ink: number };
  const pixels = context.getImageData(0, 0, canvas.width, canvas.height);
  showInk(pixels.data, press, ink);
  context.putImageData(pixels, 0, 0);
  return null;
});
