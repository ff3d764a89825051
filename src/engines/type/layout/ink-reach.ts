import type { TextNode } from '../../../core/document/node';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import { layoutText } from './layout';
import { placedGlyphs } from './placed-glyphs';
import { styledRanges } from './styled-ranges';

/** The box around the letters of a text as they are drawn, in its own space; null for one without any. */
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
 * How far a text may paint beyond the box of its layout, in its own space. Swashes, accents, turned letters and strokes
 * leave that box; an em more than the letters of the face need holds the forms that letters only take in words.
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
