import { deepEqual } from '../../base/equal';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { moveByHeader } from '../../shell/ui/move-by-header';
import { iconButton } from '../../shell/ui/small-controls';
import { isTouchScreen } from '../../shell/ui/touch-screen';
import { DataGrid } from './data-grid';
import { decimalSignBeside, decodeTableText, parseDelimitedText, TABLE_FILES } from './delimited-text';
import { sampleGraphData, swapGraphXY, transposeGraphTable, trimGraphTable } from './graph-data';
import './graph-data.css';
import { GRAPH_TYPE_LABELS, type GraphNode, type GraphTable, type GraphType, isGraph } from './graph-record';
import { updateGraph } from './legend-keys';
import { decimalSignIn, decimalSignOf } from './read-numbers';
import { selectedGraphs } from './selected-graphs';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The graph data window, created on first use. */
    graphData?: GraphDataEditor;
  }
}

const GONE = 'The graph is gone.';
/** The distance between the window and the panels, in pixels. */
const AWAY = 24;

/** The graph shown in the window. Copies of a document contain the same ids, so both fields identify it. */
interface Shown {
  doc: Document;
  id: string;
  /** The table and type that the window last saw, to detect outside changes. */
  data: GraphTable | undefined;
  type: GraphType | undefined;
}

const ownDecimalSign = () => decimalSignIn(navigator.language);

/** Opens the graph data window for a graph. All graphs share one window. */
export async function showGraphData(app: App, id: string): Promise<void> {
  app.graphData ??= new GraphDataEditor(app);
  await app.graphData.show(id);
}

/**
 * The floating window that edits the table of a graph. The document stays editable meanwhile. Without
 * unapplied edits, the window follows the selection and changes to the graph.
 */
class GraphDataEditor {
  private readonly app: App;
  private el: HTMLElement | null = null;
  private shown: Shown | null = null;
  private dirty = false;
  /** The last window position, and the width of the page at that time. */
  private place = { page: Number.POSITIVE_INFINITY, style: '' };
  private readonly grid: DataGrid;
  private readonly title = buildElement('h2', { id: 'graph-data-title' });
  private readonly status = buildElement('p.graph-data-status', { role: 'status' });
  private readonly switchXY = iconButton('gd-switch-xy', 'Switch X/Y', () =>
    this.replace(swapGraphXY(this.data)),
  );
  private unfollowDocument: (() => void) | null = null;
  private unfollowSelection: (() => void) | null = null;
  private unfollowApp: (() => void)[] = [];

  constructor(app: App) {
    this.app = app;
    this.grid = new DataGrid({
      changed: () => this.edited(),
      pasted: (text, row, column, delimiter) => this.pasteAt(text, row, column, delimiter),
    });
    app.own(() => this.close());
  }

  get open(): boolean {
    return !!this.el;
  }

  /** The table currently in the window. */
  get data(): string[][] {
    return trimGraphTable(this.grid.table);
  }

  /** Shows the table of a graph in the active document. Asks first about unapplied edits to another graph. */
  async show(id: string): Promise<void> {
    const doc = this.app.editor?.doc;
    const isOther = this.shown?.id !== id || this.shown.doc !== doc;
    if (isOther && !(await this.settle())) return;
    const graph = doc?.get(id);
    if (!doc || !isGraph(graph)) return;
    if (!this.el) this.build();
    if (isOther || !this.dirty) this.load(doc, graph);
    // On touch screens, focus would open the keyboard over the table.
    if (!isTouchScreen()) this.grid.focus(0, 0);
  }

  /** Asks whether to apply or discard pending edits. Returns false if the user cancels. */
  async settle(): Promise<boolean> {
    if (!this.dirty) return true;
    const answer = await this.app.dialogs.confirm({
      title: 'Graph Data',
      message: 'Apply your changes to the graph?',
      okLabel: 'Apply',
      cancelLabel: 'Discard',
    });
    if (typeof answer !== 'boolean') return false;
    if (answer) return this.write();
    const graph = this.graph();
    if (graph) this.load(this.shown!.doc, graph);
    this.dirty = false;
    return true;
  }

