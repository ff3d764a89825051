import { expect, it } from 'vitest';
import { createPath } from '../../core/document/create-node';
import { lineAnchors, roundedRectAnchors } from '../../core/geometry/shapes';
import { cutStroke } from './cut-stroke';

const piece = (x0: number, x1: number) => ({ anchors: lineAnchors(x0, 0, x1, 0), closed: false });

it('a piece of a stroke is as wide, and was pressed as hard, as where it was cut out', () => {
  const path = createPath(
    lineAnchors(0, 0, 100, 0),
    false,
    {},
    {
      brush: {
        id: 'pen',
        seed: 3,
        velocity: [
          [0, 1],
          [1, 0],
        ],
      },
      brushPressure: [
        [0, 0],
        [0.5, 0.5],
        [1, 1],
      ],
      widthProfile: [
        { t: 0, l: 1, r: 0 },
        { t: 1, l: 0, r: 0 },
      ],
    },
  );
  const { brush, brushPressure, widthProfile } = cutStroke(path, piece(40, 80));
  expect(brush).toMatchObject({ id: 'pen', seed: 3 });
  for (const [samples, expected] of [
    [brush!.velocity!, [0, 0.6, 1, 0.2]],
    [brushPressure!, [0, 0.4, 0.25, 0.5, 1, 0.8]],
    [widthProfile!.map(({ t, l }) => [t, l]), [0, 0.6, 1, 0.2]],
  ] as const)
    samples.flat().forEach((value, i) => {
      expect(value).toBeCloseTo(expected[i], 3);
    });
  // Lines that don't follow the path aren't pieces of it.
  expect(cutStroke(path, piece(80, 40))).toEqual({});
  expect(cutStroke(createPath(lineAnchors(0, 0, 9, 0), false), piece(0, 4))).toEqual({});
});

it('a cut leaves arrowheads at the ends that the path had, whichever way the piece runs', () => {
  const arrowEnd = { shape: 'arrow', scale: 100, align: 'end' } as const;
  const path = createPath(lineAnchors(0, 0, 100, 0), false, {}, { arrowEnd });
  expect(cutStroke(path, piece(0, 40))).toEqual({ arrowStart: null, arrowEnd: null });
  expect(cutStroke(path, piece(40, 100))).toEqual({ arrowStart: null, arrowEnd });
  expect(cutStroke(path, piece(100, 40))).toEqual({ arrowStart: arrowEnd, arrowEnd: null });
});

it('a closed path that is cut open keeps its widths where they were', () => {
  const widthProfile = [0, 0.5, 1].map(t => ({ t, l: t === 0.5 ? 3 : 1, r: 1 }));
  const square = roundedRectAnchors(0, 0, 10, 10);
  const path = createPath(square, true, {}, { widthProfile });
  // Opened at the middle corner, which becomes both ends.
  const opened = [...square.slice(2), ...square.slice(0, 2), square[2]];
  const cut = cutStroke(path, { anchors: opened, closed: false }).widthProfile!;
  expect(cut[0]).toEqual({ t: 0, l: 3, r: 1 });
  expect(cut.at(-1)).toEqual({ t: 1, l: 3, r: 1 });
  expect(cut.find(({ t }) => Math.abs(t - 0.5) < 1e-6)).toMatchObject({ l: 1 });
});
