import { buildElement } from '../ui/build-element';
import { type LayerRowState, LayerRowView } from './layer-row-view';
import { type LayerRow, LayerRows } from './layer-rows';

/** Rows built beyond both ends of what is in sight. */
const MARGIN = 4;

/** A scrolling list of any length, of which only the rows in sight exist. */
export class LayerRowList {
  /** Scrolls. */
  readonly el: HTMLElement;
  /** Holds the rows and takes the keyboard focus for them. */
  readonly tree = buildElement('div.layer-tree', {
    role: 'tree',
    'aria-label': 'Layers',
    'aria-multiselectable': 'true',
    tabindex: '0',
  });
  rows = new LayerRows();
  height = 28;
  private readonly spacer = buildElement('div.layer-spacer');
  private readonly views = new Map<string, LayerRowView>();

  constructor() {
    this.el = buildElement('div.layer-viewport', this.spacer, this.tree);
  }

  setRows(rows: LayerRows, height: number): void {
    this.rows = rows;
    this.height = height;
    this.spacer.style.height = `${rows.length * height}px`;
  }

  viewOf(id: string): LayerRowView | undefined {
    return this.views.get(id);
  }

  /** Builds the rows in sight; `stateOf` answers null for a row whose node is gone. */
  render(stateOf: (row: LayerRow, index: number) => LayerRowState | null): void {
    const { rows, height, tree, views } = this;
    const { scrollTop, clientHeight } = this.el;
    const first = Math.max(0, Math.floor(scrollTop / height) - MARGIN);
    const end = Math.min(rows.length, Math.ceil((scrollTop + (clientHeight || 400)) / height) + MARGIN);
    const shown: LayerRowState[] = [];
    for (let i = first; i < end; i++) {
      const state = stateOf(rows.at(i)!, i);
      if (state) shown.push(state);
    }

    const wanted = new Set(shown.map(state => state.row.id));
    const free: LayerRowView[] = [];
    for (const [id, view] of views) {
      if (wanted.has(id)) continue;
      views.delete(id);
      view.el.remove();
      free.push(view);
    }
    shown.forEach((state, i) => {
      const { id } = state.row;
      const view = views.get(id) ?? free.pop() ?? new LayerRowView();
      views.set(id, view);
      view.show(state);
      const there = tree.children[i] ?? null;
      if (there !== view.el) tree.insertBefore(view.el, there);
    });
    tree.style.transform = `translateY(${first * height}px)`;
  }

  /** Scrolls just enough to show a whole row. */
  reveal(index: number): void {
    const top = index * this.height;
    const { scrollTop, clientHeight } = this.el;
    if (top < scrollTop) this.el.scrollTop = top;
    else if (top + this.height > scrollTop + clientHeight)
      this.el.scrollTop = top + this.height - clientHeight;
  }

  /** Scrolls a row to the middle. */
  center(index: number): void {
    this.el.scrollTop = Math.max(0, (index + 0.5) * this.height - this.el.clientHeight / 2);
  }
}
