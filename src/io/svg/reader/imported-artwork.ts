import { idsBounds, sharedBounds } from '../../../core/bounds/node-bounds';
import { containsRect, inflateRect, transformRectBounds, unionRect } from '../../../core/bounds/rects';
import { createCompound, createGroup, createPath } from '../../../core/document/create-node';
import { Document } from '../../../core/document/document';
import { newId } from '../../../core/document/ids';
import type {
  Asset,
  CompoundNode,
  GroupNode,
  Node,
  NodePatch,
  OpacityMask,
  StyleFields,
  Subtree,
} from '../../../core/document/node';
import type { SolidPaint } from '../../../core/document/paint-types';
import { crossesItself } from '../../../core/geometry/crossing-outlines';
import { transformAnchors } from '../../../core/geometry/curves';
import { identityMatrix, invertMatrix, matrixScaleFactor } from '../../../core/geometry/matrix';
import { roundedRectAnchors } from '../../../core/geometry/shapes';
import type { LiveShape, Matrix, Rect, Subpath } from '../../../core/geometry/types';
import { VirtualDocument } from '../../../core/live/virtual-document';
import type { PatternSwatch } from '../../../engines/paint/pattern-definitions';

/** Further elements are left out, since a small file can repeat itself endlessly. */
const MAX_SVG_ELEMENTS = 250_000;

const BARE = { fill: null, stroke: null };

/** The artwork that has been imported so far. */
export class ImportedArtwork {
  readonly nodes = new Map<string, Node>();
  readonly assets = new Map<string, Asset>();
  /** Full sentences in the order in which they first occurred. */
  readonly warnings = new Set<string>();
  /** Solid paints by their text in the file, since thousands of shapes share them. */
  readonly colors = new Map<string, SolidPaint | null>();
  /** Patterns of the document, by a key of their artwork. */
  readonly patterns = new Map<string, PatternSwatch>();
  /** Groups that are sublayers in the file. */
  readonly sublayers = new Set<string>();
  /** The number of elements converted so far. */
  count = 0;
  private readonly assetByHref = new Map<string, string>();
  private readonly view = new VirtualDocument(Document.create(), this.nodes);

  warn(text: string): void {
    this.warnings.add(text);
  }

  /** Counts an element. Returns false if there are too many. */
  enter(): boolean {
    if (++this.count <= MAX_SVG_ELEMENTS) return true;
    this.warn('The file is very large; only part of it was imported.');
    return false;
  }

  add(node: Node): string {
    this.nodes.set(node.id, node);
    return node.id;
  }

  /** Removes nodes with their descendants and returns them as subtrees. */
  take(ids: readonly string[]): Subtree[] {
    return ids.map(root => {
      const nodes: Node[] = [];
      const collect = (id: string, parent?: string): void => {
        const node = this.nodes.get(id)!;
        this.nodes.delete(id);
        nodes.push({ ...node, parent });
        for (const child of node.children ?? []) collect(child, id);
      };
      collect(root);
      return { root, nodes };
    });
  }

  /** Changes a record in place, which is safe because nothing else uses it yet. */
  update(id: string, patch: NodePatch): void {
    Object.assign(this.nodes.get(id)!, patch);
  }

  group(ids: string[], extra?: Partial<GroupNode>): string {
    return this.add(createGroup(ids, extra));
  }

  contentBounds(ids: readonly string[]): Rect | null {
    return idsBounds(this.view, ids);
  }

  /**
   * Returns the bounds in another space, to which `matrix` leads from the document. As defined by SVG,
   * clipping doesn't reduce them.
   */
  boundsIn(matrix: Matrix, ids: readonly string[]): Rect | null {
    return ids.reduce<Rect | null>((sum, id) => {
      const node = this.nodes.get(id);
      const members = node?.type === 'group' && node.children.slice(0, node.clip ? -1 : undefined);
      const own = members
        ? this.boundsIn(matrix, members)
        : sharedBounds(this.view, node, 'reshaped', matrix);
      return unionRect(sum, own);
    }, null);
  }

  /** Removes a group that has no effect of its own and returns its children; else returns the same ids. */
  ungrouped(ids: string[]): string[] {
    const only = ids.length === 1 ? this.nodes.get(ids[0])! : null;
    if (only?.type !== 'group' || only.importedSymbol || !isPlain(only)) return ids;
    if (only.name || only.hidden || only.isolate || only.spoken || only.url) return ids;
    this.nodes.delete(only.id);
    return only.children;
  }

