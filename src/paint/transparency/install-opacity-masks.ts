import { artworkModule, now } from '../../base/artwork-modules';
import { plug, wrap } from '../../base/plug';
import { transformHooks } from '../../core/bounds/transform-hooks';
import type { TransformOptions } from '../../core/bounds/transform-options';
import { copyHooks } from '../../core/document/copy-subtrees';
import { deletionHooks } from '../../core/document/deletion-hooks';
import type { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import { sharedDocuments } from '../../core/document/shared-documents';
import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { plainMaskGroup } from '../../core/live/mask-art';
import { canvasRenderHooks } from '../../core/render/canvas-hooks';
import { drawHooks } from '../../core/render/draw-hooks';
import { drawNode } from '../../core/render/draw-node';
import { exportBakers } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { eachEditor } from '../../shell/app/each-editor';
import { isolate, maskBeingEdited, maskEditGroup } from './opacity-masks';

const drawing = artworkModule(() => import('./draw-opacity-mask'));

/** Has opacity masks drawn, moved with what they mask, and shown as outlines while they are edited. */
export function installOpacityMasks(app: App): void {
  app.own(
    wrap(
      drawHooks,
      'opacityMask',
      () =>
        (...masked) =>
          now(drawing)?.drawOpacityMask(...masked),
    ),
    plug(transformHooks, moveLinkedMask),
    plug(exportBakers, {
      key: 'maskEdit',
      test: node => node.type === 'group' && !!node.maskEdit,
      bake: node => ({ ...node, hidden: true }),
    }),
    plug(deletionHooks, endEditingOfDeleted),
    plug(copyHooks, { links: [], detach: detachFromEditing }),
    plug(canvasRenderHooks.dimIsolation, ({ doc }) => !maskEditGroup(doc)),
    plug(canvasRenderHooks.afterArt, outlineEditedMask),
  );
  eachEditor(app, editor => {
    const { doc } = editor;
    if (!sharedDocuments.has(doc)) resumeEditing(editor);
    let edited = maskEditGroup(doc)?.id;
    editor.on('doc-change', ({ commit, undo }) => {
      if (!commit) return;
      const before = edited;
      edited = maskEditGroup(doc)?.id;
      if (undo && edited !== before) resumeEditing(editor);
    });
  });
}

/** A linked mask goes wherever its object goes, any other with the page. */
function moveLinkedMask(
  { opacityMask }: Node,
  matrix: Matrix,
  { withPage }: TransformOptions,
): NodePatch | null {
  if (!opacityMask || (opacityMask.unlinked && !withPage)) return null;
  return { opacityMask: { ...opacityMask, transform: multiplyMatrix(matrix, opacityMask.transform) } };
}

/** A mask isn't edited any longer when the object that it masks is deleted, or the group in which that is done. */
function endEditingOfDeleted(doc: Document, ids: readonly string[]): void {
  const group = maskEditGroup(doc);
  if (!group) return;
  const { owner } = group.maskEdit!;
  const leaves = (id: string) => ids.some(each => each === id || doc.isAncestor(each, id));
  if (!leaves(group.id)) {
    if (leaves(owner)) doc.remove(group.id);
    return;
  }
  const mask = maskBeingEdited(doc)?.opacityMask;
  if (mask) doc.update(owner, { opacityMask: { ...mask, editing: undefined } });
}

/** Copies are as if the mask wasn't edited just now; of both together, the artwork is in the mask already. */
function detachFromEditing(doc: Document, nodes: ReadonlyMap<string, Node>): Node[] {
  const group = maskEditGroup(doc);
  if (!group) return [];
  const owner = nodes.get(group.maskEdit!.owner);
  const copies: Node[] = [];
  if (owner?.opacityMask)
    copies.push({ ...owner, opacityMask: { ...owner.opacityMask, editing: undefined } });
  const copied = nodes.get(group.id);
  if (copied?.type === 'group') copies.push({ ...plainMaskGroup(copied), hidden: !!owner });
  return copies;
}

/** Shows what a mask that is being edited is made of, above the artwork that it masks. */
function outlineEditedMask(context: CanvasRenderingContext2D, { doc, view }: Editor): void {
  const group = maskEditGroup(doc);
  if (!group) return;
  context.save();
  context.globalAlpha = 0.6;
  const outlines = { outline: true, outlineColor: '#7f7f7f', hairline: view.unit, scale: view.zoom };
  drawNode(context, doc, plainMaskGroup(group), outlines);
  context.restore();
}

/** Goes back to editing a mask that an undone step, or a file, leaves unfinished, but not one that a collaborator edits. */
function resumeEditing(editor: Editor): void {
  const { doc, isolation } = editor;
  const group = maskEditGroup(doc);
  if (group && (!isolation || doc.isAncestor(isolation, group.id))) isolate(editor, group.id, []);
}
