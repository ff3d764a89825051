import { expect, it } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { createGroup, createText } from '../../../core/document/create-node';
import type { Document } from '../../../core/document/document';
import type { NodePatch } from '../../../core/document/node';
import { KeptPictures } from './kept-pictures';

const solid = (color: string) => ({ type: 'solid', color }) as const;

it('knows a picture again as long as nothing in it looks otherwise', () => {
  const doc = drawing(
    rectPath('ground', 0, 0, 100, 50, { fill: solid('#2060c0') }),
    [
      createGroup([], { id: 'clipped', clip: true }),
      rectPath('seal', 10, 10, 20, 20),
      rectPath('clip', 10, 10, 9, 9),
    ],
    rectPath('far', 300, 0, 50, 50, { fill: solid('#000000') }),
    createText('No 1', 20, 30, { id: 'number' }),
  );
  const kept = new KeptPictures(['dataSet']);
  const look = (above = 'number') =>
    kept.lookOf(
      doc,
      { x: 0, y: 0, w: 100, h: 50 },
      {
        ids: ['layer'],
        isDrawn: id => id !== above,
        parts: ['ground'],
      },
    );
  const before = look();
  const after = (change: (doc: Document) => unknown) => {
    doc.transact('Change', () => change(doc));
    const now = look();
    doc.undo();
    return now === before;
  };
  const update = (id: string, patch: NodePatch) => after(() => doc.update(id, patch));
  expect([
    update('number', { text: 'No 2' } as NodePatch),
    update('far', { fill: solid('#ffffff') }),
    after(() => doc.updateRoot({ dataSet: 'second' })),
  ]).toEqual([true, true, true]);
  expect([
    update('ground', { fill: solid('#c02020') }),
    update('clip', { anchors: rectPath('clip', 10, 10, 5, 9).anchors } as NodePatch),
    update('seal', { hidden: true }),
    after(() => doc.updateRoot({ swatches: [] })),
  ]).toEqual([false, false, false, false]);
  expect(look('none')).toBe(null);
});
