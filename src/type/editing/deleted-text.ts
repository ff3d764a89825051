import type { App } from '../../shell/app/app';
import { restKeys } from '../../shell/app/rest-keys';
import { copyText } from '../../shell/ui/copy-text';

/** Long enough to have read what one was typing from. */
const NOTICE_MS = 20_000;

/** Tells who was typing in a text that a collaborator has deleted, and leaves them their words. */
export function tellDeletedText(app: App, words: string): void {
  restKeys(app);
  const copy = () => void app.commands.attempt(() => copyText(words));
  app.notify('The text in which you were typing was deleted by somebody else. Click to go on.', {
    timeout: NOTICE_MS,
    ...(words.trim() && { action: { label: 'Copy Its Words', run: copy } }),
  });
}
