import { paintedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect, unionRect } from '../../core/bounds/rects';
import type { Rect } from '../../core/geometry/types';
import type { BuilderLayer, ImportTreeBuilder } from './import-tree-builder';

/** With more layers than this, no further ones are added, even if something covers the objects. */
const MOST_LAYERS = 100;
/** Further objects of a layer share one bounding box. */
const MOST_BOXES = 256;

/**
 * Preserves the drawing order when a file returns to a lower layer. If something drawn since then would cover
 * the new object, it goes to a new layer with the same name.
 */
export class LayerOrder {
  private readonly builder: ImportTreeBuilder;
  private readonly drawn = new Map<BuilderLayer, { count: number; boxes: Rect[] }>();

  constructor(builder: ImportTreeBuilder) {
    this.builder = builder;
  }

  /** Returns the layer with the name of `layer` on which an object is above everything that it overlaps. */
  layerOnTop(layer: BuilderLayer, id: string): BuilderLayer {
    const { layers, layerByKey, view } = this.builder;
    const at = layers.indexOf(layer);
    if (at < 0 || at === layers.length - 1 || layers.length >= MOST_LAYERS) return layer;
    const box = paintedBounds(view, [id]);
    const isCovered = box && layers.slice(at + 1).some(above => this.touches(above, box));
    if (!isCovered) return layer;
    const next: BuilderLayer = { ...layer, ids: [] };
    layers.push(next);
    layerByKey.set(layer.key, next);
    return next;
  }

  private touches(layer: BuilderLayer, box: Rect): boolean {
    const known = this.drawn.get(layer) ?? { count: 0, boxes: [] };
    this.drawn.set(layer, known);
    const { boxes } = known;
    for (; known.count < layer.ids.length; known.count++) {
      const drawn = paintedBounds(this.builder.view, [layer.ids[known.count]]);
      if (!drawn) continue;
      if (boxes.length < MOST_BOXES) boxes.push(drawn);
      else boxes[MOST_BOXES - 1] = unionRect(boxes[MOST_BOXES - 1], drawn)!;
    }
    return boxes.some(each => rectsIntersect(each, box));
  }
}
