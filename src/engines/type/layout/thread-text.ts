import type { TextNode } from '../../../core/document/node';
import { type AreaFlow, layoutAreaText } from './area-text';
import { onTextCachesReset, TextEngineHooks } from './hooks';
import { joinMetrics } from './join-metrics';
import type { TextLayout, TextWraps, TypeMetrics } from './layout-types';
import { listMarkerMetrics } from './list-markers';
import { measureParagraphs } from './measured-text';
import { areaMappings, finishLayout } from './new-layout';
import { DEFAULT_TYPE_METRICS } from './settings';

/** One composition of a story through all of its frames. */
export interface ThreadFlow {
  frames: readonly TextNode[];
  wraps: readonly (TextWraps | null)[];
  tm: TypeMetrics;
  /** One layout a frame. */
  layouts: TextLayout[];
  flow: AreaFlow;
  /** The whole story in the head frame's space, made when text editing first asks. */
  edit: TextLayout | null;
}

/** Sets a story into its frames, the head frame first; the frames then share one composition. */
export function layoutThread(frames: readonly TextNode[]): ThreadFlow {
  const [head] = frames;
  const vertical = !!head.vertical;
  const wraps = frames.map(frame => TextEngineHooks.wraps?.(frame) ?? null);
  const tm = TextEngineHooks.typeMetrics?.(head) ?? DEFAULT_TYPE_METRICS;
  const known = flows.get(head);
  const valid =
    known?.tm === tm &&
    sameItems(known.frames, frames) &&
    wraps.every((own, i) => sameItems(own?.deps ?? null, known.wraps[i]?.deps ?? null));
  if (valid) return known;

  const text = head.text ?? '';
  const paragraphs = measureParagraphs(head, text, vertical, tm);
  const chars = joinMetrics(paragraphs, text, vertical, tm);
  const markers = listMarkerMetrics(head, text);
  const flow = layoutAreaText({ source: head, paragraphs, vertical, frames, wraps, markers });
  const thread: ThreadFlow = { frames, wraps, tm, layouts: [], flow, edit: null };
  let placedEnd = 0;
  frames.forEach((frame, index) => {
    const lines = flow.lines.filter(line => line.frame === index);
    const isLast = index === frames.length - 1;
    const start = lines[0]?.start ?? placedEnd;
    placedEnd = lines.at(-1)?.end ?? placedEnd;
    thread.layouts.push(
      finishLayout({
        kind: 'area',
        vertical,
        text,
        lines,
        chars,
        overflow: isLast && flow.overflow,
        visibleEnd: isLast ? flow.visibleEnd : placedEnd,
        ...areaMappings(frame, vertical),
        cells: flow.cells.filter(cell => cell.frame === index),
        inset: Math.max(0, frame.areaOptions?.inset ?? 0),
        node: frame,
        source: head,
        wrapDeps: wraps[index]?.deps ?? null,
        story: {
          head,
          frames: [...frames],
          index,
          overflow: flow.overflow,
          visibleEnd: flow.visibleEnd,
          start,
        },
      }),
    );
  });
  flows.set(head, thread);
  return thread;
}

/** Whether two lists hold the same objects; a missing list equals only a missing one. */
export function sameItems(a: readonly unknown[] | null, b: readonly unknown[] | null): boolean {
  if (a === b) return true;
  return !!a && !!b && a.length === b.length && a.every((item, i) => item === b[i]);
}

let flows = new WeakMap<TextNode, ThreadFlow>();
onTextCachesReset(() => {
  flows = new WeakMap();
});
