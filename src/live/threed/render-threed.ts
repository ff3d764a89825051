import type { Paint, SolidPaint } from '../../core/document/paint-types';
import { isGradientPaint } from '../../engines/paint/gradient';
import { gradientPaintAt } from '../../engines/paint/mix-inks';
import { orderByCover } from './cover-order';
import { withoutCovered } from './covered-faces';
import { cutWhereSolidsCross } from './crossing-solids';
import { faceLayers } from './face-layers';
import { centroidOf, orderByCutting, type SpaceFace } from './face-order';
import { bandPieces, fitFaceGradient, solidPaint } from './face-paints';
import { opacityOf } from './joined-areas';
import {
  type Color3,
  colorOfPaint,
  effectLight,
  effectMaterial,
  hexToRgb01,
  type Light,
  lightingTerms,
  type Material,
  shadeColor,
} from './lighting';
import { castShadow, type Projection, type Shadow, threeDProjection } from './projection';
import type { Ring } from './rings';
import { boxOf, separateBodies } from './separate-bodies';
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

/** A face as it is painted on the page. */
export interface DrawnFace {
  /** The outline and its holes. */
  rings: readonly Ring[];
  fill: Paint | null;
  stroke: Paint | null;
  strokeWidth: number;
  opacity: number;
  /** The node that a click on it means. */
  source: string;
  /** The outlines are those of several faces. */
  isBacking?: boolean;
  /** What it is laid on the page with, as a whole. */
  layer?: DrawnLayer;
  /** What it is painted with before light falls on it. */
  own?: SolidPaint;
}

/** Faces one after the other that let through what lies behind all of them, but not each other. */
export interface DrawnLayer {
  opacity: number;
}

export interface RenderedThreeD {
  /** From the farthest to the nearest. */
  faces: DrawnFace[];
  shadow: Shadow | null;
}

/** Faces are painted this much larger, so that nothing shines through where they meet. */
const SEAM_STROKE_WIDTH = 0.5;
const WIRE_WIDTH = 0.5;
const NO_STROKE = { stroke: null, strokeWidth: 0 };
/** What is less opaque shows its far side. */
const OPAQUE = 0.999;

/** Turns, lights and projects solids. A draft does without what only keeps seams dense. */
export function renderThreeD(model: ThreeDModel, effect: ThreeDEffect, draft = false): RenderedThreeD {
  const projection = threeDProjection(effect.perspective, model.radius, model.origin);
  const light = effectLight(effect);
  const { faces, lit, places } = visibleFaces(model, effect, projection, light.direction);
  const whole = draft || model.entries.length < 2 ? faces : cutWhereSolidsCross(faces, model.radius * 1e-5);
  const ordered = orderBodies(model, effect, whole, projection, draft);
  const painter = new FacePainter(model, effect, projection);
  // A solid alone has few faces that others of it cover.
  const groups =
    draft || effect.material === 'wire' || model.entries.length < 2
      ? ordered
      : withoutCovered(ordered, projection, face => painter.isOpaque(face));
  const isSeeThrough = !draft && effect.material !== 'wire' && faces.some(face => !painter.isOpaque(face));
  return {
    faces: isSeeThrough
      ? faceLayers(groups.flat(), projection, model.radius * 1e-3).flatMap(layer => painter.paintLayer(layer))
      : groups.flatMap(group =>
          draft ? group.flatMap(face => painter.paint(face)) : painter.paintAll(group),
        ),
    shadow: effect.shadow
      ? castShadow(lit, effect, light.direction, projection, { places, radius: model.radius })
      : null,
  };
}

/** Orders faces from the farthest to the nearest, those together that belong together. */
function orderBodies(
  model: ThreeDModel,
  effect: ThreeDEffect,
  faces: readonly SpaceFace[],
  projection: Projection,
  draft: boolean,
): SpaceFace[][] {
  const tolerance = model.radius * 1e-5;
  const eye = eyeOfModel(effect, projection.eye);
  const starts = model.entries.map((_, i) =>
    model.entries.slice(0, i).reduce((sum, { bodies }) => sum + bodies.length, 0),
  );
  const byBody = new Map<number, SpaceFace[]>();
  for (const face of faces) {
    const body = starts[face.entry] + face.body;
    const known = byBody.get(body);
    if (known) known.push(face);
    else byBody.set(body, [face]);
  }
  const facesOf = (group: readonly number[]) => group.flatMap(body => byBody.get(body) ?? []);
  const boxes = model.entries.flatMap(({ bodies }) => bodies);
  const pieces = { count: 0 };
  const separate = (bodies: readonly number[]): SpaceFace[][] =>
    separateBodies(
      bodies.map(body => boxes[body]),
      eye,
      tolerance,
    ).map(group => {
      const together = facesOf(group.map(i => bodies[i]));
      const isCap = ({ part }: SpaceFace) => part === 'cap';
      return (
        orderByCover(together, projection, tolerance) ??
        orderByCutting(
          [...together.filter(isCap), ...together.filter(face => !isCap(face))],
          projection.eye,
          tolerance,
          pieces,
        )
      );
    });
  if (draft || effect.kind !== 'revolve' || model.entries.length < 2) return separate(boxes.map((_, i) => i));
  // Revolved outlines are stacked slices, between which a solid within another would show, as a fill within its stroke.
  const whole = model.entries.map(({ bodies }) => boxOf(bodies.flatMap(({ least, most }) => [least, most])));
  return separateBodies(whole, eye, tolerance).flatMap(group => {
    const bodies = group.flatMap(entry => model.entries[entry].bodies.map((_, i) => starts[entry] + i));
    const ordered = group.length > 1 && orderByCover(facesOf(bodies), projection, tolerance);
    return ordered ? [ordered] : separate(bodies);
  });
}

