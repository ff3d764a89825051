import { expect, test } from 'vitest';
import { findFontFamily } from './catalog';
import { isDrawnFamily } from './drawn-families';

test('a family counts as there when the browser has it, listed or not', async () => {
  const file = await findFontFamily('Lora')!.faces[0].url!();
  document.fonts.add(await new FontFace('Unlisted', `url("${file}")`).load());
  expect(['Lora', 'Unlisted', 'Nobody Has This', 'sans-serif'].map(isDrawnFamily)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
