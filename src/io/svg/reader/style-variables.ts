import { splitOutside } from '../../../engines/svg/style-sheets';

const CALL = /(?<![\w-])(var|light-dark)\(/gi;

/** Limits for nested variables, which could otherwise expand endlessly. */
const MOST_CALLS = 100;
const MOST_CHARACTERS = 10_000;

/**
 * Returns a value with its CSS variables replaced; empty if one is missing, so that the declaration is
 * ignored. `light-dark()` results in its light color.
 */
export function plainValue(written: string, variables: Readonly<Record<string, unknown>>): string {
  let value = written;
  for (let calls = 0; value.includes('('); calls++) {
    // The last match contains no other call.
    const call = [...value.matchAll(CALL)].at(-1);
    if (!call) break;
    if (calls > MOST_CALLS || value.length > MOST_CHARACTERS) return '';
    const open = call.index + call[0].length;
    const close = closingParenthesis(value, open);
    const [first, ...others] = splitOutside(value.slice(open, close), ',');
    const isVariable = call[1].toLowerCase() === 'var';
    const meant = isVariable ? (variables[first.trim().toLowerCase()] ?? others.join(',')) : first;
    const text = String(meant).trim();
    if (!text) return '';
    value = value.slice(0, call.index) + text + value.slice(close + 1);
  }
  return value;
}

function closingParenthesis(text: string, from: number): number {
  let depth = 1;
  for (let i = from; i < text.length; i++) {
    if (text[i] === '(') depth++;
    else if (text[i] === ')' && --depth === 0) return i;
  }
  return text.length;
}
