import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { insertAnchorAt, nearestOnSubpath, reverseAnchors } from '../../core/geometry/curves';
import type { Anchor, Point } from '../../core/geometry/types';
import { pathsToDrawOn } from '../../tools/freehand/pencil-tool';

type PlaceOnPath = NonNullable<ReturnType<typeof nearestOnSubpath>>;

/** The positions at which a drawn line leaves a path and returns to it. `to` is null if it doesn't return. */
export interface Redrawing {
  path: PathNode;
  from: PlaceOnPath;
  to: PlaceOnPath | null;
}

/**
 * Returns the path that a drawn line redraws: one that it starts on, at most `reach` away, but not at an end.
 */
export function redrawnPath(editor: Editor, points: readonly Point[], reach: number): Redrawing | null {
  const [first, last] = [points[0], points[points.length - 1]];
  for (const path of pathsToDrawOn(editor)) {
    const near = ({ x, y }: Point) => {
      const place = nearestOnSubpath(path.anchors, false, x, y);
      return place && place.d <= reach ? place : null;
    };
    const from = near(first);
    if (from && !isEnd(path, from)) return { path, from, to: near(last) };
  }
  return null;
}

function isEnd({ anchors }: PathNode, { index, t }: PlaceOnPath): boolean {
  return index + t < 0.001 || index + t > anchors.length - 1.001;
}

/**
 * Returns the anchors of a path with a new line in place of the part between its two contacts, or between the
 * first contact and the end of the path. The line must start and end on the path.
 */
export function spliceAnchors({ path: { anchors }, from, to }: Redrawing, line: readonly Anchor[]): Anchor[] {
  const places = [from.index + from.t, to ? to.index + to.t : anchors.length - 1];
  const isBackwards = places[1] < places[0];
  const [start, end] = isBackwards ? places.reverse() : places;
  const before = anchorsUpTo(anchors, start);
  // The rest of the path is the beginning of the reversed one.
  const after = reverseAnchors(anchorsUpTo(reverseAnchors(anchors), anchors.length - 1 - end));
  const drawn = isBackwards ? reverseAnchors(line) : [...line];
  const last = drawn.length - 1;
  const [{ ix, iy }, { ox, oy }] = [before[before.length - 1], after[0]];
  if (before.length > 1) drawn[0] = { ...drawn[0], ix, iy };
  if (after.length > 1) drawn[last] = { ...drawn[last], ox, oy };
  return [...before.slice(0, -1), ...drawn, ...after.slice(1)];
}

/** Returns the anchors of an open path from its start to a position. Whole numbers are existing anchors. */
function anchorsUpTo(anchors: Anchor[], place: number): Anchor[] {
  const nearest = Math.round(place);
  if (Math.abs(place - nearest) < 1e-6) return anchors.slice(0, nearest + 1);
  const index = Math.floor(place);
  return insertAnchorAt(anchors, false, index, place - index).slice(0, index + 2);
}
