import { expect, test } from 'vitest';
import { drawing } from '../../../test/fixtures/drawing';
import { createGroup } from '../../core/document/create-node';
import type { KeptPlace } from '../../typography/proofing/texts/kept-words';
import { DATA_SET_WORDS } from './data-set-words';
import { docDataSets } from './variables';

test('words in the tables of graphs change in all data sets, their numbers in none', () => {
  const live = {
    kind: 'graph',
    data: [
      ['', 'Part 12'],
      ['May', '12'],
    ],
  };
  const doc = drawing({ ...createGroup(), id: 'g', live, bindings: { graph: 'v' } });
  const values = ['\tPart 12\nMay\t12', '\tPart 12\nJune\t8'];
  doc.transact('Data', () =>
    doc.updateRoot({
      variables: [{ id: 'v', name: 'Parts', type: 'graph' }],
      dataSets: values.map((v, i) => ({ id: `s${i}`, name: `${i}`, values: { v } })),
      dataSet: 's0',
    } as never),
  );
  const places: KeptPlace[] = [];
  doc.transact('Replace', () =>
    DATA_SET_WORDS.rewrite(doc, (words, place) => {
      places.push(place);
      return words.replace('12', '112');
    }),
  );
  expect(docDataSets(doc).map(set => set.values.v)).toEqual(['\tPart 112\nMay\t12', '\tPart 112\nJune\t8']);
  expect(places[0]).toMatchObject({ texts: ['g/0/1', 'g/1/0'], isShown: true });
  expect(places.at(-1)?.isShown).toBe(false);
});
