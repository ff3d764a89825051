import { expect, test } from 'vitest';
import { createText } from '../../core/document/create-node';
import { typedKinsoku } from './typed-kinsoku';

test.each([
  ['Lorem', '語', 'hard'],
  ['', 'かな', 'hard'],
  ['', 'word', undefined],
  // Somebody has switched the rules off since.
  ['日本', '語', undefined],
])('%j that gets %j', (text, typed, expected) => {
  expect(typedKinsoku(createText(text, 0, 0), typed)?.para.kinsoku).toBe(expected);
});
