import { formatDxfNumber } from './line-writer';
import { uniqueName } from './names';

/** A pattern of dashes as a file names it. */
export interface DxfLineType {
  name: string;
  /** In drawing units: dashes above 0, gaps below, 0 for dots. */
  elements: number[];
}

/** Old files have no longer names; there is room for a number behind them. */
const LONGEST_OLD = 28;

/** The line types of a file, one for each pattern that its objects have. */
export class LineTypes {
  readonly all: DxfLineType[] = [];
  private readonly byElements = new Map<string, DxfLineType>();
  private readonly names = new Set<string>();

  /** The name of the type for a pattern; nothing for solid lines. */
  nameOf(dash: readonly number[] | undefined, scale: number): string | undefined {
    const elements = dashElements(dash ?? [], scale);
    if (!elements) return undefined;
    const key = elements.map(length => formatDxfNumber(length)).join('_');
    let type = this.byElements.get(key);
    if (!type) {
      // Drawings that are put together keep the first of two types with one name.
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
    // Without a gap between them, two dashes are one.
    else if (i + 1 < pattern.length) elements.push(elements.pop()! + pattern[i + 1] * scale);
  }
  return elements.some(length => length < 0) ? elements : null;
}
