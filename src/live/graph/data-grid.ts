import { clamp } from '../../base/numbers';
import { buildElement } from '../../shell/ui/build-element';
import { isTouchScreen } from '../../shell/ui/touch-screen';
import type { GraphTable } from './graph-record';
import type { DecimalSign } from './read-numbers';

/** The style sheet has the same widths. */
const CELL = { w: 76, h: isTouchScreen() ? 36 : 24 };
const HEAD = { w: 48, h: CELL.h };
/** Empty cells beyond the data. */
const SPARE = { rows: 6, columns: 3 };
const LEAST = { rows: 14, columns: 7 };

export interface DataGridEvents {
  changed(): void;
  /** A change was taken back, or made again. */
  wentBack(): void;
  /** Rows were pasted into a cell; without a delimiter they may have any. */
  pasted(text: string, row: number, column: number, delimiter: string | undefined): void;
}

/** The table before or after a change, and the cell where that was made. */
interface Step {
  table: string[][];
  isSample: boolean;
  decimal: DecimalSign;
  row: number;
  column: number;
}

const MOST_STEPS = 100;

/** A spreadsheet. Only the cells in sight are there, so that it takes tables of any length. */
export class DataGrid {
  readonly el: HTMLElement;
  /** Rows are never changed, so that earlier tables can share them. */
  table: string[][] = [];
  /** Nobody has entered any of this: a table that is pasted at its beginning takes its place, and no row of it stays. */
  isSample = false;
  /** What parts whole numbers from fractions where no cell tells. It goes back with the table. */
  decimal: DecimalSign = '.';
  private readonly events: DataGridEvents;
  private readonly sheet = buildElement('div.data-grid-sheet');
  private readonly letters = buildElement('div.data-grid-letters');
  private readonly numbers = buildElement('div.data-grid-numbers');
  private readonly cells = new Map<string, HTMLInputElement>();
  private rows = 0;
  private columns = 0;
  /** The cell that is being typed in: all of that is taken back together. */
  private typedIn: HTMLInputElement | null = null;
  private past: Step[] = [];
  private future: Step[] = [];

  constructor(events: DataGridEvents) {
    this.events = events;
    this.sheet.append(this.letters, this.numbers);
    this.el = buildElement(
      'div.data-grid',
      {
        ...{ role: 'group', 'aria-label': 'Graph data', 'data-keeps-keys': 'always' },
        style: { '--cell-height': `${CELL.h}px` },
        onscroll: () => this.layOut(),
      },
      this.sheet,
    );
    new ResizeObserver(() => this.layOut()).observe(this.el);
  }

  /** Begins anew with a table. */
  show(table: GraphTable): void {
    this.past = [];
    this.future = [];
    this.table = table.map(row => [...row]);
    this.isSample = false;
    this.redraw();
  }

  /** Puts another table in the place of this one, which can be taken back. */
  replace(table: GraphTable): void {
    this.remember(0, 0);
    this.table = table.map(row => [...row]);
    this.redraw();
    this.focus(0, 0);
  }

  /** Writes rows from one cell on and leads there. */
  write(rows: GraphTable, row: number, column: number): void {
    const takesOver = this.isSample && row === 0 && column === 0;
    this.remember(row, column);
    if (takesOver) this.table = [];
    rows.forEach((cells, r) => {
      cells.forEach((cell, c) => {
        this.enter(row + r, column + c, cell);
      });
    });
    this.redraw();
    this.focus(row, column);
  }

  /** What was typed is in the graph now: it is nobody's sample, and Escape has nothing to take back. */
  accept(): void {
    this.isSample = false;
    this.typedIn = null;
  }

  /** Has the cell that is worked in keep the focus while its table is replaced. */
  keepFocus(replace: () => void): void {
    const [place] = [...this.cells].find(([, input]) => input === document.activeElement) ?? [];
    replace();
    const [row, column] = place?.split(' ').map(Number) ?? [];
    if (place) this.focus(row, column);
  }

