import type { DocumentView } from '../../core/document/document-view';
import type { Effect, Node } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import { castsAsLight, lightsWithin } from '../../core/render/paper-matters';
import { liesBeneath, RASTER_EFFECT_TYPES } from '../../core/render/raster-effects';
import { colorsOf, isGradientPaint } from '../../engines/paint/gradient';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { mapNodePaints } from '../plain-paints';
import {
  grayOf,
  knockout,
  lightens,
  type NodeOnPlate,
  overprints,
  plain,
  replacing,
  tileId,
  WHITE,
  withEffects,
} from './plate-paints';
import { spotInks } from './spot-inks';

/** Shows each colour by how much of a spot ink it has, the darker the more; all else makes room for it. */
export function onSpotPlate(doc: DocumentView, id: string, inPicture: boolean): NodeOnPlate {
  const ink = spotInks(doc).find(each => each.id === id);
  /** Null for a colour that isn't printed with it. */
  const coverage = ({ color, swatchId, tint }: ColorFields): string | null =>
    ink && swatchId === id ? grayOf(1 - spotCoverage(color, ink.color, tint)) : null;
  const map = (paint: Paint, isOver: boolean): Paint | null => {
    if (paint.type === 'pattern') return { ...paint, id: tileId(paint.id, { inPicture, isOver }) };
    if (isOver && colorsOf(paint).every(color => coverage(color) === null)) return null;
    if (isGradientPaint(paint))
      return { ...paint, stops: paint.stops.map(stop => plain(stop, coverage(stop) ?? WHITE)) };
    return paint.type === 'solid' ? plain(paint, coverage(paint) ?? WHITE) : { type: 'solid', color: WHITE };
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

/**
 * A node with those of its effects that count for an ink which none of them has: shadows and glows are printed with the
 * process inks, and take away of this one where they cover it. What fades or is blurred is so on every plate.
 */
function withoutInk(node: Node, inPicture: boolean): Node {
  const { effects } = node;
  if (!effects?.length) return node;
  const kept = effects.flatMap((effect): Effect | [] => {
    // Only its object tells what such light takes away.
    if (!inPicture && lightsWithin(effect)) return effect;
    if (lightens(effect)) return { ...effect, color: WHITE, mode: 'normal' };
    // Of its own colours such a shadow keeps the spot inks.
    if (effect.shadowFrom === 'darkness') return { ...effect, black: WHITE };
    if (liesBeneath(effect)) return castsAsLight(effect) ? [] : { ...effect, color: WHITE };
    return SOFTENING.has(effect.type) || !RASTER_EFFECT_TYPES.has(effect.type) ? effect : [];
  });
  return withEffects(node, kept);
}

const SOFTENING = new Set(['feather', 'blur']);
