import { buildElement } from '../../shell/ui/build-element';
import type { DialogOptions } from '../../shell/ui/dialog-types';
import { showDialog } from '../../shell/ui/dialogs';
import { fieldsLike, type NumberBounds } from '../../shell/ui/recorded-answer';
import './effect-dialogs.css';

/** Controls that together say a `V`. */
export interface DialogForm<V> {
  elements: readonly HTMLElement[];
  read(): V;
  focus(): HTMLElement;
  /** Of the numbers in what it reads. */
  bounds?: NumberBounds;
}

interface AskingOptions<V> extends Pick<DialogOptions, 'describes'> {
  note?: string;
  /** Keeps for the next time what a person has entered. */
  remember?(values: V): void;
}

/** Asks for values with controls that the caller made; answers nothing when the person cancels. */
export async function askInDialog<V extends object>(
  title: string,
  { elements, read, focus, bounds }: DialogForm<V>,
  { note, describes, remember }: AskingOptions<V> = {},
): Promise<V | undefined> {
  const values = await showDialog({
    title,
    className: 'fx-dialog',
    body: buildElement(
      'div.dialog-form',
      note && buildElement('p.form-description', note),
      buildElement('div.form-rows', elements),
    ),
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: read }],
    initialFocus: focus,
    fields: fieldsLike(read(), bounds),
    describes,
    onClose: entered => entered && remember?.(entered as V),
  });
  return values as V | undefined;
}
