import type { TextNode } from '../../../core/document/node';
import { LINE_BREAK } from './characters';
import { composeLine } from './compose-line';
import type { TextLine } from './layout-types';
import type { ListMarker } from './list-markers';
import { type MeasuredParagraph, paragraphLineMetrics } from './measured-text';

/**
 * Lays out point text, whose lines only end at paragraphs and forced line breaks. Depending on the alignment,
 * lines start at, end at, or are centered on `anchor`. The first baseline is at 0.
 */
export function layoutPointText(
  node: TextNode,
  paragraphs: readonly MeasuredParagraph[],
  anchor: number,
  markers: (ListMarker | null)[] | null,
): TextLine[] {
  const lines: TextLine[] = [];
  let baseline = 0;
  for (const paragraph of paragraphs) {
    const { index, attrs, chars } = paragraph;
    const length = paragraph.end - paragraph.start;
    let start = 0;
    let first = true;
    do {
      const forced = chars.text.indexOf(LINE_BREAK, start);
      const end = forced < 0 ? length : forced + 1;
      const metrics = paragraphLineMetrics(node, paragraphs, index, start, end);
      if (lines.length) {
        baseline += metrics.lead;
        if (first) baseline += paragraphs[index - 1].attrs.spaceAfter + attrs.spaceBefore;
      }
      const line = composeLine(chars, attrs, {
        start,
        end,
        first,
        last: end === length,
        x0: anchor,
        x1: anchor,
        point: true,
        cellLeft: anchor,
        marker: markers?.[index] ?? null,
        hyphen: false,
        metrics,
      });
      line.y = baseline;
      lines.push(moveIntoText(line, paragraph));
      start = end;
      first = false;
    } while (start < length);
  }
  return lines;
}

/** Changes the offsets of a line from relative to its paragraph to relative to the text. */
export function moveIntoText(line: TextLine, paragraph: MeasuredParagraph): TextLine {
  line.start += paragraph.start;
  line.end += paragraph.start;
  line.contentEnd += paragraph.start;
  line.stretched += paragraph.start;
  line.para = paragraph.index;
  return line;
}