  /** Adds a path, or a compound path if there are several outlines or the fill rule matters. */
  path(
    subpaths: readonly Subpath[],
    fillRule: CompoundNode['fillRule'],
    style: Partial<StyleFields> = BARE,
    shape?: LiveShape | null,
  ): string {
    const [{ anchors, closed }] = subpaths;
    if (subpaths.length === 1 && (fillRule === 'nonzero' || !crossesItself(anchors)))
      return this.add(createPath(anchors, closed, style, shape ? { shape } : {}));
    const members = subpaths.map(({ anchors, closed }) => this.add(createPath(anchors, closed, BARE)));
    return this.add(createCompound(members, style, { fillRule }));
  }

  /** Returns the asset id of an image. Each image is stored once. */
  assetFor(href: string, asset: Asset): string {
    let id = this.assetByHref.get(href);
    if (!id) {
      id = newId('img');
      this.assetByHref.set(href, id);
      this.assets.set(id, asset);
    }
    return id;
  }

  /** Clips nodes to outlines. */
  clip(ids: string[], subpaths: readonly Subpath[], fillRule: CompoundNode['fillRule']): string {
    return this.clipWith(ids, this.path(subpaths, fillRule));
  }

  /** Clips nodes to another node. */
  clipWith(ids: string[], clipId: string): string {
    const [only, ...others] = ids.map(id => this.nodes.get(id)!);
    if (!others.length && only.type === 'group' && isPlain(only)) {
      this.update(only.id, { clip: true, children: [...only.children, clipId] });
      return only.id;
    }
    return this.group([...ids, clipId], { clip: true });
  }

  /** Masks nodes by the brightness of others, which are removed from the artwork. */
  mask(ids: string[], shapes: string[], options: Partial<OpacityMask> = {}): string {
    const masked = ids.length > 1 || this.nodes.get(ids[0])!.opacityMask ? this.group(ids) : ids[0];
    const [art] = this.take([shapes.length > 1 ? this.group(shapes) : shapes[0]]);
    this.update(masked, { opacityMask: { art, transform: identityMatrix(), clip: true, ...options } });
    return masked;
  }

  /** Returns the bounds including strokes and effects. */
  paintedBounds(ids: readonly string[]): Rect | null {
    return idsBounds(this.view, ids, true);
  }

  /**
   * Clips nodes to a rectangle that `matrix` places in the document, unless they fit into it. `painted` are
   * their bounds if strokes count, too.
   */
  clipToBox(ids: string[], box: Rect, matrix: Matrix, painted?: Rect | null): string[] {
    const back = invertMatrix(matrix);
    const around = painted ?? (isTurned(matrix) ? null : this.contentBounds(ids));
    const bounds = around ? transformRectBounds(around, back) : this.boundsIn(back, ids);
    const margin = 0.001 / (matrixScaleFactor(matrix) || 1);
    const isInside = bounds && containsRect(inflateRect(box, margin), bounds);
    return isInside ? ids : [this.clip(ids, [boxOutline(box, matrix)], 'nonzero')];
  }
}

/**
 * Returns whether a matrix rotates or slants, so that upright bounds tell little about the extent along its
 * axes.
 */
function isTurned([a, b, c, d]: Matrix): boolean {
  const isSmall = (value: number) => Math.abs(value) < 1e-9;
  return !(isSmall(b) && isSmall(c)) && !(isSmall(a) && isSmall(d));
}

/** Properties that depend on the order in which effects, clipping and masks are applied. */
type Decorations = Pick<GroupNode, 'clip' | 'opacity' | 'effects' | 'blendMode' | 'opacityMask'>;

/**
 * Returns whether an object or group has no such properties yet, so that a clipping or effect can be added to
 * it directly.
 */
function isPlain(node: Partial<Decorations>): boolean {
  const { clip, opacity = 1, effects, blendMode = 'normal', opacityMask } = node;
  return !clip && opacity === 1 && !effects?.length && blendMode === 'normal' && !opacityMask;
}

/** Returns the outline of a rectangle, transformed by a matrix. */
export function boxOutline({ x, y, w, h }: Rect, matrix?: Matrix): Subpath {
  const anchors = roundedRectAnchors(x, y, w, h);
  return { anchors: matrix ? transformAnchors(anchors, matrix) : anchors, closed: true };
}
