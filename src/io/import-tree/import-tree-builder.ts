import { runAtOnce } from '../../base/time-slices';
import { paintedBounds } from '../../core/bounds/node-bounds';
import { intersectRect } from '../../core/bounds/rects';
import { createGroup } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import type { GroupNode, Node, OpacityMask } from '../../core/document/node';
import { LAYER_COLORS } from '../../core/document/node-defaults';
import { identityMatrix } from '../../core/geometry/matrix';
import { VirtualDocument } from '../../core/live/virtual-document';
import type { ImportLayer, ImportTree } from '../import-types';
import { cleanupImportGroups } from './cleanup-groups';
import { LayerOrder } from './layer-order';
import { maskNodes, type ShadingFill, type SoftMaskEntry, type WrapEntry } from './wrap-entries';

/** A layer to which an importer adds objects. */
export interface BuilderLayer extends ImportLayer {
  /** Identifies the layer for the importer. */
  key: string;
  hidden: boolean;
  locked: boolean;
}

/** Fields of a group that an importer opens. `keep` preserves the group even if it has only one child. */
export type GroupExtras = Partial<GroupNode> & { keep?: boolean };

/** A group that is being filled: either opened by the importer, or created for a clip or mask. */
type Frame =
  | { type: 'group'; ids: string[]; base: number; extra: GroupExtras }
  | { type: 'wrap'; ids: string[]; entry: WrapEntry };

/** Returns a record with its parent and without fields that only the builder uses. */
function placedRecord(node: Node, parent: string | undefined): Node {
  const { shadingFill: _, keep: __, ...record } = node as Node & ShadingFill & { keep?: boolean };
  return { ...record, parent } as Node;
}

/** More objects than this always share one mask. */
const MOST_MASKS = 50;

type FinishedTree = Pick<ImportTree, 'nodes'> & { layers: BuilderLayer[] };

export interface BuilderOptions {
  /**
   * Preserves the drawing order instead of one layer per file layer. If an object would be hidden because its
   * layer lies further below, it goes to another layer with the same name.
   */
  keepsOrder?: boolean;
}

/**
 * Builds layers and groups from the objects that an importer adds one after the other. Each object has a wrap
 * stack: the clips and soft masks that apply to it. Objects with the same entry, compared by identity, share
 * one group.
 */
export class ImportTreeBuilder {
  /** All added records, whether placed or not. Importers may replace records. */
  readonly nodes = new Map<string, Node>();
  readonly layers: BuilderLayer[] = [];
  /** The latest layer for each key. */
  readonly layerByKey = new Map<string, BuilderLayer>();
  /** The layer that objects are added to. Importers may set one of their own. */
  layer: BuilderLayer | null = null;
  readonly frames: Frame[] = [];
  /** The records as a document, used to measure them. */
  readonly view = new VirtualDocument(Document.create(), this.nodes);
  private readonly order: LayerOrder | null;

  constructor({ keepsOrder = false }: BuilderOptions = {}) {
    this.order = keepsOrder ? new LayerOrder(this) : null;
  }

  /** Stores a record without placing it, and returns its id. */
  add(node: Node): string {
    this.nodes.set(node.id, node);
    return node.id;
  }

  /** Returns the layer for a key, creating it on the first call. Later calls don't change it. */
  layerFor(key: string, name: string, { hidden = false, locked = false } = {}): BuilderLayer {
    const known = this.layerByKey.get(key);
    if (known) return known;
    const layer: BuilderLayer = { key, name, hidden, locked, ids: [] };
    this.layerByKey.set(key, layer);
    this.layers.push(layer);
    return layer;
  }

  /** Switches to another layer. Has no effect while a group is open, since a group can't span two layers. */
  setLayer(layer: BuilderLayer | null): void {
    const next = (layer && this.layerByKey.get(layer.key)) ?? layer;
    if (this.layer === next || this.frames.some(({ type }) => type === 'group')) return;
    this.closeAll();
    this.layer = next;
  }

  /** Places a record that was added before. */
  push(id: string, wraps: readonly WrapEntry[] = []): void {
    this.ensureLayer();
    this.sync(wraps);
    this.place(id);
  }

  /** Opens a group with the given clips and masks. Objects are added to it until `endGroup`. */
  beginGroup(wraps: readonly WrapEntry[], extra: GroupExtras = {}): void {
    this.ensureLayer();
    this.sync(wraps);
    this.frames.push({ type: 'group', ids: [], base: wraps.length, extra });
  }

  /** Closes the innermost group and returns its id; null if it was empty. */
  endGroup(): string | null {
    let frame = this.frames.at(-1);
    for (; frame?.type === 'wrap'; frame = this.frames.at(-1)) this.closeFrame();
    if (!frame) return null;
    this.frames.pop();
    if (frame.type !== 'group' || !frame.ids.length) return null;
    const id = this.add(createGroup(frame.ids, frame.extra));
    this.place(id);
    return id;
  }

