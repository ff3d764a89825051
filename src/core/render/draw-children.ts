import type { DocumentView } from '../document/document-view';
import type { Node, PathNode } from '../document/node';
import { ANY_CHILD, type ChildTable, childTable, PLAIN_GROUP, PLAIN_PATH } from './child-table';
import { type DrawOptions, type PaintRange, thinnestLine } from './draw-options';
import type { PaintNode } from './knockout-group';
import { type PlainPath, PlainPathPainter, plainPath, UPCOMING } from './plain-path';
import { PathRepainter } from './repaint';

/**
 * Draws the first `count` children of a container from its child table. Returns false if there is none. Most
 * of the drawing time is spent here, so a plain path is only compared with the view and painted.
 */
export function drawChildTable(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  container: Node,
  options: DrawOptions,
  count: number,
  paintNode: PaintNode,
): boolean {
  const table = childTable(doc, container);
  if (!table) return false;
  const pass: Pass = {
    context,
    doc,
    options,
    paintNode,
    painter: new PlainPathPainter(context, thinnestLine(options), !options.strict),
    // Outlines and simulated inks change how paths look, so leave them to `paintNode`.
    quick: !options.outline && !options.overprint,
    repainter: options.repaint ? new PathRepainter(context, doc, options.repaint) : null,
  };
  drawRange(pass, table, count);
  pass.painter.end();
  return true;
}

interface Pass {
  context: CanvasRenderingContext2D;
  doc: DocumentView;
  options: DrawOptions;
  paintNode: PaintNode;
  painter: PlainPathPainter;
  quick: boolean;
  repainter: PathRepainter | null;
}

function drawRange(pass: Pass, table: ChildTable, count: number): void {
  const { context, doc, options, paintNode, painter, quick, repainter } = pass;
  const { nodes, boxes, roles, plain } = table;
  const { viewRect, skip, leafFilter, paintRange } = options;
  if (viewRect && !options.isPart) table.seen = viewRect;
  const left = viewRect ? viewRect.x : -Infinity;
  const top = viewRect ? viewRect.y : -Infinity;
  const right = viewRect ? viewRect.x + viewRect.w : Infinity;
  const bottom = viewRect ? viewRect.y + viewRect.h : Infinity;
  const [first, end] = paintRange ? slotsInRange(table, count, paintRange) : [0, count];
  const isOutside = (k: number) =>
    boxes[k] > right || boxes[k + 2] < left || boxes[k + 1] > bottom || boxes[k + 3] < top;
  const isShown = ({ id }: Node) => (!leafFilter || leafFilter(id)) && !skip?.has(id);
  const readyPath = (i: number) => {
    const ready = quick && roles[i] === PLAIN_PATH ? (plain[i] ?? preparePath(pass, table, i)) : null;
    return ready && repainter ? repainter.repainted(nodes[i]!, ready) : ready;
  };
  function* upcoming(from: number) {
    for (let i = from; i < Math.min(end, from + UPCOMING); i++) {
      const ready = isOutside(4 * i) ? null : readyPath(i);
      if (ready?.box && isShown(nodes[i]!)) yield ready;
    }
  }
  for (let i = first, k = 4 * first; i < end; i++, k += 4) {
    if (isOutside(k)) continue;
    const node = nodes[i]!;
    const ready = readyPath(i);
    if (ready) {
      if (isShown(node)) painter.draw(ready, () => upcoming(i));
    } else if (roles[i] === PLAIN_GROUP) {
      if (!skip?.has(node.id)) drawRange(pass, childTable(doc, node)!, node.children!.length);
    } else {
      painter.pause();
      paintNode(context, doc, node, options);
    }
  }
}

function preparePath({ context, doc }: Pass, table: ChildTable, i: number): PlainPath | null {
  const plain = plainPath(context, doc, table.nodes[i] as PathNode);
  if (plain) table.plain[i] = plain;
  else table.roles[i] = ANY_CHILD;
  return plain;
}

/**
 * Returns the slots whose subtrees reach into a range of the paint order. The order rises along the children.
 * Returns all slots if it lacks one of the children.
 */
function slotsInRange(
  { nodes }: ChildTable,
  count: number,
  { order, from, to }: PaintRange,
): [number, number] {
  const firstAfter = (place: number) => {
    let low = 0;
    let high = count;
    while (low < high) {
      const middle = (low + high) >> 1;
      const at = order.get(nodes[middle]?.id ?? '');
      if (at === undefined) return -1;
      if (at > place) high = middle;
      else low = middle + 1;
    }
    return low;
  };
  const first = firstAfter(from);
  const end = firstAfter(to);
  return first < 0 || end < 0 ? [0, count] : [Math.max(0, first - 1), end];
}