/** Where the viewer is as seen from the object before it is turned. */
function eyeOfModel({ rotX, rotY, rotZ }: ThreeDEffect, eye: Vec3 | null): Vec3 {
  const m = eulerMatrix(rotX, rotY, rotZ);
  const back = [m[0], m[3], m[6], m[1], m[4], m[7], m[2], m[5], m[8]];
  if (eye) return mat3MulVec3(back, eye);
  const [x, y, z] = mat3MulVec3(back, [0, 0, 1]).map(value => (value < 0 ? -Infinity : Infinity));
  return [x, y, z];
}

/** The turned faces that a viewer sees, and those that throw a shadow, as outlines with holes. */
function visibleFaces(model: ThreeDModel, effect: ThreeDEffect, { toViewer }: Projection, toLight: Vec3) {
  const rotation = eulerMatrix(effect.rotX, effect.rotY, effect.rotZ);
  const showsInside = effect.material === 'wire' || effect.opacity < OPAQUE;
  const faces: SpaceFace[] = [];
  const lit: (readonly Vec3[])[][] = [];
  const places: Vec3[] = [];
  model.entries.forEach(({ mesh, normals, centers, corners, item }, entry) => {
    const verts = mesh.verts.map(place => mat3MulVec3(rotation, place));
    if (effect.shadow) for (const place of verts) places.push(place);
    const isSeeThrough = showsInside || opacityOf(item) < OPAQUE;
    mesh.faces.forEach(({ rings, part, twoSided, body }, i) => {
      const normal = mat3MulVec3(rotation, normals[i]);
      const isOneSided = mesh.closed && !twoSided;
      const isFacing = dotVec3(normal, toViewer(mat3MulVec3(rotation, centers[i]))) > 1e-7;
      const isHidden = !isFacing && isOneSided && !isSeeThrough;
      const isLit = effect.shadow && (!isOneSided || dotVec3(normal, toLight) > 0);
      if (isHidden && !isLit) return;
      const [points, ...holes] = rings.map(ring => ring.map(corner => verts[corner]));
      if (isLit) lit.push([points, ...holes]);
      if (isHidden) return;
      const side = isFacing ? 1 : -1;
      const round = corners[i]?.map(corner => scaleVec3(mat3MulVec3(rotation, corner), side)) ?? null;
      const towards = { normal: scaleVec3(normal, side), isFar: !isFacing };
      const face = { points, normals: round, holes, ...towards, entry, body, part };
      faces.push(...flatPieces(face, model.radius));
    });
  });
  return { faces, lit, places };
}

/** A twisted face as triangles. */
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
 * What stands for a paint with its inks, which faces keep where no light changes them; a gradient's middle. It lets nothing
 * through: that is what the opacity of the faces is for.
 */
function inkedPaint(paint: Paint): SolidPaint | null {
  const solid = isGradientPaint(paint) && paint.stops.length ? gradientPaintAt(paint.stops, 0.5) : paint;
  if (solid.type !== 'solid') return null;
  return (solid.opacity ?? 1) < 1 ? { ...solid, opacity: 1 } : solid;
}

