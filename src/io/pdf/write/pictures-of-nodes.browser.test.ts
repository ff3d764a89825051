import { beforeAll, expect, test } from 'vitest';
import { words } from '../../../../test/documents/parts';
import { drawing } from '../../../../test/fixtures/drawing';
import { artworkReady } from '../../../base/artwork-modules';
import { seenArea } from './pictures-of-nodes';

beforeAll(() => artworkReady());

test('a letter that becomes a picture covers nothing beside it', () => {
  const letter = words('o', 50, 50, {}, { fontSize: 10 });
  const cull = { x: 0, y: 0, w: 100, h: 100 };
  const area = seenArea(drawing(letter), { cull }, letter)!;
  expect(area.x).toBeGreaterThan(49);
  expect(Math.max(area.w, area.h)).toBeLessThan(9);
});
