import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { runWithProgress } from '../shell/ui/run-with-progress';
import { smallButton } from '../shell/ui/small-controls';
import type { InviteRole } from './protocol/roles';

/** Shares the active document, if it isn't yet, and gives a link that lets others in. */
export async function shareDialog(
  app: App,
  { role, review = false }: { role: InviteRole; review?: boolean },
): Promise<void> {
  const { editor, collab } = app;
  if (!editor || !collab) return;
  const title = review ? 'Share for Review' : 'Invite to Edit';
  const reason = collab.unavailable();
  if (reason) {
    await app.dialogs.alert({ title, message: reason });
    return;
  }
  const link = await runWithProgress(app, 'Sharing the document...', async () => {
    await collab.share(editor);
    return collab.link(editor, { role, review });
  });
  if (!link) return;
  const field: HTMLInputElement = buildElement('input', {
    type: 'text',
    readOnly: true,
    value: link,
    'aria-label': 'Link',
    onfocus: () => field.select(),
  });
  const copy: HTMLButtonElement = smallButton('Copy', async () => {
    await navigator.clipboard.writeText(link);
    copy.textContent = 'Copied';
  });
  const may = review ? 'look at the drawing and comment on it' : 'draw with you';
  await app.dialogs.open({
    title,
    body: buildElement('div', buildElement('p', `Whoever opens this link can ${may}.`), field, copy),
    buttons: [{ label: 'Done', primary: true }],
    initialFocus: () => field,
  });
}

export async function stopSharing(app: App): Promise<void> {
  const { editor, collab } = app;
  if (!editor || !collab) return;
  const answer = await app.dialogs.confirm({
    title: 'Stop Sharing?',
    message: `Nobody else can open "${editor.name}" any more. Whoever has it open keeps a copy.`,
    okLabel: 'Stop Sharing',
    danger: true,
  });
  if (answer === true) await collab.stop(editor);
}
