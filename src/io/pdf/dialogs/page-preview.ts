/*
 * Shows one page at a time, with buttons and a number field if there are several. These controls
 * call `go`, which limits the page to the valid range and calls `refresh`; that awaits the picture
 * from `render` and puts it into the sheet together with the overlay. Nothing is rendered until
 * the caller first calls `refresh` or `go`.
 */
import { clamp } from '../../../base/numbers';
import { buildElement } from '../../../shell/ui/build-element';
import { iconButton } from '../../../shell/ui/small-controls';
import './pdf-dialogs.css';

/** Renders a page. It may update its picture later, as long as `isCurrent` returns true. */
export type RenderPage = (page: number, isCurrent: () => boolean) => Promise<HTMLElement | null>;

export interface PagePreview {
  el: HTMLElement;
  /** Lies over the page, to outline a part of it. */
  overlay: HTMLElement;
  /** The zero-based index of the current page. */
  index(): number;
  go(page: number): void;
  refresh(): Promise<void>;
}

/** Creates a preview that shows one page of a file at a time. */
export function pagePreview(
  count: number,
  render: RenderPage,
  { onChange = () => {} }: { onChange?(page: number): void } = {},
): PagePreview {
  let current = 0;
  // Grows with each `refresh`. A call whose number is no longer the latest drops its picture or
  // error, so a slow page can't replace one requested later.
  let generation = 0;
  const overlay = buildElement('div.pdf-crop', { hidden: true });
  const sheet = buildElement('div.pdf-sheet');
  const area = buildElement('div.pdf-preview', { role: 'img', 'aria-label': 'Page preview' }, sheet);
  const status = buildElement('p.pdf-status', { 'aria-live': 'polite' });
  const previous = iconButton('chevron-left', 'Previous page', () => go(current - 1));
  const next = iconButton('chevron-right', 'Next page', () => go(current + 1));
  const field: HTMLInputElement = buildElement('input.form-number', {
    type: 'number',
    min: '1',
    max: String(count),
    'aria-label': 'Page',
    onchange: () => go(field.valueAsNumber - 1),
  });
  const navigation = count > 1 ? buildElement('div.pdf-pages', previous, field, ` of ${count}`, next) : null;

  const go = (page: number): void => {
    // An emptied field gives NaN, which becomes 0 and so the first page. With 5 pages, typing 9
    // asks for index 8, which is limited to 4.
    const wanted = clamp(Math.round(page) || 0, 0, count - 1);
    // Comes before the early return, so that an invalid entry is corrected even if the page stays
    // the same.
    field.value = String(wanted + 1);
    // An empty sheet is rendered anyway, so `go` can also start the preview at the page that is
    // already current.
    if (wanted === current && sheet.childElementCount) return;
    current = wanted;
    void refresh();
  };
  const refresh = async (): Promise<void> => {
    const own = ++generation;
    const isCurrent = () => own === generation;
    status.textContent = 'Loading preview...';
    previous.toggleAttribute('disabled', current === 0);
    next.toggleAttribute('disabled', current === count - 1);
    field.value = String(current + 1);
    try {
      const picture = await render(current, isCurrent);
      if (!isCurrent()) return;
      // `replaceChildren` removes everything in the sheet, so the overlay has to be passed again.
      sheet.replaceChildren(picture ?? buildElement('span', 'No preview'), overlay);
      status.textContent = count > 1 ? `Page ${current + 1} of ${count}` : '';
    } catch {
      if (!isCurrent()) return;
      sheet.replaceChildren(buildElement('span', 'This page could not be previewed.'));
    }
    // Also runs after a failed render, but not for an outdated one.
    onChange(current);
  };
  const el = buildElement('div.pdf-preview-column', area, navigation, status);
  return { el, overlay, index: () => current, go, refresh };
}
