import { afterEach, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { createGroup } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import { nearestOnSubpath } from '../../core/geometry/curves';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { installGeometryFeatures, installReshapeTools } from '../install';

let hand: Hand;
afterEach(() => hand.close());

async function begin(tool: string, ...nodes: Parameters<typeof drawing>): Promise<void> {
  hand = await startHand(drawing(...nodes), app => {
    installGeometryFeatures(app);
    installReshapeTools(app);
  });
  hand.app.setTool(tool);
}

const path = (id: string) => hand.editor.doc.get(id) as PathNode;
const bottom = (id: string) => {
  const { y, h } = hand.editor.nodeBounds(id)!;
  return y + h;
};
const brush = () => hand.app.prefs.get('liquifyBrush');

describe('Liquify', () => {
  test('pushes an edge out in a few smooth anchors, and leaves all else as it is', async () => {
    const shape = { kind: 'rect', cx: 150, cy: 100, w: 300, h: 200 } as const;
    await begin('warp', rectPath('a', 0, 0, 300, 200, { shape }), rectPath('far', 0, 300, 300, 50));
    hand.drag([
      [150, 180],
      [150, 230],
    ]);
    hand.click([150, 20]);
    const { anchors, shape: left } = path('a');
    expect(bottom('a')).toBeGreaterThan(230);
    expect(anchors.length).toBeLessThan(12);
    expect(anchors.slice(0, 2)).toEqual(rectPath('a', 0, 0, 300, 200).anchors.slice(0, 2));
    // Beside the bulge the edge is as straight as before.
    expect(nearestOnSubpath(anchors, true, 80, 200)!.d).toBeLessThan(0.3);
    expect([left, path('far').anchors.length, hand.steps()]).toEqual([undefined, 4, ['Warp']]);
  });

  test('keeps to the selection, and leaves no step where it touches nothing', async () => {
    await begin('bloat', rectPath('a', 0, 0, 100, 100), [
      createGroup([], { id: 'g' }),
      rectPath('b', 0, 0, 100, 100),
    ]);
    hand.editor.select(['g']);
    hand.click([50, 90]);
    expect([bottom('a'), bottom('b') > 100]).toEqual([100, true]);
    hand.click([300, 300]);
    expect(hand.steps()).toEqual(['Bloat']);
  });

  test('works on while the pointer rests, until Escape takes all back', async () => {
    await begin('pucker', rectPath('a', 0, 0, 100, 100));
    const before = path('a');
    hand.press([50, 70]);
    const soon = bottom('a');
    await expect.poll(() => path('a').anchors.find(({ x }) => Math.abs(x - 50) < 2)!.y < soon).toBe(true);
    expect(hand.key('Escape')).toBe(true);
    hand.release([50, 70]);
    expect([path('a'), hand.steps(), hand.editor.doc.tx]).toEqual([before, [], null]);
  });

  test('its brush grows with Alt and by the brackets, and the dialog puts it back', async () => {
    await begin('wrinkle');
    hand.press([100, 100], { alt: true });
    hand.move([130, 110]);
    expect(brush()).toMatchObject({ w: 60, h: 20 });
    hand.move([130, 110], { shift: true });
    expect(brush()).toMatchObject({ w: 60, h: 60 });
    hand.release([130, 110]);
    expect(hand.key(']')).toBe(true);
    expect(brush().w).toBeCloseTo(66);
    hand.app.tool!.openOptions!();
    await pressInDialog('Reset');
    await expect.poll(() => brush().w).toBe(100);
  });
});

describe('Pin Warp', () => {
  const bar = () => rectPath('bar', 100, 100, 400, 60);

  test('bends artwork by its pins; each drag is a step, and so is tidying them with Enter', async () => {
    await begin('pin-warp', bar());
    hand.click([200, 130]);
    expect([hand.editor.topSelection(), path('bar').anchors.length]).toEqual([['bar'], 4]);
    hand.drag([
      [300, 130],
      [300, 200],
    ]);
    expect(path('bar').anchors.length).toBeGreaterThan(40);
    expect(nearestOnSubpath(path('bar').anchors, true, 300, 230)!.d).toBeLessThan(8);
    expect(hand.key('Enter')).toBe(true);
    expect(path('bar').anchors.length).toBeLessThan(20);
    expect(hand.steps()).toEqual(['Move Pin', 'Pin Warp']);
  });

  test('a new pin holds the artwork where it is, and Delete takes out pins alone', async () => {
    await begin('pin-warp', bar());
    hand.editor.select(['bar']);
    hand.app.setTool('pin-warp');
    hand.drag([
      [300, 130],
      [300, 200],
    ]);
    const bent = path('bar');
    hand.click([230, 170]);
    expect(path('bar')).toBe(bent);
    expect([hand.key('Delete'), hand.key('Delete')]).toEqual([true, true]);
    const moved = path('bar').anchors.map(({ x, y }, i) =>
      Math.hypot(x - bent.anchors[i].x, y - bent.anchors[i].y),
    );
    expect(Math.max(...moved)).toBeLessThan(1e-6);
  });

  test('undo takes back the last drag, Escape the whole warp', async () => {
    await begin('pin-warp', bar());
    const before = path('bar').anchors;
    hand.editor.select(['bar']);
    hand.app.setTool('pin-warp');
    const pull = () =>
      hand.drag([
        [300, 130],
        [300, 200],
      ]);
    pull();
    await hand.app.commands.run('edit.undo');
    expect(path('bar').anchors).toBe(before);
    pull();
    hand.press([300, 200]);
    hand.move([300, 260]);
    expect(hand.key('Escape')).toBe(true);
    hand.release([300, 260]);
    expect(path('bar').anchors).toEqual(before);
    expect(hand.steps()).toEqual(['Move Pin', 'Cancel Pin Warp']);
  });
});

describe('Sketch Shape', () => {
  const zigzag = (x0: number, x1: number, y0: number, y1: number) =>
    Array.from({ length: 9 }, (_, i) => [x0 + ((x1 - x0) * i) / 8, i % 2 ? y1 : y0] as const);

  test('makes clean shapes of rough ones', async () => {
    await begin('sketch-shape');
    hand.drag(
      ellipseAnchors(100, 100, 100, 96).flatMap(({ x, y, ox, oy }) => [[x, y] as const, [ox, oy] as const]),
    );
    hand.drag([
      [100, 300],
      [150, 301],
      [200, 303],
    ]);
    const shapes = hand.editor.doc.children('layer').map(node => (node as PathNode).shape);
    expect(shapes.at(-1)).toMatchObject({ kind: 'line', y1: 300, y2: 300 });
    expect(hand.steps().at(-1)).toBe('Sketch Shape');
  });

  test('a zig-zag paints and unites the shapes that it crosses, and deletes a single one', async () => {
    const red = { type: 'solid', color: '#ff0000' } as const;
    await begin('sketch-shape', rectPath('a', 0, 0, 100, 100, { fill: red }), rectPath('b', 80, 0, 100, 100));
    hand.drag(zigzag(10, 170, 10, 90));
    await expect.poll(hand.steps).toHaveLength(2);
    const [merged] = hand.editor.doc.children('layer');
    expect([merged.fill, hand.editor.nodeBounds(merged.id)!.w]).toEqual([red, 180]);
    hand.drag(zigzag(10, 90, 10, 90));
    expect([hand.editor.doc.children('layer'), hand.steps()]).toEqual([
      [],
      ['Merge Shapes', 'Unite', 'Delete Shape'],
    ]);
  });
});
