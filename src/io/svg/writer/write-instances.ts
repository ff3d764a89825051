import { escapeMarkup } from '../../../base/escape-markup';
import type { Node } from '../../../core/document/node';
import type { Matrix } from '../../../core/geometry/types';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';
import { composited } from './write-compositing';

/** What an instance of a symbol says; the features of symbols declare the rest. */
export interface SymbolUse {
  /** Id of the group that holds the symbol's artwork. */
  symbol: string;
  transform: Matrix;
}

/** Writes an instance as a reference to its symbol, which is written once. */
export function writeInstance(writer: SvgFileWriter, node: Node, depth: number): Markup {
  if (!isSymbolUse(node)) return '';
  const { symbol, transform } = node;
  const id = symbolElement(writer, symbol);
  if (!id) return '';
  const write = (name: Markup, attributes: Markup, at: number) =>
    `${writer.nl(at)}<use${name}${writer.href(`#${id}`)}${writer.matrixAttr(transform)}${attributes}/>`;
  return composited(writer, node, depth, write, { ownSpace: true });
}

export function isSymbolUse(node: Node): node is Node & SymbolUse {
  return 'symbol' in node && typeof node.symbol === 'string' && 'transform' in node;
}

function symbolElement(writer: SvgFileWriter, symbol: string): string | null {
  const definition = writer.doc.get(symbol);
  if (!definition?.children?.length) return null;
  const known = writer.symbolIds.get(definition);
  if (known) return known;
  const id = writer.newId('symbol');
  writer.symbolIds.set(definition, id);
  const artwork = writer.within({ origin: { x: 0, y: 0 }, cull: false }, () =>
    writer.children(definition.children!, 3),
  );
  const title =
    writer.minify || !definition.name ? '' : `${writer.nl(3)}<title>${escapeMarkup(definition.name)}</title>`;
  writer.defs.push(
    `${writer.nl(2)}<symbol id="${id}" overflow="visible">${title}${artwork}${writer.nl(2)}</symbol>`,
  );
  return id;
}
