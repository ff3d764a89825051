import { sameItems } from '../../base/equal';
import { childRecords, type DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { flattenSubpath, makeAnchor } from '../../core/geometry/curves';
import type { Point } from '../../core/geometry/types';
import { artworkKindOf } from '../../core/live/live-kinds';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { wrapOffset, wrapOutlines } from '../wrap/text-wraps';

type Outlines = readonly (readonly Point[])[];

/** The outline around all faces of a solid. */
interface Silhouette {
  /** What `outlines` runs around. */
  faces: Outlines;
  outlines: Outlines;
  /** The geometry engine is at work on a newer one. */
  isAwaited: boolean;
}

/** By the id of the object. */
const silhouettes = new WeakMap<Editor, Map<string, Silhouette>>();

/** Shows around selected objects how far they push text away. */
export function drawWrapOutlines(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, selection, view } = editor;
  for (const id of selection) {
    const node = doc.get(id);
    if (!node?.textWrap || doc.isHidden(id)) continue;
    const path = new Path2D();
    const outlines = wrapOutlines(doc, node);
    for (const outline of showsSolid(doc, node) ? silhouetteOf(editor, id, outlines) : outlines) {
      for (const [i, { x, y }] of outline.entries()) path[i ? 'lineTo' : 'moveTo'](x, y);
      path.closePath();
    }
    const offset = Math.abs(wrapOffset(node));
    context.save();
    context.transform(...view.matrix);
    if (offset) {
      context.lineJoin = 'round';
      context.lineWidth = 2 * offset;
      context.strokeStyle = 'rgba(79, 128, 255, 0.16)';
      context.stroke(path);
    }
    context.lineWidth = 1 / view.zoom;
    context.setLineDash([3 / view.zoom, 3 / view.zoom]);
    context.strokeStyle = 'rgba(79, 128, 255, 0.8)';
    context.stroke(path);
    context.restore();
  }
}

/** Whether an object is or holds a solid, whose many faces would be covered by lines around each of them. */
function showsSolid(doc: DocumentView, node: Node): boolean {
  return !!artworkKindOf(node)?.drawsEffect || childRecords(doc, node).some(child => showsSolid(doc, child));
}

/** The outline around all faces; the one before, or none, until the geometry engine has found it. */
function silhouetteOf(editor: Editor, id: string, faces: Outlines): Outlines {
  const known = silhouettes.get(editor) ?? new Map<string, Silhouette>();
  silhouettes.set(editor, known);
  const silhouette = known.get(id) ?? { faces: [], outlines: [], isAwaited: false };
  known.set(id, silhouette);
  // A solid that changes all the time is asked about again when its last answer has come.
  if (silhouette.isAwaited || sameItems(silhouette.faces, faces)) return silhouette.outlines;
  silhouette.isAwaited = true;
  void unite(faces)
    .catch(() => faces)
    .then(outlines => {
      Object.assign(silhouette, { faces, outlines, isAwaited: false });
      editor.emit('overlay');
    });
  return silhouette.outlines;
}

async function unite(faces: Outlines): Promise<Outlines> {
  const shapes = faces.map(face => ({
    subpaths: [{ anchors: face.map(({ x, y }) => makeAnchor(x, y)), closed: true }],
    filled: true,
  }));
  const united = await runGeometry(GeomOp.UNITE, shapes, [], { worker: true });
  return united.flatMap(({ subpaths }) =>
    subpaths.map(({ anchors, closed }) => flattenSubpath(anchors, closed, 0.5)),
  );
}
