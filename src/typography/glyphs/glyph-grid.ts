/*
 * Lays out glyphs in a scrolling grid and creates elements just for the cells near the visible
 * area. A new list, size or width goes through reset, which discards all cells. Scrolling and
 * selecting only call paint, which adds and removes cells as needed. Positions in the list decide
 * where a cell goes, while events and the selection use glyph numbers.
 */
import { sameItems } from '../../base/equal';
import { clamp } from '../../base/numbers';
import type { ParsedFont } from '../../engines/type/fonts/parsed-font';
import { buildElement } from '../../shell/ui/build-element';
import { glyphCell } from './glyph-cell';

/** The distance beyond the visible area in which cells are created, in pixels. */
const AHEAD = 120;
/**
 * The space between cells in pixels. There is none after the last column or row.
 */
const GAP = 1;

export interface GlyphGridEvents {
  /** Called when a glyph is selected. */
  focus(glyph: number): void;
  /**
   * Called on a double click, Enter or the space bar.
   */
  insert(glyph: number): void;
}

/**
 * Shows the glyphs of a font in rows. Only visible cells have elements, since fonts can have tens of
 * thousands of glyphs.
 */
export class GlyphGrid {
  readonly el: HTMLElement;
  /** The selected glyph. */
  focused: number | null = null;
  private readonly events: GlyphGridEvents;
  private readonly rows = buildElement('div.glyph-rows', { role: 'presentation' });
  private readonly message = buildElement('p.panel-empty');
  /**
   * Keyed by the position in the list, not by the glyph number.
   */
  private readonly cells = new Map<number, HTMLElement>();
  private font: ParsedFont | null = null;
  private glyphs: readonly number[] = [];
  private size = 40;
  /**
   * The width that the present layout was made for. Nothing is painted while it is 0, as in a
   * hidden grid.
   */
  private width = 0;

  constructor(events: GlyphGridEvents) {
    this.events = events;
    this.el = buildElement(
      'div.glyph-grid',
      {
        role: 'listbox',
        'aria-label': 'Glyphs',
        onscroll: () => this.paint(),
        onclick: event => this.onPress(event, glyph => this.select(glyph)),
        ondblclick: event => this.onPress(event, glyph => events.insert(glyph)),
        onkeydown: event => this.onKey(event),
      },
      this.message,
      this.rows,
    );
    // A new width can change the number of columns, so all cells are placed again. A new height
    // only changes which rows are visible. The observer also reports once at the start, which
    // provides the first width.
    new ResizeObserver(() => {
      if (this.el.clientWidth !== this.width) this.reset();
      else this.paint();
    }).observe(this.el);
  }

  /** Shows glyphs, or a message if there are none. */
  show(font: ParsedFont | null, glyphs: readonly number[], size: number, message = ''): void {
    // Compared before the fields are overwritten. An unchanged list keeps its cells, though the
    // message may still change.
    const stays = font === this.font && size === this.size && sameItems(glyphs, this.glyphs);
    this.message.textContent = glyphs.length ? '' : message;
    this.message.hidden = glyphs.length > 0;
    if (stays) return;
    if (this.focused !== null && !glyphs.includes(this.focused)) this.focused = null;
    this.font = font;
    this.glyphs = glyphs;
    this.size = size;
    this.reset();
  }

  /** Clears the selection and scrolls to the top. Called for a new list of glyphs. */
  startOver(): void {
    this.focused = null;
    this.el.scrollTop = 0;
  }

  /** Selects a glyph and scrolls to it. */
  private select(glyph: number): void {
    const position = this.glyphs.indexOf(glyph);
    if (position < 0) return;
    this.focused = glyph;
    // With cells of 40 pixels in 10 columns, position 25 is in row 2, whose top is 2 * 41 = 82.
    const top = Math.floor(position / this.columns) * (this.size + GAP);
    const { scrollTop, clientHeight } = this.el;
    // Scrolls only as far as needed to show the whole cell, and not at all if it is already
    // visible.
    if (top < scrollTop) this.el.scrollTop = top;
    else if (top + this.size > scrollTop + clientHeight) this.el.scrollTop = top + this.size - clientHeight;
    // Painted at once, without waiting for the scroll event, so that onKey finds the cell to
    // focus.
    this.paint();
    this.events.focus(glyph);
  }

