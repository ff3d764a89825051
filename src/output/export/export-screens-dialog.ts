import type { WorkControls } from '../../base/long-work';
import { withBleed } from '../../core/bounds/bleed';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { artworkBounds } from '../../core/editor/export-region';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import './export-screens-dialog.css';
import { askEntries, EntryError, formKit } from '../../shell/ui/form-kit';
import { baseExportName, type Destination, deliverExport, saveToChoice } from './deliver-export';
import { quickFormats, renderScales } from './render-scales';
import { ScaleList } from './scale-list';
import type { ExportScale } from './scales';
import { artboardItems, type ScreenItem, ScreenItemList, selectionItems } from './screen-items';

interface ScreensChoices {
  rows: { scale: number; suffix: string; fmt: string }[];
  prefix: string;
  zip: boolean;
  dest: Destination;
  bleed: boolean;
  fullDocument: boolean;
  subfolders: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    'io.screens': ScreensChoices;
  }
}

const DEFAULTS: ScreensChoices = {
  rows: [{ scale: 1, suffix: '', fmt: 'png' }],
  prefix: '',
  zip: true,
  dest: 'device',
  bleed: false,
  fullDocument: false,
  subfolders: false,
};

declarePreferences({ 'io.screens': DEFAULTS });

interface ScreensEntries {
  items: ScreenItem[];
  /** Of all artboards. */
  names: string[];
  scales: readonly ExportScale[];
  choices: ScreensChoices;
}

/** Exports each chosen artboard, or the selection, in every listed scale and format. */
export async function exportScreensDialog(
  app: App,
  mode: 'artboards' | 'selection' = 'artboards',
): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  const isArtboards = mode === 'artboards';
  const offered = isArtboards ? artboardItems(editor) : selectionItems(editor);
  if (!offered.length && !isArtboards) {
    app.notify('Select artwork to export.');
    return;
  }
  const entries = await askScreens(app, editor, offered, isArtboards);
  if (!entries) return;
  const { scales, choices } = entries;
  app.prefs.set('io.screens', choices);
  if (isArtboards) renameArtboards(editor, offered, entries.names);
  const items = isArtboards ? artboardJobs(editor, entries) : entries.items;
  if (!items.length) {
    app.notify('There is no artwork to export.');
    return;
  }
  const { prefix, zip, dest, subfolders } = choices;
  const isArchive = zip && items.length * scales.length > 1;
  const render = (still: Editor, controls: WorkControls) =>
    renderScales(app, still, items, scales, { prefix, subfolders: subfolders && isArchive, ...controls });
  await deliverExport(app, editor, render, { dest, zip, zipName: `${baseExportName(editor)}.zip` });
}

/**
 * Gives artboards the names entered for their files, as defaults for the next export. Viewers can export,
 * too.
 */
function renameArtboards({ doc }: Editor, offered: readonly ScreenItem[], names: readonly string[]): void {
  if (doc.readOnly) return;
  const artboards = doc.artboards.map((board, i) =>
    names[i] === offered[i].name ? board : { ...board, name: names[i] },
  );
  if (artboards.every((board, i) => board === doc.artboards[i])) return;
  doc.transact('Rename Artboards', () => doc.updateRoot({ artboards }));
}

/** Returns the items to export: the chosen artboards, or the whole document unless it is empty. */
function artboardJobs(editor: Editor, { items, choices }: ScreensEntries): ScreenItem[] {
  const { doc } = editor;
  if (choices.fullDocument) {
    const rect = artworkBounds(doc);
    return rect ? [{ name: baseExportName(editor), region: { rect }, rect }] : [];
  }
  if (!choices.bleed) return items;
  return items.map(item => {
    const rect = withBleed(doc.root, item.rect) ?? item.rect;
    return { ...item, region: { rect }, rect };
  });
}

function askScreens(
  app: App,
  editor: Editor,
  items: readonly ScreenItem[],
  isArtboards: boolean,
): Promise<ScreensEntries | undefined> {
  const used = { ...DEFAULTS, ...app.prefs.get('io.screens') };
  const list = new ScreenItemList(editor, items, { choosable: isArtboards });
  const bleed = formKit.checkbox('Include Bleed', used.bleed);
  const whole = formKit.checkbox('Full Document (all artwork as one file)', isArtboards && used.fullDocument);
  const scales = new ScaleList({
    scales: used.rows.map(({ fmt, ...row }) => ({ ...row, format: fmt })),
    formats: quickFormats().map(([value, { label }]) => ({ value, label })),
    nextScale: taken => [2, 3, 4, 1.5, 0.5, 0.75].find(scale => !taken.includes(scale)) ?? 2,
    removeLabel: 'Remove format',
  });
  const prefix = buildElement('input', {
    type: 'text',
    value: used.prefix,
    placeholder: 'none',
    autocomplete: 'off',
    spellcheck: 'false',
  });
  const zip = formKit.checkbox('Save as one ZIP file', used.zip);
  const subfolders = formKit.checkbox('Create Sub-folders (by scale and format)', used.subfolders);
  const dest = saveToChoice(app, formKit, used.dest);

  const refresh = () => {
    list.disable(whole.input.checked);
    bleed.input.disabled = whole.input.checked;
    subfolders.input.disabled = !zip.input.checked;
  };
  refresh();

  const read = (): ScreensEntries => {
    const items = list.chosen;
    if (!items.length && !whole.input.checked)
      throw new EntryError('Select at least one artboard.', list.firstField);
    const artboardChoices = isArtboards
      ? { bleed: bleed.input.checked, fullDocument: whole.input.checked }
      : { bleed: used.bleed, fullDocument: used.fullDocument };
    return {
      items,
      names: list.typedNames,
      scales: scales.scales,
      choices: {
        ...artboardChoices,
        rows: scales.scales.map(({ format, ...row }) => ({ ...row, fmt: format })),
        prefix: prefix.value,
        zip: zip.input.checked,
        dest: dest?.get() ?? 'device',
        subfolders: subfolders.input.checked,
      },
    };
  };
  return askEntries(app, {
    title: isArtboards ? 'Export for Screens' : 'Export Selection',
    okLabel: isArtboards ? 'Export Artboard' : 'Export Asset',
    className: 'export-screens',
    initialFocus: whole.input.checked ? whole.input : list.firstField,
    body: [
      buildElement(
        'div.screen-columns',
        { onchange: refresh },
        buildElement(
          'section',
          buildElement('h3', isArtboards ? 'Artboards' : 'Asset'),
          list.el,
          isArtboards && [bleed.el, whole.el],
        ),
        buildElement(
          'section',
          buildElement('h3', 'Formats'),
          scales.el,
          buildElement('div.form-rows', formKit.row('Prefix', prefix), zip.el, subfolders.el, dest?.el),
        ),
      ),
    ],
    read,
  });
}
