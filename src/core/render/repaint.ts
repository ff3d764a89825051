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

/** With fewer nodes, changing the document is quick enough. */
const MANY = 1000;

/** The paths among many nodes that the canvas can show in other colours while the document stays as it is. */
export function repaintablePaths({ doc, viewOptions }: Editor, nodes: readonly Node[]): Set<string> {
  if (nodes.length < MANY || viewOptions.overprint) return new Set();
  const isPlain = plainPainting(doc);
  return new Set(nodes.flatMap(node => (isPlain(node) ? node.id : [])));
}

/** Tells which paths the canvas just fills and strokes, so that a repaint shows on them. */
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

/** The document in the colours that a repaint shows, for whoever draws it otherwise than the canvas does. */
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

/** Gives plain paths their other paints while a pass draws them. Each colour is worked out once a pass. */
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
      // The new paint may not be opaque.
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
    // Gradients are made to the measure of their object.
    if (typeof style === 'string' && typeof changed === 'string') colors.set(style, changed);
    return changed;
  }
}
