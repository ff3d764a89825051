import type { App } from '../../shell/app/app';
import { restKeys } from '../../shell/app/rest-keys';
import { copyText } from '../../shell/ui/copy-text';

/** Enough time to notice the message while typing. */
const NOTICE_MS = 20_000;

/** Tells the user that a collaborator has deleted the edited text, and offers to copy it. */
export function tellDeletedText(app: App, words: string): void {
  restKeys(app);
  const copy = () => void app.commands.attempt(() => copyText(words));
  app.notify('The text in which you were typing was deleted by somebody else. Click to go on.', {
    timeout: NOTICE_MS,
    ...(words.trim() && { action: { label: 'Copy Its Words', run: copy } }),
  });
}
