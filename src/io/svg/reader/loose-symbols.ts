import { transformRectBounds } from '../../../core/bounds/rects';
import type { Rect } from '../../../core/geometry/types';
import { convertUse } from './convert-use';
import { Lengths, type Steps, type SvgSource, viewBoxOf, type WalkContext } from './svg-source';

const SVG = 'http://www.w3.org/2000/svg';

export interface LooseSymbols {
  ids: string[];
  /** The area of all symbols, laid out in a grid. */
  sheet: Rect;
}

/**
 * Converts the symbols that a file defines but never shows. If the file has other artwork, they are hidden
 * and only join the document's symbols. If it has none, they are laid out in a grid.
 */
export function* looseSymbols(
  source: SvgSource,
  context: WalkContext,
  isAlone: boolean,
): Steps<LooseSymbols> {
  const { art, svg } = source;
  const symbols = [...svg.getElementsByTagNameNS(SVG, 'symbol')].filter(
    symbol => symbol.id && !source.shownSymbols.has(symbol),
  );
  const sizes = symbols.map(symbol => sizeOf(symbol, context));
  const [widest, highest] = [0, 1].map(side => Math.max(0, ...sizes.map(size => size[side])));
  const [width, height] = [widest * 1.25, highest * 1.25];
  const columns = Math.ceil(Math.sqrt(symbols.length));
  const rows = Math.ceil(symbols.length / columns);
  const sheet = { x: 0, y: 0, w: (columns - 1) * width + widest, h: (rows - 1) * height + highest };
  const shown: string[] = [];
  for (const [i, symbol] of symbols.entries()) {
    const [column, row] = isAlone ? [i % columns, Math.floor(i / columns)] : [0, 0];
    const use = svg.ownerDocument.createElementNS(SVG, 'use');
    const [w, h] = sizes[i];
    const attributes = { href: `#${symbol.id}`, x: column * width, y: row * height, width: w, height: h };
    for (const [name, value] of Object.entries(attributes)) use.setAttribute(name, String(value));
    for (const id of yield* convertUse(source, use, context)) {
      const node = art.nodes.get(id)!;
      if (!isAlone && node.type === 'group' && node.importedSymbol)
        art.update(id, { hidden: true, importedSymbol: { ...node.importedSymbol, isUnused: true } });
      else if (!isAlone) {
        art.take([id]);
        continue;
      }
      shown.push(id);
    }
    yield;
  }
  return { ids: shown, sheet: transformRectBounds(sheet, context.ctm) };
}

function sizeOf(symbol: Element, context: WalkContext): [number, number] {
  const lengths = new Lengths(context, context.style);
  const [, , w, h] = viewBoxOf(symbol.getAttribute('viewBox')) ?? [0, 0, context.width, context.height];
  return [lengths.x(symbol.getAttribute('width'), w) || w, lengths.y(symbol.getAttribute('height'), h) || h];
}
