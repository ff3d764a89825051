import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Point, Subpath } from '../../core/geometry/types';
import type { GeomResult } from '../../engines/geometry/geometry-codec';
import { hasStroke } from '../commands/edit-paths';

/** As near as the engine gives back the ends of a line, in points. */
const SAME_PLACE = 0.01;

/**
 * Whether a closed path is a line around nothing. As an area it would get a hole, and with it more lines, where somebody
 * erases in it.
 */
export function isFrame(doc: Document, source: Node, node: Node): boolean {
  if (node.type !== 'path' || !node.closed || node.fill || !hasStroke(node)) return false;
  return !node.appearance?.some(({ type }) => type === 'fill') && !clipsItsGroup(doc, source.id);
}

/** The same line with two ends, which lie where it began. */
export function openedFrame({ anchors: [first, ...others] }: Subpath): Subpath {
  const { x, y } = first;
  const anchors = [{ ...first, ix: x, iy: y }, ...others, { ...first, ox: x, oy: y }];
  return { anchors, closed: false };
}

/** Makes one piece of the two that meet where a frame was opened. `starts` are these places, by the index of the shape. */
export function joinFrames(results: readonly GeomResult[], starts: ReadonlyMap<number, Point>): GeomResult[] {
  const pieces = [...results];
  for (const [frame, start] of starts) {
    const isHere = (anchor: Point | undefined) =>
      !!anchor && Math.hypot(anchor.x - start.x, anchor.y - start.y) < SAME_PLACE;
    const own = pieces.filter(({ owner, unchanged }) => owner === frame && !unchanged);
    const ending = own.find(({ subpaths }) => isHere(subpaths[0]?.anchors.at(-1)));
    const beginning = own.find(piece => piece !== ending && isHere(piece.subpaths[0]?.anchors[0]));
    if (!ending || !beginning) continue;
    const before = ending.subpaths[0].anchors;
    const [{ ox, oy }, ...after] = beginning.subpaths[0].anchors;
    const anchors = [...before.slice(0, -1), { ...before[before.length - 1], ox, oy }, ...after];
    pieces.splice(pieces.indexOf(ending), 1, { ...ending, subpaths: [{ anchors, closed: false }] });
    pieces.splice(pieces.indexOf(beginning), 1);
  }
  return pieces;
}
