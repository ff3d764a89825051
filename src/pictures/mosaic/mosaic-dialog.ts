import type { ImageNode } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import { formatLength } from '../../core/document/units';
import { matrixScaleFactor } from '../../core/geometry/matrix';
import { transactionsEnded } from '../../editing/operations/results';
import type { Rgb } from '../../engines/paint/color';
import { selectedImages } from '../../live/trace/trace-object';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import type { FormField } from '../../shell/ui/dialog-types';
import {
  buildObjectMosaic,
  MOSAIC_MAX_TILES,
  type MosaicGrid,
  mosaicColors,
  mosaicTileSize,
  squareTileRows,
} from './mosaic-tiles';

/** The settings that are remembered; lengths in points. */
interface MosaicSettings {
  by: 'count' | 'size';
  cols: number;
  rows: number;
  tileW: number;
  tileH: number;
  gapX: number;
  gapY: number;
  /** The size of the result is given in percent. */
  percent: boolean;
  gray: boolean;
  deleteImage: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    mosaicOptions: MosaicSettings | null;
  }
}
declarePreferences({ mosaicOptions: null });

interface MosaicForm extends Omit<MosaicSettings, 'gray'> {
  width: number;
  height: number;
  widthPercent: number;
  heightPercent: number;
  color: 'color' | 'gray';
  preview: boolean;
}

const TITLE = 'Create Object Mosaic';
const UNREADABLE = 'The image could not be read.';

/**
 * Opens the mosaic dialog for the selected image, with a preview. Returns the id of the group of tiles; null
 * if the user cancels.
 */
export async function objectMosaicDialog(app: App): Promise<string | null> {
  const { editor } = app;
  const [image] = selectedImages(editor);
  if (!editor || !image) return null;
  const { doc } = editor;
  const scale = matrixScaleFactor(image.transform) || 1;
  const size = { width: image.width * scale, height: image.height * scale };
  const { units } = doc.root;
  const colorsOf = rememberedColors((cols, rows) => mosaicColors(doc, image.asset, cols, rows));
  const build = (values: MosaicForm, colors: Rgb[], deleteImage = false) =>
    buildObjectMosaic(doc, image.id, colors, scaled(gridOf(values, size), 1 / scale), {
      gray: values.color === 'gray',
      deleteImage,
    });

  const note = buildElement('p.form-description', { role: 'status' });
  const preview = doc.tx || doc.readOnly ? null : new PreviewTransaction(doc, TITLE);
  const show = (values: MosaicForm): void => {
    const grid = gridOf(values, size);
    const problem = problemOf(grid);
    note.textContent = problem ?? summaryOf(grid, units);
    if (!values.preview || problem) preview?.clear();
    else
      preview
        ?.showLatest(colorsOf(grid.cols, grid.rows), colors => build(values, colors))
        .then(() => editor.invalidate())
        .catch(error => {
          note.textContent = error.message || UNREADABLE;
        });
  };
  let values: MosaicForm | undefined;
  try {
    values = await app.dialogs.form<MosaicForm>({
      title: TITLE,
      description: `Image size: ${formatLength(size.width, units)} × ${formatLength(size.height, units)}`,
      fields: formFields(app.prefs.get('mosaicOptions'), size),
      extraButtons: [
        {
          label: 'Square Tiles',
          action: 'square',
          left: true,
          fill(form) {
            const grid = gridOf(form.values() as unknown as MosaicForm, size);
            form.set('rows', squareTileRows(grid));
          },
        },
      ],
      note,
      problem: given => problemOf(gridOf(given, size)),
      previewToggle: true,
      onChange: show,
      remember: given => app.prefs.set('mosaicOptions', settingsOf(given)),
    });
  } finally {
    preview?.dispose();
  }
  if (!values) return null;
  const grid = gridOf(values, size);
  try {
    const problem = problemOf(grid);
    if (problem) throw new Error(problem);
    const colors = await colorsOf(grid.cols, grid.rows);
    await transactionsEnded(doc);
    return doc.transact(TITLE, () => {
      const group = build(values, colors, values.deleteImage);
      if (group) editor.select([group.id]);
      return group?.id ?? null;
    });
  } catch (error) {
    app.notify((error as Error).message || UNREADABLE, { error: true });
    return null;
  }
}

/** Caches the colors of the last grid. */
function rememberedColors(ask: (cols: number, rows: number) => Promise<Rgb[]>): typeof ask {
  let last = { cols: 0, rows: 0, colors: Promise.resolve<Rgb[]>([]) };
  return (cols, rows) => {
    if (cols !== last.cols || rows !== last.rows) last = { cols, rows, colors: ask(cols, rows) };
    return last.colors;
  };
}

