/*
 * Carries out the commands for groups along a path: attaching objects, changing options, releasing
 * and expanding. Both dialogs go through `askOptions`, which keeps the current options, the
 * controls and the dialog in step, and then write the answer in a transaction, or to the
 * preferences if there is no group to change. Release and expand share `dissolveSelected` and
 * differ only in the edit made to each group.
 */
import { expandLiveNode } from '../../core/live/expand-live';
import { artworkSettled } from '../../core/live/settled-artwork';
import { dissolve } from '../../editing/operations/grouping';
import type { App } from '../../shell/app/app';
import { answerFields, oneOf } from '../../shell/ui/recorded-answer';
import { dissolveGroups } from '../dissolve-groups';
import { openOptionsDialog } from '../options-dialog';
import { selectedLiveGroups } from '../selected-live-groups';
import { onPathControls } from './on-path-controls';
import { attachToPath } from './on-path-operations';
import { isOnPath, MIN_DISTANCE, type OnPathOptions, onPathOptionsOf, onPathPrefs } from './on-path-options';
import { pickAttachPath } from './pick-attach-path';

/**
 * Opens the options of the selected groups, or the defaults for new ones. Returns false if the user cancels.
 */
export async function onPathOptionsDialog(app: App): Promise<boolean> {
  const { editor } = app;
  const targets = selectedLiveGroups(editor, isOnPath);
  // With several groups selected, the dialog starts from the options of the first.
  const before = targets.length ? onPathOptionsOf(targets[0].live) : onPathPrefs(app);
  const applyToAll = (_: OnPathOptions, entered: Partial<OnPathOptions>) => {
    // Merges just the entered options, so that groups keep their other differences. If two groups
    // have distances 10 and 30 and the user changes only the alignment, they still have 10 and 30
    // afterwards.
    for (const { id, live } of targets) editor!.doc.update(id, { live: { ...live, ...entered } });
  };
  const answer = await askOptions(app, before, {
    title: 'Objects on Path Options',
    step: 'Objects on Path Options',
    ...(targets.length
      ? { apply: applyToAll }
      : { note: 'No objects on a path are selected: these options apply when you attach objects.' }),
  });
  if (!answer) return false;
  const { options, entered } = answer;
  if (targets.length) editor!.doc.transact('Objects on Path Options', () => applyToAll(options, entered));
  else app.prefs.set('onPathOptions', options);
  return true;
}

/** Asks for options and places the selected objects along the selected path. */
export async function attachDialog(app: App): Promise<boolean> {
  const editor = app.editor!;
  // Copied before the dialog opens, so that the preview and the final step work on the same
  // objects even if the selection changes in between.
  const ids = [...editor.topSelection()];
  const path = pickAttachPath(editor.doc, ids, app.alignKey);
  if (!path) {
    app.notify('Select a path and the objects to place along it.');
    return false;
  }
  const answer = await askOptions(app, onPathPrefs(app), {
    title: 'Attach Objects to Path',
    okLabel: 'Attach',
    step: 'Attach to Path',
    previewsAtOnce: true,
    apply: options => attachToPath(editor, ids, path, options),
  });
  if (!answer) return false;
  // Attaches again with the final options instead of relying on what the preview made. If no group
  // results, nothing stays selected.
  editor.doc.transact('Attach to Path', () => {
    const group = attachToPath(editor, ids, path, answer.options);
    editor.select(group ? [group] : []);
  });
  return true;
}

export async function releaseOnPaths(app: App): Promise<void> {
  const { doc } = app.editor!;
  await dissolveSelected(app, 'Release Objects on Path', id => dissolve(doc, [id]));
}

export async function expandOnPaths(app: App): Promise<void> {
  const { doc } = app.editor!;
  // An empty list stands for a group that expanded into nothing.
  await dissolveSelected(app, 'Expand Objects on Path', id => expandLiveNode(doc, id)?.id ?? []);
}

async function dissolveSelected(
  app: App,
  label: string,
  edit: (id: string) => string | string[],
): Promise<void> {
  // Taken before the wait, so a later change of selection doesn't affect which groups are
  // dissolved.
  const ids = selectedLiveGroups(app.editor, isOnPath).map(({ id }) => id);
  // Must come before the edit. The hooks of this live kind use the artwork module only once it is
  // loaded, so dissolving too early could lose the places of the objects along the path.
  await artworkSettled(app.editor!.doc, ids);
  await dissolveGroups(app, label, ids, edit);
}

interface Question {
  title: string;
  okLabel?: string;
  step: string;
  /** `entered` has only the options that the user has changed. */
  apply?(options: OnPathOptions, entered: Partial<OnPathOptions>): unknown;
  note?: string;
  previewsAtOnce?: boolean;
}

/** Shows the options dialog. Returns null if the user cancels. */
async function askOptions(
  app: App,
  before: OnPathOptions,
  { apply, ...question }: Question,
): Promise<{ options: OnPathOptions; entered: Partial<OnPathOptions> } | null> {
  let options = before;
  // The callback uses `dialog`, which is declared further down, so it must not run before that.
  // The first `controls.set` below therefore depends on `set` not reporting a change.
  const controls = onPathControls(app.editor?.doc.root.units, change => {
    options = { ...options, ...change };
    // Sets every control again because one option can affect another's control: choosing a fixed
    // distance reveals the distance field.
    controls.set(options);
    dialog.changed(change);
  });
  controls.set(options);
  const dialog = openOptionsDialog(app, {
    ...question,
    controls: controls.el,
    answer: () => options,
    fields: answerFields(before, ANSWERED),
    remember: answer => app.prefs.set('onPathOptions', answer),
    ...(apply && { preview: entered => apply(options, entered) }),
  });
  const answer = await dialog.answered;
  if (!answer) return null;
  // The entered options are worked out from the completed options, so both parts of the result
  // agree.
  const chosen = onPathOptionsOf(answer);
  return { options: chosen, entered: dialog.enteredOf(chosen) };
}

/**
 * Values have their stored form here, so a start offset of a quarter is 0.25, although the field
 * in the dialog shows 25.
 */
const ANSWERED: Parameters<typeof answerFields<OnPathOptions>>[1] = {
  spacing: { label: 'Spacing', ...oneOf('even', 'distance') },
  distance: { label: 'Distance between objects', type: 'length', min: MIN_DISTANCE },
  align: { label: 'Alignment', ...oneOf('center', 'above', 'below') },
  rotate: { label: 'Rotate with the path', type: 'checkbox' },
  angle: { label: 'Turn objects by', type: 'angle', min: -360, max: 360 },
  offset: { label: 'Start offset', type: 'number', min: 0, max: 1 },
  reverse: { label: 'Reverse direction', type: 'checkbox' },
};
