import type { Document } from '../../core/document/document';
import { sharedDocuments } from '../../core/document/shared-documents';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';

/**
 * Asks before an earlier state replaces a shared document, since that discards everybody's later changes.
 * Returns what to do, or null if the user cancels.
 */
export async function howToRestore(app: App, doc: Document): Promise<'restore' | 'copy' | null> {
  if (!sharedDocuments.has(doc)) return 'restore';
  const answer = await app.dialogs.open({
    title: 'Restore for Everybody?',
    className: 'message',
    body: buildElement(
      'p',
      'Others draw on this document, too. What they have done since then goes as well, for all of you.',
    ),
    buttons: [
      { label: 'Restore', value: 'restore', left: true },
      { label: 'Cancel', value: null },
      { label: 'Open as Copy', value: 'copy', primary: true },
    ],
  });
  return answer === 'restore' || answer === 'copy' ? answer : null;
}
