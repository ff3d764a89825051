/*
 * Defines what the service is asked about lettering and turns its loose JSON reply into a
 * `FontAnswer` with a value for every field. Unusable texts, lists, colors and weights don't throw
 * here: they become empty, null or a default, so callers check the content instead. The keys named
 * in the prompt must stay in step with those that the normalizing code reads.
 */
import { isRecord } from '../../../base/is-record';
import { clamp } from '../../../base/numbers';
import { normalizeCategory, normalizeTraits, type TypefaceClass } from './typefaces';

/** A service's description of some lettering. */
export interface FontAnswer extends TypefaceClass {
  text: string;
  /** The possible typefaces, best first. */
  fonts: readonly { name: string; confidence: number }[];
  /** The most similar fonts among those available. */
  closest: readonly string[];
  weight: number;
  italic: boolean;
  color: string | null;
  background: string | null;
}

const MOST = 8;

/** Validates an answer and drops unusable parts. */
export function normalizeFontAnswer(answer: Readonly<Record<string, unknown>>): FontAnswer {
  const { text, fonts, closest, weight } = answer;
  // `Number` turns null and an empty string into 0, which would be clamped to 100; as NaN they
  // lead to the default of 400. Other weights go to the nearest hundred: 640 becomes 600, and 1000
  // is capped at 900.
  const number = weight === null || weight === '' ? Number.NaN : Number(weight);
  return {
    text: typeof text === 'string' ? text.replace(/\r\n?/g, '\n').trim() : '',
    fonts: listOf(fonts).flatMap(namedFont).slice(0, MOST),
    closest: listOf(closest)
      .map(name => (typeof name === 'string' ? name.trim() : ''))
      .filter(Boolean)
      .slice(0, MOST),
    category: normalizeCategory(answer.category),
    traits: normalizeTraits(answer.traits),
    weight: Number.isFinite(number) ? clamp(Math.round(number / 100) * 100, 100, 900) : 400,
    italic: !!answer.italic,
    color: colorOf(answer.color),
    background: colorOf(answer.background),
  };
}

/**
 * Returns an empty list for an unusable entry, which `flatMap` then drops.
 */
function namedFont(entry: unknown, index: number): { name: string; confidence: number }[] {
  // A bare name gets a confidence from its place in the list, so the third one gets 0.7.
  const { name, confidence } = isRecord(entry) ? entry : { name: entry, confidence: 1 - 0.15 * index };
  if (typeof name !== 'string' || !name.trim()) return [];
  const given = Number(confidence ?? Number.NaN);
  // Values above 1 are read as percentages: 85 becomes 0.85, while 1 stays 1.
  const share = given > 1 ? given / 100 : given;
  return [{ name: name.trim(), confidence: Number.isFinite(given) ? clamp(share, 0, 1) : 0.5 }];
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

function colorOf(value: unknown): string | null {
  // Lower case lets `findLetters` compare the two colors with `===`.
  const color = typeof value === 'string' ? value.trim().toLowerCase() : '';
  return /^#[0-9a-f]{6}$/.test(color) ? color : null;
}

export function matchFontPrompt(families: readonly string[]): string {
  return [
    'Look at the lettering in this image and identify its typeface.',
    'Answer with one JSON object only, no other text, with these keys:',
    '"text": the text exactly as written (use \\n between lines),',
    '"fonts": up to 5 typefaces it is most likely set in, best first, as [{"name": string, "confidence": 0 to 1}],',
    `"closest": up to 3 names from this list that look most like it: ${families.join(', ')},`,
    '"category": one of "serif", "sans-serif", "display", "handwriting", "monospace",',
    '"traits": design traits such as "geometric", "humanist", "grotesque", "condensed", "wide", "slab", "didone", "oldstyle", "transitional", "rounded", "script", "brush", "marker", "caps",',
    '"weight": 100 to 900, "italic": true or false,',
    '"color": the text color as "#rrggbb", "background": the color around the text as "#rrggbb".',
    'If there is no readable lettering, answer {"text": "", "fonts": []}.',
  ].join('\n');
}
