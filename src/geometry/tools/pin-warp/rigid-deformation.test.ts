import { expect, test } from 'vitest';
import { invertDeformation, type Pin, pinConstraints, rigidMlsDeformation } from './rigid-deformation';

const pin = (x: number, y: number, dx = 0, dy = 0, angle = 0): Pin => ({
  p: { x, y },
  q: { x: x + dx, y: y + dy },
  angle,
});
const deformed = (...pins: Pin[]) => rigidMlsDeformation(pinConstraints(pins, 10));
const near = (x: number, y: number) => ({ x: expect.closeTo(x, 4), y: expect.closeTo(y, 4) });

test('pins take the sheet along, which keeps its size and turns with them', () => {
  expect(deformed()(3, 4)).toEqual({ x: 3, y: 4 });
  expect(deformed(pin(0, 0, 5, 6))(100, 200)).toEqual({ x: 105, y: 206 });
  const bent = deformed(pin(0, 0), pin(50, 0, 0, 20), pin(100, 0));
  expect([bent(0, 0), bent(50, 0)]).toEqual([near(0, 0), near(50, 20)]);
  // A quarter turn of the one pin turns all around it.
  expect(deformed(pin(50, 50, 0, 0, Math.PI / 2))(60, 50)).toEqual(near(50, 60));
  expect(deformed(pin(0, 0), pin(100, 0, -100, 100))(50, 0)).toEqual(near(0, 50));
});

test('every place of the bent sheet is found again', () => {
  const bent = deformed(pin(0, 0), pin(50, 0, 5, 20), pin(100, 0, 0, 0, 0.3));
  const { x, y } = invertDeformation(bent, 40, 25);
  expect(bent(x, y)).toEqual(near(40, 25));
});
