/*
 * Replaces each selected object with a grid of rectangles that fills its bounds or has cells of a
 * typed size. The dialog keeps cell size, gutter and total consistent through one `AxisFields` for
 * the rows and one for the columns, which also turn the form into settings. `splitOperands` does
 * the work for both the preview and the final edit: it builds the cells, collects guides and puts
 * the grids in place of their sources. The two size functions are inverses of each other, and both
 * the form and the geometry rely on that.
 */
import { newestOnly } from '../../base/newest-only';
import { roundTo } from '../../base/numbers';
import { UserError } from '../../base/user-error';
import { clipsItsGroup } from '../../core/document/clipping-path';
import { createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Guide, Node, NodePatch, PathNode } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import { makeAnchor, subpathsBounds } from '../../core/geometry/curves';
import type { Rect } from '../../core/geometry/types';
import { type BuiltItem, groupItems, lookOf } from '../../editing/operations/results';
import type { App } from '../../shell/app/app';
import type { FormAccess, FormField } from '../../shell/ui/dialog-types';
import { placeEach, selectedPathItems } from './edit-paths';
import { type Operand, seenOperands } from './operands';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    splitGrid: { rows: number; cols: number; rowGutter: number; colGutter: number; guides: boolean };
  }
}

declarePreferences({ splitGrid: { rows: 2, cols: 2, rowGutter: 12, colGutter: 12, guides: false } });

const LABEL = 'Split Into Grid';
/** Decimal places of values that the dialog calculates. */
const DECIMALS = 4;
/**
 * One empty list serves all cells, which saves an allocation for each.
 */
const NOTHING_BELOW: Node[] = [];

/** The rows or columns of a grid. Without `size`, the cells divide the size of each object. */
export interface GridAxis {
  count: number;
  gutter: number;
  size: number | null;
}

export interface GridSettings {
  rows: GridAxis;
  cols: GridAxis;
  guides: boolean;
}

interface GridForm {
  /** Whether objects keep their own size in this direction. True until the user types a size. */
  ownHeight: boolean;
  ownWidth: boolean;
  rows: number;
  height: number;
  rowGutter: number;
  rowTotal: number;
  cols: number;
  width: number;
  colGutter: number;
  colTotal: number;
  guides: boolean;
  preview: boolean;
}

type OwnSize = 'ownHeight' | 'ownWidth';
/**
 * The form keys whose values are numbers. This lets the compiler reject a key such as `guides`
 * where a count or length is needed.
 */
type NumberKey = { [K in keyof GridForm]: GridForm[K] extends number ? K : never }[keyof GridForm];

/** Opens the dialog that replaces each selected object with a grid of rectangles. */
export async function splitIntoGrid(app: App): Promise<boolean> {
  const { editor, prefs } = app;
  if (!editor) return false;
  if (!selectedPathItems(editor).length) {
    app.notify('Select one or more objects to split.');
    return false;
  }
  const { doc } = editor;
  const stored = prefs.get('splitGrid');
  const shown = await seenOperands(editor);
  // The first object supplies the sizes that the dialog shows at first. 100 × 100 stands in if it
  // has no bounds.
  const { w, h } = subpathsBounds(shown[0]?.shape.subpaths ?? []) ?? { w: 100, h: 100 };
  const rows = new AxisFields('rows', 'height', 'rowGutter', 'rowTotal', 'ownHeight');
  const cols = new AxisFields('cols', 'width', 'colGutter', 'colTotal', 'ownWidth');
  const settingsOf = (form: GridForm): GridSettings => ({
    rows: rows.settings(form),
    cols: cols.settings(form),
    guides: form.guides,
  });

  const preview = new PreviewTransaction(doc, LABEL);
  const showPreview = newestOnly(async (form: GridForm) => {
    // Thousands of cells take a while, so skip outdated input.
    await new Promise(requestAnimationFrame);
    try {
      if (form.preview) preview.show(() => splitOperands(doc, shown, settingsOf(form)));
      else preview.clear();
    } catch {
      // There is no preview if the gutters leave no room for cells.
    }
  });
  const answer = await app.dialogs.form<GridForm>({
    title: LABEL,
    className: 'split-grid-dialog',
    fields: [
      { type: 'heading', label: 'Rows' },
      ...rows.fields('Height', stored.rows, stored.rowGutter, h),
      { type: 'heading', label: 'Columns' },
      ...cols.fields('Width', stored.cols, stored.colGutter, w),
      { key: 'guides', label: 'Add Guides', type: 'checkbox', value: stored.guides },
      { key: 'preview', label: 'Preview', type: 'checkbox', value: false },
    ],
    onChange: showPreview,
    // Sizes and totals aren't remembered, because they come from the object that is selected next
    // time.
    remember: ({ rows, cols, rowGutter, colGutter, guides }) =>
      prefs.set('splitGrid', { rows, cols, rowGutter, colGutter, guides }),
  });
  // The preview must be gone before the operands are read again below. Otherwise its cells could
  // be taken for the objects to split.
  preview.dispose();
  if (!answer) return false;
  const settings = settingsOf(answer);
  const operands = await seenOperands(editor);
  // Splitting and selecting the new cells share one transaction.
  doc.transact(LABEL, () => editor.select(splitOperands(doc, operands, settings)));
  return true;
}

