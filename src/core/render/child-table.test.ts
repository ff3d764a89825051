/*
 * Compares the child table of a document that is edited step by step with that of a fresh document
 * loaded from the same JSON. Random edits run in transactions, and the tables must agree after
 * each transaction and each undo.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../document/create-node';
import { Document } from '../document/document';
import { childTable } from './child-table';

/** Returns the content of the layer's table, without the identity of the records. */
function contents(doc: Document) {
  const { nodes, boxes, roles, plain } = childTable(doc, doc.get('layer')!)!;
  return { ids: nodes.map(node => node?.id), boxes: [...boxes], roles: [...roles], places: plain.length };
}

test('a table that follows its container says the same as a new one, whatever was done to the list', () => {
  // `at` is reduced to the length of the list, while `to` can lie past its end when drawing or
  // grouping.
  const edit = fc.record({
    kind: fc.constantFrom('draw', 'delete', 'move', 'hide', 'group'),
    at: fc.nat(99),
    to: fc.nat(99),
  });
  fc.assert(
    fc.property(fc.array(fc.array(edit, { maxLength: 5 }), { maxLength: 8 }), steps => {
      // Reading the table once before the first edit makes sure that there is one to follow the
      // changes. If the list becomes empty, `id` is undefined and only drawing goes on.
      const doc = drawing(...Array.from({ length: 20 }, (_, i) => rectPath(`p${i}`, i * 10, 0, 8, 8)));
      let made = 0;
      contents(doc);
      for (const edits of steps) {
        doc.transact('Edit', () => {
          for (const { kind, at, to } of edits) {
            const ids = doc.get('layer')!.children!;
            const id = ids[at % ids.length];
            if (kind === 'draw') doc.insert(rectPath(`new${made++}`, at, to, 5, 5), 'layer', to);
            else if (!id) continue;
            else if (kind === 'delete') doc.remove(id);
            else if (kind === 'move') doc.move(id, 'layer', to % ids.length);
            else if (kind === 'hide') doc.update(id, { hidden: !doc.get(id)!.hidden });
            else
              doc.moveAll(
                [id, ids[0]],
                doc.insert(createGroup([], { id: `group${made++}` }), 'layer', to).id,
              );
          }
        });
        expect(contents(doc)).toEqual(contents(Document.fromJSON(doc.toJSON())));
      }
      // Undo takes back a whole transaction at a time, so the list also changes by several edits
      // at once in reverse.
      while (doc.undo()) expect(contents(doc)).toEqual(contents(Document.fromJSON(doc.toJSON())));
    }),
    { numRuns: 200 },
  );
});