/** Gives faces their colours. */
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

  /**
   * Paints faces over areas that are as large as all of one shade: edges are never drawn quite densely, and what lies
   * beneath would shine through between two of them. Each solid has its own right under it, since that may be another.
   */
  paintAll(faces: readonly SpaceFace[]): DrawnFace[] {
    const runs: SpaceFace[][] = [];
    for (const face of faces) {
      const last = runs.at(-1);
      if (last?.[0].entry === face.entry) last.push(face);
      else runs.push([face]);
    }
    return runs.flatMap(run => this.paintBacked(run, runs.length > 1));
  }

  private paintBacked(faces: readonly SpaceFace[], hasOthers: boolean): DrawnFace[] {
    const drawn = faces.flatMap(face => this.paint(face));
    const [first] = drawn;
    if (drawn.length < 2 || !first.fill || first.opacity < 1) return drawn;
    const shades = facesByShade(drawn);
    // Where two of them meet, they overlap.
    const hasSeam = hasOthers || shades.length > 1;
    const backings = shades.map(alike => {
      const backing = backingOf(alike);
      return hasSeam ? { ...backing, stroke: backing.fill, strokeWidth: SEAM_STROKE_WIDTH } : backing;
    });
    return [...backings, ...drawn];
  }

  /** Paints faces of one solid that don't cover each other, over areas that close the gaps between them. */
  paintLayer(faces: readonly SpaceFace[]): DrawnFace[] {
    if (this.isOpaque(faces[0])) return this.paintBacked(faces, true);
    const drawn = faces.flatMap(face => this.paint(face));
    if (drawn.length < 2) return drawn;
    const shades = facesByShade(drawn);
    // Without seams: beside a layer lie others, on which these would be seen.
    const backings = [...(shades.length > 1 ? [drawn] : []), ...shades].map(alike => backingOf(alike));
    const layer = { opacity: drawn[0].opacity };
    return [...backings, ...drawn].map(face => ({ ...face, opacity: 1, layer }));
  }

  isOpaque({ entry }: SpaceFace): boolean {
    return this.items[entry].opacity >= OPAQUE;
  }

  paint(face: SpaceFace): DrawnFace[] {
    const { effect, projection } = this;
    const { item, own, opacity } = this.items[face.entry];
    const rings = [face.points, ...face.holes].map(ring => ring.map(projection.project));
    if (effect.material === 'wire')
      return [{ rings, fill: null, stroke: own, strokeWidth: WIRE_WIDTH, opacity: 1, source: item.source }];
    const isOpaque = this.isOpaque(face);
    const hasSeam = isOpaque && !(face.isSplit && (face.holes.length || face.part === 'cap'));
    return this.fills(face, rings).map(({ rings, paint }) => ({
      ...{ rings, fill: paint, stroke: hasSeam ? paint : null, own },
      ...{
        strokeWidth: hasSeam ? SEAM_STROKE_WIDTH : 0,
        opacity: isOpaque ? 1 : opacity,
        source: item.source,
      },
    }));
  }

  private fills(face: SpaceFace, rings: Ring[]): { rings: Ring[]; paint: Paint }[] {
    const { effect, steps, light, material } = this;
    const { base, own } = this.items[face.entry];
    if (isUnlit(effect.material)) return [{ rings, paint: own }];
    const { toViewer } = this.projection;
    const { points, normals } = face;
    if (normals && steps) {
      const terms = points.map((point, i) => lightingTerms(normals[i], toViewer(point), material, light));
      return bandPieces(rings[0], terms, steps, base, material, light).map(({ ring, paint }) => ({
        rings: [ring],
        paint,
      }));
    }
    if (normals && effect.shading === 'smooth') {
      const colors = points.map((point, i) => shadeColor(base, normals[i], toViewer(point), material, light));
      const paint = fitFaceGradient(rings[0], colors) ?? solidPaint(meanColor(colors));
      return [{ rings, paint }];
    }
    const normal = normals ? normalizeVec3(normals.reduce(addVec3)) : face.normal;
    const color = shadeColor(base, normal, toViewer(centroidOf(points)), material, light, steps);
    return [{ rings, paint: solidPaint(color) }];
  }
}

/** An area as large as all of the faces, in the colour that they have in common. */
function backingOf(faces: readonly DrawnFace[]): DrawnFace {
  const [{ fill, source, own }] = faces;
  const mean = () => solidPaint(meanColor(faces.map(face => hexToRgb01(colorOfPaint(face.fill)))));
  const paint = faces.every(face => face.fill === fill) ? fill : mean();
  const rings = faces.flatMap(face => face.rings);
  return { rings, fill: paint, ...NO_STROKE, opacity: 1, source, own, isBacking: true };
}

/** Nobody tells colours from each other that differ by less in a line that is hardly there. */
const SHADE = 1 / 16;

/** Puts faces of one solid together that are about as bright; all of them when no two are. */
function facesByShade(faces: readonly DrawnFace[]): (readonly DrawnFace[])[] {
  const lit = faces.map(face => {
    const [r, g, b] = hexToRgb01(colorOfPaint(face.fill));
    return { face, brightness: 0.2126 * r + 0.7152 * g + 0.0722 * b };
  });
  lit.sort((a, b) => a.brightness - b.brightness);
  const shades: DrawnFace[][] = [];
  let darkest = -Infinity;
  for (const { face, brightness } of lit) {
    if (brightness - darkest > SHADE) {
      darkest = brightness;
      shades.push([]);
    }
    shades.at(-1)!.push(face);
  }
  return shades.length < faces.length ? shades : [faces];
}

function meanColor(colors: readonly Color3[]): Color3 {
  return scaleVec3(colors.reduce(addVec3), 1 / colors.length);
}