/** The fields for rows or columns. The user can set either the cell size or the total. */
class AxisFields {
  /**
   * These hold keys of the form, not values, so the same code serves rows and columns.
   */
  private readonly count: NumberKey;
  private readonly size: NumberKey;
  private readonly gutter: NumberKey;
  private readonly total: NumberKey;
  private readonly ownSize: OwnSize;

  constructor(count: NumberKey, size: NumberKey, gutter: NumberKey, total: NumberKey, ownSize: OwnSize) {
    this.count = count;
    this.size = size;
    this.gutter = gutter;
    this.total = total;
    this.ownSize = ownSize;
  }

  /**
   * Whichever field the user edits, another one follows. Number and gutter keep the total and
   * adapt the cell size: a total of 100 with 2 cells and a gutter of 12 gives 44. A typed cell
   * size changes the total instead: 50 gives 2 × 50 + 12 = 112.
   */
  fields(label: string, count: number, gutter: number, total: number): FormField<GridForm>[] {
    const cells = (form: FormAccess<GridForm>) => ({
      count: form.get(this.count),
      gutter: form.get(this.gutter),
    });
    const fitSize = (_: unknown, form: FormAccess<GridForm>) => {
      form.set(this.size, roundTo(cellSize(form.get(this.total), cells(form)), DECIMALS));
    };
    const fitTotal = (_: unknown, form: FormAccess<GridForm>) => {
      // A typed size applies to all objects, so they no longer keep their own.
      form.set(this.ownSize, false);
      form.set(this.total, roundTo(totalSize(form.get(this.size), cells(form)), DECIMALS));
    };
    const setTotal = (value: unknown, form: FormAccess<GridForm>) => {
      // A typed total also ends the objects' own size. A new number or gutter doesn't, because
      // each object can still be divided by them.
      form.set(this.ownSize, false);
      fitSize(value, form);
    };
    const size = roundTo(cellSize(total, { count, gutter }), DECIMALS);
    return [
      {
        key: this.count,
        label: 'Number',
        type: 'number',
        integer: true,
        value: count,
        min: 1,
        max: 500,
        onInput: fitSize,
      },
      { key: this.size, label, type: 'length', value: size, min: 0.001, onInput: fitTotal },
      { key: this.gutter, label: 'Gutter', type: 'length', value: gutter, min: 0, onInput: fitSize },
      {
        key: this.total,
        label: 'Total',
        type: 'length',
        value: roundTo(total, DECIMALS),
        min: 0.001,
        onInput: setTotal,
      },
      {
        key: this.ownSize,
        label: `Each object keeps its ${label.toLowerCase()}`,
        type: 'checkbox',
        value: true,
        // The user never sees this box. It makes the flag a value of the form, where the handlers
        // above can clear it and `settings` can read it.
        hidden: () => true,
      },
    ];
  }

  /**
   * While objects keep their own size, the cell size in the form fits just the first object. It is
   * therefore replaced with null, and `splitOperands` calculates one for each object.
   */
  settings(form: GridForm): GridAxis {
    return {
      count: form[this.count],
      gutter: form[this.gutter],
      size: form[this.ownSize] ? null : form[this.size],
    };
  }
}

