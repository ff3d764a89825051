import {
  type ObjectKind,
  selectAgain,
  selectAll,
  selectAllOnArtboard,
  selectInverse,
  selectObjects,
  selectSibling,
} from '../../editing/operations/select-objects';
import { type SameCriterion, selectSame } from '../../editing/operations/select-same';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../../shell/commands/conditions';

/** What Select > Same offers, with the menu's labels. */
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

const KINDS: [ObjectKind, string, Command['enabled']][] = [
  ['sameLayer', 'All on Same Layers', hasSelectedObjects],
  ['text', 'Text Objects', hasEditor],
  ['clipping', 'Clipping Masks', hasEditor],
  ['stray', 'Stray Points', hasEditor],
];

export function selectCommands(): Command[] {
  /** What the last Deselect let go of, for Reselect. */
  let remembered: string[] = [];
  return [
    { id: 'select.all', label: 'All', shortcut: 'Mod+A', enabled: hasEditor, run: onEditor(selectAll) },
    {
      id: 'select.allArtboard',
      label: 'All on Active Artboard',
      shortcut: 'Alt+Mod+A',
      enabled: hasEditor,
      run: onEditor(selectAllOnArtboard),
    },
    {
      id: 'select.none',
      label: 'Deselect',
      shortcut: 'Shift+Mod+A',
      enabled: hasSelectedObjects,
      run: onEditor(editor => {
        remembered = [...editor.selection];
        editor.clearSelection();
      }),
    },
    {
      id: 'select.reselect',
      label: 'Reselect',
      shortcut: 'Mod+6',
      enabled: app => hasEditor(app) && remembered.length > 0,
      run: onEditor(editor => selectAgain(editor, remembered)),
    },
    { id: 'select.inverse', label: 'Inverse', enabled: hasEditor, run: onEditor(selectInverse) },
    {
      id: 'select.nextAbove',
      label: 'Next Object Above',
      shortcut: 'Alt+Mod+]',
      altShortcuts: ['Alt+Mod+\\'],
      enabled: hasSelectedObjects,
      run: onEditor(editor => selectSibling(editor, 1)),
    },
    {
      id: 'select.nextBelow',
      label: 'Next Object Below',
      shortcut: 'Alt+Mod+[',
      enabled: hasSelectedObjects,
      run: onEditor(editor => selectSibling(editor, -1)),
    },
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
  ];
}
