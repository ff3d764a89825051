import { pointsBounds } from '../../../core/bounds/rects';
import type { Editor } from '../../../core/editor/editor';
import type { Point } from '../../../core/geometry/types';
import { insideOutline } from '../../../editing/gestures/hit-path';
import type { PathItem } from '../../../editing/operations/engine-shapes';
import { removeObject } from '../../../editing/operations/selected-objects';
import type { App } from '../../../shell/app/app';
import { runPathfinder } from '../../commands/pathfinder';
import { pathItemsInRect } from '../targets';

/** The effect of a scribble on the closed shapes under it. */
export interface Scribble {
  action: 'delete' | 'punch' | 'merge';
  shapes: PathItem[];
  /** The shape where the scribble began. Its paint is used for merged shapes. */
  first: PathItem;
}

/** The number of points on the scribble that are tested. */
const SAMPLES = 80;

export function readScribble(editor: Editor, points: readonly Point[]): Scribble | null {
  const near = pathItemsInRect(editor, pointsBounds(points)).filter(isClosed).reverse();
  const step = Math.max(1, Math.floor(points.length / SAMPLES));
  const hits = points
    .filter((_, i) => i % step === 0)
    .map(({ x, y }) => near.filter(item => insideOutline(editor.doc, item, x, y)));
  const shapes = [...new Set(hits.flat())];
  if (!shapes.length) return null;
  const first = hits[0][0] ?? shapes[0];
  if (shapes.length === 1) return { action: 'delete', shapes, first };
  const staysInOverlaps = hits.every(({ length }) => length !== 1);
  return { action: staysInOverlaps ? 'punch' : 'merge', shapes, first };
}

/** Deletes, punches out or merges the shapes of a scribble. */
export async function applyScribble(
  app: App,
  editor: Editor,
  { action, shapes, first }: Scribble,
): Promise<void> {
  const { doc } = editor;
  if (action === 'delete') {
    doc.transact('Delete Shape', () => removeObject(editor, first.id));
    editor.clearSelection();
    return;
  }
  editor.select(shapes.map(({ id }) => id));
  if (action === 'merge') {
    const { fill, stroke, strokeWidth } = first;
    doc.transact('Merge Shapes', () => {
      for (const { id } of shapes) doc.update(id, { fill, stroke, strokeWidth });
    });
  }
  await runPathfinder(app, action === 'punch' ? 'exclude' : 'unite');
}

function isClosed(item: PathItem): boolean {
  return item.type === 'compound' || item.closed;
}
