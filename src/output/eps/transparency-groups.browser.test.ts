import { expect, test, vi } from 'vitest';
import { box } from '../../../test/documents/parts';
import { drawing } from '../../../test/fixtures/drawing';
import { slowEffect } from '../../../test/fixtures/slow-effect';
import { flattenTransparencyGroups, transparencyGroups } from './transparency-groups';

const at = (id: string, x: number, extra = {}) => ({ ...box(x, 0, 20, 20), id, ...extra });

test('transparent objects take along what they overlap beneath, and what transparent lies above that', () => {
  const doc = drawing(
    at('below', 0),
    at('glass', 10, { opacity: 0.5 }),
    at('opaque above', 15),
    at('glass above', 25, { blendMode: 'multiply' }),
    at('touching', 45),
    at('apart', 100, { opacity: 0.5 }),
    at('hidden', 10, { opacity: 0.5, hidden: true }),
  );
  expect(transparencyGroups(doc)).toEqual([['below', 'glass', 'opaque above', 'glass above'], ['apart']]);
  expect(transparencyGroups(doc, ['glass', 'opaque above'])).toEqual([['glass']]);
  expect(transparencyGroups(doc, null, [{ x: 105, y: 5, w: 1, h: 1 }])).toEqual([['apart']]);
});

test('the drawing stays as it is', async () => {
  const doc = drawing(at('below', 0), at('glass', 10, { opacity: 0.5 }));
  const { revision } = doc;
  const failing = () => {
    throw new Error('No inks');
  };
  const options = async () => ({ balance: 75, mix: failing });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const result = await flattenTransparencyGroups(doc, ['below', 'glass'], options);
  expect([result.ids, warn.mock.calls.length]).toEqual([['below', 'glass'], 1]);
  warn.mockRestore();
  expect(result.doc).not.toBe(doc);
  expect(doc.revision).toBe(revision);
  const plain = drawing(at('below', 0));
  expect((await flattenTransparencyGroups(plain, null, options)).doc).toBe(plain);
});

test('what slow effects reach is flattened with them', async () => {
  const doc = drawing(at('below', 0), at('glass', 30, { opacity: 0.5, effects: [slowEffect(50, 20)] }));
  const options = vi.fn(async () => ({ balance: 75, mix: () => null }));
  await flattenTransparencyGroups(doc, null, options);
  expect(options).toHaveBeenCalledWith(expect.anything(), ['below', 'glass']);
});
