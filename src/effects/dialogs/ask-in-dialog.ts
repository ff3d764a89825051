import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { fieldsLike, type NumberBounds } from '../../shell/ui/recorded-answer';
import './effect-dialogs.css';

/** A group of controls that together return values of type `V`. */
export interface DialogForm<V> {
  elements: readonly HTMLElement[];
  read(): V;
  focus(): HTMLElement;
  /** The limits of the numbers that it returns. */
  bounds?: NumberBounds;
}

interface AskingOptions<V> {
  note?: string;
  /** Stores the entered values for the next time. */
  remember?(values: V): void;
}

/** Opens a dialog with custom controls. Returns undefined if the user cancels. */
export async function askInDialog<V extends object>(
  title: string,
  { elements, read, focus, bounds }: DialogForm<V>,
  { note, remember }: AskingOptions<V> = {},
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
    onClose: entered => entered && remember?.(entered as V),
  });
  return values as V | undefined;
}
