import { sameItems } from '../../../base/equal';
import type { TextNode } from '../../../core/document/node';
import { applyMatrix, IDENTITY_MATRIX, invertMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { layoutAreaText } from './area-text';
import { onTextCachesReset, TextEngineHooks } from './hooks';
import { joinMetrics } from './join-metrics';
import { areaFrameBounds } from './layout-bounds';
import type { TextLayout, TextWraps, TypeMetrics } from './layout-types';
import { listMarkerMetrics } from './list-markers';
import { measureParagraphs } from './measured-text';
import { areaMappings, finishLayout, pointMappings } from './new-layout';
import { layoutPathText, pathMeasure } from './path-text';
import { layoutPointText } from './point-text';
import { DEFAULT_TYPE_METRICS } from './settings';
import { layoutThread, type ThreadFlow } from './thread-text';

/**
 * Returns the layout of a text node. Drawing, bounding boxes, hit tests, editing, and export all use this
 * function. The result is cached while the node is unchanged. Missing fonts or patterns never cause an error.
 */
export function layoutText(node: TextNode): TextLayout {
  const thread = threadOf(node);
  if (thread) {
    const index = frameIndex(thread.frames, node);
    if (index >= 0) return thread.layoutOf(index);
  }
  const wraps = node.kind === 'area' && !node.vertical ? (TextEngineHooks.wraps?.(node) ?? null) : null;
  const tm = TextEngineHooks.typeMetrics?.(node) ?? DEFAULT_TYPE_METRICS;
  const known = layouts.get(node);
  if (known && known.chars.tm === tm && sameItems(known.wrapDeps, wraps?.deps ?? null)) return known;
  const layout = computeTextLayout(node, wraps, tm);
  layouts.set(node, layout);
  return layout;
}

/**
 * Returns the bounding box of a text in its own coordinates. For an area text this is its frame, so no layout
 * is needed.
 */
export function textBounds(node: TextNode): Rect {
  return node.kind === 'area' ? areaFrameBounds(node) : layoutText(node).bounds;
}

/** Lays out a single node without using the cache. */
function computeTextLayout(node: TextNode, wraps: TextWraps | null, tm: TypeMetrics): TextLayout {
  const { text } = node;
  const vertical = !!node.vertical;
  const paragraphs = measureParagraphs(node, tm);
  const chars = joinMetrics(paragraphs, text, vertical, tm);
  const common = { vertical, text, chars, inset: 0, node, source: node, wrapDeps: wraps?.deps ?? null };
  if (node.kind === 'path' && node.pathAnchors?.length) {
    const path = pathMeasure(node);
    const { line, overflow, visibleEnd } = layoutPathText(node, chars, path);
    const toLocal = (u: number, v: number) => {
      const { x, y, tx, ty } = path.at(u);
      return { x: x - ty * v, y: y + tx * v };
    };
    const fromLocal = (x: number, y: number) => {
      const place = path.project(x, y);
      // On a closed path, text can continue beyond the path's start.
      const isAhead = path.closed && place.u < Math.min(line.xs[0], path.length);
      return isAhead ? { ...place, u: place.u + path.length } : place;
    };
    const mappings = { toLocal, fromLocal };
    return finishLayout({ ...common, ...mappings, kind: 'path', path, lines: [line], overflow, visibleEnd });
  }
  const markers = listMarkerMetrics(node, text);
  if (node.kind === 'area') {
    const story = { source: node, paragraphs, vertical, frames: [node], wraps: [wraps], markers };
    return finishLayout({
      ...common,
      ...areaMappings(node, vertical),
      kind: 'area',
      ...layoutAreaText(story),
    });
  }
  const lines = layoutPointText(node, paragraphs, vertical ? 0 : node.x, markers);
  if (!vertical) for (const line of lines) line.y += node.y;
  return finishLayout({
    ...common,
    ...pointMappings(node, vertical),
    kind: 'point',
    lines,
    overflow: false,
    visibleEnd: text.length,
  });
}

/**
 * Returns the layout for editing text. For a frame of a thread, it contains the lines of all frames in the
 * coordinates of the first one.
 */
export function storyEditLayout(node: TextNode): TextLayout {
  const thread = threadOf(node);
  if (!thread || frameIndex(thread.frames, node) < 0) return layoutText(node);
  if (thread.edit) return thread.edit;
  const { frames } = thread;
  const flow = thread.whole();
  const frameLayouts = frames.map((_, index) => thread.layoutOf(index));
  const toHead = invertMatrix(frames[0].transform ?? IDENTITY_MATRIX);
  const lines = frameLayouts.flatMap((layout, frame) => {
    const into = multiplyMatrix(toHead, frames[frame].transform ?? IDENTITY_MATRIX);
    const back = invertMatrix(into);
    const toLocal = (u: number, v: number) => {
      const p = layout.toLocal(u, v);
      return applyMatrix(into, p.x, p.y);
    };
    const fromLocal = (x: number, y: number) => {
      const p = applyMatrix(back, x, y);
      return layout.fromLocal(p.x, p.y);
    };
    return layout.lines.map(line => ({ ...line, frame, toLocal, fromLocal }));
  });
  thread.edit = {
    ...frameLayouts[0],
    chars: thread.chars(),
    lines,
    overflow: flow.overflow,
    visibleEnd: flow.visibleEnd,
    composite: true,
    frameLayouts,
    frames: [...frames],
  };
  return thread.edit;
}

/** Returns the shared layout of a threaded area frame, or null if it isn't threaded. */
function threadOf(node: TextNode): ThreadFlow | null {
  if (node.kind !== 'area' || !(node.threadNext || node.threadPrev)) return null;
  const frames = TextEngineHooks.story?.(node);
  return frames && frames.length > 1 ? layoutThread(frames) : null;
}

function frameIndex(frames: readonly TextNode[], node: TextNode): number {
  const index = frames.indexOf(node);
  return index >= 0 ? index : frames.findIndex(frame => frame.id === node.id);
}

let layouts = new WeakMap<TextNode, TextLayout>();
onTextCachesReset(() => {
  layouts = new WeakMap();
});
