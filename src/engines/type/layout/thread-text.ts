import { countWhile } from '../../../base/count-while';
import { sameItems } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import { type AreaFlow, isAligned, layoutAreaText, StoryFlow } from './area-text';
import type { AreaStory } from './earlier-flow';
import { onTextCachesReset, TextEngineHooks } from './hooks';
import { joinMetrics, type SharedMetrics } from './join-metrics';
import type { CharMetrics, TextLayout, TextLine, TextWraps, TypeMetrics } from './layout-types';
import { listMarkerMetrics } from './list-markers';
import { measureParagraphs } from './measured-text';
import { areaMappings, finishLayout } from './new-layout';
import { DEFAULT_TYPE_METRICS } from './settings';

/** The layout of a story through all of its frames. Computed as far as needed. */
export class ThreadFlow {
  readonly frames: readonly TextNode[];
  readonly wraps: readonly (TextWraps | null)[];
  readonly tm: TypeMetrics;
  /** The whole story in the coordinates of the first frame. Created when text is edited. */
  edit: TextLayout | null = null;
  private readonly story: AreaStory;
  /** Lays out one frame after the other. Null if lines are aligned vertically, which needs all of them. */
  private readonly flow: StoryFlow | null;
  private inAllFrames: AreaFlow | null = null;
  private readonly layouts: TextLayout[] = [];
  private readonly metrics: SharedMetrics = new Map();

  constructor(frames: readonly TextNode[], wraps: readonly (TextWraps | null)[], tm: TypeMetrics) {
    const [source] = frames;
    const paragraphs = measureParagraphs(source, tm);
    const markers = listMarkerMetrics(source, source.text);
    this.frames = frames;
    this.wraps = wraps;
    this.tm = tm;
    this.story = { source, paragraphs, vertical: !!source.vertical, frames, wraps, markers };
    this.flow = isAligned(this.story) ? null : new StoryFlow(this.story);
  }

  /** Returns the measurements of some paragraphs, or of the whole text. */
  chars(paragraphs = this.story.paragraphs): CharMetrics {
    const { source, vertical } = this.story;
    return joinMetrics(paragraphs, source.text, vertical, this.tm, this.metrics);
  }

  /** Returns the layout in all frames. */
  whole(): AreaFlow {
    this.inAllFrames ??= this.flow?.whole() ?? layoutAreaText(this.story);
    return this.inAllFrames;
  }

  /** Returns the layout of a frame. */
  layoutOf(index: number): TextLayout {
    this.layouts[index] ??= this.layOut(index);
    return this.layouts[index];
  }

  private layOut(index: number): TextLayout {
    const { source, paragraphs, vertical } = this.story;
    const frame = this.frames[index];
    const all = this.flow?.upTo(index) ?? this.whole().lines;
    const first = firstLineFrom(all, index);
    const lines = all.slice(first, firstLineFrom(all, index + 1));
    const before = all[first - 1]?.end ?? 0;
    const shown = lines.length ? paragraphs.slice(lines[0].para, lines.at(-1)!.para + 1) : [paragraphs[0]];
    const last = index === this.frames.length - 1 ? this.whole() : null;
    const whole = () => this.whole();
    return finishLayout({
      kind: 'area',
      vertical,
      text: source.text,
      lines,
      chars: this.chars(shown),
      overflow: !!last?.overflow,
      visibleEnd: last?.visibleEnd ?? lines.at(-1)?.end ?? before,
      ...areaMappings(frame, vertical),
      cells: (this.flow ?? this.whole()).cells.filter(cell => cell.frame === index),
      inset: Math.max(0, frame.areaOptions?.inset ?? 0),
      node: frame,
      source,
      wrapDeps: this.wraps[index]?.deps ?? null,
      story: {
        frames: [...this.frames],
        index,
        get overflow() {
          return whole().overflow;
        },
        start: lines[0]?.start ?? before,
      },
    });
  }
}

/** Lays out a story in its frames, starting with the first one. The frames share the result. */
export function layoutThread(frames: readonly TextNode[]): ThreadFlow {
  const [head] = frames;
  const wraps = frames.map(frame => (head.vertical ? null : (TextEngineHooks.wraps?.(frame) ?? null)));
  const tm = TextEngineHooks.typeMetrics?.(head) ?? DEFAULT_TYPE_METRICS;
  const known = flows.get(head);
  const isValid =
    known?.tm === tm &&
    sameItems(known.frames, frames) &&
    wraps.every((own, i) => sameItems(own?.deps ?? null, known.wraps[i]?.deps ?? null));
  if (isValid) return known;
  const thread = new ThreadFlow(frames, wraps, tm);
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
