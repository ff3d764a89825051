import type { Node, StyleFields } from '../../core/document/node';
import type { ColorFields, SolidPaint } from '../../core/document/paint-types';
import type { StyledSubpaths } from '../../core/document/styled-outlines';
import { GeomOp, type GeomResult, type GeomShape } from '../../engines/geometry/geometry-codec';
import { geometryForEffect } from './cached-geometry';
import { hardMixColor, softMixColor, solidHex } from './mix-colors';
import { ownerOf } from './path-effects';
import { styleInPlace } from './style-in-place';
import { trapItems } from './trap-items';
import type { TrapOptions } from './trap-options';

type MixColors = (colors: readonly ColorFields[]) => ColorFields;

/** Mixes the colors of overlapping areas like inks. */
export function hardMixItems(items: StyledSubpaths[], group: Node): StyledSubpaths[] | null {
  return mixItems(items, hardMixColor, group);
}

/** Lets lower colors show through in overlapping areas. */
export function softMixItems(items: StyledSubpaths[], rate: number, group: Node): StyledSubpaths[] | null {
  return mixItems(items, colors => softMixColor(colors, rate), group);
}

/** Adds trapping strips along the borders between the items. */
export function addTraps(
  items: StyledSubpaths[],
  options: TrapOptions,
  group: Node,
): StyledSubpaths[] | null {
  const faces = divideItems(items, group);
  if (!faces) return faces === null ? items : null;
  const traps = trapItems(faceItems(faces.results, faces.owners), options, geometryForEffect);
  return traps && [...items, ...traps];
}

function mixItems(items: StyledSubpaths[], mix: MixColors, group: Node): StyledSubpaths[] | null {
  const faces = divideItems(items, group);
  if (!faces) return faces === null ? items : null;
  const areas = new Set(faces.owners);
  const owners = faces.owners.map(owner => ({ ...owner, style: styleInPlace(owner) }));
  return [...items.filter(item => !areas.has(item)), ...mixFaces(faces.results, owners, mix)];
}

/**
 * Divides the filled shapes into faces. Returns null if there are fewer than two, undefined while there is no
 * result.
 */
function divideItems(items: readonly StyledSubpaths[], group: Node) {
  const { shapes, owners } = mixOperands(items);
  if (shapes.length < 2) return null;
  const results = geometryForEffect(GeomOp.DIVIDE, shapes, [], { owner: ownerOf(group) });
  return results && { results, owners };
}

/** Returns the items with a fill, and the filled area of each. */
export function mixOperands(items: readonly StyledSubpaths[]): {
  shapes: GeomShape[];
  owners: StyledSubpaths[];
} {
  const shapes: GeomShape[] = [];
  const owners: StyledSubpaths[] = [];
  for (const item of items) {
    const subpaths = item.subpaths.filter(
      ({ anchors, closed, paint }) => closed && !paint && anchors.length > 1,
    );
    if (!item.style.fill || !subpaths.length) continue;
    shapes.push({ subpaths, filled: true, evenodd: item.fillRule === 'evenodd' });
    owners.push(item);
  }
  return { shapes, owners };
}

/** Returns each face as an item with the style of its owner, but without a stroke. */
export function faceItems(
  faces: readonly GeomResult[],
  owners: readonly StyledSubpaths[],
  fillOf: (face: GeomResult) => StyleFields['fill'] | undefined = face => owners[face.owner].style.fill,
): StyledSubpaths[] {
  return faces.flatMap(face => {
    const owner = owners[face.owner];
    if (!owner || !face.subpaths.length) return [];
    const style = { ...owner.style, fill: fillOf(face), stroke: null };
    return { ...owner, style, fillRule: 'nonzero', subpaths: face.subpaths };
  });
}

/**
 * Returns the faces in their mixed colors. If a face has any paint other than solid colors, it keeps the
 * topmost fill.
 */
function mixFaces(
  faces: readonly GeomResult[],
  owners: readonly StyledSubpaths[],
  mix: MixColors,
): StyledSubpaths[] {
  return faceItems(faces, owners, ({ owner, cover }) => {
    const below = cover.toSorted((a, b) => a - b);
    const fills = below.map(index => owners[index]?.style.fill);
    const colors = fills.flatMap(fill => (solidHex(fill) ? (fill as SolidPaint) : []));
    const isMixed = colors.length > 1 && colors.length === cover.length;
    return isMixed ? { type: 'solid', ...mix(colors) } : owners[owner].style.fill;
  });
}
