/** A parsed SVG filter as plain data. */
export interface ParsedSvgFilter {
  attrs: Attributes;
  steps: readonly FilterPrimitive[];
}

/** A filter primitive. */
export interface FilterPrimitive extends FilterPart {
  children: readonly FilterPart[];
}

/** A child element of a filter primitive, such as a light source. */
export interface FilterPart {
  type: string;
  attrs: Attributes;
}

/** Attributes without prefixes. Declarations in `style` take precedence. */
export type Attributes = Readonly<Record<string, string>>;

/** Steps that ignore the `in` attribute. */
export const MAKES_ITS_OWN = new Set(['feFlood', 'feImage', 'feMerge', 'feTurbulence']);

/** Returns the names of the images that a step reads. Undefined stands for the previous result. */
export function inputsOf({ type, attrs, children }: FilterPrimitive): (string | undefined)[] {
  if (MAKES_ITS_OWN.has(type)) return children.map(child => child.attrs.in);
  return attrs.in2 ? [attrs.in, attrs.in2] : [attrs.in];
}

/** Returns the number at the start of a text. Ignores units and anything else after it. */
export function filterNumber(text: string | undefined, missing = 0): number {
  const value = Number.parseFloat(text ?? '');
  return Number.isFinite(value) ? value : missing;
}

/** Returns the numbers of a list. Skips anything that isn't a number. */
export function filterNumberList(text: string | undefined): number[] {
  return (text ?? '')
    .split(/[\s,]+/)
    .filter(piece => piece && Number.isFinite(Number(piece)))
    .map(Number);
}

/** Returns one or two numbers. The second defaults to the first. */
export function pairIn(text: string | undefined, missing = 0): [number, number] {
  const [x = missing, y = x] = filterNumberList(text);
  return [x, y];
}

/** Returns a fraction, which can also be written as a percentage. */
export function filterFraction(text: string | undefined, missing: number): number {
  return text?.trim().endsWith('%') ? filterNumber(text, missing * 100) / 100 : filterNumber(text, missing);
}
