import { untilIdle } from '../../base/time-slices';
import type { Document } from '../../core/document/document';
import type { TextNode } from '../../core/document/node';
import { layoutText } from '../../engines/type/layout/layout';
import type { App } from '../../shell/app/app';
import { eachDocument } from '../../shell/app/each-editor';
import { isThreaded, storyFrames } from './story-frames';

/** Idle time before it starts, in milliseconds. */
const REST = 400;

/**
 * Lays out hidden pages of threaded stories while the program is idle, one at a time. This makes editing and
 * zooming out faster later.
 */
export function setStoriesAhead(app: App): void {
  eachDocument(app, doc => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let state = 0;
    const start = () => {
      clearTimeout(timer);
      const own = ++state;
      timer = setTimeout(() => void setAll(doc, () => own === state && app.editor?.doc === doc), REST);
    };
    const stop = doc.on('change', start);
    start();
    return () => {
      stop();
      clearTimeout(timer);
      state++;
    };
  });
}

async function setAll(doc: Document, goesOn: () => boolean): Promise<void> {
  await untilIdle(5000);
  if (!goesOn()) return;
  const heads = doc.leaves().filter((node): node is TextNode => isThreaded(node) && !node.threadPrev);
  for (const frame of heads.flatMap(head => storyFrames(doc, head))) {
    layoutText(frame);
    await untilIdle(5000);
    if (!goesOn()) return;
  }
}
