/*
 * Turns built-in library symbols into document symbols, instances and thumbnails. Path data is
 * parsed into path or compound nodes, which are inserted under a new symbol definition, unless the
 * document already has a copy with the same key. Adding and placing share that lookup, so using a
 * library symbol again reuses its definition. Thumbnails skip the document and draw the same parts
 * directly as SVG.
 */
import { createCompound, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node, StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { SymbolDefinition, SymbolInstance } from '../../core/document/symbol-records';
import type { Point } from '../../core/geometry/types';
import { parsePathData } from '../../engines/svg/path-data';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { svgElement } from '../../shell/ui/svg-element';
import { createSymbol, getSymbol, symbolDefinitions } from '../model/symbol-store';
import { placeOnTarget } from '../symbol-actions';
import { setPanelSymbols } from '../symbol-selection';
import type { LibrarySymbol, SymbolLibrary } from './built-in-libraries';
import type { LibraryPart } from './library-outlines';

/** The default stroke width. */
const USUAL_WIDTH = 2;

/** Returns the key that identifies a library symbol in a document, even after it was renamed. */
function libraryKey(library: SymbolLibrary, symbol: LibrarySymbol): string {
  return `library:${library.id}/${symbol.id}`;
}

/** Creates the paths of a library symbol. */
function librarySymbolNodes({ parts }: LibrarySymbol): { node: Node; descendants: Node[] }[] {
  return parts.flatMap(part => {
    // A subpath with fewer than two anchors has no segment to draw. A part left without subpaths
    // adds no node.
    const subpaths = parsePathData(part.d).filter(({ anchors }) => anchors.length >= 2);
    const [first, ...others] = subpaths;
    if (!first) return [];
    const style = styleOf(part);
    if (!others.length) return { node: createPath(first.anchors, first.closed, style), descendants: [] };
    // Members carry no paint of their own, because the compound holds the style and the fill rule
    // for all of them. The price tag, for example, becomes one evenodd compound of two members,
    // outline and hole.
    const members = subpaths.map(({ anchors, closed }) =>
      createPath(anchors, closed, { fill: null, stroke: null }),
    );
    const node = createCompound(
      members.map(({ id }) => id),
      style,
      { fillRule: part.rule ?? 'nonzero' },
    );
    // The compound exists only now, so its id is set as the parent of the members here. Both
    // directions of the link must agree.
    return { node, descendants: members.map(member => ({ ...member, parent: node.id })) };
  });
}

/**
 * Returns the document's copy of a library symbol and adds it if it is missing. Must run inside a
 * transaction.
 */
function addLibrarySymbol(doc: Document, library: SymbolLibrary, symbol: LibrarySymbol): SymbolDefinition {
  const source = libraryKey(library, symbol);
  const present = symbolDefinitions(doc).find(({ symbolDef }) => symbolDef.source === source);
  if (present) return present;
  // The registration point 32, 32 is the center of the 64 unit grid.
  const { id } = createSymbol(doc, { name: symbol.name, reg: { x: 32, y: 32 }, source });
  doc.insertAll(librarySymbolNodes(symbol), id);
  // Read again because the artwork was inserted after the definition was created.
  return getSymbol(doc, id)!;
}

/** Adds library symbols to the document and selects them in the panel. */
export function addLibrarySymbols(
  { editor }: App,
  library: SymbolLibrary,
  symbols: readonly LibrarySymbol[],
): string[] {
  if (!editor || !symbols.length) return [];
  // The ids follow the order of the given symbols and include those that were already present.
  const ids = editor.doc.transact('Add Symbols', () =>
    symbols.map(symbol => addLibrarySymbol(editor.doc, library, symbol).id),
  );
  setPanelSymbols(editor, ids);
  return ids;
}

/** Places an instance of a library symbol in the center of the view or at a point. */
export function placeLibrarySymbol(
  app: App,
  library: SymbolLibrary,
  symbol: LibrarySymbol,
  point: Point | null = null,
): SymbolInstance | null {
  const { editor } = app;
  if (!editor) return null;
  // Checked before the transaction, so a locked or hidden layer does not leave an added symbol
  // without an instance.
  if (!editor.canDrawInTarget()) {
    app.notify('Unlock or show the layer to place the symbol.', { error: true });
    return null;
  }
  // Adding the definition and placing the instance belong to one transaction, so they form a
  // single change.
  const instance = editor.doc.transact('Place Symbol Instance', () => {
    const definition = addLibrarySymbol(editor.doc, library, symbol);
    setPanelSymbols(editor, [definition.id]);
    return placeOnTarget(editor, definition, point);
  });
  if (instance) editor.select([instance.id]);
  return instance;
}

/** Creates the thumbnail of a library symbol. */
export function librarySymbolThumbnail({ parts }: LibrarySymbol, size: number): HTMLElement {
  // The defaults for width, cap and join match those in styleOf, so that the thumbnail looks like
  // the placed symbol.
  const outlines = parts.map(({ d, fill, stroke, width = USUAL_WIDTH, cap, join, rule }) =>
    svgElement('path', {
      d,
      fill: fill ?? 'none',
      'fill-rule': rule,
      ...(stroke && {
        stroke,
        'stroke-width': width,
        'stroke-linecap': cap ?? 'butt',
        'stroke-linejoin': join ?? 'miter',
      }),
    }),
  );
  // The view box adds 2 units on each side of the grid, so strokes near the edge are not cut off.
  // At size 34, one unit is half a pixel.
  const picture = svgElement('svg', { width: size, height: size, viewBox: '-2 -2 68 68' }, ...outlines);
  return buildElement('span.sym-lib-thumb', { 'aria-hidden': 'true' }, picture);
}

function styleOf({ fill, stroke, width, cap, join }: LibraryPart): Partial<StyleFields> {
  const solid = (color?: string): Paint | null => (color ? { type: 'solid', color } : null);
  // A missing color becomes a null paint, and without a stroke the width is 0 even if the part
  // gives one.
  return {
    fill: solid(fill),
    stroke: solid(stroke),
    strokeWidth: stroke ? (width ?? USUAL_WIDTH) : 0,
    strokeCap: cap ?? 'butt',
    strokeJoin: join ?? 'miter',
  };
}
