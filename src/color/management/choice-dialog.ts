import { randomToken } from '../../base/random';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import './color-dialogs.css';

export interface PolicyQuestion<Choice extends string> {
  title: string;
  message: string;
  options: readonly (readonly [value: Choice, label: string])[];
  /** The initially selected option. */
  value: Choice;
  /** Whether to show a Cancel button. */
  cancel?: boolean;
}

/** Asks how to handle colors with another profile. Returns undefined if the user closes the dialog. */
export async function policyChoiceDialog<Choice extends string>(
  app: App,
  { title, message, options, value, cancel = false }: PolicyQuestion<Choice>,
): Promise<Choice | undefined> {
  const name = `policy-${randomToken()}`;
  const group = buildElement(
    'div.choice-list',
    { role: 'radiogroup', 'aria-label': title },
    options.map(([each, label]) =>
      buildElement(
        'label',
        buildElement('input', { type: 'radio', name, value: each, checked: each === value }),
        label,
      ),
    ),
  );
  const checked = () => group.querySelector<HTMLInputElement>('input:checked');
  const answer = await app.dialogs.open({
    title,
    className: 'color-dialog',
    body: buildElement('div.color-dialog-body', buildElement('p', message), group),
    initialFocus: checked,
    buttons: [
      ...(cancel ? [{ label: 'Cancel' }] : []),
      { label: 'OK', primary: true, value: () => checked()?.value ?? value },
    ],
  });
  return (answer as Choice | undefined) || undefined;
}
