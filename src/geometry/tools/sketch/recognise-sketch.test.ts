/*
 * Checks which strokes become a line, rectangle, ellipse, polygon, plain triangle or scribble, and
 * which give nothing. Cornered strokes are lists of places turned about (200, 200) and passed
 * through a seeded hand-drawing fixture, while ovals are computed point by point. The table
 * compares just the listed fields and allows a tolerance for measured sizes.
 */
import { expect, test } from 'vitest';
import { along, drawnByHand } from '../../../../test/fixtures/hand-drawn';
import { applyMatrix, rotateMatrix } from '../../../core/geometry/matrix';
import type { Point } from '../../../core/geometry/types';
import { recogniseSketch } from './recognise-sketch';

type Place = [number, number];

const through = (places: Place[], degrees = 0): Point[] => {
  const turn = rotateMatrix(degrees, 200, 200);
  const turned = places.map(([x, y]) => {
    const at = applyMatrix(turn, x, y);
    return [at.x, at.y] as Place;
  });
  return drawnByHand(along(...turned), { seed: 3 });
};
/**
 * The stroke ends at (200, 202), 2 units short of its start, so the outline is nearly but not
 * exactly closed.
 */
const box = (w: number, h: number): Place[] => [
  [200, 200],
  [200 + w, 200],
  [200 + w, 200 + h],
  [200, 200 + h],
  [200, 202],
];
const oval = (w: number, h: number, degrees = 0): Point[] => {
  const turn = rotateMatrix(degrees, 200, 200);
  // Dividing by 59 puts the last of the 60 points on the first one, so the oval has no gap.
  return Array.from({ length: 60 }, (_, i) => {
    const angle = (i / 59) * 2 * Math.PI;
    return applyMatrix(turn, 200 + (w / 2) * Math.cos(angle), 200 + (h / 2) * Math.sin(angle));
  });
};
const about = (value: number, by = 4) => expect.toSatisfy((seen: number) => Math.abs(seen - value) <= by);

// Expected sizes include the clean-up. A box of 100 by 95 evens out to 97.5, and a box of 200 by
// 100 drawn at 5° snaps to angle 0 but measures 200·cos 5° + 100·sin 5° ≈ 208 in width.
test.each<[string, Point[], object | null]>([
  [
    'a line near 45°',
    through([
      [0, 0],
      [100, 93],
    ]),
    { kind: 'line', x1: about(0), y2: about(97) },
  ],
  [
    'a line at 30°',
    through([
      [0, 0],
      [173, 100],
    ]),
    { kind: 'line', x2: about(173), y2: about(100) },
  ],
  ['a square', through(box(100, 95)), { kind: 'rect', w: about(97), angle: 0 }],
  [
    'a rectangle that is a little askew',
    through(box(200, 100), 5),
    { kind: 'rect', w: about(208), angle: 0 },
  ],
  ['a turned rectangle', through(box(200, 100), 20), { kind: 'rect', w: about(200), angle: about(20, 2) }],
  ['a circle', oval(100, 95), { kind: 'ellipse', angle: 0, w: about(97) }],
  [
    'a tilted ellipse',
    oval(200, 100, 30),
    { kind: 'ellipse', angle: about(30, 2), w: about(200), h: about(100) },
  ],
  [
    'a steep ellipse',
    oval(200, 100, 60),
    { kind: 'ellipse', angle: about(-30, 2), w: about(100), h: about(200) },
  ],
  ['an upright ellipse', oval(200, 100, 85), { kind: 'ellipse', angle: 0, w: about(100), h: about(200) }],
  [
    'an open hook',
    through([
      [0, 0],
      [100, 0],
      [100, 100],
    ]),
    null,
  ],
])('%s', (_, points, expected) => {
  const sketch = recogniseSketch(points);
  if (expected) expect(sketch).toMatchObject({ type: 'shape', shape: expected });
  else expect(sketch).toBeNull();
});

test('triangles, polygons and scribbles', () => {
  const triangle = recogniseSketch(
    through([
      [100, 0],
      [200, 170],
      [0, 170],
      [99, 2],
    ]),
  );
  expect(triangle).toMatchObject({ type: 'shape', closed: true, anchors: { length: 3 } });
  expect(triangle).not.toHaveProperty('shape', expect.anything());
  // Places at steps of 60°, starting straight above the center. The seventh repeats the first and
  // closes the hexagon.
  const corners = Array.from(
    { length: 7 },
    (_, i): Place => [200 + 100 * Math.sin((i * Math.PI) / 3), 200 - 100 * Math.cos((i * Math.PI) / 3)],
  );
  expect(recogniseSketch(through(corners))).toMatchObject({ shape: { kind: 'polygon', sides: 6, angle: 0 } });
  // Seven strokes of about 100 add up to 700, more than three times the size, and the path
  // reverses by about 169° at each of the six inner places.
  const zigzag = Array.from({ length: 8 }, (_, i): Place => [10 * i, i % 2 ? 100 : 0]);
  expect(recogniseSketch(through(zigzag))).toEqual({ type: 'scribble' });
  expect(
    recogniseSketch([
      { x: 1, y: 1 },
      { x: 1, y: 1 },
    ]),
  ).toBeNull();
});