  closeAll(): void {
    while (this.frames.length)
      if (this.frames.at(-1)!.type === 'group') this.endGroup();
      else this.closeFrame();
  }

  /** Finishes the import: removes unneeded groups and clips, and sets the parent of every node. */
  finish(): FinishedTree {
    return runAtOnce(this.finishInSteps());
  }

  /** Like `finish`, but in steps, so that the page can stay responsive. */
  *finishInSteps(): Generator<void, FinishedTree> {
    this.closeAll();
    const nodes = new Map<string, Node>();
    for (const layer of this.layers) {
      const placed = layer.ids;
      layer.ids = [];
      for (const id of placed) {
        const kept = cleanupImportGroups(this.nodes, this.view, [id]);
        for (const each of kept) layer.ids.push(each);
        this.collect(kept, nodes);
        yield;
      }
    }
    const layers = this.layers.filter(({ ids, key }) => ids.length || key !== 'default');
    for (const [i, layer] of layers.entries()) layer.color = LAYER_COLORS[i % LAYER_COLORS.length];
    return { layers, nodes };
  }

  /** Adds nodes and their descendants to a map in pre-order. Copies a record only if it must change. */
  private collect(ids: readonly string[], into: Map<string, Node>, parent?: string): void {
    for (const id of ids) {
      const node = this.nodes.get(id);
      if (!node || into.has(id)) continue;
      into.set(id, parent || 'shadingFill' in node || 'keep' in node ? placedRecord(node, parent) : node);
      if (node.children) this.collect(node.children, into, id);
    }
  }

  private ensureLayer(): BuilderLayer {
    this.layer ??= this.layerFor('default', 'Layer 1');
    return this.layer;
  }

  /** Adds a node to the innermost open group, or to the layer. */
  private place(id: string): void {
    const frame = this.frames.at(-1);
    if (frame) {
      frame.ids.push(id);
      return;
    }
    const layer = this.ensureLayer();
    this.layer = this.order?.layerOnTop(layer, id) ?? layer;
    this.layer.ids.push(id);
  }

  /** Closes groups for clips and masks that no longer apply, and opens those for new ones. */
  private sync(wraps: readonly WrapEntry[]): void {
    const group = this.frames.findLastIndex(({ type }) => type === 'group');
    const frame = this.frames[group];
    const base = frame?.type === 'group' ? frame.base : 0;
    let same = 0;
    for (; base + same < wraps.length; same++) {
      const open = this.frames[group + 1 + same];
      if (open?.type !== 'wrap' || open.entry !== wraps[base + same]) break;
    }
    while (this.frames.length > group + 1 + same) this.closeFrame();
    for (const entry of wraps.slice(base + same)) this.frames.push({ type: 'wrap', ids: [], entry });
  }

  /** Closes the innermost group, which was created for a clip or mask. */
  private closeFrame(): void {
    const frame = this.frames.pop();
    if (frame?.type !== 'wrap' || !frame.ids.length) return;
    const { ids, entry } = frame;
    if (entry.type === 'smask') {
      this.mask(ids, entry);
      return;
    }
    const clip = maskNodes(entry);
    for (const node of clip) this.add(node);
    this.place(this.add(createGroup([...ids, clip[0].id], { clip: true })));
  }

  /**
   * Masks objects. Files mask each object separately, which only makes a difference where objects overlap or
   * blend with the artwork below. Otherwise, all are masked as one group.
   */
  private mask(ids: string[], { art, clip = true, invert = false }: SoftMaskEntry): void {
    const opacityMask = (): OpacityMask => ({ art, transform: identityMatrix(), clip, invert });
    const isEach = ids.length === 1 || (ids.length <= MOST_MASKS && this.interact(ids));
    for (const members of isEach ? ids.map(id => [id]) : [ids]) {
      const only = members.length === 1 ? this.nodes.get(members[0])! : null;
      const masked =
        only && !only.opacityMask
          ? { ...only, opacityMask: opacityMask() }
          : createGroup(members, { opacityMask: opacityMask() });
      this.place(this.add(masked));
    }
  }

  /** Returns whether masking objects together would look different. */
  private interact(ids: readonly string[]): boolean {
    const blends = ids.some(id => (this.nodes.get(id)?.blendMode ?? 'normal') !== 'normal');
    if (blends) return true;
    const boxes = ids.flatMap(id => paintedBounds(this.view, [id]) ?? []);
    return boxes.some((box, i) => boxes.slice(i + 1).some(other => intersectRect(box, other)));
  }
}
