import { expect, test } from 'vitest';
import type { StyleFields } from '../../../core/document/node';
import { makeAnchor } from '../../../core/geometry/curves';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import type { Anchor } from '../../../core/geometry/types';
import { isNoPolyline } from './wide-lines';

test('wide lines are areas where a polyline would end or turn otherwise', () => {
  const corner = (x: number) => [makeAnchor(0, 0), makeAnchor(90, 0), makeAnchor(x, 20)];
  const look = (anchors: Anchor[], pen: Partial<StyleFields>) =>
    isNoPolyline({ strokeWidth: 10, ...pen }, [{ anchors, closed: anchors.length > 3 }]);
  const round = { strokeCap: 'round' } as const;
  const oval = ellipseAnchors(0, 0, 30, 2);
  expect([look(corner(90), {}), look(corner(0), {}), look(oval, round)]).toEqual([false, false, false]);
  expect([
    look(corner(90), round),
    look(corner(90), { strokeJoin: 'round' }),
    look(corner(0), { miterLimit: 4 }),
    look(oval, { ...round, dash: [9, 9] }),
  ]).toEqual([true, true, true, true]);
  expect(look(corner(90), { ...round, strokeWidth: 5 })).toBe(false);
});
