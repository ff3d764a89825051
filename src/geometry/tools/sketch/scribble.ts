import { pointsBounds } from '../../../core/bounds/rects';
import type { Node } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import type { Point } from '../../../core/geometry/types';
import { insideOutline } from '../../../editing/gestures/hit-path';
import { removeObject } from '../../../editing/operations/selected-objects';
import type { PathItem } from '../../../engines/geometry/engine-shapes';
import { replaceNodes } from '../../../engines/geometry/results';
import type { App } from '../../../shell/app/app';
import { editPaths } from '../../commands/edit-paths';
import { combineSelection, runPathfinder } from '../../commands/pathfinder';
import { pathfinderOptions } from '../../commands/pathfinder-kinds';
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
  if (action === 'punch') await runPathfinder(app, 'exclude');
  else await mergeShapes(app, editor, shapes, first);
}

async function mergeShapes(
  app: App,
  editor: Editor,
  shapes: readonly PathItem[],
  { fill, stroke, strokeWidth }: PathItem,
) {
  await editPaths(app, editor, {
    label: 'Merge Shapes',
    sources: shapes,
    compute: () => combineSelection(editor, 'unite', pathfinderOptions(app.prefs)),
    apply({ sources, items }) {
      const painted = items.map(item => ({
        ...item,
        node: { ...item.node, fill, stroke, strokeWidth } as Node,
      }));
      return replaceNodes(editor.doc, sources, painted);
    },
  });
}

function isClosed(item: PathItem): boolean {
  return item.type === 'compound' || item.closed;
}
