import { buildElement } from '../../shell/ui/build-element';

/** Copies a text; where the browser refuses, as the old way did, from a field that holds it. */
export async function copyText(text: string, field?: HTMLInputElement): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    field?.select();
    return !!field && document.execCommand('copy');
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
