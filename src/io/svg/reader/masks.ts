import type { Node } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { obbTransform } from './clip-geometry';
import { type ComputedStyle, isGiven } from './computed-style';
import { styleWhereDefined } from './defined-style';
import type { ImportedArtwork } from './imported-artwork';
import { shownArea, toneOf } from './mask-areas';
import { Lengths, type Steps, type SvgSource, type WalkContext } from './svg-source';

/** Masks written by this program begin with a background rectangle of at least this size. */
const GROUND_SIZE = 100_000;

/**
 * Applies an element's `mask` to its nodes: as a clipping path if that looks the same, else as an opacity
 * mask.
 */
export function* applyMask(
  source: SvgSource,
  value: string,
  ids: string[],
  context: WalkContext,
): Steps<string[]> {
  const { art } = source;
  const element = source.referenced(value, 'mask');
  const units = element && obbTransform(source, context.ctm, ids);
  if (!units || context.useStack.has(element)) return ids;
  const style = styleWhereDefined(source, element);
  const isInBox = element.getAttribute('maskContentUnits') === 'objectBoundingBox';
  const ctm = isInBox ? multiplyMatrix(context.ctm, units) : context.ctm;
  const useStack = new Set(context.useStack).add(element);
  const inverted = invertedContent(source, element, style);
  let shapes = yield* source.walk.convertChildren(source, inverted ?? element, {
    ...context,
    ctm,
    style,
    useStack,
  });

  const region = maskRegion(element, new Lengths(source, style), units);
  const area = !region && !inverted && !isGiven(style.mask) && shownArea(art, shapes);
  if (area) {
    art.take(shapes);
    art.warn('Masks were converted to clipping paths.');
    return [art.clip(ids, area.subpaths, area.rule)];
  }
  if (shapes.length && region) shapes = art.clipToBox(shapes, region, context.ctm);
  if (shapes.length && isGiven(style.mask))
    shapes = yield* applyMask(source, style.mask, shapes, { ...context, useStack });
  // An empty mask hides everything.
  if (!shapes.length) return [];
  if (style['mask-type'] === 'alpha') paintWhite(art, shapes);
  const ground = groundTone(art, shapes[0]);
  if (ground) art.take(shapes.splice(0, 1));
  return [art.mask(ids, shapes, { clip: ground !== 'white', ...(inverted && { invert: true }) })];
}

/**
 * Returns the group with inverted brightness if a mask consists of one. This program writes inverted masks
 * that way.
 */
function invertedContent(source: SvgSource, mask: Element, style: ComputedStyle): Element | null {
  const group = mask.children.length === 1 ? mask.firstElementChild! : null;
  const filter = group && source.referenced(source.styleOf(group, style).filter, 'filter');
  const tables = Array.from(filter?.querySelectorAll('feFuncR, feFuncG, feFuncB') ?? []);
  return tables.length === 3 && tables.every(table => table.getAttribute('tableValues') === '1 0')
    ? group
    : null;
}

/** Returns the rectangle outside of which a mask hides everything; null if objects never extend beyond it. */
function maskRegion(element: Element, lengths: Lengths, [w, , , h, x, y]: Matrix): Rect | null {
  const read = (name: string, fallback: string) => element.getAttribute(name) ?? fallback;
  if (!['x', 'y', 'width', 'height'].some(name => element.hasAttribute(name))) return null;
  const isInUserSpace = element.getAttribute('maskUnits') === 'userSpaceOnUse';
  const box = {
    x: lengths.x(read('x', '-10%')),
    y: lengths.y(read('y', '-10%')),
    w: lengths.x(read('width', '120%')),
    h: lengths.y(read('height', '120%')),
  };
  if (isInUserSpace) return box;
  const share = (name: string, fallback: string) => shareOf(read(name, fallback));
  return {
    x: x + share('x', '-10%') * w,
    y: y + share('y', '-10%') * h,
    w: share('width', '120%') * w,
    h: share('height', '120%') * h,
  };
}

function shareOf(text: string): number {
  return Number.parseFloat(text) / (text.trim().endsWith('%') ? 100 : 1) || 0;
}

/** Returns the color of a mask's background rectangle; null if it has none. */
function groundTone(art: ImportedArtwork, id: string): 'white' | 'black' | null {
  const node = art.nodes.get(id)!;
  const isVast = (art.contentBounds([id])?.w ?? 0) >= GROUND_SIZE;
  const tone = node.type === 'path' && isVast ? toneOf(node) : null;
  return tone === 'white' || tone === 'black' ? tone : null;
}

/** Paints artwork white, so that a luminance mask works like an alpha mask. */
function paintWhite(art: ImportedArtwork, ids: readonly string[]): void {
  for (const id of ids) {
    const node = art.nodes.get(id)!;
    paintWhite(art, node.children ?? []);
    if (node.fill || node.stroke)
      art.update(id, { fill: white(node.fill), stroke: white(node.stroke) } as Partial<Node>);
  }
}

function white(paint: Paint | null | undefined): Paint | null {
  if (!paint) return null;
  if ('stops' in paint) return { ...paint, stops: paint.stops.map(stop => ({ ...stop, color: '#ffffff' })) };
  return paint.type === 'solid' ? { ...paint, color: '#ffffff' } : paint;
}
