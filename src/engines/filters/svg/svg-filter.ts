/** An SVG filter as plain data. */
export interface SvgFilter {
  attrs: Attributes;
  steps: readonly FilterStep[];
}

/** One primitive of a filter. */
export interface FilterStep extends FilterPart {
  children: readonly FilterPart[];
}

/** An element that says something about its parent, such as a source of light. */
export interface FilterPart {
  type: string;
  attrs: Attributes;
}

/** Attributes without their prefixes; what `style` declares wins over them. */
export type Attributes = Readonly<Record<string, string>>;

/** The leading number of a text; units and all else behind it don't count. */
export function numberIn(text: string | undefined, missing = 0): number {
  const value = Number.parseFloat(text ?? '');
  return Number.isFinite(value) ? value : missing;
}

/** The numbers of a list; what is no number is left out. */
export function numbersIn(text: string | undefined): number[] {
  return (text ?? '')
    .split(/[\s,]+/)
    .filter(piece => piece && Number.isFinite(Number(piece)))
    .map(Number);
}

/** One or two numbers, of which the second is the first unless it is there. */
export function pairIn(text: string | undefined, missing = 0): [number, number] {
  const [x = missing, y = x] = numbersIn(text);
  return [x, y];
}

/** A share of something, also as a percentage. */
export function shareIn(text: string | undefined, missing: number): number {
  return text?.trim().endsWith('%') ? numberIn(text, missing * 100) / 100 : numberIn(text, missing);
}
