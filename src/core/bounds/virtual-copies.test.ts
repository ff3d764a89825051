/*
 * Copies a group twice, the second time from its first copy, and checks positions, parents and
 * sources. The copies live only in the `extra` map, which the virtual document reads together with
 * the real one.
 */
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../document/create-node';
import type { Node } from '../document/node';
import { translateMatrix } from '../geometry/matrix';
import { VirtualDocument } from '../live/virtual-document';
import { geometricBounds } from './node-bounds';
import { transformIntoVirtual, visibleChildrenBounds } from './virtual-copies';

test('copies of copies stand where they were moved to and name the real nodes', () => {
  const doc = drawing([
    createGroup([], { id: 'g' }),
    rectPath('a', 0, 0, 10, 10),
    rectPath('b', 20, 0, 10, 10, { hidden: true }),
  ]);
  const group = doc.get('g')!;
  expect(visibleChildrenBounds(doc, group)).toEqual({ x: 0, y: 0, w: 10, h: 10 });
  // A hidden node and an unknown id both add nothing, and without any bounds the result is null
  // rather than an empty rectangle.
  expect(visibleChildrenBounds(doc, group, ['b', 'gone'])).toBeNull();

  const extra = new Map<string, Node>();
  const view = new VirtualDocument(doc, extra);
  const first = transformIntoVirtual(doc, group, translateMatrix(5, 0), extra);
  // The top copy must be added by hand before the next call, which looks up records through
  // `view`.
  extra.set(first.id, first);
  const second = transformIntoVirtual(view, first, translateMatrix(0, 5), extra, {
    base: 'x',
    patch: { opacity: 0.5 },
  });
  extra.set(second.id, second);
  expect(second).toMatchObject({ source: 'g', opacity: 0.5, id: expect.stringMatching(/^x~/) });
  expect(second.children!.map(id => extra.get(id)!)).toMatchObject([
    { source: 'a', parent: second.id },
    { source: 'b', parent: second.id, hidden: true },
  ]);
  // Both moves add up: (5, 0) and then (0, 5).
  expect(geometricBounds(view, extra.get(second.children![0]))).toEqual({ x: 5, y: 5, w: 10, h: 10 });
});
