/*
 * Asks which pages of a PDF to open and how to treat their text, next to a live preview. The
 * form's `read` turns the controls into page indexes and a text mode, and throws an `EntryError`
 * if the range can't be used. Once the dialog settles in any way, `closing` stops page reading
 * that is still under way.
 */
import { parseRange } from '../../../base/page-range';
import type { App } from '../../../shell/app/app';
import { buildElement } from '../../../shell/ui/build-element';
import { askEntries, EntryError, formKit } from '../../../shell/ui/form-kit';
import type { PdfTextMode } from '../read/import-pages';
import { pagePreview } from './page-preview';
import type { PdfInfo } from './pdf-info';
import { pdfPagePreview } from './render-preview';
import { TEXT_HELP, TEXT_MODES } from './text-modes';

export interface OpenPdfChoices {
  /** Zero-based page indexes, in ascending order. */
  pages: number[];
  textMode: PdfTextMode;
}

/** Asks which pages of a file to open and how to import their text. Returns null when the user cancels. */
export async function openPdfDialog(
  app: App,
  info: PdfInfo,
  { name, families }: { name?: string; families: readonly string[] },
): Promise<OpenPdfChoices | null> {
  const count = info.pages.length;
  const text = formKit.select(TEXT_MODES, app.prefs.get('interop.pdfOpen').textMode);
  // A function and not a value, so that each preview and the final `read` get the mode selected at
  // that moment.
  const textMode = () => text.value as PdfTextMode;
  const closing = new AbortController();
  const preview = pagePreview(count, pdfPagePreview(info, families, textMode, closing.signal));
  text.addEventListener('change', () => void preview.refresh());

  const which = formKit.radios(
    'pages',
    [
      { value: 'all', label: `All (${count})` },
      { value: 'range', label: 'Range' },
    ],
    'all',
    'Pages',
  );
  // Skips the first radio button, All, and takes the second, Range.
  const [, some] = which.group.querySelectorAll<HTMLInputElement>('input');
  const range = buildElement('input.pdf-range', {
    type: 'text',
    value: `1-${count}`,
    autocomplete: 'off',
    'aria-label': 'Page range',
    onfocus: () => {
      // Without this, a typed range would be ignored while All is still checked.
      some.checked = true;
    },
  });
  which.group.append(range);
  // With a single page the radio buttons aren't shown, so the choice stays at All and the result
  // is that page.
  const read = (): OpenPdfChoices => {
    const isRange = which.get() === 'range';
    const pages = isRange ? parseRange(range.value, count) : info.pages.map(({ index }) => index);
    if (!pages) throw new EntryError(`Enter page numbers between 1 and ${count}, like 1-3, 5.`, range);
    // Compares as numbers, because the default sort compares as text and would put 10 before 2.
    return { pages: pages.sort((a, b) => a - b), textMode: textMode() };
  };
  void preview.refresh();
  const choices = await askEntries(app, {
    title: 'Open PDF',
    className: 'wide',
    okLabel: 'Open',
    initialFocus: text,
    body: [
      buildElement(
        'div.pdf-columns',
        preview.el,
        buildElement(
          'div.form-rows.pdf-choices',
          name ? buildElement('p.form-file-name', name) : null,
          count > 1 ? which.el : null,
          count > 1 ? buildElement('p.form-help', 'Each page becomes an artboard. Example: 1-3, 5') : null,
          formKit.row('Text', text, { help: TEXT_HELP }),
        ),
      ),
    ],
    read,
  }).finally(() => closing.abort());
  if (!choices) return null;
  // Reached only after a confirmed dialog, so canceling leaves the preference as it was. The pages
  // aren't stored, since they belong to this file.
  app.prefs.set('interop.pdfOpen', { textMode: choices.textMode });
  return choices;
}
