import { Emitter } from '../../base/emitter';
import { sameItems } from '../../base/equal';
import { getOrMake } from '../../base/get-or-make';
import { clamp } from '../../base/numbers';
import { fittingStyle } from '../../engines/paint/fitting-paint';
import { editablePath } from '../../engines/type/layout/editable-path';
import { commonAngle, selectionFrameBounds } from '../bounds/frame-bounds';
import { boundsOfList, boundsVersion, geometricBounds, idsBounds } from '../bounds/node-bounds';
import { pointInRect, rectsIntersect, unionRect } from '../bounds/rects';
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

/** How a selection call treats the current selection. By default it is replaced. */
export interface SelectOptions {
  add?: boolean;
  toggle?: boolean;
}

/** Returns another place for new artwork, or nothing to keep the usual one. */
export type DrawTargetHook = (editor: Editor, target: DrawTarget) => DrawTarget | null | undefined;

/** State that features keep on an editor; they add it here by declaration merging. */
// biome-ignore lint/suspicious/noEmptyInterface: features fill it
export interface EditorExtras {}

export interface Editor extends EditorExtras {}

/**
 * The editing state of one open document: selection, active layer and artboard, isolation, the view, and the
 * style and place of new artwork. Tools, panels and commands reach the document through it.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: every member of it is optional
export class Editor extends Emitter<EditorEvents> {
  readonly doc: Document;
  readonly prefs: Preferences;
  /** Null for a document that has never been saved. */
  file: FileBinding | null;
  readonly view = new View();
  /** Selected node ids in the order in which they were selected. */
  selection = new VersionedSet<string>();
  /** Rises with every change of the selection, including single anchors. */
  selectionChanges = 0;
  /** True if the selected objects were created by the step that selected them, not chosen by the user. */
  justMade = false;
  /** The indexes of the selected anchors, for each path that isn't selected as a whole. */
  anchors = new Map<string, Set<number>>();
  /** Replaced on every change, never modified. */
  viewOptions: ViewOptions = { ...VIEW_OPTION_DEFAULTS };
  /** The style of new artwork. */
  style: StyleFields = { ...DEFAULT_STYLE };
  /** The paint that the color controls edit. */
  focusPaint: 'fill' | 'stroke' = 'fill';
  activeLayerId: string | undefined;
  /** Index of the active artboard. It is updated when the list of artboards changes. */
  activeArtboard = 0;
  /** The isolated object. Nothing outside it can be edited. */
  isolation: string | null = null;
  /** The single object that was isolated before it was grouped with new artwork. */
  isolationLeaf: string | null = null;
  /** The node under the pointer. */
  hover: string | null = null;
  textEdit: TextEdit | null = null;
  lastTransform: LastTransform | null = null;
  /** Whether the view has been fitted to its canvas. */
  viewInitialized = false;
  dragPreview: DragPreview | null = null;
  repaint: Repaint | null = null;
  drawTargetHook: DrawTargetHook | null = null;
  alignmentGuides: AlignmentGuides | null = null;
  feedback: PointerFeedback | null = null;
  tool: ToolInHand | null = null;

  private readonly unfollow: () => void;
  private bridge: SelectionBridge | null = null;
  private readonly memoized = new Map<string, unknown>();
  /** What the memoized values depend on. */
  private memoKey: readonly unknown[] = [];
  private readonly stretches = { all: new NodeStretches(), top: new NodeStretches() };
  private readonly measured = new Map<string, WeakMap<readonly Node[], unknown>>();
  private listed: ListedSelection | null = null;
  private artboards: readonly Artboard[];
  private unit = '';
  /** The group around the isolated object that undo has removed, so that redo can isolate it again. */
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

  /** Stops following the document, which another window may still show. */
  destroy(): void {
    this.unfollow();
    if (this.doc.selection === this.bridge) this.doc.selection = null;
  }

  /** The name of the file, or of the document if it has no file. */
  get name(): string {
    return this.file?.name || this.doc.name;
  }

  /** Like `name`, but tells several windows of one document apart. */
  get title(): string {
    return this.name;
  }

  /**
   * Makes undo and redo save and restore the selection of this editor, not that of another window of the
   * document.
   */
  bindDocumentSelection(): void {
    this.doc.selection = this.bridge ??= selectionInSteps(this, () => {
      // Tools that show a bounding box select whole objects.
      if (this.tool?.showsBoundingBox) this.anchors.clear();
      this.emit('selection');
    });
  }

  /** Selects whole objects. Ignores ids that the document doesn't have. */
  select(ids: Iterable<string>, { add = false, toggle = false }: SelectOptions = {}): void {
    const wanted = [...ids];
    const before = this.doc.tx?.before;
    this.justMade = !!before && wanted.some(id => before.has(id) && !before.get(id));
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
    this.justMade = false;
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

  /**
   * Returns the selected anchors of a path: all of them if the path or a group around it is selected as a
   * whole.
   */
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

  /** Whether a node or one of its ancestors is selected. */
  isInSelection(id: string): boolean {
    return this.selection.has(id) || this.hasSelectedAncestor(id);
  }

  /** Returns the selected nodes from bottom to top. */
  selectedNodes(): readonly Node[] {
    return this.memo('nodes', () => this.listSelection().all.flatMap(id => this.doc.get(id) ?? []));
  }

  /** Returns the selected ids from bottom to top, without those inside other selected objects. */
  topSelection(): readonly string[] {
    return this.listSelection().top;
  }

  /**
   * Returns the object that a click on a node selects: the outermost group around it, within the isolated
   * object.
   */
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

  /**
   * Returns the bounds of the selection. If all selected objects have the same rotation, the bounds are
   * rotated, too.
   */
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

  /** Returns the result of `compute`, cached until the selection or the document changes. */
  memo<T>(key: string, compute: () => T): T {
    const { selection, doc } = this;
    const state = [selection, selection.version, doc.nodes.version, boundsVersion()];
    if (!sameItems(this.memoKey, state)) this.memoized.clear();
    this.memoKey = state;
    if (!this.memoized.has(key)) this.memoized.set(key, compute());
    return this.memoized.get(key) as T;
  }

  /**
   * Like `memo`, for values that combine all selected nodes, or only those outside other selected ones
   * (`top`). Each stretch of the list is measured separately, and the results are joined. After an edit, only
   * stretches with changed nodes are measured again.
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

  /**
   * Whether a node can be edited: any node without isolation, otherwise only those in the isolated object.
   */
  inIsolation(id: string): boolean {
    return !this.isolation || id === this.isolation || this.doc.isAncestor(this.isolation, id);
  }

  /**
   * Returns the container of new artwork: the active layer, or the isolated object unless that layer is
   * inside it.
   *
   * If a single object is isolated, it is put into a new group, so that new artwork joins it in the same undo
   * step. This needs an open transaction.
   */
  targetLayer(): Node | null {
    const isolated = this.isolation ? this.doc.get(this.isolation) : undefined;
    const active = this.activeLayerId ? this.doc.get(this.activeLayerId) : undefined;
    if (active?.type === 'layer' && (!isolated || this.doc.isAncestor(isolated.id, active.id))) return active;
    if (!isolated) return this.topLayer();
    return isolated.children && isolated.type !== 'compound' ? isolated : this.groupIsolated(isolated);
  }

  /**
   * Returns the place of new artwork: on top of the target layer, but below the clipping path of an isolated
   * group.
   */
  drawTarget(): DrawTarget | null {
    const layer = this.targetLayer();
    if (!layer) return null;
    const count = layer.children?.length ?? 0;
    const clipped = layer.type === 'group' && layer.clip && count > 0;
    const target = { parentId: layer.id, index: clipped ? count - 1 : count };
    return this.drawTargetHook?.(this, target) ?? target;
  }

  /** Inserts new artwork at the draw target, inside a transaction. Returns its id. */
  insertDrawn(node: Node, descendants: readonly Node[] = []): string {
    const target = this.drawTarget();
    if (!target) throw new Error('The document has no layer to draw on');
    return this.doc.insert(node, target.parentId, target.index, descendants).id;
  }

  canDrawInTarget(): boolean {
    const layer = this.targetLayer();
    return !!layer && !this.doc.isLocked(layer.id) && !this.doc.isHidden(layer.id);
  }

  /** Joins what a collaborator is editing in place, or has left open. Returns false if there is nothing. */
  joinEdit(id: string): boolean {
    if (!takePart(this.doc, id)) return false;
    this.doc.emit('change', { ids: new Set([id]), structural: true, commit: true });
    return true;
  }

  setStyle(patch: Partial<StyleFields>): void {
    this.style = { ...this.style, ...fittingStyle(patch) };
    this.emit('style');
  }

  /** Returns the artboard at an index, or the last one if the index is too high. */
  artboard(index = this.activeArtboard): Artboard | null {
    const { artboards } = this.doc;
    return artboards[Math.min(index, artboards.length - 1)] ?? null;
  }

  /** Activates the topmost artboard at a point, unless the active one contains it, too. */
  activateArtboardAt(point: Point): void {
    const active = this.artboard();
    if (active && pointInRect(point, active)) return;
    const index = this.artboardAt(point.x, point.y);
    if (index >= 0) this.setActiveArtboard(index);
  }

  setActiveArtboard(index: number): void {
    this.activeArtboard = clamp(index, 0, Math.max(0, this.doc.artboards.length - 1));
    this.emit('artboard');
  }

  /** Returns the index of the topmost artboard that contains the point, or -1. */
  artboardAt(x: number, y: number): number {
    return this.doc.artboards.findLastIndex(board => pointInRect({ x, y }, board));
  }

  setViewOption<K extends keyof ViewOptions>(key: K, value: ViewOptions[K]): void {
    this.viewOptions = { ...this.viewOptions, [key]: value };
    this.emit('view-options');
    this.emit('view');
  }

  /** Sets the node under the pointer. Redraws the overlay only if the highlight changes. */
  setHover(id: string | null): void {
    if (this.hover === id) return;
    const isShown = (each: string | null) => !!each && !this.selection.has(each);
    const changes = isShown(id) || isShown(this.hover);
    this.hover = id;
    if (changes) this.emit('overlay');
  }

  /** Must be called after every change of the view. */
  viewChanged(): void {
    this.emit('view');
  }

  /** Space around artboards that are fitted to the view. Smaller in small windows. */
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

  /** Returns the tools that draw on the canvas: the current one, and the temporary one of a held key. */
  toolsInHand(): ToolInHand[] {
    return [this.tool, this.tool?.app.input?.tempTool].filter(tool => !!tool);
  }

  /** Shows many paths in other colors; null shows their own colors. */
  setRepaint(repaint: Repaint | null): void {
    if (!repaint && !this.repaint) return;
    this.repaint = repaint;
    this.emit('repaint');
  }

  /** Redraws everything. */
  invalidate(): void {
    this.emit('invalidate');
  }

  /** Returns the selected ids from bottom to top, cached until the selection or a container changes. */
  private listSelection(): ListedSelection {
    const { doc, selection } = this;
    const key = [selection, selection.version, doc.structureVersion()];
    if (this.listed && sameItems(this.listed.key, key)) return this.listed;
    const all = doc.sortByPaintOrder(selection);
    // Selected objects are usually siblings, so check each parent only once.
    const inSelection = new Map<string, boolean>();
    const top = all.filter(id => {
      const parent = doc.get(id)?.parent;
      if (!parent) return true;
      const isInside = getOrMake(inSelection, parent, () => this.isInSelection(parent));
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

  /** Returns the topmost layer, without those in which collaborators edit patterns. */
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

  /** Activates the artboard that the selection touches, if it is only one. */
  private followArtboard(): void {
    const { artboards } = this.doc;
    if (artboards.length < 2 || !this.selection.size) return;
    const bounds = idsBounds(this.doc, this.selection);
    if (!bounds) return;
    const touched = artboards.flatMap((board, i) => (rectsIntersect(board, bounds) ? i : []));
    if (touched.length === 1 && touched[0] !== this.activeArtboard) this.setActiveArtboard(touched[0]);
  }

  private groupIsolated(isolated: Node): Node | null {
    // A compound path can only contain paths, so group all of it.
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

  /** Follows the group of an isolated object and new artwork when undo removes it or redo restores it. */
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

  /** Turns snapping to pixels on or off when the document's unit changes to pixels or from them. */
  private followUnit(): void {
    const { units } = this.doc.root;
    if (units === this.unit) return;
    if (units === 'px' || this.unit === 'px') this.setViewOption('snapToPixel', units === 'px');
    this.unit = units;
  }

  /** Updates the index of the active artboard. If that was deleted, activates the next one. */
  private followActiveArtboard(): void {
    const active = this.artboards[this.activeArtboard]?.id;
    this.artboards = this.doc.artboards;
    const index = this.artboards.findIndex(({ id }) => id === active);
    const next = index < 0 ? Math.min(this.activeArtboard, this.artboards.length - 1) : index;
    if (next !== this.activeArtboard) this.setActiveArtboard(next);
  }

  /** Deselects objects and anchors that are no longer in the drawing. Returns whether there were any. */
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
