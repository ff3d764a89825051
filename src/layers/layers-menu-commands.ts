/*
 * Defines the commands of the Layers panel's menu. Labels, conditions and check marks are
 * functions of the app, so they follow the current selection, layers and preferences whenever they
 * are evaluated. Most commands only choose when they apply and pass the edit on to the
 * `change-layers` module, which is imported on demand. Commands that differ in a flag or mode come
 * from two small factories at the end.
 */
import { loadOnce } from '../base/load-once';
import { layersInReach } from '../core/document/edited-in-place';
import type { Editor } from '../core/editor/editor';
import { displayName } from '../core/live/display-name';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../shell/commands/conditions';
import {
  areTemplates,
  layerCommandSubject,
  layerCommandTargets,
  releaseTarget,
} from './layer-command-targets';
import { type LayerFlag, otherLayersAllHave } from './layer-flags';
import type { LayersPanel } from './layers-panel';
import { pickedLayers, targetLayers } from './picked-layers';

/**
 * Labels and conditions are computed synchronously, so they can't use anything from this module.
 * Only the `run` functions wait for it.
 */
const changes = loadOnce(() => import('./change-layers'));

/**
 * Counted in characters including the quotes, so a name of up to 22 characters is shown whole.
 */
const LONGEST_SUBJECT = 24;

const hasSeveralLayers = ({ editor }: App) => !!editor && layersInReach(editor.doc).length > 1;

const hasSeveralTargets = ({ editor }: App) => !!editor && targetLayers(editor).length > 1;

/**
 * The commands of the Layers panel's menu. They apply to the selected objects or to the picked or active
 * layers.
 */
export const LAYERS_MENU_COMMANDS: readonly Command[] = [
  {
    id: 'layers.newSublayer',
    label: 'New Sublayer...',
    enabled: hasEditor,
    run: onEditor(async (editor, app) => (await changes()).newSublayer(editor, app)),
  },
  {
    id: 'layers.duplicate',
    label: ({ editor }) => (editor ? `Duplicate ${subjectLabel(editor)}` : 'Duplicate'),
    enabled: hasEditor,
    run: onEditor(async editor => (await changes()).duplicate(editor)),
  },
  {
    id: 'layers.delete',
    label: ({ editor }) => (editor ? `Delete ${subjectLabel(editor)}` : 'Delete'),
    // With nothing selected and a single layer in reach, deleting is possible only if a target
    // layer lies inside another one.
    enabled: app => hasSelectedObjects(app) || hasSeveralLayers(app) || hasTargetSublayer(app),
    run: onEditor(async (editor, app) => (await changes()).deleteTargets(editor, app)),
  },
  {
    id: 'layers.options',
    label: ({ editor }) => `Options for ${editor ? subjectLabel(editor) : 'Selection'}...`,
    enabled: hasEditor,
    run: onEditor(async (editor, app) => (await changes()).openOptions(editor, app)),
  },
  {
    id: 'layers.clipMask',
    label: 'Make/Release Clipping Mask',
    enabled: hasEditor,
    run: onEditor(async (editor, app) => (await changes()).makeOrReleaseMask(editor, app)),
  },
  {
    id: 'layers.isolate',
    label: 'Enter Isolation Mode',
    enabled: ({ editor }) => editor && !editor.isolation,
    run: onEditor((editor, app) => {
      // The first selected group wins. If only other objects are selected, or nothing is, the last
      // target layer is isolated instead.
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
      // The panel's content may still be loading after it is opened, so `locate` has to wait for
      // it. If the dock has no such panel, the optional calls end the command quietly.
      const panel = await app.dock.panels.get('layers')?.loaded();
      (panel as LayersPanel | undefined)?.locate(editor.topSelection().at(-1)!);
    }),
  },
  {
    id: 'layers.merge',
    label: 'Merge Selected',
    enabled: hasSeveralTargets,
    run: onEditor(async editor => (await changes()).merge(editor)),
  },
  {
    id: 'layers.flatten',
    label: 'Flatten Artwork',
    enabled: hasSeveralLayers,
    run: onEditor(async (editor, app) => (await changes()).flatten(editor, app)),
  },
  {
    id: 'layers.collect',
    label: 'Collect in New Layer',
    // Picked ids can outlive their layers, so a pick counts only while its node is still in the
    // document.
    enabled: ({ editor }) =>
      editor && (editor.hasSelection() || [...pickedLayers(editor)].some(id => editor.doc.has(id))),
    run: onEditor(async (editor, app) => (await changes()).collect(editor, app)),
  },
  releaseCommand('layers.releaseSequence', 'Release to Layers (Sequence)', 'sequence'),
  releaseCommand('layers.releaseBuild', 'Release to Layers (Build)', 'build'),
  {
    id: 'layers.reverse',
    label: 'Reverse Order',
    // Reversing needs at least two items, either top-level selected objects or target layers. One
    // of each is not enough.
    enabled: app => (app.editor && app.editor.topSelection().length > 1) || hasSeveralTargets(app),
    run: onEditor(async editor => (await changes()).reverse(editor)),
  },
  {
    id: 'layers.template',
    label: 'Template',
    enabled: hasEditor,
    checked: ({ editor }) => editor && areTemplates(editor),
    run: onEditor(async editor => (await changes()).toggleTemplate(editor)),
  },
  othersCommand('layers.hideOthers', 'hidden', 'Hide Others', 'Show All Layers'),
  othersCommand('layers.outlineOthers', 'outline', 'Outline Others', 'Preview All Layers'),
  othersCommand('layers.lockOthers', 'locked', 'Lock Others', 'Unlock All Layers'),
  {
    id: 'layers.pasteRemembers',
    label: 'Paste Remembers Layers',
    checked: ({ prefs }) => prefs.get('pasteRemembersLayers'),
    // Needs no document, so it isn't wrapped in `onEditor`. It flips the same preference that the
    // check mark reads.
    run: ({ prefs }) => prefs.set('pasteRemembersLayers', !prefs.get('pasteRemembersLayers')),
  },
  {
    id: 'layers.panelOptions',
    label: 'Panel Options...',
    run: async app => (await changes()).editPanelOptions(app),
  },
];

