/*
 * Turns a text node into a TextLayout: its paragraphs are measured and joined into one record of
 * metrics, set into lines along a path or from a point, and completed by finishLayout. Results are
 * kept by node object until the text caches are reset, so a changed text shows only when the node
 * is a new object. Each layout carries its own pair of mappings between line space and the node's
 * space, and whoever reads line positions has to go through them.
 */
import type { TextNode } from '../../core/document/node';
import { onTextCachesReset, TextEngineHooks } from './hooks';
import { textLayoutBounds } from './layout-bounds';
import { listMarkerMetrics } from './list-markers';
import { defaultLineMetrics } from './measure-text';
import { joinMetrics, measureParagraphs } from './measured-text';
import { layoutPathText, pathMeasure } from './path-text';
import { layoutPointText } from './point-text';
import { DEFAULT_TYPE_METRICS } from './settings';
import { styledRanges } from './styled-ranges';
import type { LineToNode, NodeToLine, TextLayout, TextWraps, TypeMetrics } from './text-types';

/** How a text node is set. An unchanged node costs one look-up. */
export function layoutText(node: TextNode): TextLayout {
  const tm = TextEngineHooks.typeMetrics?.(node) ?? DEFAULT_TYPE_METRICS;
  const known = layouts.get(node);
  // Metrics records are compared by identity, so an equal but newly made record counts as a change
  // and the node is set again.
  if (known && known.chars.tm === tm) return known;
  const layout = computeTextLayout(node, null, tm);
  layouts.set(node, layout);
  return layout;
}

/** Sets one node that is no part of a thread, without looking for an earlier result. */
export function computeTextLayout(
  node: TextNode,
  wraps: TextWraps | null = null,
  tm: TypeMetrics = DEFAULT_TYPE_METRICS,
): TextLayout {
  const text = node.text ?? '';
  const vertical = !!node.vertical;
  const paragraphs = measureParagraphs(node, text, vertical, tm);
  // With a single paragraph, chars is the very record that the paragraph cache holds, so writing
  // to it would alter other layouts too.
  const layout: TextLayout = {
    kind: node.kind === 'path' && node.pathAnchors?.length ? 'path' : node.kind === 'area' ? 'area' : 'point',
    vertical,
    text,
    lines: [],
    chars: joinMetrics(paragraphs, text, vertical, tm),
    overflow: false,
    visibleEnd: text.length,
    ascent: 0,
    descent: 0,
    leading: 0,
    toLocal: unchangedToNode,
    fromLocal: unchangedToLine,
    inset: 0,
    node,
    source: node,
    bounds: { x: 0, y: 0, w: 0, h: 0 },
    wrapDeps: wraps?.deps ?? null,
  };
  if (layout.kind === 'path') {
    const path = pathMeasure(node);
    const { line, overflow, visibleEnd } = layoutPathText(node, layout.chars, path);
    Object.assign(layout, { path, lines: [line], overflow, visibleEnd });
    layout.toLocal = (u, v) => {
      // The offset v goes along the tangent turned a quarter: where the tangent is (1, 0), v = 3
      // adds 3 to y and leaves x alone.
      const { x, y, tx, ty } = path.at(u);
      return { x: x - ty * v, y: y + tx * v };
    };
    layout.fromLocal = (x, y) => path.project(x, y);
  } else {
    const markers = listMarkerMetrics(node, text);
    // Columns start at 0 because their mapping adds the node's position. Horizontal lines take
    // node.x here and node.y below, which lets them keep the unchanged mapping.
    layout.lines = layoutPointText(node, paragraphs, vertical ? 0 : node.x, markers);
    if (vertical) {
      // u runs down the column and v to the left: for a node at (100, 20), u = 5 and v = 12 give
      // (88, 25), and fromLocal turns that back into 5 and 12.
      layout.toLocal = (u, v) => ({ x: node.x - v, y: node.y + u });
      layout.fromLocal = (x, y) => ({ u: y - node.y, v: node.x - x });
    } else for (const line of layout.lines) line.y += node.y;
  }
  return finishLayout(layout);
}

/** Fills in what follows from the lines. */
export function finishLayout(layout: TextLayout): TextLayout {
  const { asc, desc, lead } = layout.lines[0] ?? defaultLineMetrics(layout.source);
  layout.ascent = asc;
  layout.descent = desc;
  layout.leading = lead;
  // Bounds come last, so that the layout handed over already has its lines, mappings and heights.
  layout.bounds = textLayoutBounds(layout);
  return layout;
}

/** Whether drawing strings line by line and style by style shows the layout as it is. */
export function isSimpleTextLayout(layout: TextLayout): boolean {
  const { chars } = layout;
  if (layout.kind === 'path' || layout.vertical || chars.shaped || chars.perGlyph) return false;
  return !layout.lines.some(line => line.spread) && !styledRanges(layout.source).some(r => r.style.rotation);
}

let layouts = new WeakMap<TextNode, TextLayout>();
onTextCachesReset(() => {
  // A WeakMap can't be emptied, so a reset puts a new one in its place.
  layouts = new WeakMap();
});

export const unchangedToNode: LineToNode = (u, v) => ({ x: u, y: v });
export const unchangedToLine: NodeToLine = (x, y) => ({ u: x, v: y });
