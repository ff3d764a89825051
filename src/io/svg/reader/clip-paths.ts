import { multiplyMatrix } from '../../../core/geometry/matrix';
import { boxUnits, type ClipPiece, clipGeometry } from './clip-geometry';
import type { ComputedStyle } from './computed-style';
import type { ImportedArtwork } from './imported-artwork';
import { elementTransform, type Steps, type SvgSource, type WalkContext } from './svg-source';

/**
 * Clips what an element became as its `clip-path` says; without any area to show, nothing is left of it. `parentStyle`
 * is that of what is around the element.
 */
export function* applyClip(
  source: SvgSource,
  value: string,
  ids: string[],
  context: WalkContext,
  parentStyle: ComputedStyle,
): Steps<string[]> {
  const { art } = source;
  const element = source.referenced(value, 'clipPath');
  if (!element || context.uses.has(element)) return ids;
  const style = source.styleOf(element, parentStyle);
  const own = elementTransform(element, style, source);
  const space = own ? multiplyMatrix(context.ctm, own) : context.ctm;
  let ctm = space;
  if (element.getAttribute('clipPathUnits') === 'objectBoundingBox') {
    const units = boxUnits(source, context.ctm, ids);
    if (!units) return ids;
    ctm = multiplyMatrix(space, units);
  }
  const pieces = yield* clipGeometry(source, element, ctm, style);
  if (!pieces.length) return [];

  let clipped = [clipTo(art, ids, pieces)];
  const uses = new Set(context.uses).add(element);
  const clips = [{ style, ctm: space }, ...(pieces.length === 1 ? pieces : [])];
  for (const each of clips) {
    const further = each.style['clip-path'];
    if (clipped.length && isGiven(further))
      clipped = yield* applyClip(source, further, clipped, { ...context, ctm: each.ctm, uses }, style);
  }
  if (pieces.length > 1 && pieces.some(piece => isGiven(piece.style['clip-path'])))
    art.warn('Nested clipping paths were simplified.');
  return clipped;
}

export function isGiven(value: string): boolean {
  return value !== '' && value !== 'none';
}

/** Texts clip with their characters, so that they stay editable. */
function clipTo(art: ImportedArtwork, ids: string[], pieces: readonly ClipPiece[]): string {
  const subpaths = pieces.flatMap(piece => piece.subpaths);
  const rule = pieces.some(piece => piece.rule === 'evenodd') ? 'evenodd' : 'nonzero';
  const texts = pieces.flatMap(piece => piece.texts);
  if (!texts.length) return art.clip(ids, subpaths, rule);
  const shapes = subpaths.length ? [...texts, art.path(subpaths, rule)] : texts;
  return art.clipWith(ids, shapes.length > 1 ? art.group(shapes) : shapes[0]);
}
