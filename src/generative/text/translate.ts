/*
 * Sends the selected texts to the chat service piece by piece and writes the translations back
 * over the same ranges. The targets are captured before the dialog opens and are used again for
 * the replacement, so text that changes in between can be recognized. Leaving the dialog, having
 * no provider or getting no texts back ends the command with false.
 */
import { UserError } from '../../base/user-error';
import type { App } from '../../shell/app/app';
import { askChat, refuseWithoutService, requireGenerative } from '../service/access';
import { cleanAnswer, emptyAnswer, isQuotation } from '../service/answers';
import { replaceTextRanges } from './replace-text-ranges';
import { pieceByPiece, runTextJobs } from './text-jobs';
import { buildTranslatePrompt, TRANSLATION_LANGUAGES } from './text-prompts';
import { writtenTargets } from './text-targets';

/** Translates the selected texts into a language that the user chooses. Returns whether any has changed. */
export async function translateText(app: App): Promise<boolean> {
  const targets = writtenTargets(app);
  if (!targets.length) throw new UserError('Select type to translate.');
  refuseWithoutService(app);
  const { prefs } = app;
  const last = prefs.get('generativeLanguage');
  const styles = 'Character styles stay as they are.';
  const answer = await app.dialogs.form<{ language: string }>({
    title: 'Translate',
    description: targets.length > 1 ? `Translates ${targets.length} text objects. ${styles}` : styles,
    okLabel: 'Translate',
    fields: [
      {
        key: 'language',
        label: 'Into',
        type: 'select',
        value: TRANSLATION_LANGUAGES.includes(last) ? last : 'Spanish',
        options: TRANSLATION_LANGUAGES.map(language => ({ value: language, label: language })),
      },
    ],
  });
  if (!answer) return false;
  const { language } = answer;
  // Stored before the provider is requested, so the choice is remembered even if the translation
  // doesn't take place.
  prefs.set('generativeLanguage', language);
  const provider = await requireGenerative(app);
  if (!provider) return false;
  const label = `Translating into ${language}`;
  const texts = await runTextJobs(app, label, targets, (text, signal) =>
    pieceByPiece(text, async piece => {
      // Stops between the pieces of a long text, before another request is sent.
      signal.throwIfAborted();
      const question = buildTranslatePrompt(piece, language);
      const answered = await askChat(provider, question, { signal });
      const answer = cleanAnswer(answered, { keepQuotes: isQuotation(piece) });
      // Without this, an empty answer would count as a translation and its piece would vanish from
      // the joined text.
      if (!answer) throw emptyAnswer();
      return answer;
    }),
  );
  if (!texts) return false;
  const count = await replaceTextRanges(app, targets, texts, `Translate into ${language}`);
  if (count) app.notify(`Translated into ${language}.`, { polite: true });
  return count > 0;
}
