/*
 * Measures a symbol's artwork and picks a point on the resulting rectangle by a two-letter code. A
 * symbol without visible artwork has null bounds, which registrationPoint turns into the origin.
 */
import { geometricBounds, visualBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { SymbolDefinition } from '../../core/document/symbol-records';
import type { Point, Rect } from '../../core/geometry/types';
import { masterArt } from './symbol-store';

/** The nine points of a rectangle by row and column, in reading order. */
export const REGISTRATION_CODES = ['tl', 'tc', 'tr', 'cl', 'cc', 'cr', 'bl', 'bc', 'br'] as const;

export type RegistrationCode = (typeof REGISTRATION_CODES)[number];

/** Returns the bounds of a symbol's visible artwork, in its own coordinates. */
export function symbolBounds(doc: DocumentView, definition: SymbolDefinition, visual = false): Rect | null {
  const measure = visual ? visualBounds : geometricBounds;
  // Only top-level nodes are filtered by their hidden flag here. Starting from null keeps an empty
  // symbol distinct from one with an empty rectangle at the origin.
  return masterArt(doc, definition)
    .filter(node => !node.hidden)
    .reduce<Rect | null>((all, node) => unionRect(all, measure(doc, node)), null);
}

export function registrationPoint(bounds: Rect | null, code: RegistrationCode = 'cc'): Point {
  if (!bounds) return { x: 0, y: 0 };
  const share = (letter: string, first: string, last: string) =>
    letter === first ? 0 : letter === last ? 1 : 0.5;
  // The second letter selects the column and the first the row. With x 10 and w 40, 'tr' gives x
  // 50, 'tc' gives 30.
  return {
    x: bounds.x + bounds.w * share(code[1], 'l', 'r'),
    y: bounds.y + bounds.h * share(code[0], 't', 'b'),
  };
}