  /** Settles pending edits of a document before it is saved or closed. */
  async settleFor({ doc }: Editor): Promise<boolean> {
    return this.shown?.doc !== doc || !this.graph() || this.settle();
  }

  /** Closes the window without asking. */
  close(): void {
    const hadFocus = this.el?.contains(document.activeElement);
    for (const end of [this.unfollowDocument, this.unfollowSelection, ...this.unfollowApp]) end?.();
    if (this.el) this.place = { page: window.innerWidth, style: this.el.style.cssText };
    this.el?.remove();
    this.el = this.shown = null;
    this.dirty = false;
    this.grid.show([]);
    if (hadFocus) this.app.canvasHost.focus({ preventScroll: true });
  }

  /** Applies the table to its graph. Fails if another document is active. */
  apply(): boolean {
    if (this.shown?.doc !== this.app.editor?.doc) {
      this.say(GONE);
      return false;
    }
    if (!this.write()) return false;
    // The selection may have changed during editing: show the selected graph now.
    const { shown } = this;
    const news = this.status.textContent;
    this.grid.keepFocus(() => this.followSelection());
    if (this.shown !== shown) this.say(`${news} This is the table of the selected graph now.`);
    return true;
  }

  /** Pastes rows starting at a cell. */
  pasteAt(text: string, row: number, column: number, delimiter?: string): void {
    const rows = parseDelimitedText(text, delimiter);
    const { data, grid } = this;
    const covers = rows.length >= data.length && (rows[0]?.length ?? 0) >= (data[0]?.length ?? 0);
    const takesOver = row + column === 0 && (covers || grid.isSample);
    grid.write(rows, row, column);
    if (takesOver) grid.decimal = decimalSignBeside(text, delimiter) ?? ownDecimalSign();
    this.edited(rows.length === 1 ? 'Pasted 1 row.' : `Pasted ${rows.length} rows.`);
  }

  /** Replaces the table with the content of a file. */
  importText(text: string, name = 'data'): void {
    const delimiter = /\.tsv$/i.test(name) ? '\t' : undefined;
    const rows = parseDelimitedText(text, delimiter);
    if (!rows.length) {
      this.app.notify(`${name} has no data.`, { error: true });
      return;
    }
    this.replace(rows, `Imported ${rows.length} ${rows.length === 1 ? 'row' : 'rows'} from ${name}.`);
    this.grid.decimal = decimalSignBeside(text, delimiter) ?? ownDecimalSign();
  }

  private async importFile(): Promise<void> {
    const [file] = await pickWithInput(TABLE_FILES, { multiple: false });
    const bytes = await file?.arrayBuffer().catch(() => null);
    if (!this.open) return;
    if (bytes)
      await this.app.commands.attempt(() =>
        this.importText(decodeTableText(new Uint8Array(bytes)), file.name),
      );
    else if (file) this.app.notify(`Could not read ${file.name}.`, { error: true });
  }

  private graph(): GraphNode | null {
    const node = this.shown?.doc.get(this.shown.id);
    return isGraph(node) ? node : null;
  }

  private load(doc: Document, graph: GraphNode): void {
    if (this.shown?.doc !== doc) {
      this.unfollowDocument?.();
      this.unfollowDocument = doc.on('change', ({ commit }) => commit && this.followGraph());
    }
    const { data, type = 'column' } = graph.live;
    this.shown = { doc, id: graph.id, data, type: graph.live.type };
    this.dirty = false;
    this.showType(type);
    const table = trimGraphTable(data ?? []);
    this.grid.show(table);
    this.grid.isSample = deepEqual(table, trimGraphTable(sampleGraphData(type)));
    // New numbers use the decimal sign of the existing ones, whatever the user's language.
    const isDecided = !this.grid.isSample && table.some(row => row.some(cell => /\d[.,]\d/.test(cell)));
    this.grid.decimal = isDecided ? decimalSignOf(table, graph.live.decimal) : ownDecimalSign();
    this.say('');
  }

  private showType(type: GraphType = 'column'): void {
    this.title.textContent = `Graph Data: ${GRAPH_TYPE_LABELS[type]}`;
    this.switchXY.disabled = type !== 'scatter';
  }

  /** Replaces the whole table and marks it as edited. */
  private replace(table: string[][], news?: string): void {
    this.grid.replace(table);
    this.edited(news);
  }

