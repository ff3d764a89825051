import type { TextNode } from '../../../core/document/node';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import { layoutText } from './layout';
import { placedGlyphs } from './placed-glyphs';
import { styledRanges } from './styled-ranges';

/** Returns the box around the drawn letters of a text in its own coordinates, or null if there are none. */
export function letterBox(node: TextNode): Rect | null {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { ch, style, size, m } of placedGlyphs(layoutText(node))) {
    const ink = meterOf(style).inkBox(ch);
    if (!ink?.w || !ink.h) continue;
    const em = size / 100;
    for (const x of [ink.x, ink.x + ink.w])
      for (const y of [ink.y, ink.y + ink.h]) {
        const corner = applyMatrix(m, x * em, y * em);
        [left, right] = [Math.min(left, corner.x), Math.max(right, corner.x)];
        [top, bottom] = [Math.min(top, corner.y), Math.max(bottom, corner.y)];
      }
  }
  return left < right ? { x: left, y: top, w: right - left, h: bottom - top } : null;
}

/**
 * Returns how far a text may be drawn outside its bounding box, in its own coordinates. This happens with
 * swashes, accents, rotated letters, and strokes. Includes an extra em for contextual forms, which aren't
 * measured.
 */
export function textInkReach(node: TextNode): number {
  const isThreaded = node.kind === 'area' && (node.threadPrev || node.threadNext);
  const source = (isThreaded && TextEngineHooks.story?.(node)?.[0]) || node;
  const sharp = (node.strokeJoin ?? 'miter') === 'miter' ? (node.miterLimit ?? 10) : 1;
  let reach = 0;
  for (const style of new Set(styledRanges(source).map(range => range.style))) {
    const { horizontalScale = 100, verticalScale = 100, baselineShift = 0, fontSize } = style;
    const em = (fontSize * Math.max(100, horizontalScale, verticalScale)) / 100;
    const line = style.stroke && style.strokeWidth > 0 ? (style.strokeWidth / 2) * sharp : 0;
    reach = Math.max(reach, em * (1 + meterOf(style).overhang() / 100) + Math.abs(baselineShift) + line);
  }
  return reach;
}
