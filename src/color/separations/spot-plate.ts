import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import { actOf, isLight, liesBeneath } from '../../core/render/effect-table';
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
  replacing,
  tileId,
  WHITE,
  withEffects,
} from './plate-paints';
import { spotInks } from './spot-inks';

const BLACK = '#000000';

/**
 * Shows each colour by how much of a spot ink it has, the darker the more; all else makes room for it. Within a picture, it is
 * shown in the colour of the ink until that is converted.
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
  // What is mixed of process inks covers all others.
  const leaves = (color: ColorFields) => !isOwn(color) && (!inPicture || isSpot(color));
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture, isOver }) };
    return isOver && colorsOf(paint).every(leaves) ? null : withColors(paint, show);
  };
  return node => {
    if (node.type === 'root') return node;
    const shown = withoutInk(node, inPicture);
    if (node.type === 'layer' || node.type === 'group') return replacing(shown);
    if (node.type !== 'path' && node.type !== 'compound' && node.type !== 'text')
      return replacing(knockout(shown));
    const patch = mapNodePaints(node, (paint, which) => map(paint, overprints(node, which)));
    return replacing({ ...shown, ...patch } as Node);
  };
}

/** That of the ink. White could not be told from paper. */
function colorInPictures(doc: DocumentView, id: string): string {
  const color = spotInks(doc).find(each => each.id === id)?.color;
  return !color || color === WHITE ? BLACK : color;
}

/**
 * A node with those of its effects that count for an ink which none of them has: shadows and glows are printed with the
 * process inks, and take away of this one where they cover it. What else becomes of an object is so on every plate.
 */
function withoutInk(node: Node, inPicture: boolean): Node {
  const { effects } = node;
  if (!effects?.length) return node;
  const inWhite = (effect: Effect): Effect | [] => {
    const act = actOf(effect);
    // What lies beneath, or its object, tells what light takes away.
    if (act === 'casts' && isLight(effect)) return [];
    if (act === 'lights' && isLight(effect) && !inPicture) return effect;
    if (act === 'lights')
      return effect.mode === 'multiply' ? [] : { ...effect, color: WHITE, mode: 'normal' };
    // A shadow in the colours of its object keeps the spot inks.
    const key = effect.shadowFrom === 'darkness' ? 'black' : 'color';
    return act === 'casts' ? { ...effect, [key]: WHITE } : effect;
  };
  return withEffects(node, effects.flatMap(inWhite));
}

/** Whether a node, or anything in it, may be painted with a spot ink. Patterns have paints of their own. */
export const hasInk = (doc: DocumentView, node: Node, id: string): boolean =>
  paintsOf(node).some(
    paint => paint.type === 'pattern' || colorsOf(paint).some(({ swatchId }) => swatchId === id),
  ) || childRecords(doc, node).some(child => hasInk(doc, child, id));

/** An effect that shows how much of a spot ink the pixels of an object have. */
const IN_SPOT_INK = 'inSpotInk';

/**
 * The effect for an object in a picture. Filters bring dark of their own, such as shadows, which is printed with the process
 * inks: what they make of the same object without any ink doesn't count.
 */
export function inSpotInk(doc: DocumentView, id: string, object: Node): Effect {
  const filters = object.effects?.filter(effect => !liesBeneath(effect)) ?? [];
  const blank = { ...asShape(object), effects: [{ type: KNOCKOUT }, ...filters] };
  return { type: IN_SPOT_INK, ink: colorInPictures(doc, id), blank };
}

registerRasterEffect(IN_SPOT_INK, (layer, { ink, blank }, scale, pool, place) => {
  const { canvas, context } = layer;
  const ground = drawnLike(layer, blank as Node, scale, pool, place);
  const [picture, { data: without }] = [context, ground.context].map(each =>
    each.getImageData(0, 0, canvas.width, canvas.height),
  );
  pool.release(ground);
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
