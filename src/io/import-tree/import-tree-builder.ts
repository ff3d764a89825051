import { paintedBounds } from '../../core/bounds/node-bounds';
import { commonRect } from '../../core/bounds/rects';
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

/** A layer that an importer draws on. */
export interface BuilderLayer extends ImportLayer {
  /** By which the importer asks for it again. */
  key: string;
  hidden: boolean;
  locked: boolean;
}

/** Fields of a group that an importer opens; `keep` lets it stay though it holds one object only. */
export type GroupExtras = Partial<GroupNode> & { keep?: boolean };

/** A group that is being filled: one that the importer opened, or one that stands for a clip or a mask. */
type Frame =
  | { type: 'group'; ids: string[]; base: number; extra: GroupExtras }
  | { type: 'wrap'; ids: string[]; entry: WrapEntry };

/** A record that knows its parent, without the marks that only the builder reads. */
function placedRecord(node: Node, parent: string | undefined): Node {
  const { shadingFill: _, keep: __, ...record } = node as Node & ShadingFill & { keep?: boolean };
  return { ...record, parent } as Node;
}

/** More objects than this share one mask, whatever they look like. */
const MOST_MASKS = 50;

export interface BuilderOptions {
  /**
   * The order of drawing counts more than the layers of the file: what returns to a lower layer and would be covered
   * there goes to another layer of the same name. Without it each layer of the file is one.
   */
  keepsOrder?: boolean;
}

/**
 * Turns what an importer draws, one object after the other, into layers and groups. Each object is placed together with
 * the clips and soft masks that hold for it (its wrap stack); entries are told apart by identity, so that objects under
 * the same clip share one group.
 */
export class ImportTreeBuilder {
  /** Every record that was added, placed or not. Importers may replace records. */
  readonly nodes = new Map<string, Node>();
  readonly layers: BuilderLayer[] = [];
  /** The layer that is continued under a key. */
  readonly layerByKey = new Map<string, BuilderLayer>();
  /** Where objects go; whoever draws something apart sets a layer of its own. */
  layer: BuilderLayer | null = null;
  readonly frames: Frame[] = [];
  /** The records as a document, so that they can be measured. */
  readonly view = new VirtualDocument(Document.create(), this.nodes);
  private readonly order: LayerOrder | null;

  constructor({ keepsOrder = false }: BuilderOptions = {}) {
    this.order = keepsOrder ? new LayerOrder(this) : null;
  }

  /** Stores a record without placing it, and answers its id. */
  add(node: Node): string {
    this.nodes.set(node.id, node);
    return node.id;
  }

  /** The layer of a key, made on the first call; later calls don't change it. */
  layerFor(key: string, name: string, { hidden = false, locked = false } = {}): BuilderLayer {
    const known = this.layerByKey.get(key);
    if (known) return known;
    const layer: BuilderLayer = { key, name, hidden, locked, ids: [] };
    this.layerByKey.set(key, layer);
    this.layers.push(layer);
    return layer;
  }

  /** Draws on another layer from now on; not while a group is open, which can't lie on two. */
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

  /** Opens a group, under the given clips and masks; what is pushed until `endGroup` goes into it. */
  beginGroup(wraps: readonly WrapEntry[], extra: GroupExtras = {}): void {
    this.ensureLayer();
    this.sync(wraps);
    this.frames.push({ type: 'group', ids: [], base: wraps.length, extra });
  }

  /** Closes the innermost group and answers its id; null when it held nothing. */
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

  /** Ends the import: unneeded groups and clips go, and every node knows its parent. */
  finish(): Pick<ImportTree, 'nodes'> & { layers: BuilderLayer[] } {
    this.closeAll();
    for (const layer of this.layers) layer.ids = cleanupImportGroups(this.nodes, this.view, layer.ids);
    const layers = this.layers.filter(({ ids, key }) => ids.length || key !== 'default');
    const nodes = new Map<string, Node>();
    for (const [i, layer] of layers.entries()) {
      layer.color = LAYER_COLORS[i % LAYER_COLORS.length];
      this.collect(layer.ids, nodes);
    }
    return { layers, nodes };
  }

  /** Lists what the ids lead to, in pre-order. Of thousands of plain objects no copies are made. */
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

  /** Puts a node into the innermost open group, or on the layer. */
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

  /** Closes the groups of clips and masks that no longer hold, and opens those that now do. */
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

  /** Ends the innermost group, which stands for a clip or a mask. */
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
   * Masks objects. A file masks each by itself, which makes a difference where they overlap or blend with what lies
   * below; a group is tidier where it looks the same.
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

  /** Whether it shows that objects are masked together. */
  private interact(ids: readonly string[]): boolean {
    const blends = ids.some(id => (this.nodes.get(id)?.blendMode ?? 'normal') !== 'normal');
    if (blends) return true;
    const boxes = ids.flatMap(id => paintedBounds(this.view, [id]) ?? []);
    return boxes.some((box, i) => boxes.slice(i + 1).some(other => commonRect(box, other)));
  }
}