  private get columns(): number {
    // The last column needs no gap, so one is added to the width. A width of 204 with cells of 40
    // gives 205 / 41 = 5 columns. A very narrow grid still has one, which also avoids dividing by
    // zero later.
    return Math.max(1, Math.floor((this.width + GAP) / (this.size + GAP)));
  }

  private reset(): void {
    this.width = this.el.clientWidth;
    this.cells.clear();
    const rows = Math.ceil(this.glyphs.length / this.columns);
    this.rows.replaceChildren();
    // The full height of all rows, so that the scrollbar fits the whole list although few cells
    // exist.
    this.rows.style.height = `${Math.max(0, rows * (this.size + GAP) - GAP)}px`;
    this.paint();
  }

  /** Creates cells that have become visible and removes others. */
  private paint(): void {
    const { font, glyphs, columns, size, width, el } = this;
    if (!font || !width) return;
    const step = size + GAP;
    // Whole rows from AHEAD pixels above the visible area. With a scroll position of 1000 and a
    // step of 41, the first row is floor(880 / 41) = 21.
    const first = Math.max(0, Math.floor((el.scrollTop - AHEAD) / step) * columns);
    const rowsEnd = Math.ceil((el.scrollTop + el.clientHeight + AHEAD) / step) * columns;
    const last = Math.min(glyphs.length, rowsEnd);
    const chosen = this.focused === null ? -1 : glyphs.indexOf(this.focused);
    // The one cell that the Tab key can reach: the selected one, or else the first. It is kept
    // even when scrolled out of sight, since removing it would lose the focus and the way into the
    // grid.
    const stop = Math.max(0, chosen);
    const wanted = (position: number) => (position >= first && position < last) || position === stop;
    for (const [position, cell] of this.cells) {
      if (wanted(position)) continue;
      cell.remove();
      this.cells.delete(position);
    }
    // Cells share the width left over. In 210 pixels, 5 columns of size 40 become (210 - 4) / 5 =
    // 41.2 wide.
    const cellWidth = (width - (columns - 1) * GAP) / columns;
    const place = (position: number): void => {
      // The first check matters for an empty list, where the stop is still position 0.
      if (position >= glyphs.length || this.cells.has(position)) return;
      const cell = glyphCell(font, glyphs[position], size);
      // Screen readers can't count the cells themselves, as most have no element.
      cell.ariaSetSize = String(glyphs.length);
      cell.ariaPosInSet = String(position + 1);
      cell.style.cssText = `left: ${(position % columns) * (cellWidth + GAP)}px; top: ${
        Math.floor(position / columns) * step
      }px; width: ${cellWidth}px; height: ${size}px`;
      this.cells.set(position, cell);
      this.rows.append(cell);
    };
    for (let position = first; position < last; position++) place(position);
    place(stop);
    // Cells that were kept also need this, because the selection may have moved since they were
    // made.
    for (const [position, cell] of this.cells) {
      cell.ariaSelected = String(position === chosen);
      cell.tabIndex = position === stop ? 0 : -1;
    }
  }

  private onPress(event: MouseEvent, run: (glyph: number) => void): void {
    // Null for a press on a gap, which does nothing.
    const cell = (event.target as Element).closest<HTMLElement>('.glyph-cell');
    if (cell) run(Number(cell.dataset.glyph));
  }

  private onKey(event: KeyboardEvent): void {
    const cell = (event.target as Element).closest<HTMLElement>('.glyph-cell');
    if (!cell || event.metaKey || event.ctrlKey || event.altKey) return;
    const glyph = Number(cell.dataset.glyph);
    const { columns, glyphs } = this;
    const last = glyphs.length - 1;
    const steps: Record<string, number> = {
      ArrowRight: 1,
      ArrowLeft: -1,
      ArrowDown: columns,
      ArrowUp: -columns,
      Home: -last,
      End: last,
    };
    const isInsert = event.key === 'Enter' || event.key === ' ';
    if (!isInsert && !Object.hasOwn(steps, event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    if (isInsert) {
      this.events.insert(glyph);
      return;
    }
    // Stays in the list: in 14 glyphs with 6 columns, moving down from position 10 gives 16, which
    // becomes 13.
    const goal = clamp(glyphs.indexOf(glyph) + steps[event.key], 0, last);
    this.select(glyphs[goal]);
    // The selection has already scrolled, so the browser must not scroll again on focus.
    this.cells.get(goal)?.focus({ preventScroll: true });
  }
}