/** Returns the grid for the values of the form, in points. */
function gridOf(form: MosaicForm, size: Pick<ImageNode, 'width' | 'height'>): MosaicGrid {
  const { gapX, gapY } = form;
  const width = form.percent ? (size.width * form.widthPercent) / 100 : form.width;
  const height = form.percent ? (size.height * form.heightPercent) / 100 : form.height;
  const fitting = (length: number, gap: number, tile: number) =>
    Math.max(1, Math.floor((length + gap) / (tile + gap) + 1e-9));
  const isCount = form.by === 'count';
  return {
    cols: isCount ? form.cols : fitting(width, gapX, form.tileW),
    rows: isCount ? form.rows : fitting(height, gapY, form.tileH),
    width,
    height,
    gapX,
    gapY,
  };
}

function scaled({ cols, rows, ...lengths }: MosaicGrid, factor: number): MosaicGrid {
  const { width, height, gapX, gapY } = lengths;
  return {
    cols,
    rows,
    width: width * factor,
    height: height * factor,
    gapX: gapX * factor,
    gapY: gapY * factor,
  };
}

function problemOf(grid: MosaicGrid): string | null {
  const count = grid.cols * grid.rows;
  if (count > MOSAIC_MAX_TILES)
    return `That makes ${count.toLocaleString()} tiles; the most is ${MOSAIC_MAX_TILES.toLocaleString()}.`;
  return mosaicTileSize(grid) ? null : 'The gaps leave no room for tiles.';
}

function summaryOf(grid: MosaicGrid, units: string): string {
  const { cols, rows } = grid;
  const { w, h } = mosaicTileSize(grid)!;
  const tile = `${formatLength(w, units)} × ${formatLength(h, units)}`;
  return `${cols} × ${rows} = ${(cols * rows).toLocaleString()} tiles, each ${tile}.`;
}

function settingsOf(form: MosaicForm): MosaicSettings {
  const { by, cols, rows, tileW, tileH, gapX, gapY, percent, deleteImage } = form;
  const lengths = { tileW, tileH, gapX, gapY };
  return { by, cols, rows, ...lengths, percent, gray: form.color === 'gray', deleteImage };
}

function formFields(
  stored: MosaicSettings | null,
  size: Pick<ImageNode, 'width' | 'height'>,
): FormField<MosaicForm>[] {
  const noGaps = { gapX: 0, gapY: 0 };
  const { by, cols, rows, tileW, tileH, gapX, gapY, percent, gray, deleteImage } = stored ?? {
    by: 'count',
    cols: 20,
    rows: squareTileRows({ cols: 20, ...size, ...noGaps }),
    ...noGaps,
    tileW: Math.max(1, size.width / 20),
    tileH: Math.max(1, size.width / 20),
    percent: false,
    gray: false,
    deleteImage: false,
  };
  const field = (
    type: FormField['type'],
    key: keyof MosaicForm,
    label: string,
    value: number,
    min: number,
    more: Partial<FormField<MosaicForm>> = {},
  ): FormField<MosaicForm> => ({ type, key, label, value, min, ...more });
  const heading = (label: string): FormField<MosaicForm> => ({ type: 'heading', label });
  const check = (key: keyof MosaicForm, label: string, value: boolean): FormField<MosaicForm> => ({
    type: 'checkbox',
    key,
    label,
    value,
  });
  const inLengths = { hidden: (values: MosaicForm) => values.percent };
  const inPercent = { max: 10_000, hidden: (values: MosaicForm) => !values.percent };
  const byCount = { integer: true, max: 1000, hidden: (values: MosaicForm) => values.by !== 'count' };
  const bySize = { hidden: (values: MosaicForm) => values.by !== 'size' };
  return [
    heading('Result Size'),
    field('length', 'width', 'Width', size.width, 0.01, inLengths),
    field('length', 'height', 'Height', size.height, 0.01, inLengths),
    field('percent', 'widthPercent', 'Width', 100, 0.1, inPercent),
    field('percent', 'heightPercent', 'Height', 100, 0.1, inPercent),
    check('percent', 'Use percentages', percent),
    heading('Tiles'),
    {
      type: 'radio',
      key: 'by',
      label: 'Tiles by',
      value: by,
      options: [
        { value: 'count', label: 'Number of tiles' },
        { value: 'size', label: 'Tile size' },
      ],
    },
    field('number', 'cols', 'Across', cols, 1, byCount),
    field('number', 'rows', 'Down', rows, 1, byCount),
    field('length', 'tileW', 'Tile width', tileW, 0.01, bySize),
    field('length', 'tileH', 'Tile height', tileH, 0.01, bySize),
    field('length', 'gapX', 'Gap X', gapX, 0),
    field('length', 'gapY', 'Gap Y', gapY, 0),
    heading('Result'),
    {
      type: 'radio',
      key: 'color',
      label: 'Tile color',
      value: gray ? 'gray' : 'color',
      options: [
        { value: 'color', label: 'Color' },
        { value: 'gray', label: 'Grayscale' },
      ],
    },
    check('deleteImage', 'Delete the image', deleteImage),
    check('preview', 'Preview', true),
  ];
}
