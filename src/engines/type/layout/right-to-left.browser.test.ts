import { expect, it } from 'vitest';
import { createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import { cssFont } from './font-meter';
import { layoutText } from './layout';

it.each([
  'שלום (עולם) Tessary 2024, הכול טוב!',
  'مرحبا بالعالم Tessary ١٢٣ 2024، كل شيء.',
  'السلام عليكم لا إله',
  'مُحَمَّدٌ كِتَابٌ',
  'abc (مرحبا) 12-34 ابت. "x"',
  'שָׁלוֹם 😀 עולם abc',
])('letters stand where the browser itself puts them: %s', text => {
  const char = { ...CHAR_DEFAULTS, fontSize: 100 };
  const { lines, chars } = layoutText(createText(text, 0, 0, { char }));
  const element = document.createElement('div');
  element.textContent = text;
  element.style.cssText = `position: fixed; left: 0; white-space: pre; unicode-bidi: plaintext; text-align: left;
    text-rendering: geometricPrecision; font: ${cssFont(chars.sty[0])}`;
  document.body.append(element);
  const range = document.createRange();
  const { xs, lefts } = lines[0];
  for (let i = 0; i < text.length; i++) {
    if (chars.joined?.[i]) continue;
    range.setStart(element.firstChild!, i);
    range.setEnd(element.firstChild!, i + 1);
    const { left, right } = range.getBoundingClientRect();
    expect(Math.abs(lefts![i] - left), text[i]).toBeLessThan(0.2);
    expect(Math.abs(lefts![i] + xs[i + 1] - xs[i] - right), text[i]).toBeLessThan(0.2);
  }
  element.remove();
});
