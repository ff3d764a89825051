/*
 * Runs a dialog in which the user requests several wordings of the first selected text, as often
 * as wanted, and applies one. The controls write to local variables that `ask` reads; its answer
 * fills `rewrites`, which the list displays and the Apply button reads by index. Nothing in the
 * document changes until the dialog closes with a choice, which then goes through
 * `replaceTextRanges`.
 */
import { shortened } from '../../base/shortened';
import { UserError } from '../../base/user-error';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { askChat, refuseWithoutService } from '../service/access';
import { cleanAnswer, parseJsonAnswer } from '../service/answers';
import { choiceList } from '../service/choice-list';
import { genSelectField } from '../service/generative-controls';
import { optionById } from '../service/prompt-text';
import { RequestStrip } from '../service/request-strip';
import { replaceTextRanges } from './replace-text-ranges';
import { buildRewritePrompt, REWRITE_LENGTHS, refuseLongText, WRITING_TONES } from './text-prompts';
import { writtenTargets } from './text-targets';

/**
 * The prompt asks for 3; an answer with more is cut off here.
 */
const MOST_REWRITES = 5;
/**
 * Shortens only the quote in the dialog; the request holds the whole text.
 */
const LONGEST_QUOTE = 400;

/** Offers alternative wordings of a text. Returns whether one was applied. */
export async function rewriteDialog(app: App): Promise<boolean> {
  const targets = writtenTargets(app);
  const [target] = targets;
  if (!target) throw new UserError('Select type to rewrite.');
  refuseWithoutService(app);
  const original = target.text;
  // The text goes out in one request and not in pieces, so one that is too long is refused before
  // the dialog opens.
  refuseLongText(original);
  let tone = optionById(WRITING_TONES, app.prefs.get('generativeTone')).id;
  let length = 'same';
  let rewrites: string[] = [];
  // Stays null until `onOpen` finds the button in the footer, hence the check in the list's
  // callback.
  let apply: HTMLButtonElement | null = null;

  const also = buildElement('input', {
    type: 'text',
    maxLength: 200,
    placeholder: 'Optional, like "mention free delivery"',
  });
  // The arrow function puts off reading `ask`, which is only defined further down.
  const go = buildElement(
    'button.btn',
    { type: 'button', onclick: () => ask() },
    icon('sparkles', 14),
    'Rewrite',
  );
  const request = new RequestStrip(app, 'Rewriting', go);
  const list = choiceList('Rewrites', () => {
    if (apply) apply.disabled = false;
  });
  const ask = (): void => {
    // Copied at the click, so that the prompt, the saved tone and the history entry agree even if
    // the user changes a field during the request.
    const wanted = { tone, length };
    void request.run(async (provider, signal) => {
      app.prefs.set('generativeTone', wanted.tone);
      const question = buildRewritePrompt(original, { ...wanted, instruction: also.value });
      const answer = parseJsonAnswer(await askChat(provider, question, { signal }));
      // An entry that is empty after cleaning becomes an empty array, which `flatMap` drops.
      rewrites = answer
        .flatMap(each => cleanAnswer(each, { keepQuotes: true }) || [])
        .slice(0, MOST_REWRITES);
      if (!rewrites.length) throw new UserError('No rewrites came back. Try again.');
      list.show(rewrites.map(text => ({ name: text, content: text })));
      list.choose(0);
      const items = rewrites.map(text => ({ text }));
      const settings = { action: 'rewrite', ...wanted };
      app.generativeHistory?.add({ kind: 'text', prompt: original.slice(0, 200), settings, items });
      return `${rewrites.length} rewrites. Choose one and Apply.`;
    });
  };

  const quote = shortened(original, LONGEST_QUOTE);
  const chosen = await app.dialogs.open({
    title: 'Rewrite',
    body: buildElement(
      'div.generative-dialog',
      buildElement('div.generative-field', 'Original', buildElement('blockquote.generative-quote', quote)),
      targets.length > 1 && buildElement('p.panel-note', 'Rewrites the first selected text object.'),
      buildElement(
        'div.generative-line',
        genSelectField('Tone', WRITING_TONES, tone, next => {
          tone = next;
        }).el,
        genSelectField('Length', REWRITE_LENGTHS, length, next => {
          length = next;
        }).el,
      ),
      buildElement('label.generative-field', 'Also', also),
      go,
      request.progress,
      request.status,
      list.el,
    ),
    initialFocus: () => go,
    onOpen: ({ footer }) => {
      apply = footer?.querySelector<HTMLButtonElement>('.primary') ?? null;
    },
    // Closing in any way ends a request that is still running.
    onClose: () => request.abort(),
    buttons: [
      { label: 'Cancel' },
      { label: 'Apply', primary: true, disabled: true, value: () => rewrites[list.chosen] },
    ],
  });
  // Cancel gives no value, and there is nothing to apply.
  if (!chosen) return false;
  // A selection that ends with a line break must keep it, or the next paragraph would join the new
  // text: "Title\n" with the choice "New title" becomes "New title\n".
  const end = /\n$/.test(original) ? '\n' : '';
  return (await replaceTextRanges(app, [target], [chosen + end], 'Rewrite')) > 0;
}
