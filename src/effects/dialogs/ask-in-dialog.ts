import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import './effect-dialogs.css';

/** Controls that together say a `V`. */
export interface DialogForm<V> {
  elements: readonly HTMLElement[];
  read(): V;
  focus(): HTMLElement;
}

/** Asks for values with controls that the caller made; answers nothing when the person cancels. */
export async function askInDialog<V>(
  title: string,
  { elements, read, focus }: DialogForm<V>,
  note?: string,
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
  });
  return values as V | undefined;
}