  private revert(): void {
    const graph = this.graph();
    if (graph) this.load(this.shown!.doc, graph);
    this.grid.focus(0, 0);
    this.say(graph ? 'Reverted to the graph’s data.' : GONE);
  }

  private edited(news = 'Edited: apply to update the graph.'): void {
    this.dirty = true;
    this.say(news);
  }

  private say(news: string): void {
    this.status.textContent = news;
  }

  private write(): boolean {
    const { shown, data } = this;
    if (!shown || !this.graph()) {
      this.say(GONE);
      return false;
    }
    // Set this first, so that `followGraph` doesn't treat the update as an outside change.
    shown.data = data;
    const decimal = decimalSignOf(data, this.grid.decimal);
    shown.doc.transact('Graph Data', () => updateGraph(shown.doc, shown.id, { data, decimal }));
    this.grid.isSample = false;
    this.dirty = false;
    this.say('Applied.');
    return true;
  }

  /** Updates the window after outside changes, such as undo, data sets or collaborators. */
  private followGraph(): void {
    const { shown } = this;
    const graph = this.graph();
    if (!shown) return;
    if (!graph) {
      this.say(GONE);
      return;
    }
    if (this.status.textContent === GONE) this.say('');
    const { data, type } = graph.live;
    const isSameTable = data === shown.data;
    if (isSameTable && type === shown.type) return;
    if (!this.dirty) {
      this.grid.keepFocus(() => this.load(shown.doc, graph));
      return;
    }
    this.shown = { ...shown, data, type };
    this.showType(type);
    if (!isSameTable)
      this.say('The graph has changed: Apply puts this table in its place, Revert shows the new one.');
  }

  private followSelection(): void {
    const { editor } = this.app;
    const [graph] = selectedGraphs(editor);
    if (this.dirty || !graph || (graph.id === this.shown?.id && editor!.doc === this.shown.doc)) return;
    this.load(editor!.doc, graph);
  }

  private build(): void {
    const { app } = this;
    const leave = async () => (await this.settle()) && this.close();
    const header = buildElement(
      'div.graph-data-head',
      this.title,
      iconButton('x', 'Close', leave, { size: 12, className: 'small' }),
    );
    const tools = buildElement(
      'div.graph-data-tools',
      { role: 'toolbar', 'aria-label': 'Graph data tools' },
      iconButton('gd-import', 'Import Data...', () => this.importFile()),
      iconButton('gd-transpose', 'Transpose Row/Column', () => this.replace(transposeGraphTable(this.data))),
      this.switchXY,
      buildElement('span.spacer'),
      iconButton('gd-revert', 'Revert', () => this.revert()),
      buildElement('button.btn.primary', { type: 'button', onclick: () => this.apply() }, 'Apply'),
    );
    const hint = 'Enter moves down, Tab moves right. Paste rows from a spreadsheet.';
    const panels = window.innerWidth - app.dock.el.getBoundingClientRect().left + AWAY;
    this.el = buildElement(
      'div.graph-data',
      {
        role: 'dialog',
        'aria-labelledby': this.title.id,
        style: this.place.page <= window.innerWidth ? this.place.style : `--panels: ${panels}px`,
        // Keep keys in the window: they must not trigger shortcuts.
        onkeydown: event => {
          event.stopPropagation();
          const applies = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
          if (!applies && event.key !== 'Escape') return;
          event.preventDefault();
          if (applies) this.apply();
          else void leave();
        },
      },
      header,
      tools,
      this.grid.el,
      buildElement('div.graph-data-foot', this.status, buildElement('p.graph-data-hint', hint)),
    );
    moveByHeader(this.el, header);
    const followEditor = (editor: Editor | null) => {
      this.unfollowSelection?.();
      this.unfollowSelection = editor?.on('selection', () => this.followSelection()) ?? null;
    };
    followEditor(app.editor);
    this.unfollowApp = [
      app.on('active-editor', editor => {
        followEditor(editor);
        this.followSelection();
      }),
      app.on('closed', () => {
        if (app.editors.every(({ doc }) => doc !== this.shown?.doc)) this.close();
      }),
    ];
    app.root.append(this.el);
  }
}