  focus(row: number, column: number): void {
    if (row < 0 || column < 0) return;
    if (row >= this.rows || column >= this.columns) {
      this.rows = Math.max(this.rows, row + 1);
      this.columns = Math.max(this.columns, column + 1);
      this.resize();
    }
    const { el } = this;
    const [left, top] = [column * CELL.w, row * CELL.h];
    el.scrollLeft = clamp(el.scrollLeft, left + HEAD.w + CELL.w - el.clientWidth, left);
    el.scrollTop = clamp(el.scrollTop, top + HEAD.h + CELL.h - el.clientHeight, top);
    this.layOut();
    const input = this.cells.get(`${row} ${column}`);
    input?.focus({ preventScroll: true });
    input?.select();
  }

  /** Adds the cells that have come into sight and removes those that have left it. */
  layOut(): void {
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = this.el;
    const top = Math.floor(scrollTop / CELL.h);
    const left = Math.floor(scrollLeft / CELL.w);
    const bottom = Math.min(this.rows, top + Math.ceil(clientHeight / CELL.h) + 1);
    const right = Math.min(this.columns, left + Math.ceil(clientWidth / CELL.w) + 1);
    for (const [key, input] of this.cells) {
      const [row, column] = key.split(' ').map(Number);
      const isSeen = row >= top && row < bottom && column >= left && column < right;
      // What is being typed goes on out of sight.
      if (isSeen || input === document.activeElement) continue;
      input.remove();
      this.cells.delete(key);
    }
    const added: HTMLElement[] = [];
    for (let row = top; row < bottom; row++)
      for (let column = left; column < right; column++)
        if (!this.cells.has(`${row} ${column}`)) added.push(this.cell(row, column));
    this.sheet.append(...added);
    const heads = (from: number, to: number, label: (i: number) => string, style: (i: number) => object) =>
      Array.from({ length: Math.max(0, to - from) }, (_, i) =>
        buildElement('span', { style: style(from + i) as Record<string, string> }, label(from + i)),
      );
    this.letters.replaceChildren(
      ...heads(left, right, spreadsheetColumnName, i => ({ left: `${HEAD.w + i * CELL.w}px` })),
    );
    this.numbers.replaceChildren(
      ...heads(
        top,
        bottom,
        i => `${i + 1}`,
        i => ({ top: `${HEAD.h + i * CELL.h}px` }),
      ),
    );
  }

  private redraw(): void {
    const width = this.table.reduce((most, row) => Math.max(most, row.length), 0);
    this.rows = Math.max(LEAST.rows, this.table.length + SPARE.rows);
    this.columns = Math.max(LEAST.columns, width + SPARE.columns);
    for (const input of this.cells.values()) input.remove();
    this.cells.clear();
    this.resize();
    this.layOut();
  }

  private resize(): void {
    this.sheet.style.width = `${HEAD.w + this.columns * CELL.w}px`;
    this.sheet.style.height = `${HEAD.h + this.rows * CELL.h}px`;
  }

  private cell(row: number, column: number): HTMLInputElement {
    let isEntered = false;
    const input: HTMLInputElement = buildElement('input.data-grid-cell', {
      type: 'text',
      autocomplete: 'off',
      spellcheck: 'false',
      'aria-label': `Row ${row + 1}, column ${spreadsheetColumnName(column)}`,
      style: { left: `${HEAD.w + column * CELL.w}px`, top: `${HEAD.h + row * CELL.h}px` },
      value: this.table[row]?.[column] ?? '',
      onfocus: () => {
        this.typedIn = null;
        isEntered = false;
      },
      // A cell that was reached by Enter is selected already; without this, the click would set the caret.
      onmousedown: event => {
        const { selectionStart, selectionEnd, value } = input;
        const isSelected = !!value && selectionStart === 0 && selectionEnd === value.length;
        if (!isEntered && isSelected && input === document.activeElement) event.preventDefault();
      },
      // What is typed after the first click takes the place of the number; the second one sets the caret.
      onclick: () => {
        if (!isEntered && input.selectionStart === input.selectionEnd) input.select();
        isEntered = true;
      },
      oninput: () => {
        if (this.typedIn !== input) this.remember(row, column);
        this.typedIn = input;
        this.enter(row, column, input.value);
        this.events.changed();
      },
      onkeydown: event => {
        const way = historyKey(event);
        // Escape takes back what was typed here before it closes anything.
        if (way || (event.key === 'Escape' && this.typedIn === input)) {
          event.preventDefault();
          event.stopPropagation();
          this.goBack(way ?? 'undo');
        } else this.move(event, input, row, column);
      },
      onpaste: event => this.paste(event, row, column),
    });
    this.cells.set(`${row} ${column}`, input);
    return input;
  }

