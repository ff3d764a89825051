import type { TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix } from '../../core/geometry/matrix';
import { caretGeometry } from '../../engines/type/layout/caret';
import { LINE_BREAK, SOFT_HYPHEN } from '../../engines/type/layout/characters';
import { layoutText } from '../../engines/type/layout/layout';
import type { TextLine } from '../../engines/type/layout/layout-types';

const COLOR = '#4f80ff';

/**
 * Marks spaces, tabs, line breaks, and paragraph ends, in the coordinates of the text. Only works for
 * horizontal lines.
 */
export function drawHiddenCharacters(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  node: TextNode,
): void {
  const layout = layoutText(node);
  if (layout.vertical || layout.kind === 'path') return;
  context.save();
  context.transform(...multiplyMatrix(view.matrix, node.transform));
  context.fillStyle = COLOR;
  context.textBaseline = 'alphabetic';
  for (const line of layout.lines) {
    const size = Math.max(4, 0.8 * line.asc);
    context.font = `${size}px Inter, system-ui, sans-serif`;
    context.textAlign = 'left';
    for (let i = line.start; i < line.end; i++) markCharacter(context, layout.text[i], line, i, size);
    const sign = layout.text[line.end] === '\n' ? '¶' : line.end === layout.text.length ? '#' : '';
    const { u } = caretGeometry(layout, line.end, true);
    context.textAlign = line.rtl ? 'right' : 'left';
    context.fillText(sign, u + (line.rtl ? -1 : 1), line.y);
  }
  context.restore();
}

function markCharacter(
  context: CanvasRenderingContext2D,
  character: string,
  { xs, lefts = xs, start, y }: TextLine,
  i: number,
  size: number,
): void {
  const x = lefts[i - start];
  const middle = x + (xs[i + 1 - start] - xs[i - start]) / 2;
  if (character === ' ') context.fillRect(middle - 0.06 * size, y - 0.3 * size, 0.12 * size, 0.12 * size);
  else if (character === '\t') context.fillText('»', x + 1, y);
  else if (character === LINE_BREAK) context.fillText('¬', x + 1, y);
  else if (character === SOFT_HYPHEN) context.fillText('-', x - 0.15 * size, y - 0.1 * size);
  else if (character === '\u00a0') context.fillText('˚', middle - 0.15 * size, y);
}
