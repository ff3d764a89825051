import { geometricBounds } from '../../../core/bounds/node-bounds';
import { commonRect, inflateRect, rectsIntersect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import type { BuilderLayer } from '../../import-tree/import-tree-builder';

/** Only the largest areas count: others hide little. */
const MOST_AREAS = 100;
const MEASURED_A_STEP = 200;

interface Shape {
  layer: BuilderLayer;
  box: Rect;
  /** When it is drawn. */
  at: number;
  isArea: boolean;
}

/**
 * The layers of a drawing from the lowest. Drafting programs draw object after object, on whatever layer each is, so
 * that the order in which a file lists its layers says nothing of heights. It holds where it makes no difference;
 * elsewhere layers lie so that areas hide as little as possible that is drawn over them, and nothing else shows.
 */
export function* stackLayers(
  layers: readonly BuilderLayer[],
  nodes: ReadonlyMap<string, Node>,
  view: DocumentView,
): Generator<void, BuilderLayer[]> {
  if (layers.length < 2 || ![...nodes.values()].some(isArea)) return [...layers];
  const shapes = yield* shapesOf(layers, nodes, view);
  const sizeOf = ({ box }: Shape) => box.w * box.h;
  const areas = shapes.filter(shape => shape.isArea).sort((a, b) => sizeOf(b) - sizeOf(a));
  const faults = new Faults();
  for (const area of areas.slice(0, MOST_AREAS)) {
    for (const shape of shapes) {
      if (shape.layer === area.layer || !rectsIntersect(area.box, shape.box)) continue;
      const common = commonRect(area.box, shape.box);
      if (!common) continue;
      const share = Math.round((1000 * common.w * common.h) / sizeOf(shape));
      if (shape.at > area.at) faults.add(area.layer, shape.layer, share);
      else faults.add(shape.layer, area.layer, share);
    }
    yield;
  }
  return faults.leastWith(layers);
}

/** What would look wrong if one layer lay above another. */
class Faults {
  private readonly above = new Map<BuilderLayer, Map<BuilderLayer, number>>();

  add(upper: BuilderLayer, lower: BuilderLayer, count: number): void {
    let faults = this.above.get(upper);
    if (!faults) this.above.set(upper, (faults = new Map()));
    faults.set(lower, (faults.get(lower) ?? 0) + count);
  }

  /** Stacks layers, each as high as it does no harm there; once all lie, another place may be better for the first. */
  leastWith(layers: readonly BuilderLayer[]): BuilderLayer[] {
    const stacked = layers.reduce<BuilderLayer[]>((below, layer) => this.withLayer(below, layer), []);
    return layers.reduce((all, layer) => {
      const at = all.indexOf(layer);
      return this.withLayer(all.toSpliced(at, 1), layer, at);
    }, stacked);
  }

  /** Puts a layer among others where it does the least harm: at the given place, if no other is better. */
  private withLayer(others: BuilderLayer[], layer: BuilderLayer, at = others.length): BuilderLayer[] {
    const between = (upper: BuilderLayer, lower: BuilderLayer) => this.above.get(upper)?.get(lower) ?? 0;
    let harm = 0;
    const harms = [harm];
    for (const other of others) harms.push((harm += between(layer, other) - between(other, layer)));
    const least = harms.reduce((a, b) => Math.min(a, b));
    return others.toSpliced(harms[at] === least ? at : harms.lastIndexOf(least), 0, layer);
  }
}

const isArea = ({ fill, type }: Node) =>
  !!fill && fill.type !== 'pattern' && (type === 'path' || type === 'compound');

/** Measures what lies on the layers, in steps: each text has to be set for it. */
function* shapesOf(
  layers: readonly BuilderLayer[],
  nodes: ReadonlyMap<string, Node>,
  view: DocumentView,
): Generator<void, Shape[]> {
  const drawnAt = new Map([...nodes.keys()].map((id, i) => [id, i]));
  const shapes: Shape[] = [];
  for (const layer of layers) {
    const open = [...layer.ids];
    for (let id = open.pop(); id; id = open.pop()) {
      const node = nodes.get(id)!;
      if (node.type === 'group') {
        for (const child of node.children) open.push(child);
        continue;
      }
      const box = geometricBounds(view, node);
      // Upright lines have no area of their own.
      if (box) shapes.push({ layer, box: inflateRect(box, 0.5), at: drawnAt.get(id)!, isArea: isArea(node) });
      if (shapes.length % MEASURED_A_STEP === 0) yield;
    }
  }
  return shapes;
}
