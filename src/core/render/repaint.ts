import { clipsItsGroup } from '../document/clipping-path';
import type { DocumentView } from '../document/document-view';
import type { Node, PathNode } from '../document/node';
import type { Paint } from '../document/paint-types';
import type { Editor } from '../editor/editor';
import type { Repaint } from '../editor/editor-types';
import { VirtualDocument } from '../live/virtual-document';
import { showsChildrenAsTheyAre } from './child-table';
import { type CanvasStyle, resolvePaint } from './paint-style';
import { isPlainPath, type PlainPath } from './plain-path';

/** With fewer nodes, changing the document itself is fast enough. */
const MANY = 1000;

/**
 * Returns the ids of paths that the canvas can show in other colors without changing the document. Empty if
 * there are few nodes.
 */
export function repaintablePaths({ doc, viewOptions }: Editor, nodes: readonly Node[]): Set<string> {
  if (nodes.length < MANY || viewOptions.overprint) return new Set();
  const isPlain = plainPainting(doc);
  return new Set(nodes.flatMap(node => (isPlain(node) ? node.id : [])));
}

/**
 * Returns a function that tells whether the canvas only fills and strokes a path, so that a repaint affects
 * it.
 */
function plainPainting(doc: DocumentView): (node: Node) => boolean {
  const containers = new Map<string, boolean>();
  const isPlain = (id: string | null | undefined): boolean => {
    if (!id || id === 'root') return !!id;
    let plain = containers.get(id);
    if (plain === undefined) {
      const node = doc.get(id);
      plain = !!node && showsChildrenAsTheyAre(node) && isPlain(node.parent);
      containers.set(id, plain);
    }
    return plain;
  };
  // The fill of a clipping path is never drawn.
  return node => isPlainPath(node) && isPlain(node.parent) && !clipsItsGroup(doc, node.id);
}

/** Returns the document with the colors of a repaint, for code that doesn't draw it like the canvas. */
export function repaintedDocument(doc: DocumentView, { ids, change }: Repaint): DocumentView {
  const nodes = new Map<string, Node>();
  for (const id of ids) {
    const node = doc.get(id) as PathNode | undefined;
    if (!node) continue;
    const fill = node.fill && change(node.fill, 'fill');
    const stroke = node.stroke && change(node.stroke, 'stroke');
    nodes.set(id, { ...node, fill, stroke });
  }
  return new VirtualDocument(doc, nodes);
}

/** Replaces the paints of plain paths during a drawing pass. Computes each color once per pass. */
export class PathRepainter {
  private readonly context: CanvasRenderingContext2D;
  private readonly doc: DocumentView;
  private readonly repaint: Repaint;
  private readonly paths = new Map<PlainPath, PlainPath>();
  private readonly colors = { fill: new Map<string, CanvasStyle>(), stroke: new Map<string, CanvasStyle>() };

  constructor(context: CanvasRenderingContext2D, doc: DocumentView, repaint: Repaint) {
    this.context = context;
    this.doc = doc;
    this.repaint = repaint;
  }

  repainted(node: Node, plain: PlainPath): PlainPath {
    if (!this.repaint.ids.has(node.id)) return plain;
    let changed = this.paths.get(plain);
    if (changed) return changed;
    const { fill, stroke } = plain;
    changed = {
      ...plain,
      fill: fill && this.style(node, 'fill', fill),
      stroke: stroke && this.style(node, 'stroke', stroke),
      // Pieces need an opaque paint, which the new one may not be.
      pieces: null,
    };
    this.paths.set(plain, changed);
    return changed;
  }

  private style(node: Node, key: 'fill' | 'stroke', style: CanvasStyle): CanvasStyle {
    const colors = this.colors[key];
    const known = typeof style === 'string' && colors.get(style);
    if (known) return known;
    const paint = this.repaint.change(node[key] as Paint, key);
    const changed = resolvePaint(this.context, this.doc, node, paint) ?? style;
    // Gradients depend on the size of their object, so they can't be shared.
    if (typeof style === 'string' && typeof changed === 'string') colors.set(style, changed);
    return changed;
  }
}
