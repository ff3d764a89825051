import { buildElement } from '../../shell/ui/build-element';
import { copyText } from '../../shell/ui/copy-text';

/** Copies a field's link. Returns false if the browser refuses; the link is then selected. */
export async function copyLink(field: HTMLInputElement): Promise<boolean> {
  try {
    await copyText(field.value);
    return true;
  } catch {
    field.select();
    return false;
  }
}

/** Returns a read-only field with a link to copy. */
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
