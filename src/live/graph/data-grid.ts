import { clamp } from '../../base/numbers';
import { buildElement } from '../../shell/ui/build-element';
import { isTouchScreen } from '../../shell/ui/touch-screen';
import type { GraphTable } from './graph-record';
import type { DecimalSign } from './read-numbers';

/** In pixels. Must match the style sheet. */
const CELL = { w: 76, h: isTouchScreen() ? 36 : 24 };
const HEAD = { w: 48, h: CELL.h };
/** Empty cells beyond the data. */
const SPARE = { rows: 6, columns: 3 };
const LEAST = { rows: 14, columns: 7 };

export interface DataGridEvents {
  changed(): void;
  /** Called when several cells are pasted. Without a delimiter, the caller has to detect it. */
  pasted(text: string, row: number, column: number, delimiter: string | undefined): void;
}

/** A spreadsheet. Only visible cells are in the page, so tables can have any length. */
export class DataGrid {
  readonly el: HTMLElement;
  table: string[][] = [];
  /** The table holds untouched sample data, which a paste into the first cell replaces completely. */
  isSample = false;
  /** The decimal sign to use when the cells don't reveal it. */
  decimal: DecimalSign = '.';
  private readonly events: DataGridEvents;
  private readonly sheet = buildElement('div.data-grid-sheet');
  private readonly letters = buildElement('div.data-grid-letters');
  private readonly numbers = buildElement('div.data-grid-numbers');
  private readonly cells = new Map<string, HTMLInputElement>();
  private rows = 0;
  private columns = 0;

  constructor(events: DataGridEvents) {
    this.events = events;
    this.sheet.append(this.letters, this.numbers);
    this.el = buildElement(
      'div.data-grid',
      {
        role: 'group',
        'aria-label': 'Graph data',
        'data-keeps-keys': '',
        style: { '--cell-height': `${CELL.h}px` },
        onscroll: () => this.layOut(),
      },
      this.sheet,
    );
    new ResizeObserver(() => this.layOut()).observe(this.el);
  }

  /** Loads a table. */
  show(table: GraphTable): void {
    this.table = table.map(row => [...row]);
    this.isSample = false;
    this.redraw();
  }

  /** Loads a table and focuses its first cell. */
  replace(table: GraphTable): void {
    this.show(table);
    this.focus(0, 0);
  }

  /** Writes rows starting at a cell, and focuses that cell. */
  write(rows: GraphTable, row: number, column: number): void {
    if (this.isSample && row === 0 && column === 0) this.table = [];
    this.isSample = false;
    rows.forEach((cells, r) => {
      cells.forEach((cell, c) => {
        this.enter(row + r, column + c, cell);
      });
    });
    this.redraw();
    this.focus(row, column);
  }

  /** Runs `replace`, which loads another table, and restores the focus to the same cell. */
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

  /** Adds cells that scrolled into view and removes those that scrolled out. */
  layOut(): void {
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = this.el;
    const top = Math.floor(scrollTop / CELL.h);
    const left = Math.floor(scrollLeft / CELL.w);
    const bottom = Math.min(this.rows, top + Math.ceil(clientHeight / CELL.h) + 1);
    const right = Math.min(this.columns, left + Math.ceil(clientWidth / CELL.w) + 1);
    for (const [key, input] of this.cells) {
      const [row, column] = key.split(' ').map(Number);
      const isSeen = row >= top && row < bottom && column >= left && column < right;
      // Keep the focused cell: the user may be typing in it.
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
    const input: HTMLInputElement = buildElement('input.data-grid-cell', {
      type: 'text',
      autocomplete: 'off',
      spellcheck: 'false',
      'aria-label': `Row ${row + 1}, column ${spreadsheetColumnName(column)}`,
      style: { left: `${HEAD.w + column * CELL.w}px`, top: `${HEAD.h + row * CELL.h}px` },
      value: this.table[row]?.[column] ?? '',
      oninput: () => {
        this.isSample = false;
        this.enter(row, column, input.value);
        this.events.changed();
      },
      onkeydown: event => this.move(event, input, row, column),
      onpaste: event => this.paste(event, row, column),
    });
    this.cells.set(`${row} ${column}`, input);
    return input;
  }

  private enter(row: number, column: number, text: string): void {
    while (this.table.length <= row) this.table.push([]);
    const cells = this.table[row];
    while (cells.length < column) cells.push('');
    cells[column] = text;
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
      // At the ends of a row, Tab leaves the grid.
      Tab: column + back >= 0 && column + back < this.columns && [0, back],
    };
    const by = Object.hasOwn(step, key) && step[key];
    if (!by) return;
    event.preventDefault();
    event.stopPropagation();
    this.focus(row + by[0], column + by[1]);
  }

  /**
   * Spreadsheets copy tab-separated cells and usually HTML; other sources may use any delimiter. A single
   * line without tabs is pasted into the cell as plain text.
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

/** Returns A to Z, then AA, AB and so on. */
function spreadsheetColumnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26));
  return index < 26 ? letter : spreadsheetColumnName(Math.floor(index / 26) - 1) + letter;
}
