import { expect, test } from 'vitest';
import { drawing } from '../../../../test/fixtures/drawing';
import { createPath } from '../../../core/document/create-node';
import type { StyleFields } from '../../../core/document/node';
import { makeAnchor } from '../../../core/geometry/curves';
import { ellipseAnchors } from '../../../core/geometry/shapes';
import type { Anchor } from '../../../core/geometry/types';
import { parseDxf } from '../read/parse-dxf';
import { dxfNumber } from '../read/records';
import { isDrawnOtherwise } from './wide-lines';
import { writeDxf } from './write-dxf';

test('wide lines are areas where other programs would draw them otherwise', () => {
  const corner = (x: number) => [makeAnchor(0, 0), makeAnchor(90, 0), makeAnchor(x, 20)];
  const look = (anchors: Anchor[], pen: Partial<StyleFields>) =>
    isDrawnOtherwise({ strokeWidth: 10, ...pen }, [{ anchors, closed: anchors.length > 3 }]);
  const round = { strokeCap: 'round' } as const;
  const oval = ellipseAnchors(0, 0, 30, 2);
  expect([look(corner(90), {}), look(corner(0), {}), look(oval, round)]).toEqual([false, false, false]);
  expect([
    look(corner(90), round),
    look(corner(90), { strokeJoin: 'round' }),
    look(corner(0), { miterLimit: 4 }),
    look(oval, { dash: [9, 9] }),
    look(oval, { ...round, strokeWidth: 5, dash: [9, 9] }),
    look(oval, { strokeWidth: 2, strokeAlign: 'inside' }),
  ]).toEqual([true, true, true, true, true, true]);
});

test('lines of files without areas have no tips that the canvas cuts, and stay as wide as they are', async () => {
  const needle = [makeAnchor(0, 0), makeAnchor(90, 0), makeAnchor(0, 40)];
  const rect = { x: 0, y: 0, w: 99, h: 99 };
  const cornersOf = async (pen: Partial<StyleFields>) => {
    const stroke = { type: 'solid', color: '#ff0000' } as const;
    const line = createPath(needle, false, { fill: null, stroke, strokeWidth: 20, ...pen });
    const { text } = await writeDxf(drawing(line), { rect, unit: 'pt', fills: false });
    const [entity] = parseDxf(text).entities;
    return [dxfNumber(entity, 43), dxfNumber(entity, 90)];
  };
  expect(await cornersOf({})).toEqual([20, 3]);
  expect(await cornersOf({ strokeJoin: 'round' })).toEqual([20, 6]);
  expect(await cornersOf({ miterLimit: 2 })).toEqual([20, 6]);
});
