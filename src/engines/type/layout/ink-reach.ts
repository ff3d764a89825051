import type { TextNode } from '../../../core/document/node';
import { meterOf } from './font-meter';
import { TextEngineHooks } from './hooks';
import { styledRanges } from './styled-ranges';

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
