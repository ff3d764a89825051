import { escapeMarkup } from '../../../base/escape-markup';
import { idsBounds } from '../../../core/bounds/node-bounds';
import type { Node } from '../../../core/document/node';
import { multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Point } from '../../../core/geometry/types';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { composited } from './write-compositing';

/** The fields of a symbol instance that the writer needs. The symbols feature declares the full type. */
export interface SymbolUse {
  /** Id of the group that holds the symbol's artwork. */
  symbol: string;
  transform: Matrix;
}

/** Writes an instance as a `use` element. The symbol itself is written once. */
export function writeInstance(writer: SvgFileWriter, node: Node, depth: number): Markup {
  if (!isSymbolUse(node)) return '';
  const { symbol, transform } = node;
  const written = symbolElement(writer, symbol);
  if (!written) return '';
  const { id, corner } = written;
  const place = multiplyMatrix(transform, translateMatrix(corner.x, corner.y));
  const write = (name: Markup, attributes: Markup, at: number) =>
    `${writer.nl(at)}<use${name}${writer.href(`#${id}`)}${writer.matrixAttr(place)}${attributes}/>`;
  return composited(writer, node, depth, write, { ownSpace: true });
}

export function isSymbolUse(node: Node): node is Node & SymbolUse {
  return 'symbol' in node && typeof node.symbol === 'string' && 'transform' in node;
}

/** A symbol in the file. `corner` is the point of its own space that becomes 0, 0 there. */
export interface WrittenSymbol {
  id: string;
  corner: Point;
}

function symbolElement(writer: SvgFileWriter, symbol: string): WrittenSymbol | null {
  const definition = writer.doc.get(symbol);
  if (!definition?.children?.length) return null;
  const known = writer.symbols.get(definition);
  if (known) return known;
  const id = writer.definitionId(definition.name, 'symbol');
  const corner = idsBounds(writer.doc, definition.children, true) ?? { x: 0, y: 0 };
  const written = { id, corner };
  writer.symbols.set(definition, written);
  const artwork = writer.within({ origin: corner, cull: false }, () =>
    writer.children(definition.children!, 3),
  );
  const title =
    writer.minify || !definition.name ? '' : `${writer.nl(3)}<title>${escapeMarkup(definition.name)}</title>`;
  writer.defs.push(
    `${writer.nl(2)}<symbol id="${id}" overflow="visible">${title}${artwork}${writer.nl(2)}</symbol>`,
  );
  return written;
}
