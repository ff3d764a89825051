import { Emitter } from '../../base/emitter';
import { clamp } from '../../base/numbers';
import { fittingStyle } from '../../engines/paint/fitting-paint';
import { editablePath } from '../../engines/type/layout/editable-path';
import { commonAngle, selectionFrameBounds } from '../bounds/frame-bounds';
import { boundsOfList, boundsVersion, geometricBounds, idsBounds } from '../bounds/node-bounds';
import { rectsIntersect, unionRect } from '../bounds/rects';
import { createGroup } from '../document/create-node';
import type { Document } from '../document/document';
import type { DocumentChange } from '../document/document-tree';
import { followEdits, layersInReach, takePart } from '../document/edited-in-place';
import type { SelectionBridge } from '../document/history';
import type { Artboard, Node, StyleFields } from '../document/node';
import { DEFAULT_STYLE } from '../document/node-defaults';
import type { Preferences } from '../document/preferences';
import { VersionedSet } from '../document/versioned';
import type { Frame, Point, Rect } from '../geometry/types';
import '../live/core-live-kinds';
import type {
  AlignmentGuides,
  DragPreview,
  DrawTarget,
  EditorEvents,
  FileBinding,
  LastTransform,
  PointerFeedback,
  Repaint,
  TextEdit,
} from './editor-types';
import { NodeStretches } from './node-stretches';
import { isDrawn, selectionInSteps } from './selection-in-steps';
import type { ToolInHand } from './tool-in-hand';
import { View } from './view';
import { VIEW_OPTION_DEFAULTS, type ViewOptions } from './view-options';

/** How a selection call treats what was selected before: with neither it is replaced. */
export interface SelectOptions {
  add?: boolean;
  toggle?: boolean;
}

/** Answers another place for new artwork, or nothing for the usual one. */
export type DrawTargetHook = (editor: Editor, target: DrawTarget) => DrawTarget | null | undefined;

/** State that features keep on an editor; they add it here by declaration merging. */
// biome-ignore lint/suspicious/noEmptyInterface: features fill it
export interface EditorExtras {}

export interface Editor extends EditorExtras {}

