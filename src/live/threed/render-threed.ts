import type { Paint, SolidPaint } from '../../core/document/paint-types';
import { hexToRgb01 } from '../../engines/paint/color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { gradientPaintAt } from '../../engines/paint/mix-inks';
import { centroidOf, orderFaces, type SpaceFace } from './face-order';
import { bandPieces, fitFaceGradient, solidPaint } from './face-paints';
import {
  type Color3,
  effectLight,
  effectMaterial,
  type Light,
  lightingTerms,
  type Material,
  shadeColor,
} from './lighting';
import { castShadow, type Projection, type Shadow, threeDProjection } from './projection';
import type { Ring } from './rings';
import {
  addVec3,
  dotVec3,
  eulerMatrix,
  mat3MulVec3,
  normalizeVec3,
  polygonNormal,
  scaleVec3,
  subVec3,
  type Vec3,
} from './space';
import type { ThreeDEffect } from './threed-effect';
import type { SourceItem, ThreeDModel } from './threed-model';
import { isUnlit } from './threed-presets';

/** A face as drawn on the page. */
export interface DrawnFace {
  /** The outline and its holes. */
  rings: readonly Ring[];
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
  opacity: number;
  /** Id of the node that a click on the face selects. */
  source: string;
  /** The paint before lighting. */
  own?: SolidPaint;
}

export interface RenderedThreeD {
  /** Sorted from back to front. */
  faces: DrawnFace[];
  shadow: Shadow | null;
}

/**
 * Width of a stroke that hides the gaps between adjacent faces. At 100%, 1.6% of the background shows through
 * them; with half a point it would be 6%, seen as streaks on letters.
 */
const SEAM_STROKE_WIDTH = 0.75;
const WIRE_WIDTH = 0.5;
/** Objects with a lower opacity also show their back faces. */
const OPAQUE = 0.999;

/** Rotates, lights and projects solids. */
export function renderThreeD(model: ThreeDModel, effect: ThreeDEffect): RenderedThreeD {
  const projection = threeDProjection(effect.perspective, model.radius, model.origin);
  const light = effectLight(effect);
  const { faces, lit, places } = visibleFaces(model, effect, projection, light.direction);
  const ordered = orderFaces(faces, projection, model.radius * 1e-5);
  const painter = new FacePainter(model, effect, projection);
  return {
    faces: ordered.flatMap(face => painter.paint(face)),
    shadow: effect.shadow
      ? castShadow(lit, effect, light.direction, projection, { places, radius: model.radius })
      : null,
  };
}

/** Returns the rotated visible faces, and the faces that cast a shadow, as outlines with holes. */
function visibleFaces(model: ThreeDModel, effect: ThreeDEffect, { viewDir }: Projection, toLight: Vec3) {
  const rotation = eulerMatrix(effect.rotX, effect.rotY, effect.rotZ);
  const showsInside = effect.material === 'wire' || effect.opacity < OPAQUE;
  const faces: SpaceFace[] = [];
  const lit: (readonly Vec3[])[][] = [];
  const places: Vec3[] = [];
  model.entries.forEach(({ mesh, normals, centers, corners, item }, entry) => {
    const verts = mesh.verts.map(place => mat3MulVec3(rotation, place));
    if (effect.shadow) for (const place of verts) places.push(place);
    const isSeeThrough = showsInside || opacityOf(item) < OPAQUE;
    mesh.faces.forEach(({ rings, part, twoSided }, i) => {
      const normal = mat3MulVec3(rotation, normals[i]);
      const isOneSided = mesh.closed && !twoSided;
      const isFacing = dotVec3(normal, viewDir(mat3MulVec3(rotation, centers[i]))) > 1e-7;
      const isHidden = !isFacing && isOneSided && !isSeeThrough;
      const isLit = effect.shadow && (!isOneSided || dotVec3(normal, toLight) > 0);
      if (isHidden && !isLit) return;
      const [points, ...holes] = rings.map(ring => ring.map(corner => verts[corner]));
      if (isLit) lit.push([points, ...holes]);
      if (isHidden) return;
      const side = isFacing ? 1 : -1;
      const round = corners[i]?.map(corner => scaleVec3(mat3MulVec3(rotation, corner), side)) ?? null;
      const face = { points, normals: round, holes, normal: scaleVec3(normal, side), entry, part };
      faces.push(...flatPieces(face, model.radius));
    });
  });
  return { faces, lit, places };
}

