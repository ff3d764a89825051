/*
 * Builds the command list for selecting objects that resemble the selection, and for starting or
 * stopping a global edit. Two tables are mapped to commands whose operations are imported up
 * front, while the entries written out by hand import their code when they run. The global edit
 * entry takes its label, its availability and its action from `app.globalEdit`, the one piece of
 * state used here.
 */
import { loadOnce } from '../base/load-once';
import { type ObjectKind, selectObjects } from '../editing/operations/select-objects';
import { type SameCriterion, selectSame } from '../editing/operations/select-same';
import type { Command } from '../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor, selectionHas } from '../shell/commands/conditions';
import type { GlobalEdit } from './global-edit';

declare module '../shell/app/app' {
  // Merged into the app's own interface, so `app.globalEdit` is typed without the shell importing
  // this folder. Null and undefined both mean that no edit is running.
  interface AppExtras {
    /** The global edit in progress. */
    globalEdit?: GlobalEdit | null;
  }
}

const alike = loadOnce(() => import('./select-alike'));
/**
 * `GlobalEdit` above is a type-only import, so this call is what loads the module.
 */
const globalEdit = loadOnce(() => import('./global-edit'));

/** The commands of Select > Same with their labels. */
const SAME: [SameCriterion, string][] = [
  ['fill', 'Fill Color'],
  ['stroke', 'Stroke Color'],
  ['fillStroke', 'Fill & Stroke'],
  ['strokeWeight', 'Stroke Weight'],
  ['opacity', 'Opacity'],
  ['blendMode', 'Blending Mode'],
  ['appearance', 'Appearance'],
  ['shape', 'Shape'],
];

/**
 * The third entry is the condition. Only `sameLayer` starts from the selection, so the other kinds
 * just need an open editor.
 */
const KINDS: [ObjectKind, string, Command['enabled']][] = [
  ['sameLayer', 'All on Same Layers', hasSelectedObjects],
  ['text', 'Text Objects', hasEditor],
  ['clipping', 'Clipping Masks', hasEditor],
  ['stray', 'Stray Points', hasEditor],
];

/** Commands that select similar objects and edit them together. */
export const ALIKE_COMMANDS: readonly Command[] = [
  ...SAME.map(
    ([criterion, label]): Command => ({
      id: `select.same.${criterion}`,
      label,
      enabled: hasSelectedObjects,
      run: onEditor(editor => selectSame(editor, criterion)),
    }),
  ),
  ...KINDS.map(
    ([kind, label, enabled]): Command => ({
      id: `select.object.${kind}`,
      label,
      enabled,
      run: onEditor(editor => selectObjects(editor, kind)),
    }),
  ),
  {
    id: 'select.same.shapesText',
    label: 'Shapes & Text',
    enabled: hasSelectedObjects,
    run: onEditor(async editor => (await alike()).selectSameShapesAndText(editor)),
  },
  {
    id: 'select.same.appearanceAttribute',
    label: 'Appearance Attribute',
    enabled: hasSelectedObjects,
    run: onEditor(async editor => (await alike()).selectSameAppearanceAttribute(editor)),
  },
  {
    id: 'select.same.graphicStyle',
    label: 'Graphic Style',
    enabled: hasSelectedObjects,
    run: onEditor(async editor => (await alike()).selectSameGraphicStyle(editor)),
  },
  {
    id: 'select.object.handles',
    label: 'Direction Handles',
    enabled: selectionHas(({ type }) => type === 'path' || type === 'compound' || type === 'group'),
    run: onEditor(async (editor, app) => (await alike()).selectDirectionHandles(editor, app)),
  },
  {
    id: 'select.globalEdit',
    label: app => (app.globalEdit ? 'Stop Global Edit' : 'Start Global Edit'),
    // A running edit keeps the command enabled even with nothing selected, otherwise it couldn't
    // be stopped from here.
    enabled: app => app.globalEdit || hasSelectedObjects(app),
    run: onEditor(async (editor, app) => {
      // `stop` sets `app.globalEdit` to null and `startGlobalEdit` sets it to the new edit, which
      // flips the label and this branch.
      if (app.globalEdit) app.globalEdit.stop();
      else (await globalEdit()).startGlobalEdit(editor, app);
    }),
  },
];
