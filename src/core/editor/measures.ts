import type { Preferences } from '../document/preferences';
import { formatLength } from '../document/units';
import { IDENTITY_MATRIX } from '../geometry/matrix';
import type { Matrix, Point } from '../geometry/types';
import type { Editor } from './editor';

/**
 * Returns the distance that counts as a hit, in document points. `pixels` is that distance at the default
 * tolerance. A tolerance of 0, which imported settings may have, counts as the default, since no line could
 * be hit otherwise.
 */
export function hitTolerance(editor: Editor, pixels = 4): number {
  return (pixels * ((editor.prefs.get('selectionTolerance') || 3) / 3)) / editor.view.zoom;
}

/** Returns the base angle of constrained directions, in degrees counterclockwise on screen. */
export function constrainAngle({ prefs }: { prefs: Preferences }): number {
  return prefs.get('constrainAngle');
}

/** Returns the point as far from (`x0`, `y0`) as (`x`, `y`), in the nearest of eight directions. */
export function constrainTo45(x0: number, y0: number, x: number, y: number, baseAngle = 0): Point {
  const step = Math.PI / 4;
  const base = (-baseAngle * Math.PI) / 180;
  const direction = Math.round((Math.atan2(y - y0, x - x0) - base) / step) * step + base;
  const distance = Math.hypot(x - x0, y - y0);
  // Make vertical and horizontal lines exact, since even a tiny width could be scaled up.
  const along = (part: number) => (Math.abs(part) < 1e-12 ? 0 : part * distance);
  return { x: x0 + along(Math.cos(direction)), y: y0 + along(Math.sin(direction)) };
}

/** Formats a length in the document's unit, for the feedback of a drag. */
export function formatDocLength(editor: Editor, points: number): string {
  return formatLength(points, editor.doc.root.units || 'pt', { digits: 2 });
}

/** Whether a matrix has no visible effect. */
export function isIdentityTransform(matrix: Readonly<Matrix>): boolean {
  return matrix.every((value, i) => Math.abs(value - IDENTITY_MATRIX[i]) < 1e-9);
}
