import type { WorkControls } from '../../base/long-work';
import { parseRange } from '../../base/page-range';
import { pluralCount } from '../../base/plural-count';
import { UserError } from '../../base/user-error';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { artworkBounds, type ExportRegion } from '../../core/editor/export-region';
import type { DeliveryFile } from '../../files/deliver-files';
import { fileBaseName, safeFileName } from '../../files/format/file-names';
import type { FormatOptions } from '../../io/exporters';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { askEntries, EntryError, formKit } from '../../shell/ui/form-kit';
import { baseExportName, type Destination, deliverExport, saveToChoice, viewFile } from './deliver-export';
import { FileNames } from './file-names';
import { formatOptionsDialog } from './format-options';
import { allFormats, renderFile } from './formats';
import './export-form.css';

interface ExportAsChoices {
  format: string;
  useArtboards: boolean;
  range: 'all' | 'range';
  dest: Destination;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    'io.exportAs': ExportAsChoices;
  }
}

const DEFAULTS: ExportAsChoices = { format: 'svg', useArtboards: true, range: 'all', dest: 'device' };

declarePreferences({ 'io.exportAs': DEFAULTS });

interface ExportAsEntries extends ExportAsChoices {
  name: string;
  /** Indices of the artboards to export, or null to export all artwork as one file. */
  artboards: number[] | null;
}

/** Exports the active document or some of its artboards in a chosen format. */
export async function exportAsDialog(app: App): Promise<void> {
  const { editor } = app;
  const entries = editor && (await askEntriesOf(app, editor));
  if (!entries) return;
  const { name, artboards, ...choices } = entries;
  app.prefs.set('io.exportAs', choices);
  const options = await formatOptionsDialog(app, choices.format);
  if (!options) return;
  let files: DeliveryFile[] = [];
  const render = async (still: Editor, controls: WorkControls) => {
    files = await renderFiles(app, still, entries, { ...options, ...controls });
    return files;
  };
  const isDelivered = await deliverExport(app, editor, render, {
    dest: choices.dest,
    zipName: `${name}.zip`,
  });
  if (isDelivered && options.viewAfter === true) viewFile(app, files[0]);
}

/** The format that a typed name asks for by its ending, such as "Poster.pdf". */
function formatOfName(name: string): string | undefined {
  const ending = /\.(\w+)$/.exec(name.trim())?.[1]?.toLowerCase();
  return [...allFormats()].find(([key, { ext }]) => ending === key || ending === ext)?.[0];
}

function askEntriesOf(app: App, editor: Editor): Promise<ExportAsEntries | undefined> {
  const used = { ...DEFAULTS, ...app.prefs.get('io.exportAs') };
  const count = editor.doc.artboards.length;
  const name = buildElement('input', {
    type: 'text',
    value: baseExportName(editor),
    autocomplete: 'off',
    spellcheck: 'false',
  });
  const formats = [...allFormats()].map(([value, { label }]) => ({ value, label }));
  const format = formKit.select(formats, used.format);
  name.addEventListener('change', () => {
    const typed = formatOfName(name.value);
    if (!typed) return;
    format.value = typed;
    name.value = name.value.replace(/\.\w+$/, '');
  });
  const useArtboards = formKit.checkbox('Use Artboards', used.useArtboards);
  const which = formKit.radios(
    'range',
    [
      { value: 'all', label: 'All' },
      { value: 'range', label: 'Range' },
    ],
    used.range,
    'Export',
  );
  const range = buildElement('input.export-range', {
    type: 'text',
    value: `1-${count}`,
    autocomplete: 'off',
    'aria-label': 'Artboard range',
  });
  which.group.append(range);
  const dest = saveToChoice(app, formKit, used.dest);

  const [all, some] = which.group.querySelectorAll<HTMLInputElement>('input[type="radio"]');
  const refresh = () => {
    all.disabled = some.disabled = !useArtboards.input.checked;
    range.disabled = all.disabled;
    range.classList.toggle('unused', which.get() !== 'range');
  };
  range.addEventListener('focus', () => {
    some.checked = true;
    refresh();
  });
  const artboards = buildElement(
    'div.form-group',
    { role: 'group', 'aria-label': 'Artboards', onchange: refresh },
    buildElement('h3', 'Artboards'),
    useArtboards.el,
    which.el,
    buildElement('p.form-help', `${pluralCount(count, 'artboard')} in this document.`),
  );
  refresh();

  const readArtboards = (): number[] | null => {
    if (!useArtboards.input.checked) return null;
    if (which.get() === 'all') return editor.doc.artboards.map((_, i) => i);
    const chosen = parseRange(range.value, count);
    if (chosen) return chosen;
    throw new EntryError(`Enter artboard numbers between 1 and ${count}, like 1-3, 5.`, range);
  };
  const read = (): ExportAsEntries => {
    const safeName = safeFileName(name.value, '');
    if (!safeName) throw new EntryError('Enter a file name.', name);
    return {
      name: safeName,
      artboards: readArtboards(),
      format: format.value,
      useArtboards: useArtboards.input.checked,
      range: which.get() as ExportAsChoices['range'],
      dest: dest?.get() ?? 'device',
    };
  };
  return askEntries(app, {
    title: 'Export As',
    okLabel: 'Export',
    body: [
      buildElement(
        'div.form-rows',
        formKit.row('File name', name),
        formKit.row('Format', format),
        artboards,
        dest?.el,
      ),
    ],
    read,
  });
}

interface FileToWrite {
  /** The file name without its extension. */
  stem: string;
  title: string;
  region: ExportRegion;
}

/** Returns the files of an export: one for each artboard, unless a single one can hold them all. */
function filesToWrite(
  { doc }: Editor,
  { name, artboards }: ExportAsEntries,
  hasPages = false,
): FileToWrite[] {
  if (!artboards) {
    const rect = artworkBounds(doc);
    if (!rect) throw new UserError('There is no artwork to export.');
    return [{ stem: name, title: name, region: { rect } }];
  }
  if (hasPages) return [{ stem: name, title: name, region: { rects: artboards.map(i => doc.artboards[i]) } }];
  return artboards.map(artboard => {
    const title = doc.artboards[artboard].name || `Artboard ${artboard + 1}`;
    const stem = artboards.length > 1 ? `${name}-${safeFileName(title)}` : name;
    return { stem, title, region: { artboard } };
  });
}

async function renderFiles(
  app: App,
  editor: Editor,
  entries: ExportAsEntries,
  options: FormatOptions,
): Promise<DeliveryFile[]> {
  const { ext, hasPages } = allFormats().get(entries.format)!;
  const wanted = filesToWrite(editor, entries, hasPages);
  const names = new FileNames();
  const files: DeliveryFile[] = [];
  for (const { stem, title, region } of wanted) {
    options.signal?.throwIfAborted();
    const fileName = fileBaseName(names.free(stem, ext));
    const blob = await renderFile(app, editor, entries.format, region, {
      ...options,
      title,
      fileName,
      hasSiblings: wanted.length > 1,
      onProgress: share => options.onProgress?.((files.length + share) / wanted.length),
    });
    files.push({ name: `${fileName}.${blob.fileExt ?? ext}`, blob });
  }
  return files;
}
