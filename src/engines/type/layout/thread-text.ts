import { sameItems } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import { type AreaFlow, layoutAreaText } from './area-text';
import { earlierFlow } from './earlier-flow';
import { onTextCachesReset, TextEngineHooks } from './hooks';
import { joinMetrics } from './join-metrics';
import type { TextLayout, TextLine, TextWraps, TypeMetrics } from './layout-types';
import { listMarkerMetrics } from './list-markers';
import { type MeasuredParagraph, measureParagraphs } from './measured-text';
import { areaMappings, finishLayout } from './new-layout';
import { DEFAULT_TYPE_METRICS } from './settings';

/** One composition of a story through all of its frames. */
export interface ThreadFlow {
  frames: readonly TextNode[];
  wraps: readonly (TextWraps | null)[];
  tm: TypeMetrics;
  paragraphs: readonly MeasuredParagraph[];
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
  const paragraphs = measureParagraphs(head, text, vertical, tm, earlierFlow(head.id)?.story.paragraphs);
  const markers = listMarkerMetrics(head, text);
  const flow = layoutAreaText({ source: head, paragraphs, vertical, frames, wraps, markers });
  const thread: ThreadFlow = { frames, wraps, tm, paragraphs, layouts: [], flow, edit: null };
  const linesOfFrame = frames.map((): TextLine[] => []);
  for (const line of flow.lines) linesOfFrame[line.frame!].push(line);
  let placedEnd = 0;
  frames.forEach((frame, index) => {
    const lines = linesOfFrame[index];
    const isLast = index === frames.length - 1;
    const start = lines[0]?.start ?? placedEnd;
    const shown = lines.length ? paragraphs.slice(lines[0].para, lines.at(-1)!.para + 1) : paragraphs;
    placedEnd = lines.at(-1)?.end ?? placedEnd;
    thread.layouts.push(
      finishLayout({
        kind: 'area',
        vertical,
        text,
        lines,
        chars: joinMetrics(shown, text, vertical, tm),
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

let flows = new WeakMap<TextNode, ThreadFlow>();
onTextCachesReset(() => {
  flows = new WeakMap();
});
