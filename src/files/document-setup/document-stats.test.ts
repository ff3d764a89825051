/*
 * Builds one drawing with known contents and compares its statistics with totals worked out by
 * hand, first for the whole document and then for two of its nodes.
 */
import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup, createImage, createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { documentStats } from './document-stats';

it('counts what a document, or a part of it, consists of', () => {
  const red = { type: 'solid' as const, color: '#FF0000', swatchId: 's' };
  const text = createText('Hello', 0, 0);
  const doc = drawing(
    [
      createGroup([], { id: 'clip', clip: true }),
      rectPath('a', 0, 0, 9, 9, { fill: red }),
      rectPath('b', 0, 0, 9, 9),
    ],
    [createGroup([], { id: 'group', hidden: true }), createImage('pic', 9, 9)],
    {
      ...text,
      char: { ...text.char, fontFamily: 'Lato', fontWeight: 700, fontStyle: 'italic' },
      runs: [{ len: 2, fontFamily: 'Lora' }, { len: 3 }],
    } as TextNode,
    rectPath('c', 0, 0, 9, 9, { locked: true, effects: [{ type: 'twist' }, { type: 'blur', hidden: true }] }),
  );
  // Each string has 5 + 2995 = 3000 characters, which count as 2250 bytes, so the two make 4500.
  // `unused` counts although no node shows it.
  for (const id of ['pic', 'unused']) doc.assets.set(id, { data: `data:${'x'.repeat(2995)}` });
  doc.assets.set('linked', { data: 'https://example.org/a.png' });
  const all = documentStats(doc);
  // `effects` counts objects, not effects: `c` has a visible and a hidden one and adds 1.
  expect(all.counts).toMatchObject({
    layer: 1,
    path: 3,
    group: 1,
    clip: 1,
    text: 1,
    pointText: 1,
    areaText: 0,
    image: 1,
    hidden: 1,
    locked: 1,
    effects: 1,
    live: 0,
  });
  expect([all.anchors, all.fonts, all.images, all.imageBytes]).toEqual([
    12,
    ['Lato 700 Italic', 'Lora 700 Italic'],
    2,
    4500,
  ]);
  expect([all.colors.has('#ff0000'), [...all.swatchRefs]]).toEqual([true, ['s']]);

  // With ids given, only assets used by the visited nodes count: `pic` is found inside `group`,
  // and `unused` drops out.
  const part = documentStats(doc, ['group', 'a']);
  expect([part.counts.path, part.counts.group, part.images, part.fonts]).toEqual([1, 1, 1, []]);
});
