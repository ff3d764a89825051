import { buildElement } from '../shell/ui/build-element';
import { showDialog } from '../shell/ui/dialogs';
import type { RecoveryEntry } from './recovery-store';
import { relativeTime } from './relative-time';
import './recovery-dialog.css';

/**
 * Asks which copies to restore. Answers the ids of those, none of them for "Discard"; null when everything is to
 * stay as it is.
 */
export async function askWhatToRecover(entries: readonly RecoveryEntry[]): Promise<Set<string> | null> {
  const boxes = entries.map(entry => {
    const box = buildElement('input', { type: 'checkbox', checked: true, value: entry.id });
    const where = entry.file?.path ? withoutFirstPart(entry.file.path) : 'Not saved yet';
    const details = ` ${where} · ${relativeTime(entry.saved)}`;
    const row = buildElement(
      'label.recovery-entry',
      box,
      buildElement('span', entry.name || 'Untitled', buildElement('span.muted', details)),
    );
    return { box, row };
  });
  const body = buildElement(
    'div',
    buildElement(
      'p',
      'Tessary did not close normally. These documents had unsaved changes that can be recovered:',
    ),
    buildElement(
      'div.recovery-entries',
      boxes.map(({ row }) => row),
    ),
  );
  const chosen = () => new Set(boxes.filter(({ box }) => box.checked).map(({ box }) => box.value));
  const answer = await showDialog({
    title: 'Recover Documents',
    body,
    buttons: [
      { label: 'Discard', left: true, danger: true, value: () => new Set() },
      { label: 'Not Now' },
      { label: 'Recover', primary: true, value: chosen },
    ],
  });
  return (answer as Set<string> | undefined) ?? null;
}

/** A path as its owner knows it: "/ann/Documents/Plan.tessary" lies in "Documents/Plan.tessary". */
export function withoutFirstPart(path: string): string {
  return path.replace(/^\/[^/]*\//, '');
}
