/*
 * Measures the script time of dragging a vanishing point while 500 small shapes are attached to
 * the planes of a perspective grid. The document is filled in one transaction, then a simulated
 * hand presses on the right vanishing point, moves it repeatedly and lets go.
 */
import { it } from 'vitest';
import { createPath } from '../src/core/document/create-node';
import { ellipseAnchors, roundedRectAnchors } from '../src/core/geometry/shapes';
import { installPerspective } from '../src/live/perspective/install';
import { defaultPerspectiveGrid } from '../src/live/perspective/perspective-grid';
import { createPerspectiveGroup } from '../src/live/perspective/perspective-group';
import { storeGrid } from '../src/live/perspective/store-grid';
import { solid } from '../test/documents/parts';
import { drawing } from '../test/fixtures/drawing';
import { startHand } from '../test/fixtures/hand';
import { onThisMachine, report } from './measure';
import { scriptTime } from './script-time';

it('perspective', async () => {
  const doc = drawing();
  const grid = defaultPerspectiveGrid('two', { x: 0, y: 0, w: 900, h: 700 });
  doc.transact('Street', () => {
    storeGrid(doc, grid);
    for (let i = 0; i < 500; i++) {
      const plane = (['left', 'right', 'floor'] as const)[i % 3];
      // Shapes on the left plane lie 20 to 460 units left of the origin of the grid, the others as
      // far to its right. Number 1 is on the right plane, at 40 units to the right and 40 up.
      const [x, y] = [
        grid.ox + (plane === 'left' ? -1 : 1) * 20 * (1 + (i % 23)),
        grid.oy - 20 * (1 + (i % 17)),
      ];
      const anchors = i % 2 ? ellipseAnchors(x, y, 16, 16) : roundedRectAnchors(x, y, 16, 16);
      const path = createPath(anchors, true, { fill: solid(i % 5 ? '#1c7ed6' : '#e03131') });
      const group = createPerspectiveGroup(grid, plane, 0, [path.id]);
      // The group already lists the id of the path, and the path gets the group as its parent
      // here, so the link holds in both directions.
      doc.insert(group, 'layer', undefined, [{ ...path, parent: group.id }]);
    }
  });
  const hand = await startHand(doc, installPerspective);
  hand.app.setTool('perspective-grid');
  hand.press([grid.vr!, grid.horizon]);
  const move = (n: number) => hand.move([grid.vr! - 20 - (n % 50), grid.horizon]);
  // The result of these first moves is dropped; they only warm up the code before the measured
  // ones.
  await scriptTime(5, move);
  report('Perspective', [
    {
      name: 'scripts of a frame while a vanishing point is dragged with 500 attached objects, against 33 ms',
      ms: await scriptTime(40, move),
      baseline: onThisMachine(33),
      bound: 1,
    },
  ]);
  hand.release([grid.vr!, grid.horizon]);
  hand.close();
});