  private enter(row: number, column: number, text: string): void {
    while (this.table.length <= row) this.table.push([]);
    const cells = [...this.table[row]];
    while (cells.length <= column) cells.push('');
    cells[column] = text;
    this.table[row] = cells;
  }

  /** Keeps the table as it is before a change. */
  private remember(row: number, column: number): void {
    const { table, isSample, decimal } = this;
    this.past = [...this.past.slice(1 - MOST_STEPS), { table, isSample, decimal, row, column }];
    this.future = [];
    this.table = [...table];
    this.isSample = false;
  }

  private goBack(way: 'undo' | 'redo'): void {
    const [from, to] = way === 'undo' ? [this.past, this.future] : [this.future, this.past];
    const step = from.pop();
    if (!step) return;
    const { table, isSample, decimal } = this;
    to.push({ ...step, table, isSample, decimal });
    this.table = step.table;
    this.isSample = step.isSample;
    this.decimal = step.decimal;
    this.redraw();
    this.focus(step.row, step.column);
    this.events.wentBack();
  }

  private move(event: KeyboardEvent, input: HTMLInputElement, row: number, column: number): void {
    if (event.ctrlKey || event.metaKey || event.altKey || event.isComposing) return;
    const { key, shiftKey } = event;
    const { selectionStart, selectionEnd, value } = input;
    const back = shiftKey ? -1 : 1;
    const isAtEnd = !shiftKey && selectionStart === value.length && selectionEnd === value.length;
    const isAtStart = !shiftKey && selectionEnd === 0;
    const step: Record<string, readonly [number, number] | false> = {
      Enter: [back, 0],
      ArrowDown: [1, 0],
      ArrowUp: [-1, 0],
      ArrowRight: isAtEnd && [0, 1],
      ArrowLeft: isAtStart && [0, -1],
      // Beyond the first and the last cell of a row, Tab leaves the grid.
      Tab: column + back >= 0 && column + back < this.columns && [0, back],
    };
    const by = Object.hasOwn(step, key) && step[key];
    if (!by) return;
    event.preventDefault();
    event.stopPropagation();
    this.focus(row + by[0], column + by[1]);
  }

  /**
   * Spreadsheets give their cells apart by tabs, and an HTML form beside; other rows may have any delimiter. A single line
   * is one text, whatever stands in it.
   */
  private paste(event: ClipboardEvent, row: number, column: number): void {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const isOneText = !text.includes('\t') && !/[\r\n]/.test(text.replace(/\r?\n$/, ''));
    if (isOneText) return;
    event.preventDefault();
    const isFromSpreadsheet = text.includes('\t') || event.clipboardData!.types.includes('text/html');
    this.events.pasted(text, row, column, isFromSpreadsheet ? '\t' : undefined);
  }
}

function historyKey({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): 'undo' | 'redo' | null {
  if (altKey || !(ctrlKey || metaKey)) return null;
  const letter = key.toLowerCase();
  if (letter === 'y') return 'redo';
  return letter === 'z' ? (shiftKey ? 'redo' : 'undo') : null;
}

/** A to Z, then AA, AB and so on. */
function spreadsheetColumnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26));
  return index < 26 ? letter : spreadsheetColumnName(Math.floor(index / 26) - 1) + letter;
}
