import { countWhile } from '../../../base/count-while';
import { sameItems } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import { type AreaFlow, isAligned, layoutAreaText, StoryFlow } from './area-text';
import { rememberFlow } from './earlier-flow';
import { onTextCachesReset, TextEngineHooks } from './hooks';
import { joinMetrics, type SharedMetrics } from './join-metrics';
import type { CharMetrics, TextLayout, TextLine, TextWraps, TypeMetrics } from './layout-types';
import { listMarkerMetrics } from './list-markers';
import { measureParagraphs } from './measured-text';
import { areaMappings, finishLayout } from './new-layout';
import { DEFAULT_TYPE_METRICS } from './settings';

/** The layout of a story through all of its frames. Computed as far as needed. */
export interface ThreadFlow {
  frames: readonly TextNode[];
  wraps: readonly (TextWraps | null)[];
  tm: TypeMetrics;
  /** Returns the measurements of the whole text. */
  chars(): CharMetrics;
  /** Returns the layout of a frame. */
  layoutOf(index: number): TextLayout;
  /** Returns the layout in all frames. */
  whole(): AreaFlow;
  /** The whole story in the coordinates of the first frame. Created when text is edited. */
  edit: TextLayout | null;
}

/** Lays out a story in its frames, starting with the first one. The frames share the result. */
export function layoutThread(frames: readonly TextNode[]): ThreadFlow {
  const [head] = frames;
  const vertical = !!head.vertical;
  const wraps = frames.map(frame => (vertical ? null : (TextEngineHooks.wraps?.(frame) ?? null)));
  const tm = TextEngineHooks.typeMetrics?.(head) ?? DEFAULT_TYPE_METRICS;
  const known = flows.get(head);
  const valid =
    known?.tm === tm &&
    sameItems(known.frames, frames) &&
    wraps.every((own, i) => sameItems(own?.deps ?? null, known.wraps[i]?.deps ?? null));
  if (valid) return known;

  const { text } = head;
  const paragraphs = measureParagraphs(head, tm);
  const markers = listMarkerMetrics(head, text);
  const story = { source: head, paragraphs, vertical, frames, wraps, markers };
  // Vertical alignment needs all lines.
  const aligned = isAligned(story) ? layoutAreaText(story) : null;
  const flow = aligned ? null : new StoryFlow(story, rememberFlow);
  let set: AreaFlow | null = aligned;
  const whole = () => {
    set ??= flow!.whole();
    return set;
  };
  const layouts: TextLayout[] = [];
  const metrics: SharedMetrics = new Map();
  const layoutOf = (index: number): TextLayout => {
    if (layouts[index]) return layouts[index];
    const frame = frames[index];
    const isLast = index === frames.length - 1;
    const all = flow && !isLast ? flow.upTo(index) : whole().lines;
    const first = firstLineFrom(all, index);
    const lines = all.slice(first, firstLineFrom(all, index + 1));
    const before = all[first - 1]?.end ?? 0;
    const shown = lines.length ? paragraphs.slice(lines[0].para, lines.at(-1)!.para + 1) : [paragraphs[0]];
    const layout = finishLayout({
      kind: 'area',
      vertical,
      text,
      lines,
      chars: joinMetrics(shown, text, vertical, tm, metrics),
      overflow: isLast && whole().overflow,
      visibleEnd: isLast ? whole().visibleEnd : (lines.at(-1)?.end ?? before),
      ...areaMappings(frame, vertical),
      cells: (flow ?? whole()).cells.filter(cell => cell.frame === index),
      inset: Math.max(0, frame.areaOptions?.inset ?? 0),
      node: frame,
      source: head,
      wrapDeps: wraps[index]?.deps ?? null,
      story: {
        head,
        frames: [...frames],
        index,
        get overflow() {
          return whole().overflow;
        },
        get visibleEnd() {
          return whole().visibleEnd;
        },
        start: lines[0]?.start ?? before,
      },
    });
    layouts[index] = layout;
    return layout;
  };
  const chars = () => joinMetrics(paragraphs, text, vertical, tm, metrics);
  const thread: ThreadFlow = { frames, wraps, tm, chars, layoutOf, whole, edit: null };
  flows.set(head, thread);
  return thread;
}

/** Returns the index of the first line in this frame or a later one. */
const firstLineFrom = (lines: readonly TextLine[], frame: number): number =>
  countWhile(lines, line => line.frame! < frame);

let flows = new WeakMap<TextNode, ThreadFlow>();
onTextCachesReset(() => {
  flows = new WeakMap();
});
