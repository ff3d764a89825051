import { sameItems } from '../base/equal';
import { clamp } from '../base/numbers';
import type { LayerNode, Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { displayName } from '../core/live/display-name';
import type { MenuSpec } from '../shell/commands/menu-types';
import { dragRows } from '../shell/panels/drag-rows';
import { NodeThumbnails } from '../shell/panels/node-thumbnails';
import { Panel } from '../shell/panels/panel';
import { type DropPosition, dropOnRow } from '../shell/panels/reorder-rows';
import { buildElement } from '../shell/ui/build-element';
import { renameInPlace } from '../shell/ui/rename-in-place';
import { emptyNote, iconButton } from '../shell/ui/small-controls';
import { deleteTargets } from './change-layers';
import type { LayerFlag } from './layer-flags';
import { openLayerOptions } from './layer-options';
import {
  addSublayer,
  makeOrReleaseMask,
  selectRowNode,
  selectRowNodes,
  toggleRowFlag,
} from './layer-row-actions';
import { LayerRowList } from './layer-row-list';
import { LayerRowSource } from './layer-row-source';
import type { LayerRowState, RowAct } from './layer-row-view';
import { type LayerRows, listedChildren } from './layer-rows';
import { type LayersPanelOptions, layerRowHeight, layersPanelOptions } from './layers-panel-options';
import { openLayerRows } from './open-rows';
import { activateLayer, endPick, notePick, pickedLayers, targetLayers } from './picked-layers';
import './layers-panel.css';

type Keys = Pick<MouseEvent, 'shiftKey' | 'metaKey' | 'ctrlKey' | 'altKey'>;

const isExtending = ({ shiftKey, metaKey, ctrlKey }: Keys) => shiftKey || metaKey || ctrlKey;

/** Lists the layers of the active document and their contents. */
export class LayersPanel extends Panel {
  readonly expanded = openLayerRows(this.app);
  focusIndex = 0;

  private filter = '';
  /** The last layer picked without Shift, where a range starts. */
  private lastPick: string | null = null;
  /** The object from which Shift selects all rows up to another one. */
  private lastSelected: string | null = null;
  private revealedFor: unknown[] = [];
  private isolated: string | null = null;
  private options: LayersPanelOptions = layersPanelOptions(this.app.prefs);
  private readonly source = new LayerRowSource(() => this.visible && this.showRows());
  private readonly list = new LayerRowList(() => this.visible && this.render());
  private readonly thumbnails = new NodeThumbnails(this.app, () => this.visible && this.render());
  private readonly search = buildElement('input.layer-search', {
    type: 'search',
    placeholder: 'Search all layers',
    'aria-label': 'Search layers',
    spellcheck: 'false',
    oninput: () => {
      this.filter = this.search.value.trim().toLowerCase();
      this.update();
    },
    onkeydown: event => event.key !== 'Escape' && event.stopPropagation(),
  });
  private readonly isolationName = buildElement('span');
  private readonly isolationBar = buildElement(
    'div.layer-isolation',
    { hidden: true },
    iconButton('chevron-left', 'Exit Isolation Mode', () => this.app.commands.run('object.exitIsolation'), {
      shortcut: 'Esc',
    }),
    this.isolationName,
  );
  private readonly empty = emptyNote('');
  private readonly count = buildElement('span.layer-count');
  private readonly locateButton = iconButton('crosshair', 'Locate Object', () =>
    this.app.commands.run('layers.locate'),
  );

  /** The rows that can be reached by scrolling. */
  get rows(): LayerRows {
    return this.source.rows;
  }

  override build(): void {
    const { list } = this;
    const { tree } = list;
    this.el.replaceChildren(
      buildElement('div.layer-search-row', this.search),
      this.isolationBar,
      this.empty,
      list.el,
      buildElement(
        'footer.layer-footer',
        this.count,
        this.locateButton,
        iconButton('square-dashed', 'Make/Release Clipping Mask', () => this.clipButton()),
        iconButton('file-plus', 'Create New Sublayer', () => this.newSublayer()),
        iconButton('plus', 'Create New Layer', () => this.app.commands.run('layer.new')),
        iconButton('trash', 'Delete Selection', () => this.deleteSelected()),
      ),
    );
    tree.addEventListener('focus', () => this.render());
    const { canvasHost, ended } = this.app;
    const onPress = () => this.editor && endPick(this.editor);
    canvasHost.addEventListener('pointerdown', onPress, { capture: true, signal: ended });
    tree.addEventListener('click', event => this.onClick(event));
    tree.addEventListener('dblclick', event => this.onDoubleClick(event));
    tree.addEventListener('keydown', event => this.onKeyDown(event));
    dragRows(tree, {
      idsFor: id => this.movedWith(id),
      canEnter: id => {
        const node = this.editor?.doc.get(id);
        return !!node?.children && node.type !== 'compound';
      },
      drop: (ids, id, position) => {
        const node = this.editor?.doc.get(id);
        if (node) this.dropOn(ids, node, position);
      },
    });
  }

  override shown(): void {
    super.shown();
    this.list.follow();
  }

  override update(): void {
    const { editor } = this;
    this.options = layersPanelOptions(this.app.prefs);
    if (editor) {
      this.openAroundSelection(editor);
      this.followIsolation(editor);
    }
    this.source.update(editor?.doc ?? null, {
      expanded: this.expanded,
      filter: this.filter,
      layersOnly: this.options.layersOnly,
      isolation: editor?.isolation ?? null,
    });
    this.locateButton.disabled = !editor?.hasSelection();
    const layers = editor ? listedChildren(editor.doc, editor.doc.root).length : 0;
    this.count.textContent = editor ? `${layers} Layer${layers === 1 ? '' : 's'}` : '';
    this.showRows();
  }

  override menu(): MenuSpec[] {
    return [
      'layer.newWithOptions',
      'layers.newSublayer',
      'layers.duplicate',
      'layers.delete',
      '-',
      'layers.options',
      '-',
      'layers.clipMask',
      '-',
      'layers.isolate',
      'object.exitIsolation',
      '-',
      'layers.locate',
      '-',
      'layers.merge',
      'layers.flatten',
      'layers.collect',
      '-',
      'layers.releaseSequence',
      'layers.releaseBuild',
      'layers.reverse',
      '-',
      'layers.template',
      'layers.hideOthers',
      'layers.outlineOthers',
      'layers.lockOthers',
      '-',
      'layers.pasteRemembers',
      '-',
      'layers.panelOptions',
    ];
  }

  /** Scrolls to a node's row and focuses it. Returns false if the node doesn't exist. */
  locate(id: string): boolean {
    const { editor, list } = this;
    if (!editor?.doc.has(id)) return false;
    this.ensureBuilt();
    for (const node of editor.doc.ancestors(id)) this.expanded.add(node.id);
    this.filter = this.search.value = '';
    this.update();
    const index = this.rows.indexOf(id);
    if (index < 0) return false;
    this.focusIndex = index;
    list.center(index);
    this.render();
    list.tree.focus({ preventScroll: true });
    return true;
  }

  toggle(node: Node, flag: LayerFlag, others = false): void {
    if (this.editor) toggleRowFlag(this.editor, node, flag, others);
  }

  selectRow(node: Node, keys: Keys): void {
    const { app, editor } = this;
    if (!editor) return;
    // End text editing, or Delete would remove a character instead of the selected object.
    if (editor.textEdit) app.tool?.commit();
    const { lastSelected } = this;
    const isRange = keys.shiftKey && !!lastSelected && editor.selection.has(lastSelected);
    if (isRange && node.type !== 'layer') selectRowNodes(editor, this.rowsBetween(lastSelected, node.id));
    else selectRowNode(editor, node, isExtending(keys));
    if (!isRange) this.lastSelected = node.id;
  }

  /**
   * Picks layers for layer commands: a single one, with Ctrl or Command one more or less, with Shift a range.
   */
  pickLayer({ id }: Node, keys: Keys): void {
    const { editor } = this;
    if (!editor) return;
    const picked = pickedLayers(editor);
    if (keys.metaKey || keys.ctrlKey) {
      if (!picked.has(id)) picked.add(id);
      else if (picked.size > 1) picked.delete(id);
    } else if (keys.shiftKey && this.lastPick && picked.has(this.lastPick)) {
      for (const each of this.rowsBetween(this.lastPick, id))
        if (editor.doc.get(each)?.type === 'layer') picked.add(each);
    } else {
      picked.clear();
      picked.add(id);
    }
    if (!keys.shiftKey) this.lastPick = id;
    notePick(editor);
    editor.activeLayerId = id;
    editor.emit('active-layer');
    this.render();
  }

  rename(node: Node): void {
    const { editor, list } = this;
    const row = list.viewOf(node.id);
    if (!editor || !row) return;
    const { doc } = editor;
    renameInPlace(row.name, 'Name', node.name || displayName(node), name => {
      if (doc.has(node.id)) doc.transact('Rename', () => doc.update(node.id, { name: name.trim() }));
    });
  }

  setOpen(id: string, open: boolean): void {
    // Handle the current selection first, so that it doesn't reopen the row.
    if (this.editor) this.openAroundSelection(this.editor);
    if (open) this.expanded.add(id);
    else this.expanded.delete(id);
    this.update();
  }

  /**
   * Returns the nodes to drag with a row: all selected objects or all picked layers, if it is one of them.
   */
  private movedWith(id: string): readonly string[] {
    const { editor } = this;
    if (editor?.selection.has(id)) return editor.topSelection();
    return editor && pickedLayers(editor).has(id) ? targetLayers(editor) : [id];
  }

  dropOn(ids: readonly string[], target: Node, position: DropPosition): void {
    const { editor } = this;
    if (!editor) return;
    const isOpen = (id: string) => {
      const node = editor.doc.get(id);
      return this.expanded.has(id) && !!node && listedChildren(editor.doc, node).length > 0;
    };
    const { isolation } = editor;
    for (const id of dropOnRow(editor.doc, ids, target.id, position, { isOpen, isolation }))
      this.expanded.add(id);
    this.update();
  }

  clipButton(): unknown {
    return this.editor && makeOrReleaseMask(this.editor, this.app);
  }

  private newSublayer(): void {
    const { editor } = this;
    const parent = editor?.activeLayerId;
    const id = editor && addSublayer(editor);
    if (!id || !parent) return;
    this.expanded.add(parent);
    activateLayer(editor, id);
  }

  deleteSelected(): unknown {
    const { editor, app } = this;
    return editor && deleteTargets(editor, app);
  }

  layerOptions(layer: LayerNode): Promise<void> {
    return openLayerOptions(this.app, layer);
  }

  private showRows(): void {
    const { rows, list, empty } = this;
    list.setRows(rows, layerRowHeight(this.options));
    this.focusIndex = clamp(this.focusIndex, 0, Math.max(0, rows.length - 1));
    list.el.hidden = !rows.length;
    empty.hidden = !!rows.length;
    empty.textContent = this.editor ? 'Nothing has this name.' : 'No document open.';
    this.render();
  }

  /** Expands the parents of newly selected objects. The user can collapse them again. */
  private openAroundSelection(editor: Editor): void {
    const { selection } = editor;
    const state = [selection, selection.version];
    if (sameItems(state, this.revealedFor)) return;
    this.revealedFor = state;
    for (const id of nodesAroundSelection(editor)) this.expanded.add(id);
  }

  private followIsolation({ isolation, doc }: Editor): void {
    const node = isolation ? doc.get(isolation) : undefined;
    if (node && node.id !== this.isolated) this.expanded.add(node.id);
    this.isolated = node?.id ?? null;
    this.isolationBar.hidden = !node;
    this.isolationName.textContent = node ? `Isolation Mode: ${displayName(node)}` : '';
  }

  private rowsBetween(from: string, to: string): string[] {
    const [a, b] = [this.rows.indexOf(from), this.rows.indexOf(to)];
    if (a < 0 || b < 0) return [to];
    return Array.from({ length: Math.abs(a - b) + 1 }, (_, i) => this.rows.at(Math.min(a, b) + i)!.id);
  }

  private render(): void {
    const { editor, list, options, focusIndex } = this;
    if (!editor || !this.built) return;
    const { doc, selection, activeLayerId } = editor;
    const picked = pickedLayers(editor);
    const around = nodesAroundSelection(editor);
    const size = clamp(list.height - 8, 12, 48);
    list.tree.style.setProperty('--thumb-size', `${size}px`);
    this.thumbnails.begin(doc);
    list.render((row, index): LayerRowState | null => {
      const node = doc.get(row.id);
      if (!node) return null;
      return {
        row,
        node,
        color: doc.layerOf(row.id)?.color ?? '',
        height: list.height,
        selected: selection.has(row.id),
        holdsSelected: around.has(row.id),
        picked: picked.has(row.id),
        active: row.id === activeLayerId,
        focused: index === focusIndex,
        thumbnail: hasThumbnail(node, options) && this.thumbnails.request(doc, node, size),
      };
    });
    const focused = list.rows.at(focusIndex);
    if (focused && list.viewOf(focused.id))
      list.tree.setAttribute('aria-activedescendant', `lrow-${focused.id}`);
    else list.tree.removeAttribute('aria-activedescendant');
  }

  private nodeAt(event: Event): Node | undefined {
    const row = (event.target as Element).closest<HTMLElement>('.layer-row');
    return row ? this.editor?.doc.get(row.dataset.id!) : undefined;
  }

  private onClick(event: MouseEvent): void {
    const node = this.nodeAt(event);
    if (!node) return;
    const act = (event.target as Element).closest<HTMLElement>('[data-act]')?.dataset.act as
      | RowAct
      | undefined;
    const index = this.rows.indexOf(node.id);
    const row = this.rows.at(index);
    const isLayer = node.type === 'layer';
    this.focusIndex = Math.max(0, index);
    if (act === 'eye') {
      const outlines = isLayer && !node.hidden && (event.metaKey || event.ctrlKey);
      this.toggle(node, outlines ? 'outline' : 'hidden', event.altKey);
    } else if (act === 'lock') this.toggle(node, 'locked', event.altKey);
    else if (act === 'target') this.selectRow(node, event);
    else if (act === 'twisty' && row?.hasKids) this.setOpen(node.id, !row.open);
    else if (isLayer) this.pickLayer(node, event);
    else this.selectRow(node, event);
  }

  private onDoubleClick(event: MouseEvent): void {
    const node = this.nodeAt(event);
    const target = event.target as Element;
    if (!node || target.closest('button')) return;
    if (node.type === 'layer' && !target.closest('.row-name')) void this.layerOptions(node);
    else this.rename(node);
  }

  private onKeyDown(event: KeyboardEvent): void {
    const { rows, focusIndex } = this;
    const row = rows.at(focusIndex);
    const node = row && this.editor?.doc.get(row.id);
    if (event.target !== this.list.tree || !node) return;
    const moves: Record<string, number> = {
      ArrowDown: focusIndex + 1,
      ArrowUp: focusIndex - 1,
      Home: 0,
      End: rows.length - 1,
    };
    if (event.altKey && (event.key === 'ArrowUp' || event.key === 'ArrowDown'))
      this.moveRow(node, event.key === 'ArrowUp' ? 'above' : 'below');
    else if (event.key in moves) this.focusRow(moves[event.key]);
    else if (event.key === 'ArrowRight') {
      if (row.hasKids && !row.open) this.setOpen(row.id, true);
      else this.focusRow(focusIndex + 1);
    } else if (event.key === 'ArrowLeft') {
      if (row.open) this.setOpen(row.id, false);
      else this.focusRow(rows.indexOf(node.parent));
    } else if (event.key === 'Enter') this.selectRow(node, event);
    else if (event.key === ' ') this.toggle(node, 'hidden');
    else if (event.key === 'F2') this.rename(node);
    else if (event.key === 'Delete' || event.key === 'Backspace') this.deleteSelected();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Moves a row up or down by one position, together with the objects or layers selected with it. */
  private moveRow({ id, parent }: Node, position: 'above' | 'below'): void {
    const { doc, isolation } = this.editor!;
    const ids = this.movedWith(id);
    const siblings = doc.get(parent!)?.children ?? [];
    const places = ids.map(each => siblings.indexOf(each)).filter(place => place >= 0);
    const next = position === 'above' ? Math.max(...places) + 1 : Math.min(...places) - 1;
    if (siblings[next]) dropOnRow(doc, ids, siblings[next], position, { isOpen: () => false, isolation });
    this.update();
    this.focusRow(this.rows.indexOf(id));
  }

  /** Moves the keyboard focus to a row, -1 for none. */
  private focusRow(index: number): void {
    if (index < 0 && this.focusIndex !== 0) return;
    this.focusIndex = clamp(index, 0, this.rows.length - 1);
    this.list.reveal(this.focusIndex);
    this.render();
  }
}

function hasThumbnail(node: Node, options: LayersPanelOptions): boolean {
  if (node.type === 'layer') return options.thumbLayers && (!options.thumbTopOnly || node.parent === 'root');
  return node.type === 'group' ? options.thumbGroups : options.thumbObjects;
}

interface AroundSelection {
  key: readonly unknown[];
  ids: Set<string>;
}

const NOTHING: ReadonlySet<string> = new Set();
const aroundSelections = new WeakMap<Editor, AroundSelection>();

/** Returns the ancestors of the selected objects. Cached until the selection or the structure changes. */
function nodesAroundSelection(editor: Editor): ReadonlySet<string> {
  const { doc, selection } = editor;
  if (!selection.size) return NOTHING;
  const key = [selection, selection.version, doc.paintOrder()];
  const known = aroundSelections.get(editor);
  if (known && sameItems(key, known.key)) return known.ids;
  const ids = new Set<string>();
  for (const id of selection)
    for (let up = doc.get(id)?.parent; up && up !== 'root' && !ids.has(up); up = doc.get(up)?.parent)
      ids.add(up);
  aroundSelections.set(editor, { key, ids });
  return ids;
}
