import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Point, Subpath } from '../../core/geometry/types';
import { isOpenUnfilledPath } from '../../editing/operations/engine-shapes';
import type { GeomResult, GeomShape } from '../../engines/geometry/geometry-codec';
import { hasStroke } from '../commands/edit-paths';
import type { Operand } from '../commands/operands';

/** The distance within which the engine returns the ends of a line, in points. */
const SAME_PLACE = 0.01;

/** A shape for the engine: an object, or a single line of it. */
interface Part {
  owner: number;
  shape: GeomShape;
  line?: Subpath;
}

/** The shapes for the engine, and a function that maps its results to the original objects. */
interface Erasable {
  shapes: GeomShape[];
  resultsOf(answers: readonly GeomResult[]): GeomResult[];
}

/**
 * Prepares objects for erasing. Unfilled outlines are passed as separate lines: as areas they would get a
 * hole, whose edge would show as new lines.
 */
export function erasable(doc: Document, operands: readonly Operand[]): Erasable {
  const frames = operands.map(operand => isFrame(doc, operand));
  const parts = operands.flatMap(({ node, shape }, owner): Part | Part[] => {
    if (!frames[owner]) return { owner, shape: { ...shape, string: isOpenUnfilledPath(node) } };
    return shape.subpaths.map(line => {
      const subpaths = [line.closed ? opened(line) : line];
      return { owner, shape: { ...shape, subpaths, string: true }, line };
    });
  });
  return {
    shapes: parts.map(({ shape }) => shape),
    resultsOf(answers) {
      const answered = parts.map((): GeomResult[] => []);
      for (const answer of answers)
        answered[answer.owner].push({ ...answer, owner: parts[answer.owner].owner });
      const left = operands.map((): GeomResult[] => []);
      for (const [i, { owner, line }] of parts.entries())
        left[owner].push(...(line?.closed ? rejoined(answered[i], line) : answered[i]));
      return left.flatMap((results, owner) =>
        frames[owner] && operands[owner].node.type === 'compound' ? together(results) : results,
      );
    },
  };
}

function isFrame(doc: Document, { source, node }: Operand): boolean {
  if (node.fill || !hasStroke(node) || isOpenUnfilledPath(node)) return false;
  return !node.appearance?.some(({ type }) => type === 'fill') && !clipsItsGroup(doc, source.id);
}

/** Returns a closed line as an open one with both ends at its first anchor. */
function opened({ anchors: [first, ...others] }: Subpath): Subpath {
  const { x, y } = first;
  const anchors = [{ ...first, ix: x, iy: y }, ...others, { ...first, ox: x, oy: y }];
  return { anchors, closed: false };
}

/**
 * Joins the two pieces that meet where a closed line was opened. If nothing was erased, returns the closed
 * line.
 */
function rejoined(pieces: GeomResult[], line: Subpath): GeomResult[] {
  const [start] = line.anchors;
  const isHere = (anchor: Point | undefined) =>
    !!anchor && Math.hypot(anchor.x - start.x, anchor.y - start.y) < SAME_PLACE;
  if (pieces.some(({ unchanged }) => unchanged)) return [{ ...pieces[0], subpaths: [line] }];
  const ending = pieces.find(({ subpaths }) => isHere(subpaths[0]?.anchors.at(-1)));
  const beginning = pieces.find(piece => piece !== ending && isHere(piece.subpaths[0]?.anchors[0]));
  if (!ending || !beginning) return pieces;
  const before = ending.subpaths[0].anchors;
  const [{ ox, oy }, ...after] = beginning.subpaths[0].anchors;
  const anchors = [...before.slice(0, -1), { ...before[before.length - 1], ox, oy }, ...after];
  const joined = { ...ending, subpaths: [{ anchors, closed: false }] };
  return pieces.flatMap(piece => (piece === ending ? joined : piece === beginning ? [] : piece));
}

/** Combines the lines of a compound path to one result, so that they stay one object. */
function together(results: GeomResult[]): GeomResult[] {
  if (!results.length) return [];
  const unchanged = results.every(each => each.unchanged);
  return [{ ...results[0], unchanged, subpaths: results.flatMap(({ subpaths }) => subpaths) }];
}