function subjectLabel(editor: Editor): string {
  const subject = layerCommandSubject(editor);
  const quoted = `"${subject ? displayName(subject) : ''}"`;
  // The cut keeps 23 characters and adds the ellipsis, so the result is 24 long. A 23-character
  // name makes 25 with its quotes and loses its last character and the closing quote.
  return quoted.length > LONGEST_SUBJECT ? `${quoted.slice(0, LONGEST_SUBJECT - 1)}…` : quoted;
}

function hasTargetSublayer({ editor }: App): boolean {
  // Layers directly under the root don't count.
  return !!editor && targetLayers(editor).some(id => editor.doc.get(id)?.parent !== 'root');
}

/**
 * Creates a command that switches a flag on all layers but the targets, and back. Its label tells
 * the direction: "Hide Others" turns into "Show All Layers" once all the others are hidden.
 */
function othersCommand(id: string, flag: LayerFlag, label: string, allLabel: string): Command {
  // Also evaluated when the command runs, before any flag changes, so `toggleOthers` receives the
  // label that fits the state it starts from.
  const labelNow = ({ editor }: App) =>
    editor && otherLayersAllHave(editor.doc, layerCommandTargets(editor), flag) ? allLabel : label;
  return {
    id,
    label: labelNow,
    enabled: hasSeveralLayers,
    run: onEditor(async (editor, app) => (await changes()).toggleOthers(editor, labelNow(app), flag)),
  };
}

/**
 * Both release commands share their target and condition and differ only in the mode they pass on.
 */
function releaseCommand(id: string, label: string, mode: 'sequence' | 'build'): Command {
  return {
    id,
    label,
    enabled: ({ editor }) => {
      const target = editor && releaseTarget(editor);
      // Only direct children that aren't layers can enable this. A target with two sublayers and a
      // path qualifies, one with just the sublayers doesn't.
      return target && editor.doc.children(target).some(child => child.type !== 'layer');
    },
    run: onEditor(async (editor, app) => (await changes()).release(editor, app, mode)),
  };
}