/** Splits a face that isn't flat into triangles. */
function flatPieces(face: SpaceFace, radius: number): SpaceFace[] {
  const { points, normals, holes, normal } = face;
  const isFlat = points.every(point => Math.abs(dotVec3(subVec3(point, points[0]), normal)) <= radius * 1e-3);
  if (points.length < 4 || holes.length || isFlat) return [face];
  return points.slice(2).flatMap((point, i) => {
    const corners = [points[0], points[i + 1], point];
    const own = polygonNormal(corners);
    if (dotVec3(own, own) < 1e-18) return [];
    const towards = normalizeVec3(own);
    return {
      ...face,
      points: corners,
      normals: normals && [normals[0], normals[i + 1], normals[i + 2]],
      normal: dotVec3(towards, normal) < 0 ? scaleVec3(towards, -1) : towards,
    };
  });
}

/**
 * Returns an opaque solid paint with the inks of a paint, or the middle of a gradient. Faces keep these inks
 * where lighting doesn't change their color. Opacity is applied to the faces instead.
 */
function inkedPaint(paint: Paint): SolidPaint | null {
  const solid = isGradientPaint(paint) && paint.stops.length ? gradientPaintAt(paint.stops, 0.5) : paint;
  if (solid.type !== 'solid') return null;
  return (solid.opacity ?? 1) < 1 ? { ...solid, opacity: 1 } : solid;
}

/** Returns the opacity of an item, including that of its paint. */
function opacityOf({ paint, opacity }: SourceItem): number {
  return opacity * (paint.type === 'solid' ? (paint.opacity ?? 1) : 1);
}

/** Calculates the colors of faces. */
class FacePainter {
  private readonly effect: ThreeDEffect;
  private readonly projection: Projection;
  private readonly items: { item: SourceItem; base: Color3; own: SolidPaint; opacity: number }[];
  private readonly steps: number;
  private readonly light: Light;
  private readonly material: Material;

  constructor(model: ThreeDModel, effect: ThreeDEffect, projection: Projection) {
    this.effect = effect;
    this.projection = projection;
    this.light = effectLight(effect);
    this.material = effectMaterial(effect);
    this.steps = effect.shading === 'banded' ? effect.steps : 0;
    this.items = model.entries.map(({ item }) => {
      const color = effect.color || item.color;
      const own: SolidPaint = (!effect.color && inkedPaint(item.paint)) || { type: 'solid', color };
      const opacity = effect.opacity * opacityOf(item);
      return { item, base: hexToRgb01(color), own, opacity };
    });
  }

  paint(face: SpaceFace): DrawnFace[] {
    const { effect, projection } = this;
    const { item, own, opacity } = this.items[face.entry];
    const rings = [face.points, ...face.holes].map(ring => ring.map(projection.project));
    if (effect.material === 'wire')
      return [{ rings, fill: null, stroke: own, strokeWidth: WIRE_WIDTH, opacity: 1, source: item.source }];
    const isOpaque = opacity >= OPAQUE;
    const hasSeam = isOpaque && !(face.whole && (face.holes.length || face.part === 'cap'));
    return this.fills(face, rings).map(({ rings, paint }) => ({
      rings,
      fill: paint,
      stroke: hasSeam ? paint : null,
      own,
      strokeWidth: hasSeam ? SEAM_STROKE_WIDTH : 0,
      opacity: isOpaque ? 1 : opacity,
      source: item.source,
    }));
  }

  private fills(face: SpaceFace, rings: Ring[]): { rings: Ring[]; paint: Paint }[] {
    const { effect, steps, light, material } = this;
    const { base, own } = this.items[face.entry];
    if (isUnlit(effect.material)) return [{ rings, paint: own }];
    const { viewDir } = this.projection;
    const { points, normals } = face;
    if (normals && steps) {
      const terms = points.map((point, i) => lightingTerms(normals[i], viewDir(point), material, light));
      return bandPieces(rings[0], terms, steps, base, material, light).map(({ ring, paint }) => ({
        rings: [ring],
        paint,
      }));
    }
    if (normals && effect.shading === 'smooth') {
      const colors = points.map((point, i) => shadeColor(base, normals[i], viewDir(point), material, light));
      const paint = fitFaceGradient(rings[0], colors) ?? solidPaint(meanColor(colors));
      return [{ rings, paint }];
    }
    const normal = normals ? normalizeVec3(normals.reduce(addVec3)) : face.normal;
    const color = shadeColor(base, normal, viewDir(centroidOf(points)), material, light, steps);
    return [{ rings, paint: solidPaint(color) }];
  }
}

function meanColor(colors: readonly Color3[]): Color3 {
  return scaleVec3(colors.reduce(addVec3), 1 / colors.length);
}
