import { sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { DrawingAhead } from '../../core/live/settled-artwork';
import type { DrawOptions } from '../../core/render/draw-options';
import { slowPictures } from './filter-pictures';
import { filterInWorker } from './finish-pictures';

/** Returns the slow filters of a node as jobs that run before a file is drawn. */
export function filtersAhead(doc: DocumentView, node: Node): readonly DrawingAhead[] {
  return slowPictures(doc, node, { strict: true }).map(
    finish => controls => finish(job => filterInWorker(job, controls)),
  );
}

/** The time a view must be unchanged before filters around it are prepared, in milliseconds. */
const REST = 400;

let timer: ReturnType<typeof setTimeout> | undefined;
/** Incremented with every frame to cancel earlier preparations. */
let frame = 0;

/** Prepares the filters around a view while it is idle, so that scrolling isn't delayed. */
export function lookAround(doc: DocumentView, view: DrawOptions): void {
  frame++;
  clearTimeout(timer);
  timer = setTimeout(() => void finishAround(doc, view), REST);
}

async function finishAround(
  doc: DocumentView,
  { viewRect, dimImages, overprint }: DrawOptions,
): Promise<void> {
  const begun = frame;
  const around = inflateRect(viewRect!, Math.max(viewRect!.w, viewRect!.h));
  const near: Node[] = [];
  doc.walk(node => {
    if (node.hidden) return false;
    if (node.effects?.length) {
      const bounds = sharedBounds(doc, node, 'painted');
      if (bounds && rectsIntersect(bounds, around)) near.push(node);
    }
    return true;
  });
  const next = near.values();
  const finishOnes = async () => {
    for (const node of next)
      for (const finish of slowPictures(doc, node, { dimImages, overprint })) {
        if (frame !== begun) return;
        await finish(filterInWorker);
      }
  };
  // Errors are reported when the object becomes visible.
  await Promise.allSettled([finishOnes(), finishOnes()]);
}
