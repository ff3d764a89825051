/*
 * Defines commands with short keys for painting and for hiding parts of the window. The paint
 * commands need an open document and act on its editor. The window commands have no such condition
 * and only toggle a class on the root element.
 */
import { defaultFillStroke, setPaintKind, swapFillStroke } from '../../editing/operations/apply-paint';
import type { Command } from './command';
import { hasEditor, onEditor } from './conditions';

/**
 * The kind is used both in the id, such as `paint.none`, and as the argument of `setPaintKind`.
 */
const paintKind = (kind: 'color' | 'gradient' | 'none', label: string, shortcut: string): Command => ({
  id: `paint.${kind}`,
  label,
  shortcut,
  enabled: hasEditor,
  run: onEditor(editor => setPaintKind(editor, kind)),
});

/**
 * Single-key commands for fill, stroke and the window. They are in no menu, but their shortcuts can be
 * changed.
 */
export const CANVAS_KEY_COMMANDS: readonly Command[] = [
  {
    id: 'paint.toggleFocus',
    label: 'Toggle Fill and Stroke',
    shortcut: 'X',
    enabled: hasEditor,
    run: onEditor(editor => {
      editor.focusPaint = editor.focusPaint === 'fill' ? 'stroke' : 'fill';
      // Assigning `focusPaint` is followed by this event, so that listeners learn of the switch.
      editor.emit('style');
    }),
  },
  {
    id: 'paint.swap',
    label: 'Swap Fill and Stroke',
    shortcut: 'Shift+X',
    enabled: hasEditor,
    run: onEditor(swapFillStroke),
  },
  {
    id: 'paint.default',
    label: 'Default Fill and Stroke',
    shortcut: 'D',
    enabled: hasEditor,
    run: onEditor(defaultFillStroke),
  },
  paintKind('color', 'Color', ','),
  paintKind('gradient', 'Gradient', '.'),
  paintKind('none', 'No Paint', '/'),
  {
    id: 'window.hidePanels',
    label: 'Hide Panels',
    shortcut: 'Tab',
    // This class and `hide-dock` are toggled independently, so both can be set at once. The label
    // of `window.toggleDock` checks for either.
    run: ({ root }) => root.classList.toggle('hide-panels'),
  },
  {
    id: 'window.hideDock',
    label: 'Hide Panels but Not the Tools',
    shortcut: 'Shift+Tab',
    run: ({ root }) => root.classList.toggle('hide-dock'),
  },
];