/**
 * The editing state of one open document: selection, active layer and artboard, isolation, the view, and the style
 * and place of new artwork. Tools, panels and commands reach the document through it.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: every member of it is optional
export class Editor extends Emitter<EditorEvents> {
  readonly doc: Document;
  readonly prefs: Preferences;
  /** Null for a document that no file holds yet. */
  file: FileBinding | null;
  readonly view = new View();
  /** Selected node ids in the order in which they were selected. */
  selection = new VersionedSet<string>();
  /** Rises with every change of what is selected, single anchors included. */
  selectionChanges = 0;
  /** For each path of which single anchors are selected, their indexes. */
  anchors = new Map<string, Set<number>>();
  /** Replaced whole on every change. */
  viewOptions: ViewOptions = { ...VIEW_OPTION_DEFAULTS };
  /** The style of newly drawn artwork. */
  style: StyleFields = { ...DEFAULT_STYLE };
  /** The paint that the colour controls edit. */
  focusPaint: 'fill' | 'stroke' = 'fill';
  activeLayerId: string | undefined;
  /** An index of the document's artboards. It follows the artboard when the list changes. */
  activeArtboard = 0;
  /** The object whose inside is being edited while all else is out of reach. */
  isolation: string | null = null;
  /** The single object that was isolated before new artwork made a group of it. */
  isolationLeaf: string | null = null;
  /** The node under the pointer. */
  hover: string | null = null;
  textEdit: TextEdit | null = null;
  lastTransform: LastTransform | null = null;
  /** Whether the view was fitted to its canvas once. */
  viewInitialized = false;
  dragPreview: DragPreview | null = null;
  repaint: Repaint | null = null;
  drawTargetHook: DrawTargetHook | null = null;
  alignmentGuides: AlignmentGuides | null = null;
  feedback: PointerFeedback | null = null;
  /** The tool in hand. */
  tool: ToolInHand | null = null;

  private readonly unfollow: () => void;
  private bridge: SelectionBridge | null = null;
  private readonly memoized = new Map<string, unknown>();
  private readonly memoKey = new SelectionKey();
  private readonly stretches = { all: new NodeStretches(), top: new NodeStretches() };
  private readonly measured = new Map<string, WeakMap<readonly Node[], unknown>>();
  private listed: ListedSelection | null = null;
  private artboards: readonly Artboard[];
  private unit = '';
  /** The group around what is isolated that an undo has taken away. */
  private undoneGroup: string | null = null;

  constructor(doc: Document, prefs: Preferences, file: FileBinding | null = null) {
    super();
    this.doc = doc;
    this.prefs = prefs;
    this.file = file;
    this.artboards = doc.artboards;
    this.followUnit();
    this.bindDocumentSelection();
    this.on('selection', () => void this.selectionChanges++);
    followEdits(doc);
    this.activeLayerId = this.topLayer()?.id;
    this.unfollow = doc.on('change', change => this.followDocument(change));
  }

  /** Lets go of the document, which another window may go on showing. */
  destroy(): void {
    this.unfollow();
    if (this.doc.selection === this.bridge) this.doc.selection = null;
  }

  /** The file's name, else the document's. */
  get name(): string {
    return this.file?.name || this.doc.name;
  }

  /** The same, told apart from other windows on the document. */
  get title(): string {
    return this.name;
  }

  /** Has undo and redo save and restore this editor's selection, and not that of another window on the document. */
  bindDocumentSelection(): void {
    this.doc.selection = this.bridge ??= selectionInSteps(this, () => {
      // Within a frame whole objects are selected.
      if (this.tool?.showsBoundingBox) this.anchors.clear();
      this.emit('selection');
    });
  }

  /** Selects whole objects. Ids that the document doesn't have are left out. */
  select(ids: Iterable<string>, { add = false, toggle = false }: SelectOptions = {}): void {
    const wanted = [...ids];
    if (!add && !toggle) this.dropSelection();
    for (const id of wanted) {
      if (!this.doc.has(id)) continue;
      if (toggle && this.selection.has(id)) this.selection.delete(id);
      else this.selection.add(id);
      this.anchors.delete(id);
    }
    this.followLayer();
    this.followArtboard();
    this.emit('selection');
  }

  clearSelection(): void {
    if (!this.selection.size && !this.anchors.size) return;
    this.dropSelection();
    this.emit('selection');
  }

  /** Selects single anchors of a path. */
  selectAnchors(
    pathId: string,
    indexes: Iterable<number>,
    { add = false, toggle = false }: SelectOptions = {},
  ): void {
    const wanted = [...indexes];
    if (!add && !toggle) this.dropSelection();
    const selected = this.anchors.get(pathId) ?? new Set<number>();
    this.anchors.set(pathId, selected);
    for (const index of wanted) {
      if (toggle && selected.has(index)) selected.delete(index);
      else selected.add(index);
    }
    this.selection.add(pathId);
    this.followLayer();
    this.emit('selection');
  }

  /** The selected anchors of a path: all of them when the path or something around it is selected as a whole. */
  selectedAnchors(pathId: string): Set<number> {
    const path = editablePath(this.doc.get(pathId));
    if (!path) return new Set();
    const stored = this.anchors.get(pathId);
    if (stored) return stored;
    return this.isInSelection(pathId) ? new Set(path.anchors.keys()) : new Set();
  }

  isPartiallySelected(pathId: string): boolean {
    const path = editablePath(this.doc.get(pathId));
    const stored = this.anchors.get(pathId);
    return !!stored && !!path && stored.size < path.anchors.length;
  }

  hasSelection(): boolean {
    return this.selection.size > 0;
  }

  /** Whether a node is selected, by itself or with what holds it. */
  isInSelection(id: string): boolean {
    return this.selection.has(id) || this.hasSelectedAncestor(id);
  }

  /** The selected records, bottom to top. */
  selectedNodes(): readonly Node[] {
    return this.memo('nodes', () => this.listSelection().all.flatMap(id => this.doc.get(id) ?? []));
  }

  /** The selected ids that stand in no other selected object, bottom to top. */
  topSelection(): readonly string[] {
    return this.listSelection().top;
  }

  /** What a click on a node selects: the outermost object around it that the isolation allows. */
  selectionTarget(id: string): Node | null {
    let node = this.doc.get(id) ?? null;
    while (node && node.id !== this.isolation) {
      const parent = this.doc.parentOf(node.id);
      if (!parent || parent.type === 'layer' || parent.type === 'root' || parent.id === this.isolation) break;
      node = parent;
    }
    return node;
  }

  selectionBounds(visual = this.previewBounds): Rect | null {
    const bounds = this.summarize(
      `bounds:${visual}`,
      'top',
      nodes => boundsOfList(this.doc, nodes, visual),
      parts => parts.reduce<Rect | null>((union, boundsOf) => unionRect(union, boundsOf()), null),
    );
    return bounds && { ...bounds };
  }

  /** The bounds of the selection in the frame that all selected objects were turned by. */
  selectionFrame(visual = this.previewBounds): Frame | null {
    const angle = this.summarize('angle', 'top', commonAngle, parts =>
      parts.every(part => part === parts[0]) ? (parts[0] ?? 0) : 0,
    );
    if (!angle) {
      const bounds = this.selectionBounds(visual);
      return bounds && { ...bounds, angle };
    }
    const frame = this.memo(`frame:${visual}`, () =>
      selectionFrameBounds(this.doc, this.topSelection(), visual),
    );
    return frame && { ...frame };
  }

  /** The function's value, worked out once until the selection or the document changes. */
  memo<T>(key: string, compute: () => T): T {
    if (this.memoKey.changed(this)) this.memoized.clear();
    if (!this.memoized.has(key)) this.memoized.set(key, compute());
    return this.memoized.get(key) as T;
  }

  /**
   * Like `memo`, for what all selected nodes come to together, or those that stand in no other one: each stretch of
   * them is measured, and the results are joined. After an edit only the stretches that it touched are measured again.
   */
  summarize<Part, T>(
    key: string,
    nodes: 'all' | 'top',
    measure: (nodes: readonly Node[]) => Part,
    join: (parts: readonly Part[]) => T,
  ): T {
    return this.memo(key, () => {
      const { all, top } = this.listSelection();
      const stretches =
        nodes === 'all' || top === all
          ? this.stretches.all.of(this.doc, all)
          : this.stretches.top.of(this.doc, top);
      const known = this.measured.get(key) ?? new WeakMap<readonly Node[], unknown>();
      this.measured.set(key, known);
      return join(
        stretches.map(stretch => {
          if (!known.has(stretch)) known.set(stretch, measure(stretch));
          return known.get(stretch) as Part;
        }),
      );
    });
  }

  nodeBounds(id: string): Rect | null {
    return geometricBounds(this.doc, this.doc.get(id));
  }

  /** Whether a node can be reached: always without isolation, else only in the isolated object. */
  inIsolation(id: string): boolean {
    return !this.isolation || id === this.isolation || this.doc.isAncestor(this.isolation, id);
  }

  /**
   * The container that receives new artwork: the active layer, or what is isolated unless that layer stands in it. An
   * isolated single object becomes a group here, so that what is drawn joins it in the same undo step; that needs an open
   * transaction.
   */
  targetLayer(): Node | null {
    const isolated = this.isolation ? this.doc.get(this.isolation) : undefined;
    const active = this.activeLayerId ? this.doc.get(this.activeLayerId) : undefined;
    if (active?.type === 'layer' && (!isolated || this.doc.isAncestor(isolated.id, active.id))) return active;
    if (!isolated) return this.topLayer();
    return isolated.children && isolated.type !== 'compound' ? isolated : this.groupIsolated(isolated);
  }

  /** The place of new artwork: on top of the target layer, but below the path that clips an isolated clip group. */
  drawTarget(): DrawTarget | null {
    const layer = this.targetLayer();
    if (!layer) return null;
    const count = layer.children?.length ?? 0;
    const clipped = layer.type === 'group' && layer.clip && count > 0;
    const target = { parentId: layer.id, index: clipped ? count - 1 : count };
    return this.drawTargetHook?.(this, target) ?? target;
  }

  /** Inserts new artwork at the draw target, inside a transaction, and answers its id. */
  insertDrawn(node: Node, descendants: readonly Node[] = []): string {
    const target = this.drawTarget();
    if (!target) throw new Error('The document has no layer to draw on');
    return this.doc.insert(node, target.parentId, target.index, descendants).id;
  }

  canDrawInTarget(): boolean {
    const layer = this.targetLayer();
    return !!layer && !this.doc.isLocked(layer.id) && !this.doc.isHidden(layer.id);
  }

  /** Edits what somebody else is editing in place, or has left open. Answers whether anybody does. */
  joinEdit(id: string): boolean {
    if (!takePart(this.doc, id)) return false;
    this.doc.emit('change', { ids: new Set([id]), structural: true, commit: true });
    return true;
  }

  setStyle(patch: Partial<StyleFields>): void {
    this.style = { ...this.style, ...fittingStyle(patch) };
    this.emit('style');
  }

  /** The artboard at an index; an index beyond the last means the last. */
  artboard(index = this.activeArtboard): Artboard | null {
    const { artboards } = this.doc;
    return artboards[Math.min(index, artboards.length - 1)] ?? null;
  }

  /** Whoever presses inside an artboard works on that page. */
  activateArtboardAt({ x, y }: Point): void {
    const isInside = (board: Artboard | null) =>
      !!board && x >= board.x && y >= board.y && x <= board.x + board.w && y <= board.y + board.h;
    if (isInside(this.artboard())) return;
    const index = this.doc.artboards.findLastIndex(isInside);
    if (index >= 0) this.setActiveArtboard(index);
  }

  setActiveArtboard(index: number): void {
    this.activeArtboard = clamp(index, 0, Math.max(0, this.doc.artboards.length - 1));
    this.emit('artboard');
  }

  /** The index of the topmost artboard that holds the point, or -1. */
  artboardAt(x: number, y: number): number {
    return this.doc.artboards.findLastIndex(
      board => x >= board.x && x <= board.x + board.w && y >= board.y && y <= board.y + board.h,
    );
  }

  setViewOption<K extends keyof ViewOptions>(key: K, value: ViewOptions[K]): void {
    this.viewOptions = { ...this.viewOptions, [key]: value };
    this.emit('view-options');
    this.emit('view');
  }

  /** Tells which node the pointer is over. The canvas is only asked to show it when it highlights another one. */
  setHover(id: string | null): void {
    if (this.hover === id) return;
    const isShown = (each: string | null) => !!each && !this.selection.has(each);
    const changes = isShown(id) || isShown(this.hover);
    this.hover = id;
    if (changes) this.emit('overlay');
  }

  /** To be called after every change of the view. */
  viewChanged(): void {
    this.emit('view');
  }

  /** Around artboards that are to be seen whole. In a low window they have most of the room. */
  private get fitPadding(): number {
    const { width, height } = this.view;
    return Math.min(48, width / 6, height / 6);
  }

  fitArtboard(index = this.activeArtboard): void {
    this.view.fit(this.artboard(index), this.fitPadding);
    this.emit('view');
  }

  fitAll(): void {
    this.view.fit(this.doc.artboards.reduce<Rect | null>(unionRect, null), this.fitPadding);
    this.emit('view');
  }

  actualSize(): void {
    this.view.zoomTo(1);
    this.emit('view');
  }

  /** The tools that show on the canvas what they do: the one in hand, and the one that a held key brings. */
  toolsInHand(): ToolInHand[] {
    return [this.tool, this.tool?.app.input?.tempTool].filter(tool => !!tool);
  }

  /** Shows many paths in other colours; null shows them as they are. */
  setRepaint(repaint: Repaint | null): void {
    if (!repaint && !this.repaint) return;
    this.repaint = repaint;
    this.emit('repaint');
  }

  /** Has everything painted again. */
  invalidate(): void {
    this.emit('invalidate');
  }

  /** The selected ids from bottom to top, listed anew only when the selection or a container has changed. */
  private listSelection(): ListedSelection {
    const { doc, selection } = this;
    const key = [selection, selection.version, doc.structureVersion()];
    if (this.listed?.key.every((each, i) => each === key[i])) return this.listed;
    const all = doc.sortByPaintOrder(selection);
    // Selected objects are mostly siblings, whose ancestors are looked at once.
    const inSelection = new Map<string, boolean>();
    const top = all.filter(id => {
      const parent = doc.get(id)?.parent;
      if (!parent) return true;
      let isInside = inSelection.get(parent);
      if (isInside === undefined) inSelection.set(parent, (isInside = this.isInSelection(parent)));
      return !isInside;
    });
    this.listed = { key, all, top: top.length < all.length ? top : all };
    return this.listed;
  }

  private get previewBounds(): boolean {
    return this.prefs.get('previewBounds');
  }

  private dropSelection(): void {
    this.selection.clear();
    this.anchors.clear();
  }

  private hasSelectedAncestor(id: string): boolean {
    for (let up = this.doc.get(id)?.parent; up; up = this.doc.get(up)?.parent)
      if (this.selection.has(up)) return true;
    return false;
  }

  /** The topmost layer that is shown here: collaborators edit patterns in layers of their own. */
  private topLayer(): Node | null {
    return layersInReach(this.doc).at(-1) ?? null;
  }

  private followLayer(): void {
    const last = [...this.selection].at(-1);
    const layer = last && this.doc.layerOf(last);
    if (!layer || layer.id === this.activeLayerId) return;
    this.activeLayerId = layer.id;
    this.emit('active-layer');
  }

  /** The one artboard that the selection touches becomes the active one. */
  private followArtboard(): void {
    const { artboards } = this.doc;
    if (artboards.length < 2 || !this.selection.size) return;
    const bounds = idsBounds(this.doc, this.selection);
    if (!bounds) return;
    const touched = artboards.flatMap((board, i) => (rectsIntersect(board, bounds) ? i : []));
    if (touched.length === 1 && touched[0] !== this.activeArtboard) this.setActiveArtboard(touched[0]);
  }

  private groupIsolated(isolated: Node): Node | null {
    // A compound path holds nothing but paths: the group goes around all of it.
    const around = this.doc.parentOf(isolated.id);
    const node = around?.type === 'compound' ? around : isolated;
    const parent = this.doc.parentOf(node.id);
    if (!parent || !this.doc.tx) return parent ?? this.topLayer();
    const group = this.doc.insert(createGroup(), parent.id, parent.children!.indexOf(node.id));
    this.doc.move(node.id, group.id);
    this.isolationLeaf = node.id;
    this.isolation = group.id;
    this.emit('isolation');
    return this.doc.get(group.id)!;
  }

  private followDocument(change: DocumentChange): void {
    if (change.commit) followEdits(this.doc, !!change.remote);
    if ((change.structural || change.commit) && this.pruneSelection()) this.emit('selection');
    if (change.commit) this.followIsolation();
    if (!this.activeLayerId || !this.doc.has(this.activeLayerId)) this.activeLayerId = this.topLayer()?.id;
    if (this.artboards !== this.doc.artboards) this.followActiveArtboard();
    if (change.commit) this.followUnit();
    this.emit('doc-change', change);
  }

  /** An undo takes away the group that new artwork had made of an isolated object, and a redo brings it back. */
  private followIsolation(): void {
    const { doc, isolation, isolationLeaf, undoneGroup } = this;
    if (isolation && !isDrawn(doc, isolation)) {
      this.isolation = isolationLeaf && isDrawn(doc, isolationLeaf) ? isolationLeaf : null;
      this.isolationLeaf = null;
      this.undoneGroup = this.isolation && isolation;
    } else if (isolation && undoneGroup && doc.get(isolation)?.parent === undoneGroup) {
      this.isolation = undoneGroup;
      this.isolationLeaf = isolation;
      this.undoneGroup = null;
    } else {
      if (!isolation) this.undoneGroup = null;
      return;
    }
    this.emit('isolation');
  }

  /** Who measures in pixels draws on them. */
  private followUnit(): void {
    const { units } = this.doc.root;
    if (units === this.unit) return;
    if (units === 'px' || this.unit === 'px') this.setViewOption('snapToPixel', units === 'px');
    this.unit = units;
  }

  /** The active artboard stays active wherever it goes; in the place of a deleted one the next becomes active. */
  private followActiveArtboard(): void {
    const active = this.artboards[this.activeArtboard]?.id;
    this.artboards = this.doc.artboards;
    const index = this.artboards.findIndex(({ id }) => id === active);
    const next = index < 0 ? Math.min(this.activeArtboard, this.artboards.length - 1) : index;
    if (next !== this.activeArtboard) this.setActiveArtboard(next);
  }

  /** Drops what the drawing no longer has; answers whether there was any. */
  private pruneSelection(): boolean {
    let pruned = false;
    for (const id of this.selection) {
      if (isDrawn(this.doc, id)) continue;
      this.selection.delete(id);
      pruned = true;
    }
    for (const [id, indexes] of this.anchors) {
      const node = this.doc.get(id);
      if (!node) {
        this.anchors.delete(id);
        pruned = true;
        continue;
      }
      const count = editablePath(node)?.anchors.length ?? 0;
      for (const index of indexes) if (index >= count) pruned = indexes.delete(index);
    }
    return pruned;
  }
}

interface ListedSelection {
  key: readonly unknown[];
  all: readonly string[];
  top: readonly string[];
}

/** Remembers for which state of selection, nodes and fonts something was worked out. */
class SelectionKey {
  private selection: VersionedSet<string> | null = null;
  private version = -1;
  private nodes = -1;
  private bounds = -1;

  /** Whether anything changed since the last call. */
  changed({ selection, doc }: Editor): boolean {
    const bounds = boundsVersion();
    if (
      this.selection === selection &&
      this.version === selection.version &&
      this.nodes === doc.nodes.version &&
      this.bounds === bounds
    )
      return false;
    this.selection = selection;
    this.version = selection.version;
    this.nodes = doc.nodes.version;
    this.bounds = bounds;
    return true;
  }
}
