import { formatDxfNumber } from './line-writer';
import { uniqueName } from './names';

/** A dash pattern with its name in the file. */
export interface DxfLineType {
  name: string;
  /** In drawing units: positive for dashes, negative for gaps, 0 for dots. */
  elements: number[];
}

/** Maximum length of names for Release 12, with space for a number after them. */
const LONGEST_OLD = 28;

/** The line types of a file, one for each dash pattern. */
export class LineTypes {
  readonly all: DxfLineType[] = [];
  private readonly byElements = new Map<string, DxfLineType>();
  private readonly names = new Set<string>();

  /** Returns the name of the line type for a dash pattern; undefined for solid lines. */
  nameOf(dash: readonly number[] | undefined, scale: number): string | undefined {
    const elements = dashElements(dash ?? [], scale);
    if (!elements) return undefined;
    const key = elements.map(length => formatDxfNumber(length)).join('_');
    let type = this.byElements.get(key);
    if (!type) {
      // The name depends on the pattern, since merging drawings keeps only one of two line types with the
      // same name.
      const name = `Dashes_${key.replace(/-/g, '').replace(/\./g, '-')}`;
      type = { name: uniqueName(name.slice(0, LONGEST_OLD), this.names), elements };
      this.byElements.set(key, type);
      this.all.push(type);
    }
    return type.name;
  }
}

function dashElements(dash: readonly number[], scale: number): number[] | null {
  const pattern = dash.length % 2 ? [...dash, ...dash] : dash;
  const elements: number[] = [];
  for (const [i, length] of pattern.entries()) {
    if (i % 2 === 0) elements.push(length * scale);
    else if (length > 0) elements.push(-length * scale);
    // Two dashes without a gap become one.
    else if (i + 1 < pattern.length) elements.push(elements.pop()! + pattern[i + 1] * scale);
  }
  return elements.some(length => length < 0) ? elements : null;
}
