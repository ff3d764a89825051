import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import { subpathsBounds } from '../../../core/geometry/curves';
import { soundParameters } from '../../../core/live/effect-types';
import { hexToRgb01 } from '../../../engines/paint/color';
import type { Color3 } from '../lighting';
import { polylinesOfSubpaths, type Ring, ringsToPolygons } from '../rings';
import { threeDSourceItems } from '../source-items';
import { eulerMatrix, mat3MulVec3, normalizeVec3, type Vec3 } from '../space';
import { findThreeDEffect, type ThreeDEffect } from '../threed-effect';
import { buildThreeDModel, meshTolerance, originOf, type SourceItem } from '../threed-model';
import { earClipTriangulate } from './triangulate';

export interface SolidMaterial {
  color: Color3;
  metallic: number;
  roughness: number;
  opacity: number;
  doubleSided: boolean;
}

/**
 * Triangles with the same material. Each corner has three numbers for its position and three for its normal.
 */
export interface SolidPart {
  material: SolidMaterial;
  positions: number[];
  normals: number[];
}

export interface Solid {
  name: string;
  parts: SolidPart[];
}

/** `view` exports objects with their current rotation, `model` without any. */
export type Orientation = 'view' | 'model';

/** Returns the 3D objects among the nodes as triangles, in points, with y up and z towards the viewer. */
export function collectSolids(
  doc: DocumentView,
  objects: readonly Node[],
  orientation: Orientation,
): Solid[] {
  const solids: Solid[] = [];
  for (const node of objects) {
    const stored = findThreeDEffect(node);
    const { items } = threeDSourceItems(doc, node);
    if (!stored || !items.length) continue;
    const effect = soundParameters<ThreeDEffect>(stored);
    const builder = new SolidBuilder(effect, orientation);
    if (effect.kind === 'rotate') addFlat(builder, items, effect);
    else addSolids(builder, items, effect);
    const parts = builder.parts.filter(({ positions }) => positions.length);
    const kind = effect.kind[0].toUpperCase() + effect.kind.slice(1);
    if (parts.length) solids.push({ name: node.name || `${kind} ${solids.length + 1}`, parts });
  }
  return solids;
}

function addSolids(builder: SolidBuilder, items: readonly SourceItem[], effect: ThreeDEffect): void {
  const model = buildThreeDModel(items, effect);
  if (!model) return;
  builder.origin = model.origin;
  for (const { item, mesh, normals, corners } of model.entries) {
    mesh.faces.forEach(({ rings, twoSided }, i) => {
      const outlines = rings.map(ring => ring.map(corner => mesh.verts[corner]));
      builder.add(item, twoSided || !mesh.closed, outlines, normals[i], corners[i]);
    });
  }
}

function addFlat(builder: SolidBuilder, items: readonly SourceItem[], effect: ThreeDEffect): void {
  const bounds = subpathsBounds(items.flatMap(({ subpaths }) => subpaths));
  if (!bounds) return;
  const [ox, oy] = originOf(bounds, effect);
  builder.origin = [ox, oy];
  for (const item of items) {
    const lines = polylinesOfSubpaths(item.subpaths, meshTolerance(bounds, effect, false) / 2, item.isArea);
    const rings = lines.flatMap(({ points, closed }) => (closed ? [points] : []));
    for (const { outer, holes } of ringsToPolygons(rings)) {
      const flat = (ring: Ring) => ring.map(([x, y]): Vec3 => [x - ox, y - oy, 0]);
      builder.add(item, true, [outer, ...holes].map(flat), [0, 0, 1], null);
    }
  }
}

/** Groups the triangles of an object by material. */
class SolidBuilder {
  readonly parts: SolidPart[] = [];
  /** The point in the document that becomes the center of the model. */
  origin: readonly [number, number] = [0, 0];
  private readonly effect: ThreeDEffect;
  private readonly turn: (direction: Vec3) => Vec3;
  private readonly byMaterial = new Map<string, SolidPart>();

  constructor(effect: ThreeDEffect, orientation: Orientation) {
    this.effect = effect;
    const rotation =
      orientation === 'model' ? eulerMatrix() : eulerMatrix(effect.rotX, effect.rotY, effect.rotZ);
    this.turn = direction => {
      const [x, y, z] = mat3MulVec3(rotation, direction);
      return [x, -y, z];
    };
  }

  /** Adds a face. `corners` has the vertex normals of smooth faces. */
  add(
    item: SourceItem,
    doubleSided: boolean,
    rings: readonly (readonly Vec3[])[],
    normal: Vec3,
    corners: readonly Vec3[] | null,
  ): void {
    const { color, metallic, roughness } = this.effect;
    const part = this.partOf({
      color: hexToRgb01(color || item.color),
      metallic,
      roughness,
      opacity: item.opacity * this.effect.opacity,
      doubleSided,
    });
    const [ox, oy] = this.origin;
    const place = (point: Vec3): Vec3 => {
      const [x, y, z] = this.turn(point);
      return [x + ox, y - oy, z];
    };
    const up = this.turn(normal);
    const places = rings.flat().map(place);
    const flat = rings.map(ring => ring.map(place).map(dropLargest(up)));
    for (const triangle of earClipTriangulate(flat[0], flat.slice(1))) {
      // `turn` mirrors the outlines.
      for (const i of triangle.toReversed()) {
        part.positions.push(...places[i]);
        part.normals.push(...normalizeVec3(corners?.[i] ? this.turn(corners[i]) : up));
      }
    }
  }

  private partOf(material: SolidMaterial): SolidPart {
    const key = JSON.stringify(material);
    let part = this.byMaterial.get(key);
    if (!part) {
      part = { material, positions: [], normals: [] };
      this.byMaterial.set(key, part);
      this.parts.push(part);
    }
    return part;
  }
}

/** Returns a function that projects points to 2D along the main axis of the normal. */
function dropLargest(normal: Vec3): (place: Vec3) => readonly [number, number] {
  const [x, y, z] = normal.map(Math.abs);
  if (z >= x && z >= y) return place => [place[0], place[1]];
  return x >= y ? place => [place[1], place[2]] : place => [place[2], place[0]];
}
