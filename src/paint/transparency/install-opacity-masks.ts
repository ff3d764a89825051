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

/** Adds opacity masks to drawing, transforms, exports and editing. */
export function installOpacityMasks(app: App): void {
  app.own(
    wrap(
      drawHooks,
      'opacityMask',
      () =>
        (...masked) =>
          now(drawing)?.opacityMaskDrawHook(...masked),
    ),
    plug(transformHooks, opacityMaskTransformHook),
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

/** A linked mask moves with its object. Other masks move only with the whole page. */
function opacityMaskTransformHook(
  { opacityMask }: Node,
  matrix: Matrix,
  { withPage }: TransformOptions,
): NodePatch | null {
  if (!opacityMask || (opacityMask.unlinked && !withPage)) return null;
  return { opacityMask: { ...opacityMask, transform: multiplyMatrix(matrix, opacityMask.transform) } };
}

/** Ends mask editing if the masked object or the editing group is deleted. */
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

/**
 * Removes the editing state from copied nodes. If both are copied, the group is hidden, because the copied
 * mask already contains its artwork.
 */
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

/** Draws outlines of the edited mask above the masked artwork. */
function outlineEditedMask(context: CanvasRenderingContext2D, { doc, view }: Editor): void {
  const group = maskEditGroup(doc);
  if (!group) return;
  context.save();
  context.globalAlpha = 0.6;
  const outlines = { outline: true, outlineColor: '#7f7f7f', hairline: view.unit, scale: view.zoom };
  drawNode(context, doc, plainMaskGroup(group), outlines);
  context.restore();
}

/** Resumes mask editing after undo or in an opened file, but not if a collaborator is editing the mask. */
function resumeEditing(editor: Editor): void {
  const { doc, isolation } = editor;
  const group = maskEditGroup(doc);
  if (group && (!isolation || doc.isAncestor(isolation, group.id))) isolate(editor, group.id, []);
}
