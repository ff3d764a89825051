import { expect, test } from 'vitest';
import { hrefId, hrefOf, parseSvgText, urlReference } from './parse-svg';
import { parseStyleSheet, StyleMatcher } from './style-sheets';
import { resolveSvgColor } from './svg-color';

const SVG = 'xmlns="http://www.w3.org/2000/svg"';

test('markup with mistakes is read all the same, and anything else refused', () => {
  expect(parseSvgText(`\ufeff<svg ${SVG}><g/></svg>`)).toMatchObject({ lenient: false });
  const { svg, lenient } = parseSvgText(`<svg ${SVG}><title>Salt & Pepper</title><rect width=5></svg>`);
  expect([lenient, svg.querySelector('title')!.textContent]).toEqual([true, 'Salt & Pepper']);
  expect(() => parseSvgText('<html/>')).toThrow('This file is not a valid SVG image.');
});

test('references stay within the file', () => {
  expect(['url(#a%20b)', `fill: URL( "#x" )`, 'url(other.svg#x)', 'none', null].map(urlReference)).toEqual([
    'a b',
    'x',
    null,
    null,
    null,
  ]);
  const { svg } = parseSvgText(
    `<svg ${SVG} xmlns:l="http://www.w3.org/1999/xlink"><use l:href="#%41"/><use href="#b" l:href="#c"/></svg>`,
  );
  expect([...svg.children].map(use => hrefId(hrefOf(use)))).toEqual(['A', 'b']);
});

test('rules are sorted by their strength', () => {
  const { svg } = parseSvgText(
    `<svg ${SVG}><g class="c"><rect id="r" class="a B"/></g><linearGradient/></svg>`,
  );
  const rules = parseStyleSheet(
    `#r {x:1} rect {x:2} g > rect {x:3} rect {x:4} rect:hover {x:5} !! {x:6} circle {x:7} .a.B {x:8} .b {x:9}
     * {x:10} g :not(.z) {x:11} linearGradient {x:12} [id="r"] {x:13}`,
  );
  const matcher = new StyleMatcher(rules);
  const found = (name: string) =>
    matcher.rulesOf(svg.querySelector(name)!).map(({ decls }) => decls.get('x')!.value);
  expect(found('rect')).toEqual(['10', '2', '4', '3', '13', '11', '8', '1']);
  expect(found('linearGradient')).toEqual(['10', '12']);
});

test('every color that the browser knows is one', () => {
  expect(resolveSvgColor('rebeccapurple')).toEqual({ hex: '#663399', alpha: 1 });
  expect(resolveSvgColor('hwb(120 0% 0% / 50%)')?.hex).toBe('#00ff00');
  expect(resolveSvgColor('oklch(1 0 0)')).toEqual({ hex: '#ffffff', alpha: 1 });
  expect(resolveSvgColor('color-mix(in srgb, red, blue)')?.hex).toMatch(/^#(7f|80)00(7f|80)$/);
  expect(resolveSvgColor('transparent')).toEqual({ hex: '#000000', alpha: 0 });
  expect(resolveSvgColor('#010203')).toEqual({ hex: '#010203', alpha: 1 });
  expect([resolveSvgColor('none'), resolveSvgColor('no color')]).toEqual([null, null]);
});
