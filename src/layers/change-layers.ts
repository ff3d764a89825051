import type { Editor } from '../core/editor/editor';
import { isLiveNode } from '../core/live/live-kinds';
import { expandLive, readyToExpand } from '../geometry/commands/expand-appearance';
import type { App } from '../shell/app/app';
import {
  areTemplates,
  layerCommandSubject,
  layerCommandTargets,
  releaseTarget,
} from './layer-command-targets';
import type { LayerFlag } from './layer-flags';
import {
  collectInNewLayer,
  deleteLayers,
  duplicateNodes,
  flattenArtwork,
  hasHiddenArtwork,
  mergeLayers,
  releaseToLayers,
  reverseOrder,
  setLayersTemplate,
  toggleOtherLayers,
} from './layer-operations';
import { type LayerOptionValues, layerFields, openLayerOptions, openObjectOptions } from './layer-options';
import { editLayersPanelOptions } from './layers-panel-options';
import { insertNewLayer, nextLayerName } from './new-layer';
import { openLayerRows } from './open-rows';
import {
  activateLayer,
  areLayersMeant,
  dropUnreachable,
  endPick,
  pickedLayers,
  targetLayers,
} from './picked-layers';

/** Implements the commands of the Layers panel's menu. */

export { makeOrReleaseMask } from './layer-row-actions';

export async function newSublayer(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  const parent = targetLayers(editor).at(-1);
  if (!parent) return;
  const values = await app.dialogs.form<LayerOptionValues>({
    title: 'Layer Options',
    fields: layerFields({ name: nextLayerName(doc) }),
  });
  if (!values || !doc.has(parent)) return;
  const { name, color, template, locked, show } = values;
  const layer = doc.transact('New Sublayer', () =>
    insertNewLayer(doc, parent, undefined, {
      name: name.trim(),
      color,
      template,
      locked: locked || template,
      hidden: !show,
      ...(template && { print: false }),
    }),
  );
  openLayerRows(app).add(parent);
  activateLayer(editor, layer.id);
}

export function duplicate(editor: Editor): void {
  const { doc } = editor;
  doc.transact('Duplicate', () => {
    const isForObjects = !areLayersMeant(editor);
    const copies = duplicateNodes(doc, layerCommandTargets(editor));
    if (isForObjects) {
      editor.select(copies);
      return;
    }
    activateLayer(editor, copies.at(-1)!);
    for (const id of copies) pickedLayers(editor).add(id);
  });
}

export function deleteTargets(editor: Editor, app: App): unknown {
  if (!areLayersMeant(editor)) return app.commands.run('edit.clear');
  const layers = targetLayers(editor);
  const removed = editor.doc.transact(layers.length > 1 ? 'Delete Layers' : 'Delete Layer', () =>
    deleteLayers(editor.doc, layers),
  );
  // If nothing was deleted, the layer stays the target of the next Delete.
  if (!removed) return app.notify('A document needs at least one layer.');
  pickedLayers(editor).clear();
  endPick(editor);
  dropUnreachable(editor);
  editor.emit('active-layer');
  return undefined;
}

export function merge(editor: Editor): void {
  const layers = targetLayers(editor);
  const { activeLayerId } = editor;
  const target = activeLayerId && layers.includes(activeLayerId) ? activeLayerId : layers.at(-1)!;
  editor.doc.transact('Merge Layers', () => {
    mergeLayers(editor.doc, layers, target);
    dropUnreachable(editor);
  });
  activateLayer(editor, target);
}

export async function flatten(editor: Editor, app: App): Promise<void> {
  const { doc } = editor;
  const into = targetLayers(editor).at(-1)!;
  if (hasHiddenArtwork(doc, into)) {
    const discard = await app.dialogs.confirm({
      title: 'Flatten Artwork',
      message: 'Hidden layers contain artwork. Flattening deletes it. Continue?',
      okLabel: 'Discard Hidden Art',
      danger: true,
    });
    if (discard !== true) return;
  }
  const receiving = doc.transact('Flatten Artwork', () => {
    const id = flattenArtwork(doc, into);
    dropUnreachable(editor);
    return id;
  });
  if (receiving) activateLayer(editor, receiving);
}

export function collect(editor: Editor, app: App): void {
  const { doc, isolation } = editor;
  const layer = doc.transact('Collect in New Layer', () =>
    collectInNewLayer(doc, layerCommandTargets(editor), isolation),
  );
  if (!layer) return;
  for (const node of doc.ancestors(layer)) openLayerRows(app).add(node.id);
  activateLayer(editor, layer);
  dropUnreachable(editor);
}

export function openOptions(editor: Editor, app: App): unknown {
  const subject = layerCommandSubject(editor);
  if (subject?.type === 'layer') return openLayerOptions(app, subject);
  return subject && openObjectOptions(app, subject);
}

export function reverse(editor: Editor): void {
  const selected = editor.topSelection();
  const ids = selected.length > 1 ? selected : targetLayers(editor);
  editor.doc.transact('Reverse Order', () => reverseOrder(editor.doc, ids));
}

export function toggleTemplate(editor: Editor): void {
  editor.doc.transact('Template', () => {
    setLayersTemplate(editor.doc, targetLayers(editor), !areTemplates(editor));
    dropUnreachable(editor);
  });
}

/** Hides, locks or outlines all other layers, or reverts that. */
export function toggleOthers(editor: Editor, label: string, flag: LayerFlag): void {
  editor.doc.transact(label, () => {
    toggleOtherLayers(editor.doc, layerCommandTargets(editor), flag);
    dropUnreachable(editor);
  });
}

/** Puts the objects of a container on separate layers. Live artwork is expanded first. */
export async function release(editor: Editor, app: App, mode: 'sequence' | 'build'): Promise<void> {
  const { doc } = editor;
  const target = releaseTarget(editor)!;
  if (isLiveNode(doc.get(target))) await readyToExpand(doc, [target]);
  if (!doc.has(target)) return;
  const layers = doc.transact('Release to Layers', () => {
    const made = releaseToLayers(doc, expandLive(doc, target)?.id ?? target, mode);
    if (made.length) editor.clearSelection();
    return made;
  });
  const parent = layers[0] && doc.parentOf(layers[0]);
  if (!parent) return;
  openLayerRows(app).add(parent.id);
  dropUnreachable(editor);
  editor.emit('active-layer');
}

export async function editPanelOptions(app: App): Promise<void> {
  await editLayersPanelOptions(app);
  app.dock.update();
}
