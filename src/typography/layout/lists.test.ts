/*
 * Checks that converting list markers to text keeps run styles, tab stops and the numbering of
 * later paragraphs, and that the words don't move in the laid-out lines.
 */
import { expect, test } from 'vitest';
import { createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import { layoutText } from '../../engines/type/layout/layout';
import { listMarkers } from '../../engines/type/layout/list-markers';
import { paraAttrsAt } from '../../engines/type/layout/paragraphs';
import { listToText } from './lists';

/**
 * Starting at 27 in format A gives the two-letter marker AA. The tab at 60.001 is within the 0.01
 * tolerance of the text start at 60, so it must be replaced, not kept beside the new one.
 */
const numbered = (text: string, indentLeft = 60) =>
  createText(text, 0, 0, {
    para: {
      ...TEXT_PARA_DEFAULTS,
      indentLeft,
      indentFirst: -indentLeft,
      list: { kind: 'number', format: 'A', suffix: ')', start: 27 },
      tabs: [{ pos: 60.001, align: 'right' }, { pos: 90 }],
    },
  });

test('markers become text with a tab stop where the text begins', () => {
  // Each marker with its tab has four characters and joins the run at its paragraph's start: 4, 3
  // and 5 become 8, 7 and 9.
  const node = { ...numbered('Oat\nRye\nTeff'), runs: [{ len: 4 }, { len: 3, fontSize: 20 }, { len: 5 }] };
  const all = { ...node, ...listToText(node, 0, 9) };
  expect(all.text).toBe('AA)\tOat\nAB)\tRye\nAC)\tTeff');
  expect(all.runs).toEqual([{ len: 8 }, { len: 7, fontSize: 20 }, { len: 9 }]);
  expect([0, 1, 2].map(i => paraAttrsAt(all, i)).map(({ list, tabs }) => ({ list, tabs }))).toEqual(
    Array(3).fill({ list: null, tabs: [{ pos: 60, align: 'left' }, { pos: 90 }] }),
  );

  // The last paragraph must get a start of 29, or it would count from 27 again.
  const second = { ...node, ...listToText(node, 1, 1) };
  expect(second.text).toBe('Oat\nAB)\tRye\nTeff');
  expect([0, 1, 2].map(i => paraAttrsAt(second, i).list?.kind)).toEqual(['number', undefined, 'number']);
  expect(listMarkers(second, second.text)).toEqual(['AA)', null, 'AC)']);
});

test('text stays where it is behind a marker that is wider than the indent', () => {
  const node = createText('Oat\nRye', 0, 0, {
    para: { ...TEXT_PARA_DEFAULTS, indentFirst: 12, list: { kind: 'number' } },
  });
  // Each word has three letters.
  const starts = (text: TextNode) =>
    layoutText(text).lines.map(({ xs, start, contentEnd }) => xs[contentEnd - start - 3]);
  // Counting three characters back from the line's end finds the word's first letter, whether or
  // not marker text precedes it.
  expect(starts({ ...node, ...listToText(node, 0, 9) })).toEqual(starts(node));
});
