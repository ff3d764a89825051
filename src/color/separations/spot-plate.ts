import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import { actOf, isLight, liesBeneath } from '../../core/render/effect-table';
import { offscreenLayerPool } from '../../core/render/offscreen-layers';
import { KNOCKOUT, registerRasterEffect } from '../../core/render/raster-effects';
import { hexToRgb, mixColors } from '../../engines/paint/color';
import { colorsOf, withColors } from '../../engines/paint/gradient';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { mapNodePaints, paintsOf } from '../plain-paints';
import { asShape } from './mixed-light';
import {
  drawnLike,
  isSpotIn,
  knockout,
  type NodeOnPlate,
  overprints,
  plain,
  tileId,
  WHITE,
  withEffects,
  withoutOverprint,
} from './plate-paints';
import { spotInks } from './spot-inks';

const BLACK = '#000000';

/**
 * Converts nodes for a spot plate: the more ink, the darker, and white for all other colors. Within an image
 * (`inPicture`), the ink keeps its color until the image is converted.
 */
export function onSpotPlate(doc: DocumentView, id: string, inPicture: boolean): NodeOnPlate {
  const ink = spotInks(doc).find(each => each.id === id);
  const isSpot = isSpotIn(doc);
  const isOwn = ({ swatchId }: ColorFields) => !!ink && swatchId === id;
  const full = inPicture ? colorInPictures(doc, id) : BLACK;
  const show = <C extends ColorFields>(color: C): C =>
    plain(
      color,
      isOwn(color) ? mixColors(WHITE, full, spotCoverage(color.color, ink!.color, color.tint)) : WHITE,
    );
  // Within images, process colors cover everything below.
  const leaves = (color: ColorFields) => !isOwn(color) && (!inPicture || isSpot(color));
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture, isOver }) };
    return isOver && colorsOf(paint).every(leaves) ? null : withColors(paint, show);
  };
  return node => {
    if (node.type === 'root') return node;
    const shown = withoutInk(node, inPicture);
    if (node.type === 'layer' || node.type === 'group') return withoutOverprint(shown);
    if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text')
      return withoutOverprint(knockout(shown));
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    return withoutOverprint({ ...shown, ...patch } as Node);
  };
}

/** Returns the ink's color, or black for white inks, which would be indistinguishable from paper. */
function colorInPictures(doc: DocumentView, id: string): string {
  const color = spotInks(doc).find(each => each.id === id)?.color;
  return !color || color === WHITE ? BLACK : color;
}

/**
 * Adjusts the effects of a node for a spot plate. Shadows and glows print with process inks, so here they
 * only remove ink where they cover it. Other effects apply to every plate.
 */
function withoutInk(node: Node, inPicture: boolean): Node {
  const { effects } = node;
  if (!effects?.length) return node;
  const inWhite = (effect: Effect): Effect | [] => {
    const act = actOf(effect);
    // Glows are applied to the artwork below or to the object itself.
    if (act === 'casts' && isLight(effect)) return [];
    if (act === 'lights' && isLight(effect) && !inPicture) return effect;
    if (act === 'lights')
      return effect.mode === 'multiply' ? [] : { ...effect, color: WHITE, mode: 'normal' };
    // A shadow in the object's own colors keeps its spot inks.
    const key = effect.shadowFrom === 'darkness' ? 'black' : 'color';
    return act === 'casts' ? { ...effect, [key]: WHITE } : effect;
  };
  return withEffects(node, effects.flatMap(inWhite));
}

/**
 * Whether a node or its contents may use a spot ink. Always true for patterns, whose paints aren't checked.
 */
export const hasInk = (doc: DocumentView, node: Node, id: string): boolean =>
  paintsOf(node).some(
    paint => paint.type === 'pattern' || colorsOf(paint).some(({ swatchId }) => swatchId === id),
  ) || childRecords(doc, node).some(child => hasInk(doc, child, id));

/** An effect that converts the pixels of an object to the amount of a spot ink. */
const IN_SPOT_INK = 'inSpotInk';

/**
 * Returns the effect that extracts a spot ink from a rendered object. Filters can add darkness, such as
 * shadows, which prints with process inks. It is measured on a copy of the object without ink and subtracted.
 */
export function inSpotInk(doc: DocumentView, id: string, object: Node): Effect {
  const filters = object.effects?.filter(effect => !liesBeneath(effect)) ?? [];
  const blank = { ...asShape(object), effects: [{ type: KNOCKOUT }, ...filters] };
  return { type: IN_SPOT_INK, ink: colorInPictures(doc, id), blank };
}

registerRasterEffect(IN_SPOT_INK, (layer, { ink, blank }, scale, place) => {
  const { canvas, context } = layer;
  const ground = drawnLike(layer, blank as Node, scale, place);
  const [picture, { data: without }] = [context, ground.context].map(each =>
    each.getImageData(0, 0, canvas.width, canvas.height),
  );
  offscreenLayerPool.release(ground);
  const { data } = picture;
  const { r, g, b } = hexToRgb(ink as string);
  const dark = [255 - r, 255 - g, 255 - b];
  const all = dark.reduce((sum, value) => sum + value * value, 0) / 255;
  for (let i = 0; i < data.length; i += 4) {
    if (!data[i + 3]) continue;
    let amount = 0;
    for (let c = 0; c < 3; c++) amount += ((without[i + 3] ? without[i + c] : 255) - data[i + c]) * dark[c];
    data[i] = data[i + 1] = data[i + 2] = 255 - amount / all;
  }
  context.putImageData(picture, 0, 0);
  return null;
});
