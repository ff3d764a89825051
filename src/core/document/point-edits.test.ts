import { expect, it } from 'vitest';
import { applyPointEdits, diffPoints } from './point-edits';

it('leads from any list of painted points to any other', () => {
  const [red, blue] = [{ fill: 'red' }, { fill: 'blue', strokeWidth: 2 }];
  const lists = [
    [],
    [
      {
        ...red,
        pts: [
          [1, 1],
          [2, 2],
          [3, 3],
        ],
      },
    ],
    [
      {
        ...red,
        pts: [
          [2, 2],
          [3, 3],
        ],
      },
      { ...blue, pts: [[1, 1]] },
    ],
    [
      { ...red, pts: [[3, 3]] },
      { ...blue, pts: [[1, 1]] },
      { ...blue, pts: [[2, 2]] },
    ],
    [
      {
        ...red,
        pts: [
          [3, 3],
          [1, 1],
        ],
      },
      {
        ...blue,
        pts: [
          [1, 1],
          [4, 4],
        ],
      },
    ],
  ];
  for (const old of lists)
    for (const now of lists) expect(applyPointEdits(old, diffPoints(old, now)!)).toEqual(now);
  expect(diffPoints(lists[1], [{ ...red, pts: [[7, 7]] }])).toBeNull();
  expect(diffPoints([{ id: 'a', pts: [] }], lists[1])).toBeNull();
});
