import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { displayName } from '../core/live/display-name';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../shell/commands/conditions';
import {
  collectInNewLayer,
  deleteLayers,
  duplicateNodes,
  flattenArtwork,
  hasHiddenArtwork,
  insertNewLayer,
  type LayerFlag,
  mergeLayers,
  nextLayerName,
  otherLayersAllHave,
  releaseToLayers,
  reverseOrder,
  setLayersTemplate,
  toggleOtherLayers,
} from './layer-operations';
import { type LayerOptionValues, layerFields, openLayerOptions, openObjectOptions } from './layer-options';
import { makeOrReleaseMask } from './layer-row-actions';
import type { LayersPanel } from './layers-panel';
import { editLayersPanelOptions } from './layers-panel-options';
import { openLayerRows } from './open-rows';
import { activateLayer, dropUnreachable, pickedLayers, targetLayers } from './picked-layers';

const LONGEST_SUBJECT = 24;

const hasSeveralLayers = ({ editor }: App) => !!editor && editor.doc.layers.length > 1;

const hasSeveralTargets = ({ editor }: App) => !!editor && targetLayers(editor).length > 1;

/** The commands of the Layers panel's menu. They act on the selection, else on the picked or active layers. */
export const LAYERS_MENU_COMMANDS: readonly Command[] = [
  { id: 'layers.newSublayer', label: 'New Sublayer...', enabled: hasEditor, run: onEditor(newSublayer) },
  {
    id: 'layers.duplicate',
    label: ({ editor }) => (editor ? `Duplicate ${subjectLabel(editor)}` : 'Duplicate'),
    enabled: hasEditor,
    run: onEditor(duplicate),
  },
  {
    id: 'layers.delete',
    label: ({ editor }) => (editor ? `Delete ${subjectLabel(editor)}` : 'Delete'),
    enabled: app => hasSelectedObjects(app) || hasSeveralLayers(app) || hasTargetSublayer(app),
    run: onEditor(deleteTargets),
  },
  {
    id: 'layers.options',
    label: ({ editor }) => `Options for ${editor ? subjectLabel(editor) : 'Selection'}...`,
    enabled: hasEditor,
    run: onEditor((editor, app) => {
      const subject = layerCommandSubject(editor);
      if (subject?.type === 'layer') return openLayerOptions(app, subject);
      return subject && openObjectOptions(app, subject);
    }),
  },
  {
    id: 'layers.clipMask',
    label: 'Make/Release Clipping Mask',
    enabled: hasEditor,
    run: onEditor((editor, app) => makeOrReleaseMask(editor, app)),
  },
  {
    id: 'layers.isolate',
    label: 'Enter Isolation Mode',
    enabled: ({ editor }) => editor && !editor.isolation,
    run: onEditor((editor, app) => {
      const group = editor.selectedNodes().find(node => node.type === 'group');
      return app.commands.run('object.isolate', { id: group?.id ?? targetLayers(editor).at(-1) });
    }),
  },
  {
    id: 'layers.locate',
    label: 'Locate Object',
    enabled: hasSelectedObjects,
    run: onEditor(async (editor, app) => {
      app.openPanel('layers');
      const panel = await app.dock.panels.get('layers')?.loaded();
      (panel as LayersPanel | undefined)?.locate(editor.topSelection().at(-1)!);
    }),
  },
  { id: 'layers.merge', label: 'Merge Selected', enabled: hasSeveralTargets, run: onEditor(merge) },
  { id: 'layers.flatten', label: 'Flatten Artwork', enabled: hasSeveralLayers, run: onEditor(flatten) },
  {
    id: 'layers.collect',
    label: 'Collect in New Layer',
    enabled: ({ editor }) =>
      editor && (editor.hasSelection() || [...pickedLayers(editor)].some(id => editor.doc.has(id))),
    run: onEditor(collect),
  },
  releaseCommand('layers.releaseSequence', 'Release to Layers (Sequence)', 'sequence'),
  releaseCommand('layers.releaseBuild', 'Release to Layers (Build)', 'build'),
  {
    id: 'layers.reverse',
    label: 'Reverse Order',
    enabled: app => (app.editor && app.editor.topSelection().length > 1) || hasSeveralTargets(app),
    run: onEditor(editor => {
      const selected = editor.topSelection();
      const ids = selected.length > 1 ? selected : targetLayers(editor);
      editor.doc.transact('Reverse Order', () => reverseOrder(editor.doc, ids));
    }),
  },
  {
    id: 'layers.template',
    label: 'Template',
    enabled: hasEditor,
    checked: ({ editor }) => editor && areTemplates(editor),
    run: onEditor(editor => {
      editor.doc.transact('Template', () => {
        setLayersTemplate(editor.doc, targetLayers(editor), !areTemplates(editor));
        dropUnreachable(editor);
      });
    }),
  },
  othersCommand('layers.hideOthers', 'hidden', 'Hide Others', 'Show All Layers'),
  othersCommand('layers.outlineOthers', 'outline', 'Outline Others', 'Preview All Layers'),
  othersCommand('layers.lockOthers', 'locked', 'Lock Others', 'Unlock All Layers'),
  {
    id: 'layers.pasteRemembers',
    label: 'Paste Remembers Layers',
    checked: ({ prefs }) => prefs.get('pasteRemembersLayers'),
    run: ({ prefs }) => prefs.set('pasteRemembersLayers', !prefs.get('pasteRemembersLayers')),
  },
  {
    id: 'layers.panelOptions',
    label: 'Panel Options...',
    run: async app => {
      await editLayersPanelOptions(app);
      app.dock.update();
    },
  },
];

