import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { type DrawOptions, thinnestLine } from './draw-options';
import type { PaintNode } from './knockout-group';
import { isPlainPath, type PlainPath, PlainPathPainter, plainPath, UPCOMING } from './plain-path';

/** Prepared plain paths of generated items; null for items that aren't plain paths. */
const prepared = new WeakMap<readonly Node[], (PlainPath | null)[]>();

/** Draws generated items one by one. Fast for thousands of plain paths. */
export function drawItems(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  items: readonly Node[],
  options: DrawOptions,
  paintNode: PaintNode,
): void {
  // Outlines and simulated inks change how paths look, so leave them to `paintNode`.
  if (options.outline || options.overprint || options.skip?.size) {
    for (const item of items) paintNode(context, doc, item, options);
    return;
  }
  let plain = prepared.get(items);
  if (!plain) {
    plain = items.map(item => (!item.hidden && isPlainPath(item) ? plainPath(context, doc, item) : null));
    prepared.set(items, plain);
  }
  const painter = new PlainPathPainter(context, thinnestLine(options), !options.strict);
  const upcoming = (from: number) =>
    plain.slice(from, from + UPCOMING).filter(each => !!each?.box) as PlainPath[];
  for (let i = 0; i < items.length; i++) {
    const ready = plain[i];
    if (ready) painter.draw(ready, () => upcoming(i));
    else {
      painter.pause();
      paintNode(context, doc, items[i], options);
    }
  }
  painter.end();
}
