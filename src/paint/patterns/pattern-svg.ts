/*
 * Writes a pattern paint as an SVG pattern element whose content refers to a shared group with the
 * artwork. `artDefinition` writes that group once per writer and swatch and gives its id, so
 * paints that differ in their transform alone share it. Patterns inside the artwork come back
 * through the writer, and `enterPattern` ends the recursion.
 */
import { getOrMake } from '../../base/get-or-make';
import { roundTo } from '../../base/numbers';
import type { Node } from '../../core/document/node';
import type { PatternPaint } from '../../core/document/paint-types';
import { IDENTITY_MATRIX, multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { inSpaceOf } from '../../core/render/paint-space';
import { findPattern, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { tileLattice, tileOffsetsCovering } from '../../engines/paint/tiling';
import type { Markup, SvgWriter } from '../../io/export-hooks';
import { patternArtBounds, patternArtDocument } from './pattern-art';
import { enterPattern } from './pattern-nesting';

/** The ids of pattern artwork that was written to each file. */
const artIds = new WeakMap<SvgWriter, Map<PatternSwatch, string>>();

/**
 * Writes an SVG pattern that repeats its artwork, which is stored once per file. Returns null if there is
 * nothing to paint.
 */
export function writePatternSvg(
  writer: SvgWriter,
  paint: PatternPaint,
  node: Node,
  mapped: boolean | Matrix,
): string | null {
  const pattern = findPattern(writer.doc, paint.id);
  const art = pattern && patternArtBounds(pattern, writer.doc);
  const artId = art && artDefinition(writer, pattern);
  // No id means that the pattern is unknown, has no bounds, is nested too deeply or has artwork
  // that writes nothing.
  if (!artId) return null;
  const { cell } = tileLattice(pattern);
  // SVG clips the content to the cell, so what crosses an edge has to come in again from the other
  // side. In a cell of 20, a shape from -4 to 16 is needed at offsets 0 and 20.
  const copies = tileOffsetsCovering(pattern, cell, art).map(({ dx, dy }) => {
    const place = dx || dy ? ` x="${writer.n(dx)}" y="${writer.n(dy)}"` : '';
    return `${writer.nl(3)}<use${writer.href(`#${artId}`)}${place}/>`;
  });
  const size = ` width="${writer.n(cell.w)}" height="${writer.n(cell.h)}"`;
  const place = transformAttr(placeOf(writer, paint, node, mapped));
  return writer.def(
    'pat',
    id =>
      `${writer.nl(2)}<pattern id="${id}" patternUnits="userSpaceOnUse"${size}${place}>` +
      `${copies.join('')}${writer.nl(2)}</pattern>`,
  );
}

function artDefinition(writer: SvgWriter, pattern: PatternSwatch): string | null {
  const ids = getOrMake(artIds, writer, () => new Map());
  const known = ids.get(pattern);
  if (known) return known;
  const view = patternArtDocument(writer.doc, pattern);
  // Artwork has tile coordinates, so the page's origin must not be subtracted from it. Inside the
  // callback, `writer.doc` is the artwork's view.
  const body = enterPattern(() =>
    writer.within({ doc: view, origin: { x: 0, y: 0 }, cull: false, names: false }, () =>
      view.roots.map(id => writer.node(writer.doc.get(id)!, 3)).join(''),
    ),
  );
  if (!body) return null;
  const id = writer.def('a', own => `${writer.nl(2)}<g id="${own}">${body}${writer.nl(2)}</g>`);
  // The id is stored after the body is done, so a pattern that contains itself does not find its
  // own unfinished group. Its inner levels store their ids first, and the outermost replaces them.
  ids.set(pattern, id);
  return id;
}

function placeOf(
  { ox, oy }: SvgWriter,
  { transform = IDENTITY_MATRIX as Matrix }: PatternPaint,
  node: Node,
  mapped: boolean | Matrix,
): Matrix {
  // If `mapped` is true, the node's own space plays no part and the paint is merely moved by the
  // writer's origin: with `ox` at 10, everything shifts by -10. Otherwise a matrix is passed on as
  // the glyph matrix, and false becomes null.
  if (mapped === true) return multiplyMatrix(translateMatrix(-ox, -oy), transform);
  return inSpaceOf(node, transform, mapped || null);
}

function transformAttr(matrix: Matrix): Markup {
  // Leaves the attribute out for the identity, with some room for rounding errors.
  if (matrix.every((value, i) => Math.abs(value - IDENTITY_MATRIX[i]) < 1e-12)) return '';
  return ` patternTransform="matrix(${matrix.map(value => roundTo(value, 6)).join(' ')})"`;
}
