/*
 * Checks how typed lengths are read and points written out. One table sends each text to both
 * parsers, pairing the result in points with the same arithmetic without units. The hook after
 * each test undoes changes to shared state.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { evaluateExpression, formatLength, parseLength, unitOptions } from './units';

afterEach(() => {
  // `unitOptions` is one object for the whole module, so a leftover unit would change how later
  // tests read bare numbers.
  unitOptions.bareUnit = null;
  vi.unstubAllGlobals();
});

// In "1/2 in" the unit belongs to the whole fraction: 1 * 72² / 144 = 36 points. "30mm/10mm"
// leaves a bare 3, which a field of mm takes as 3 mm.
it.each([
  ['pt', '  ', Number.NaN, Number.NaN],
  ['mm', '12', 34.01574803149607, 12],
  ['pt', '1in + 2mm', 77.66929133858268, 3],
  ['pt', '3p6', 42, Number.NaN],
  ['pt', '3p', Number.NaN, Number.NaN],
  ['pt', '2 p6', 30, Number.NaN],
  ['pt', '.5in', 36, 0.5],
  ['pt', '12.', 12, 12],
  ['pt', '1"', 72, 1],
  ['pt', '6pc', 72, 6],
  ['mm', '10*2', 56.6929133858, 20],
  ['mm', '2*50mm', 283.4645669291, 100],
  ['mm', '(10+2)/3', 11.338582677165354, 4],
  ['mm', '1in/2 + 1', 38.83464566929134, 1.5],
  ['mm', '30mm/10mm', 8.503937007874017, 3],
  ['mm', '1/2 in', 36, 0.5],
  ['mm', '1 1/2 in', Number.NaN, Number.NaN],
  ['pt', '1 000/2', Number.NaN, Number.NaN],
  ['cm', '3 mm + 100/4mm', 79.3700787402, 28],
  ['mm', '50%', 50, 50],
  ['mm', '10 px', 10, 10],
  ['pt', '--2', 2, 2],
  ['pt', '2*-3', -6, -6],
  ['pt', '-(2+3)*2', -10, -10],
  ['pt', '8-3-2', 3, 3],
  ['pt', '(2+3', 5, 5],
  ['pt', '2+3)', Number.NaN, Number.NaN],
  ['pt', '2 3', Number.NaN, Number.NaN],
  ['pt', '1/0', Number.NaN, Number.NaN],
  ['pt', '12 int', Number.NaN, Number.NaN],
  ['pt', '12 PT', Number.NaN, Number.NaN],
  ['pt', '1e3', Number.NaN, Number.NaN],
  ['pt', '12,5', 12.5, 12.5],
  ['mm', '10,5 mm + 0,25in', 47.7637795276, 10.75],
  ['pt', '1,234,567.5', 1234567.5, 1234567.5],
  ['pt', '1,2,3', Number.NaN, Number.NaN],
])('in a field of %s, "%s" reads as %d points and as the number %d', (unit, text, points, plain) => {
  // Hides floating-point noise; NaN stays NaN, which `toBe` accepts as equal to itself.
  const rounded = (value: number) => Number(value.toFixed(10));
  expect(rounded(parseLength(text, unit))).toBe(rounded(points));
  expect(rounded(evaluateExpression(text))).toBe(rounded(plain));
});

// A single comma before three digits is ambiguous, so only here does the language decide.
it.each([
  ['en-US', 1000],
  ['de-DE', 1],
  ['fr-FR', 1],
])('in %s "1,000" is %d', (language, value) => {
  vi.stubGlobal('navigator', { language });
  expect(parseLength('1,000')).toBe(value);
});

it('numbers without a unit can be points in every field', () => {
  unitOptions.bareUnit = 'pt';
  expect(parseLength('12', 'mm')).toBe(12);
});

// Precision is capped at three decimals, and an unknown unit keeps its name with a factor of 1.
it.each([
  [100, 'mm', '35.278 mm'],
  [72, 'in', '1 in'],
  [-0.0001, 'pt', '0 pt'],
  [12.3456, 'px', '12.35 px'],
  [1, 'pc', '0.083 pc'],
  [28.3465, 'cm', '1 cm'],
  [1.23456, 'furlong', '1.235 furlong'],
])('%d points in %s are shown as "%s"', (points, unit, text) => {
  expect(formatLength(points, unit)).toBe(text);
});
