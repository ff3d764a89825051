import { describe, expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import type { TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { CharAttrs, ParaAttrs } from '../../../core/document/text-types';
import { layoutText } from './layout';

/** Point text at (100, 50) in 10-point type: every built-in width is a round number. */
function text(
  content: string,
  char: Partial<CharAttrs> = {},
  para: Partial<ParaAttrs> = {},
  extra: Partial<TextNode> = {},
) {
  return createText(content, 100, 50, {
    char: { ...CHAR_DEFAULTS, fontSize: 10, ...char },
    para: { ...PARA_DEFAULTS, ...para },
    ...extra,
  });
}

describe('point text', () => {
  it('starts at, ends at or is centered on its anchor', () => {
    const starts = (['left', 'center', 'right'] as const).map(
      align => layoutText(text('Hi', {}, { align })).lines[0].x,
    );
    expect(starts).toEqual([100, 100 - 4.7, 100 - 9.4].map(x => expect.closeTo(x, 9)));
  });

  it('an empty text is a caret high and has no width', () => {
    const layout = layoutText(text(''));
    expect(layout.lines).toHaveLength(1);
    expect(layout.bounds).toEqual({ x: 100, y: 42, w: 0, h: 10 });
  });

  it('breaks at line feeds and forced breaks, with the space around paragraphs', () => {
    const layout = layoutText(text('ab\u2028cd\ne\n', {}, { spaceBefore: 10, spaceAfter: 3 }));
    expect(layout.lines.map(l => [l.start, l.end, l.contentEnd])).toEqual([
      [0, 3, 2],
      [3, 5, 5],
      [6, 7, 7],
      [8, 8, 8],
    ]);
    expect(layout.lines.map(l => l.y)).toEqual([50, 62, 87, 112]);
  });

  it('automatic leading is that of the paragraph, in vertical text as well', () => {
    const para = { justification: { autoLeading: 200 } };
    const distances = [false, true].map(vertical => {
      const [first, second] = layoutText(text('a\nb', {}, para, { vertical })).lines;
      return second.y - first.y;
    });
    expect(distances).toEqual([20, 20]);
  });

  it('vertical lines follow each other to the left', () => {
    const layout = layoutText(text('日本\n語', {}, {}, { vertical: true }));
    expect(layout.toLocal(0, layout.lines[1].y)).toEqual({ x: 88, y: 50 });
    expect([...layout.lines[0].xs]).toEqual([0, 10, 20]);
  });
});
