import { UserError } from '../../base/user-error';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { askChat, refuseWithoutService } from '../service/access';
import { cleanAnswer } from '../service/answers';
import { genSelectField } from '../service/generative-controls';
import { promptBox } from '../service/prompt-box';
import { cleanPrompt, optionById } from '../service/prompt-text';
import { RequestStrip } from '../service/request-strip';
import { insertGeneratedText } from './insert-generated-text';
import { buildTextPrompt, WRITING_KINDS, WRITING_TONES } from './text-prompts';
import { type TextTarget, textTargets } from './text-targets';
import '../service/choice-list.css';

/** Generates a text, which the user can edit before it is inserted. Returns whether it was inserted. */
export async function generateTextDialog(app: App): Promise<boolean> {
  if (!app.editor) return false;
  refuseWithoutService(app);
  const targets = textTargets(app);
  let kind = 'paragraph';
  let tone = 'friendly';
  const box = promptBox(() => ask(), {
    rows: 3,
    placeholder: 'What should the text say? Like "opening hours for a bakery, Monday to Saturday"',
  });
  const go = buildElement(
    'button.btn',
    { type: 'button', onclick: () => ask() },
    icon('sparkles', 14),
    'Generate',
  );
  const request = new RequestStrip(app, 'Writing', go);
  const result = buildElement('textarea', { rows: 6 });
  const resultField = buildElement(
    'label.generative-field',
    { hidden: true },
    'Result (you can edit it)',
    result,
  );
  let insert: HTMLButtonElement | null = null;

  const ask = (): void => {
    const prompt = cleanPrompt(box.value);
    if (!prompt) {
      request.say('Describe the text first.');
      box.focus();
      return;
    }
    const settings = { action: 'generate', kind, tone };
    void request.run(async (provider, signal) => {
      const question = buildTextPrompt(prompt, optionById(WRITING_KINDS, settings.kind).ask, settings.tone);
      const text = cleanAnswer(await askChat(provider, question, { signal }));
      if (!text) throw new UserError('No text came back. Try again.');
      result.value = text;
      resultField.hidden = false;
      if (insert) insert.disabled = false;
      app.generativeHistory?.add({ kind: 'text', prompt, settings, items: [{ text }] });
      app.notify('Text ready', { polite: true });
      return '';
    });
  };

  const text = await app.dialogs.open({
    title: 'Generate Text',
    body: buildElement(
      'div.generative-dialog',
      buildElement('label.generative-field', 'Describe the text', box),
      buildElement(
        'div.generative-line',
        genSelectField('Kind', WRITING_KINDS, kind, next => {
          kind = next;
        }).el,
        genSelectField('Tone', WRITING_TONES, tone, next => {
          tone = next;
        }).el,
        go,
      ),
      buildElement('p.panel-note', placeOf(targets)),
      request.progress,
      request.status,
      resultField,
    ),
    initialFocus: () => box,
    onOpen: ({ footer }) => {
      insert = footer?.querySelector<HTMLButtonElement>('.primary') ?? null;
    },
    onClose: () => request.abort(),
    buttons: [
      { label: 'Cancel' },
      { label: 'Insert', primary: true, disabled: true, value: () => result.value },
    ],
  });
  if (typeof text !== 'string' || !text.trim()) return false;
  return !!(await insertGeneratedText(app, text, kind, targets));
}

function placeOf([target]: readonly TextTarget[]): string {
  if (!target) return 'Adds a new text frame to the artboard.';
  const node = target.doc.get(target.id);
  const isPart = node?.type === 'text' && target.end - target.start < node.text.length;
  return isPart ? 'Replaces the selected characters.' : 'Replaces the text of the selected type.';
}
