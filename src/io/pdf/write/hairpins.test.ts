import { expect, test } from 'vitest';
import { rectPath } from '../../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../../test/fixtures/geometry-engine';
import { makeAnchor } from '../../../core/geometry/curves';
import { changedCopy } from '../../baked-document';
import { withoutSpikes } from './hairpins';

test('what effects have bent is stroked by its area where curves turn back', () => {
  loadEngineFromDisk();
  const stroke = { type: 'solid', color: '#000000' } as const;
  const drawn = rectPath('a', 0, 0, 9, 9, { stroke, strokeWidth: 6 });
  const bent = changedCopy(drawn, {});
  const shapeTo = (y: number) => {
    const [from, to] = [makeAnchor(0, 0), makeAnchor(0, y, 30, y / 2)];
    return {
      subpaths: [{ anchors: [{ ...from, ox: 30, oy: y / 2 }, to], closed: false }],
      fill: null,
      stroke,
    };
  };
  const { line, arrowheads = [] } = withoutSpikes(bent, shapeTo(2));
  expect(line).toEqual([]);
  const reach = Math.max(...arrowheads.flatMap(({ anchors }) => anchors.map(({ x }) => x)));
  expect(reach).toBeCloseTo(22.5 + 3, 0);
  // So is what was made of an object, such as its second stroke.
  expect(withoutSpikes({ ...drawn, source: 'b' }, shapeTo(2)).line).toEqual([]);
  for (const [node, y] of [[bent, 60] as const, [drawn, 2] as const]) {
    const shape = shapeTo(y);
    expect(withoutSpikes(node, shape)).toBe(shape);
  }
});
