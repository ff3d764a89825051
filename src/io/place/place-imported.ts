import { rectCenter } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { takeOver } from '../../core/document/definitions';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import { snapPlacing } from '../../editing/gestures/snap';
import type { App } from '../../shell/app/app';
import type { PlaceResult } from '../import-types';
import type { PlaceOptions } from '../importers';
import { placeInsertionPoint, readyTargetLayer, transactPlacing } from './place-target';

export interface PlaceImportedOptions extends PlaceOptions {
  /** The message if the file has no visible artwork. */
  empty?: string;
}

/**
 * Inserts imported artwork with its center on a point, as one undo step, and returns the id of its top node.
 * Returns null and tells the user if there is nothing to insert or no layer for it. Also returns null if the
 * document was closed meanwhile.
 */
export async function placeImported(
  app: App,
  editor: Editor,
  result: PlaceResult,
  options: PlaceImportedOptions = {},
): Promise<string | null> {
  const { doc } = editor;
  const { subtree, assets, swatches, patterns, bounds, warnings } = result;
  const layerId = await readyTargetLayer(app, editor);
  if (!layerId) return null;
  if (!subtree) {
    app.notify(options.empty ?? 'The file has no visible artwork.');
    return null;
  }
  const { point = editor.view.center, name, select = true } = options;
  const [top, ...others] = subtree.nodes;
  const root = { ...top, name: top.name || result.name || name || '' } as Node;
  const id = transactPlacing(editor, options, () => {
    const nodes = takeOver(doc, { assets, swatches, patterns }, [root, ...others]);
    const { parentId, index } = placeInsertionPoint(editor, layerId);
    const placed = doc.importSubtree({ root: root.id, nodes }, parentId, index);
    if (bounds) {
      const middle = rectCenter(bounds);
      const { x, y } = snapPlacing(editor, bounds, point.x - middle.x, point.y - middle.y);
      transformNodes(doc, [placed.id], translateMatrix(x, y));
    }
    if (select) editor.select([placed.id]);
    return placed.id;
  });
  if (warnings.length) app.tellImportWarnings?.(warnings);
  return id;
}
