/*
 * Gets a link for viewing and commenting on a document and shows it in a dialog. The order
 * matters: first a session, sharing the document if needed, then the check that the user is the
 * owner, then the link, and only then the dialog, which tries to copy the link as it opens.
 * `Manage Access...` leads on to the dialog for invitations.
 */
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { smallButton } from '../../shell/ui/small-controls';
import { copyLink, linkField } from './copy-field';
import { openInviteDialog } from './invite-dialog';
import { confirmAndShare } from './share-document';
import './sharing.css';

/** Creates a review link for a document and copies it. */
export async function openShareForReview(app: App): Promise<void> {
  const { editor } = app;
  const title = 'Share for Review';
  const session = editor && (await confirmAndShare(app, editor, { review: true }));
  if (!session) return;
  if (session.role !== 'owner') {
    const owner = session.owner?.username || 'who shared it';
    const message = `Only the owner (${owner}) can create review links for this document.`;
    await app.dialogs.alert({ title, message });
    return;
  }
  let link: string;
  try {
    // Requested before the dialog is built, so a failure shows just its message and no dialog with
    // an empty field.
    link = (await app.collab!.link(editor, { role: 'commenter', review: true })) ?? '';
  } catch (error) {
    await app.dialogs.alert({ title, message: (error as Error).message });
    return;
  }
  const field = linkField('Review link', link);
  const status = buildElement('p.share-status', { role: 'status' });
  // Serves both the button and the opening of the dialog. If the browser refuses, `copyLink` has
  // selected the field, so the user can copy the link by hand as the status says.
  const copy = async () => {
    const isCopied = await copyLink(field);
    status.textContent = isCopied ? 'Review link copied.' : 'Copy the link from the box.';
  };
  const copyButton = smallButton('Copy', copy);
  copyButton.prepend(icon('copy', 14));
  const answer = await app.dialogs.open({
    title: `Review "${editor.name}"`,
    className: 'collab-dialog',
    body: buildElement(
      'div.share',
      buildElement(
        'p',
        'Anyone who opens this link and enters a name can view the document, move between artboards, zoom and pan, ' +
          'and add comments. They cannot change the artwork.',
      ),
      buildElement('div.share-row', field, copyButton),
      buildElement(
        'p.panel-note',
        'Reviewers see changes as you make them. The link works for 30 days; withdraw links or remove reviewers from ' +
          'File > Invite to Edit.',
      ),
      status,
    ),
    buttons: [
      { label: 'Manage Access...', value: 'manage', left: true },
      { label: 'Done', primary: true },
    ],
    initialFocus: () => field,
    // This copy has no click of its own, so a browser may refuse it; the `Copy` button then offers
    // another try.
    onOpen: () => void copy(),
  });
  // This calls `confirmAndShare` again, which returns the session it finds and so doesn't ask
  // twice.
  if (answer === 'manage') await openInviteDialog(app, editor);
}
