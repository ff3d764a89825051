import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields, GradientStop, Paint } from '../../core/document/paint-types';
import { actOf, effectColor, isLight, liesBeneath } from '../../core/render/effect-table';
import { registerRasterEffect } from '../../core/render/raster-effects';
import { type Press, showInk } from '../../engines/color/icc/press';
import { PROCESS_INKS, type ProcessInk } from '../../engines/color/icc/press-models';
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
  replacing,
  tileId,
  WHITE,
  withEffects,
} from './plate-paints';

/** Less of an ink prints nothing, and would take the place of all that lies beneath what overprints. */
export const TRACE = 0.005;
const NO_INK: readonly number[] = [0, 0, 0, 0];
const convertedBy = new WeakMap<Press, Map<string, ArrayLike<number>>>();

/** Tells the process inks of a colour, 0 to 1: those that it names, or what it is converted to; spot inks have none. */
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

/** So many steps follow the way between two colours that are converted. */
const STEPS = 16;

/** Shows each colour by how much of a process ink it has, the darker the more. Pictures are converted as they are drawn. */
export function onProcessPlate(doc: DocumentView, press: Press, ink: ProcessInk): NodeOnPlate {
  const channel = PROCESS_INKS.indexOf(ink);
  const toInk = inInk(press, ink);
  const isNamed = ownInksIn(doc);
  const isSpot = isSpotIn(doc);
  const isStandIn = isStandInIn(doc);
  const inksOf = processInksIn(doc, press);
  const amountOf = (color: ColorFields) => {
    const amount = inksOf(color)[channel];
    return amount < TRACE ? 0 : amount;
  };
  const inGray = <C extends ColorFields>(color: C): C => plain(color, grayOf(1 - amountOf(color)));
  // What is converted is mixed before, as everywhere.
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
    // Its colours are mixed before they are converted; beside it, other paints keep their inks.
    if (paint.type === 'freeform' && isMixed)
      return { ...paint, onPlate: pixels => showInk(pixels, press, channel) };
    if (isOver && colors.every(color => !amountOf(color))) return null;
    if (isGradientPaint(paint) && isMixed && !isOver) return { ...paint, stops: stopsOf(paint.stops) };
    return withColors(paint, inGray);
  };
  const cast = (effect: Effect): Effect | [] => {
    // What lies beneath, or its object, tells what light makes of that.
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
    const shaded = replacing(effects ? withEffects(node, effects) : node);
    if (node.type === 'layer' || node.type === 'group') return shaded;
    // Without any colour it is printed in black alone.
    if (isGrayPicture(doc, node)) return ink === 'k' ? shaded : knockout(shaded);
    if (isPicture(node)) return { ...shaded, effects: [toInk, ...(effects ?? [])] } as Node;
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    // The inks that stand in for a varnish come on top of those beneath, as it does.
    const isOnTop = (node.blendMode ?? 'normal') === 'normal' && overprintsIn(node, isStandIn);
    const printed = { ...shaded, ...patch, ...(isOnTop && { blendMode: 'multiply' }) } as Node;
    // A shade or glow within what overprints and has none of the ink darkens what lies beneath.
    const isShade = !paintsOf(printed).length && effects?.some(isShadeWithin);
    return isShade ? shadeOf(shaded) : printed;
  };
}

const PAINTED = new Set<string>(['path', 'compound', 'text']);

/** Whether nobody can name the colours of a node one by one. */
const isPicture = (node: Node): boolean => !PAINTED.has(node.type);

/** Whether an effect within an object prints some of an ink. */
const isShadeWithin = (effect: Effect): boolean =>
  actOf(effect) === 'lights' && !isLight(effect) && (effect.mode === 'multiply' || effect.color !== WHITE);

/** The node in white that takes nothing away, on which only the shade within it shows. */
function shadeOf(node: Node): Node {
  const white = mapNodePaints(node, () => ({ type: 'solid', color: WHITE }));
  return { ...node, ...white, blendMode: 'multiply' } as Node;
}

/** Shows a node within a picture, whose colours are mixed before they are converted. Spot inks make room there. */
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
    // As light, a glow within an object wouldn't show on that paper.
    const effects = node.effects?.map(each =>
      isLight(each) && !liesBeneath(each) ? { ...each, mode: 'normal' } : each,
    );
    return { ...node, ...patch, ...(effects && { effects }) } as Node;
  };
}

/** An effect that shows how much of one ink the pixels of an object have. */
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
