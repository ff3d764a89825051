import { buildElement } from '../../shell/ui/build-element';
import { copyText } from '../../shell/ui/copy-text';

/** Copies the link of a field, which stands there selected where the browser refuses. Answers whether it is copied. */
export async function copyLink(field: HTMLInputElement): Promise<boolean> {
  try {
    await copyText(field.value);
    return true;
  } catch {
    field.select();
    return false;
  }
}

/** A field that shows a link to take from it. */
export function linkField(label: string, value = '', placeholder = ''): HTMLInputElement {
  const field: HTMLInputElement = buildElement('input.share-link', {
    type: 'text',
    readOnly: true,
    value,
    placeholder,
    'aria-label': label,
    onfocus: () => field.select(),
  });
  return field;
}
