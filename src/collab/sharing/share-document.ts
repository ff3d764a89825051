/*
 * Starts and ends the sharing of a document, with the questions and messages around it.
 * `confirmAndShare` returns a known session directly; otherwise it goes through
 * `ensureCollabAvailable`, the user's consent and `collab.share`, in that order. Errors from
 * sharing and stopping are shown here and become `null` or `false`, so callers only test the
 * result.
 */
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { announce } from '../../shell/ui/notices/announce';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import type { CollabSession } from '../session/collab-session';

/** Returns whether documents can be shared now. If not, shows why and offers to sign in if that helps. */
export async function ensureCollabAvailable(app: App, title: string): Promise<boolean> {
  const reason = app.collab?.unavailable();
  if (!reason) return true;
  // Signing in is offered only while there is no user and the app has a handler for it. The answer
  // `sign-in` can come only from that button, which is why `onSignIn!` holds below.
  const maySignIn = !app.user && !!app.onSignIn;
  const answer = await app.dialogs.open({
    title,
    className: 'message',
    body: buildElement(
      'div',
      buildElement('p', reason),
      buildElement(
        'p.panel-note',
        'Your own documents keep working: you can save them here and export them.',
      ),
    ),
    buttons: maySignIn
      ? [{ label: 'Cancel' }, { label: 'Sign In', value: 'sign-in', primary: true }]
      : [{ label: 'OK', primary: true }],
  });
  if (answer !== 'sign-in') return false;
  await app.onSignIn!();
  // Asked again because the user may not have completed the sign-in, or another reason may remain.
  return !app.collab!.unavailable();
}

/** Shares a document after the user has confirmed it, unless it is already shared. */
export async function confirmAndShare(
  app: App,
  editor: Editor,
  { review = false } = {},
): Promise<CollabSession | null> {
  const collab = app.collab!;
  const known = collab.sessionOf(editor);
  // Comes before the check of availability, so a document that is already shared gives its session
  // even when new sharing isn't possible.
  if (known) return known;
  const title = review ? 'Share for Review' : 'Invite to Edit';
  if (!(await ensureCollabAvailable(app, title))) return null;
  const others = review
    ? 'People with the review link can view it and comment, but not edit.'
    : 'People you invite open it from a link and see each other’s changes live.';
  const end =
    'It stays shared until you choose Stop Sharing. You can change or remove anyone’s access at any time.';
  const answer = await app.dialogs.open({
    title,
    body: buildElement(
      'div.share-points',
      buildElement('p', `Share "${editor.name}"?`),
      buildElement(
        'ul',
        ['This drawing is kept on this host.', others, end].map(point => buildElement('li', point)),
      ),
    ),
    buttons: [{ label: 'Cancel' }, { label: 'Share', value: true, primary: true }],
  });
  // Only the `Share` button carries `true`, so nothing is shared on any other answer.
  if (answer !== true) return null;
  try {
    const session = await runWithProgress(app, 'Sharing the document', () => collab.share(editor));
    announce(`"${editor.name}" is now shared.`);
    return session;
  } catch (error) {
    // `||` also covers an error whose message is empty, so the dialog always has text.
    const message = (error as Error).message || 'The document could not be shared. Try again.';
    await app.dialogs.alert({ title: 'Sharing Failed', message });
    return null;
  }
}

/** Ends sharing for everybody after the user has confirmed it. Returns whether it has ended. */
export async function stopSharing(app: App, editor: Editor | null): Promise<boolean> {
  if (!editor || !app.collab) return false;
  const { name, file } = editor;
  // A file of the kind `shared` isn't the user's own, so it counts as no file, and the question
  // then says that the tab keeps an unsaved document.
  const hasFile = !!file && file.kind !== 'shared';
  const rest = hasFile
    ? 'This tab goes on with your own file.'
    : 'This tab keeps the document as an unsaved file of your own.';
  const answer = await app.dialogs.confirm({
    title: 'Stop Sharing',
    message: `Stop sharing "${name}"? Everyone else loses access and all invitation links stop working. ${rest}`,
    okLabel: 'Stop Sharing',
    danger: true,
  });
  if (answer !== true) return false;
  try {
    await app.collab.stop(editor);
  } catch (error) {
    await app.dialogs.alert({ title: 'Stop Sharing', message: (error as Error).message });
    // After an error the result is `false`, and the notice that sharing has ended is skipped.
    return false;
  }
  app.notify(`"${name}" is no longer shared. Save it to keep a copy.`);
  return true;
}
