/*
 * Writes the shortcuts of a set as aligned plain text, tools first and then commands under their
 * menu paths, and downloads it through a temporary link.
 */
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { effectiveShortcut, type ShortcutSet, type ShortcutTarget, shortcutTargets } from './shortcut-sets';
import { shortcutDisplay } from './shortcuts';

/** Downloads all shortcuts of a set as a text file. */
export function exportShortcutText(app: App, name: string, set: ShortcutSet): void {
  const url = URL.createObjectURL(new Blob([shortcutText(app, name, set)], { type: 'text/plain' }));
  buildElement('a', { href: url, download: `${name} shortcuts.txt` }).click();
  // The download may still be reading the URL after the click, so it is released a second later.
  setTimeout(() => URL.revokeObjectURL(url), 1000);
}

export function shortcutText(app: App, name: string, set: ShortcutSet): string {
  // Shortcuts start after 49 characters (4 + 44 + 1); a label longer than 44 pushes its own
  // further right.
  const line = ({ kind, id, label }: ShortcutTarget): string =>
    `    ${label.padEnd(44)} ${shortcutDisplay(effectiveShortcut(app, kind, id, set))}`;
  const lines = [
    `Tessary keyboard shortcuts: ${name}`,
    '',
    'TOOLS',
    ...shortcutTargets(app, 'tools').map(line),
  ];
  lines.push('', 'MENU COMMANDS');
  let group = '';
  for (const target of shortcutTargets(app, 'commands')) {
    if (target.group !== group) lines.push('', `  ${target.group}`);
    group = target.group;
    lines.push(line(target));
  }
  return [...lines, ''].join('\n');
}
