import type { JustificationSettings } from '../../core/document/text-types';
import { evaluateExpression } from '../../core/document/units';
import { JUSTIFICATION_DEFAULTS, justificationSettings } from '../../engines/type/layout/settings';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { arrowSteps } from '../../shell/ui/numeric-text';
import { fieldsLike } from '../../shell/ui/recorded-answer';
import { selectField } from '../../shell/ui/small-controls';
import { getParaAttrs } from '../../type/attributes/type-attributes';
import { askWithPreview, paragraphPreview } from '../commands/attribute-preview';
import { JUSTIFICATION_ROWS, justificationError, storedJustification } from './justification-settings';
import './justification-dialog.css';

const BOUNDS = [
  ['Min', 'Minimum'],
  ['Desired', 'Desired'],
  ['Max', 'Maximum'],
] as const;

const SINGLE_WORDS = [
  { value: 'justify', label: 'Full Justify' },
  { value: 'left', label: 'Align Left' },
  { value: 'center', label: 'Align Center' },
  { value: 'right', label: 'Align Right' },
] as const;

type PercentKey = Exclude<keyof JustificationSettings, 'singleWord'>;

/**
 * Asks for the justification settings of the targeted paragraphs. Starts with the defaults if they differ.
 */
export async function openJustificationDialog(app: App): Promise<JustificationSettings | undefined> {
  const attrs = getParaAttrs(app);
  if (!attrs) return undefined;
  const { justification } = attrs;
  const start = justification === MIXED ? JUSTIFICATION_DEFAULTS : justificationSettings({ justification });
  const form = justificationForm(start);
  const preview = paragraphPreview(app, 'Justification');
  let answer: JustificationSettings | undefined;
  const show = (): void => {
    const isSound = form.check();
    if (!form.previews()) preview.preview(null);
    else if (isSound) preview.preview({ justification: storedJustification(form.values()) });
  };
  form.el.addEventListener('input', show);
  form.el.addEventListener('change', show);
  form.preview.addEventListener('change', show);
  await askWithPreview(preview, async () => {
    answer = (await app.dialogs.open({
      title: 'Justification',
      fields: fieldsLike(start),
      body: form.el,
      preview: form.preview,
      hasPreview: true,
      buttons: [
        { label: 'Reset', left: true, value: { ...JUSTIFICATION_DEFAULTS } },
        { label: 'Cancel' },
        { label: 'OK', primary: true, value: form.values, validate: form.check },
      ],
      onOpen: show,
    })) as JustificationSettings | undefined;
    return answer && { justification: storedJustification(answer) };
  });
  return answer;
}

function justificationForm(start: Readonly<JustificationSettings>) {
  const fields = new Map<PercentKey, HTMLInputElement>();
  const percent = (key: PercentKey, label: string): HTMLInputElement => {
    const input = percentInput(label, start[key]);
    fields.set(key, input);
    return input;
  };
  const singleWord = selectField('Single Word Justification', SINGLE_WORDS, start.singleWord);
  const previews = buildElement('input', { type: 'checkbox', checked: true });
  const error = buildElement('p.form-error', { role: 'alert' });
  const values = (): JustificationSettings => ({
    ...start,
    ...Object.fromEntries([...fields].map(([key, input]) => [key, evaluateExpression(input.value)])),
    singleWord: singleWord.el.value as JustificationSettings['singleWord'],
  });
  const el = buildElement(
    'div.justification-form',
    buildElement(
      'div.justification-grid',
      buildElement('span'),
      BOUNDS.map(([, heading]) => buildElement('span.justification-heading', heading)),
      JUSTIFICATION_ROWS.map(({ key, label }) => [
        buildElement('span.form-label', label),
        BOUNDS.map(([bound, name]) => percent(`${key}${bound}`, `${label} ${name.toLowerCase()}`)),
      ]),
      buildElement('span.form-label', 'Auto Leading'),
      percent('autoLeading', 'Auto Leading'),
    ),
    buildElement(
      'div.justification-choice',
      buildElement('label.form-label', { for: singleWord.el.id }, 'Single Word Justification'),
      singleWord.el,
    ),
    error,
  );
  return {
    el,
    values,
    preview: buildElement('label', previews, 'Preview'),
    previews: () => previews.checked,
    /** Shows an error if the values are invalid. Returns whether they are valid. */
    check(): boolean {
      error.textContent = justificationError(values());
      return !error.textContent;
    },
  };
}

/** Builds a percentage field. Arrow keys change it by 1, or by 10 with Shift. */
function percentInput(label: string, value: number): HTMLInputElement {
  const input: HTMLInputElement = buildElement('input.number-text', {
    type: 'text',
    inputmode: 'decimal',
    autocomplete: 'off',
    'aria-label': label,
    value: `${value}%`,
    onfocus: () => input.select(),
    onkeydown: event => {
      const number = evaluateExpression(input.value);
      const steps = arrowSteps(event);
      if (!steps || !Number.isFinite(number)) return;
      event.preventDefault();
      input.value = `${number + steps}%`;
      input.dispatchEvent(new Event('input', { bubbles: true }));
    },
  });
  return input;
}