/** Replaces objects with grids and returns the ids of the cells. Must run inside a transaction. */
export function splitOperands(
  doc: Document,
  operands: readonly Operand[],
  { rows, cols, guides }: GridSettings,
): string[] {
  // Grids by the id of the object that they replace. Several operands may share a source, so their
  // cells are appended below instead of overwriting each other.
  const grids = new Map<string, BuiltItem[]>();
  const lines: Guide[] = [];
  for (const { source, node, shape } of operands) {
    const bounds = subpathsBounds(shape.subpaths);
    if (!bounds) continue;
    // A typed size wins over the object's own. Without one, an object 100 wide with 3 columns and
    // a gutter of 11 gets cells of (100 - 22) / 3 = 26.
    const w = cols.size ?? cellSize(bounds.w, cols);
    const h = rows.size ?? cellSize(bounds.h, rows);
    // An object 10 wide with 2 columns and a gutter of 12 would get cells of (10 - 12) / 2 = -1.
    if (!(w > 0 && h > 0)) throw new UserError('The gutters are too wide for the selected object.');
    // The grid starts at the top left of the object. With typed sizes it may end before or beyond
    // the object's other edges.
    const frame = { x: bounds.x, y: bounds.y, w: totalSize(w, cols), h: totalSize(h, rows) };
    const cells = gridCells(frame, rows.count, cols.count, rows.gutter, cols.gutter);
    // The angle is dropped because the cells are upright, whatever the object's rotation.
    const { frameAngle, ...look } = lookOf(node);
    const common = { ...look, name: '', parent: source.parent };
    const built = cellPaths(common, cells).map(node => ({ node, descendants: NOTHING_BELOW }));
    // If the object clips a group, the cells clip it together as a group.
    const items = clipsItsGroup(doc, source.id) ? [groupItems(built)] : built;
    grids.set(source.id, [...(grids.get(source.id) ?? []), ...items]);
    if (guides) lines.push(...cellGuides(cells, cols.count));
  }
  // The root is updated once for all objects. Existing guides come first, so that they are the
  // ones kept when a new guide falls on the same place.
  if (lines.length) doc.updateRoot({ guides: withoutDoubles([...(doc.root.guides ?? []), ...lines]) });
  return placeEach(doc, grids, 'instead');
}

/** Returns the cells of a grid, row by row from the top left. */
export function gridCells(
  { x, y, w, h }: Rect,
  rows: number,
  cols: number,
  rowGutter: number,
  colGutter: number,
): Rect[] {
  // Gets the cell size back from the frame, so the frame must include the gutters between cells
  // but none outside.
  const width = cellSize(w, { count: cols, gutter: colGutter });
  const height = cellSize(h, { count: rows, gutter: rowGutter });
  // The index runs along each row first. With 3 columns, cell 4 is in column 4 % 3 = 1 and row
  // floor(4 / 3) = 1, both counted from 0.
  return Array.from({ length: rows * cols }, (_, i) => ({
    x: x + (i % cols) * (width + colGutter),
    y: y + Math.floor(i / cols) * (height + rowGutter),
    w: width,
    h: height,
  }));
}

type Cells = Pick<GridAxis, 'count' | 'gutter'>;

function cellSize(total: number, { count, gutter }: Cells): number {
  // There is one gutter fewer than cells. The result is zero or negative if the gutters use up the
  // total, so callers that build cells must check it.
  return (total - (count - 1) * gutter) / count;
}

function totalSize(size: number, { count, gutter }: Cells): number {
  return count * size + (count - 1) * gutter;
}

/**
 * There may be 250,000 cells. All are copies of one record that already has every field, because adding a
 * field to a copied record is about 20 times slower.
 */
function cellPaths(common: NodePatch, cells: readonly Rect[]): PathNode[] {
  // `shape: undefined` reserves the key, so that the copies below overwrite a field instead of
  // adding one.
  const first = createPath([], true, {}, { shape: undefined, ...common } as Partial<PathNode>);
  // All cells share this array, so nobody may change it in place.
  const radii = [0, 0, 0, 0];
  return cells.map(({ x, y, w, h }) => ({
    ...first,
    id: newId('p'),
    anchors: [makeAnchor(x, y), makeAnchor(x + w, y), makeAnchor(x + w, y + h), makeAnchor(x, y + h)],
    shape: { kind: 'rect', cx: x + w / 2, cy: y + h / 2, w, h, radii, angle: 0 },
  }));
}

function cellGuides(cells: readonly Rect[], columns: number): Guide[] {
  // The set drops exact repeats, such as the common edge of two neighbors when the gutter is 0.
  const along = (axis: Guide['axis'], places: readonly number[]) =>
    [...new Set(places)].map((pos): Guide => ({ axis, pos }));
  // The first row has all the vertical edges and the first column all the horizontal ones, so the
  // other cells are skipped. Two columns in a width of 100 with a gutter of 12 give guides at 0,
  // 44, 56 and 100 from the left edge.
  return [
    ...along(
      'x',
      cells.slice(0, columns).flatMap(({ x, w }) => [x, x + w]),
    ),
    ...along(
      'y',
      cells.filter((_, i) => i % columns === 0).flatMap(({ y, h }) => [y, y + h]),
    ),
  ];
}

function withoutDoubles(guides: readonly Guide[]): Guide[] {
  const places = new Map<string, Guide>();
  for (const guide of guides) {
    // Rounding makes guides equal that differ by calculation errors: 10 and 10.00001 both become
    // 10.0000.
    const place = `${guide.axis} ${guide.pos.toFixed(4)}`;
    if (!places.has(place)) places.set(place, guide);
  }
  return [...places.values()];
}
