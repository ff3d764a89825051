import { sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, rectsIntersect } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { DrawingAhead } from '../../core/live/settled-artwork';
import type { DrawOptions } from '../../core/render/draw-options';
import { slowPictures } from './filter-pictures';
import { filterInWorker } from './finish-pictures';

/** What of a node's filters takes too long to be worked out while a file is drawn. */
export function filtersAhead(doc: DocumentView, node: Node): readonly DrawingAhead[] {
  return slowPictures(doc, node, { strict: true }).map(
    finish => controls => finish(job => filterInWorker(job, controls)),
  );
}

/** For so many milliseconds a view has to rest. */
const REST = 400;

let timer: ReturnType<typeof setTimeout> | undefined;
/** Rises with every frame, which ends what was begun for an earlier one. */
let frame = 0;

/** Has the filters around a view worked out while it rests, so that no frame waits for them when they come into sight. */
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
  // A drawing that fails says so once it is in sight.
  await Promise.allSettled([finishOnes(), finishOnes()]);
}
