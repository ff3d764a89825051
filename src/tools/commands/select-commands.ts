import {
  selectAgain,
  selectAll,
  selectAllOnArtboard,
  selectInverse,
  selectSibling,
} from '../../editing/operations/select-objects';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../../shell/commands/conditions';

export function selectCommands(): Command[] {
  /** The last selection that Deselect cleared. */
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
  ];
}