/** What the commands' labels name: the topmost selected object, else the topmost target layer. */
export function layerCommandSubject(editor: Editor): Node | undefined {
  return editor.doc.get(editor.topSelection().at(-1) ?? targetLayers(editor).at(-1) ?? '');
}

/** What the commands act on. */
export function layerCommandTargets(editor: Editor): readonly string[] {
  const selected = editor.topSelection();
  return selected.length ? selected : targetLayers(editor);
}

function subjectLabel(editor: Editor): string {
  const subject = layerCommandSubject(editor);
  const quoted = `"${subject ? displayName(subject) : ''}"`;
  return quoted.length > LONGEST_SUBJECT ? `${quoted.slice(0, LONGEST_SUBJECT - 1)}…` : quoted;
}

function hasTargetSublayer({ editor }: App): boolean {
  return !!editor && targetLayers(editor).some(id => editor.doc.get(id)?.parent !== 'root');
}

function areTemplates(editor: Editor): boolean {
  return targetLayers(editor).every(id => {
    const layer = editor.doc.get(id);
    return layer?.type === 'layer' && !!layer.template;
  });
}

function othersCommand(id: string, flag: LayerFlag, label: string, allLabel: string): Command {
  const labelNow = ({ editor }: App) =>
    editor && otherLayersAllHave(editor.doc, layerCommandTargets(editor), flag) ? allLabel : label;
  return {
    id,
    label: labelNow,
    enabled: hasSeveralLayers,
    run: onEditor((editor, app) => {
      editor.doc.transact(labelNow(app), () => {
        toggleOtherLayers(editor.doc, layerCommandTargets(editor), flag);
        dropUnreachable(editor);
      });
    }),
  };
}

async function newSublayer(editor: Editor, app: App): Promise<void> {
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

function duplicate(editor: Editor): void {
  const { doc } = editor;
  doc.transact('Duplicate', () => {
    const copies = duplicateNodes(doc, layerCommandTargets(editor));
    if (editor.hasSelection()) {
      editor.select(copies);
      return;
    }
    activateLayer(editor, copies.at(-1)!);
    for (const id of copies) pickedLayers(editor).add(id);
  });
}

function deleteTargets(editor: Editor, app: App): unknown {
  if (editor.hasSelection()) return app.commands.run('edit.clear');
  const layers = targetLayers(editor);
  const removed = editor.doc.transact(layers.length > 1 ? 'Delete Layers' : 'Delete Layer', () =>
    deleteLayers(editor.doc, layers),
  );
  if (!removed) app.notify('A document needs at least one layer.');
  pickedLayers(editor).clear();
  dropUnreachable(editor);
  editor.emit('active-layer');
  return undefined;
}

function merge(editor: Editor): void {
  const layers = targetLayers(editor);
  const { activeLayerId } = editor;
  const target = activeLayerId && layers.includes(activeLayerId) ? activeLayerId : layers.at(-1)!;
  editor.doc.transact('Merge Layers', () => {
    mergeLayers(editor.doc, layers, target);
    dropUnreachable(editor);
  });
  activateLayer(editor, target);
}

async function flatten(editor: Editor, app: App): Promise<void> {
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

function collect(editor: Editor, app: App): void {
  const { doc, isolation } = editor;
  const layer = doc.transact('Collect in New Layer', () =>
    collectInNewLayer(doc, layerCommandTargets(editor), isolation),
  );
  if (!layer) return;
  for (const node of doc.ancestors(layer)) openLayerRows(app).add(node.id);
  activateLayer(editor, layer);
  dropUnreachable(editor);
}

/** The container whose objects go into layers of their own. */
function releaseTarget(editor: Editor): string | undefined {
  const top = new Set(editor.topSelection());
  const group = editor
    .selectedNodes()
    .find(node => node.type === 'group' && node.children.length && top.has(node.id));
  return group?.id ?? targetLayers(editor).at(-1);
}

function releaseCommand(id: string, label: string, mode: 'sequence' | 'build'): Command {
  return {
    id,
    label,
    enabled: ({ editor }) => {
      const target = editor && releaseTarget(editor);
      return target && editor.doc.children(target).some(child => child.type !== 'layer');
    },
    run: onEditor((editor, app) => {
      const { doc } = editor;
      const layers = doc.transact('Release to Layers', () => {
        const made = releaseToLayers(doc, releaseTarget(editor)!, mode);
        if (made.length) editor.clearSelection();
        return made;
      });
      const parent = layers[0] && doc.parentOf(layers[0]);
      if (!parent) return;
      openLayerRows(app).add(parent.id);
      dropUnreachable(editor);
      editor.emit('active-layer');
    }),
  };
}
