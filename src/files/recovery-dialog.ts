/*
 * Asks after an abnormal end which unsaved documents to bring back. Each entry becomes a row with
 * a checkbox, and the ticked boxes are turned back into entry ids for the caller. The dialog
 * itself restores and deletes nothing.
 */
import { buildElement } from '../shell/ui/build-element';
import { showDialog, untilNoDialog } from '../shell/ui/dialogs';
import type { RecoveryEntry } from './recovery-store';
import { relativeTime } from './relative-time';
import './recovery-dialog.css';

/** Asks which copies to restore. Returns their ids, or whether to discard all copies. Others are offered again. */
export async function askWhatToRecover(entries: readonly RecoveryEntry[]): Promise<Set<string> | 'discard'> {
  const rows = new Map(entries.map(entry => [entry.id, rowOf(entry)]));
  const body = buildElement(
    'div',
    buildElement(
      'p',
      'Tessary did not close normally. These documents had unsaved changes that can be recovered:',
    ),
    buildElement(
      'div.recovery-entries',
      [...rows.values()].map(({ row }) => row),
    ),
  );
  // A function, so that the boxes are read when it is called and not while the dialog is being
  // built.
  const chosen = () => new Set([...rows].filter(([, { box }]) => box.checked).map(([id]) => id));
  await untilNoDialog();
  const answer = await showDialog({
    title: 'Recover Documents',
    body,
    buttons: [
      { label: 'Discard', left: true, danger: true, value: () => 'discard' },
      { label: 'Not Now' },
      { label: 'Recover', primary: true, value: chosen },
    ],
  });
  // "Not Now" has no value and gives an empty set, the same as "Recover" with no box ticked. Only
  // 'discard' gives up the copies.
  return (answer as Set<string> | 'discard' | undefined) ?? new Set();
}

/** Removes the user name from a path: "/ann/Documents/Plan.tessary" becomes "Documents/Plan.tessary". */
export function withoutFirstPart(path: string): string {
  // A path with a single slash, such as "/Plan.tessary", stays as it is.
  return path.replace(/^\/[^/]*\//, '');
}

function rowOf({ id, name, file, saved }: RecoveryEntry) {
  const box = buildElement('input', { type: 'checkbox', checked: true, value: id });
  // Used only without a path: an imported file, for example, counts as not saved yet.
  const elsewhere = file?.kind === 'local' ? 'This computer' : 'Not saved yet';
  const where = file?.path ? withoutFirstPart(file.path) : elsewhere;
  const details = buildElement('span.muted', ` ${where} · ${relativeTime(saved)}`);
  const row = buildElement('label.recovery-entry', box, buildElement('span', name || 'Untitled', details));
  return { box, row };
}
