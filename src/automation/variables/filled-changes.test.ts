import { expect, it } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createImage } from '../../core/document/create-node';
import { Document } from '../../core/document/document';
import type { ImageNode } from '../../core/document/node';
import { filledChanges, refillings } from '../../core/document/refilled-texts';
import { changeInOtherDataSet } from './filled-changes';

it('undo of a step to the next data set brings its own picture back, where a colleague has moved it', () => {
  const unplug = [
    plug(filledChanges, changeInOtherDataSet),
    plug(refillings, (old, now) => old.dataSet !== now.dataSet),
  ];
  const image = { ...createImage('bread', 100, 50, undefined, { id: 'photo' }), bindings: { image: 'v' } };
  const mine = drawing(image);
  const theirs = Document.fromJSON(mine.toJSON());
  theirs.on('transaction', ({ after }) => void mine.applyRemote(after));
  const show = (doc: Document, patch: Partial<ImageNode>, dataSet = doc.root.dataSet) =>
    doc.transact('Show', () => {
      doc.update('photo', patch);
      if (dataSet !== doc.root.dataSet) doc.updateRoot({ dataSet });
    });
  show(mine, { asset: 'cheese', width: 200, transform: [0.5, 0, 0, 1, 0, 0] }, 'second');
  theirs.applyRemote(new Map(['photo', 'root'].map(id => [id, mine.get(id)])));

  show(theirs, { transform: [0.5, 0, 0, 1, 30, 0] });
  show(theirs, { asset: 'butter', width: 400, transform: [0.25, 0, 0, 1, 30, 0] });
  mine.undo();
  expect(mine.get('photo')).toMatchObject({ asset: 'bread', width: 100, transform: [1, 0, 0, 1, 30, 0] });
  mine.redo();
  expect(mine.get('photo')).toMatchObject({ asset: 'butter', width: 400, transform: [0.25, 0, 0, 1, 30, 0] });
  for (const unplugIt of unplug) unplugIt();
});
