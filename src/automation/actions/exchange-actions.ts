/*
 * Writes action sets to a JSON file and reads them back, leaving the format and its checks to
 * `actionsFile` and `parseActionsFile`. Loaded sets are returned to the caller, not added to the
 * engine.
 */
import { pluralCount } from '../../base/plural-count';
import { isExpectedError } from '../../base/user-error';
import { downloadBlob, safeFileName } from '../../files/deliver-files';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import type { ActionSet } from './action-records';
import { actionsFile, parseActionsFile } from './sound-actions';

/** Downloads action sets as a file. */
export function saveActions(sets: readonly ActionSet[], name: string): Promise<void> {
  const text = JSON.stringify(actionsFile(sets), null, 2);
  return downloadBlob(
    new Blob([text], { type: 'application/json' }),
    `${safeFileName(name, 'Actions')}.actions.json`,
  );
}

/** Loads the sets of an actions file that the user picks. Returns none if that is canceled or fails. */
export async function chooseActions(app: App): Promise<ActionSet[]> {
  // Canceling leaves `file` undefined.
  const [file] = await pickWithInput('.json,application/json', { multiple: false });
  if (!file) return [];
  try {
    // Inside the try, since reading, JSON syntax and the format can each fail.
    const sets = parseActionsFile(JSON.parse(await file.text()));
    app.notify(`Loaded ${pluralCount(sets.length, 'action set')}.`, { polite: true });
    return sets;
  } catch (error) {
    // Expected errors carry a message meant for users. Others, such as internal ones, get a
    // general text.
    const message = isExpectedError(error)
      ? (error as Error).message
      : 'This file could not be read as actions.';
    app.notify(message, { error: true });
    return [];
  }
}
