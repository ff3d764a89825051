import type { Paint } from '../../core/document/paint-types';
import { subpathsBounds } from '../../core/geometry/curves';
import { hexToRgb01 } from '../../engines/paint/color';
import { absoluteGradient, isGradientPaint } from '../../engines/paint/gradient';
import { solidPaint } from './face-paints';
import { effectLight, effectMaterial, shadeColor } from './lighting';
import { castShadow, threeDProjection } from './projection';
import type { DrawnFace, RenderedThreeD } from './render-threed';
import { type Point2, polylinesOfSubpaths } from './rings';
import { dotVec3, eulerMatrix, lengthVec3, mat3MulVec3, scaleVec3, type Vec3 } from './space';
import type { ThreeDEffect } from './threed-effect';
import { meshTolerance, originOf, type SourceItem } from './threed-model';
import { isUnlit } from './threed-presets';

/** Rotates flat artwork in space. Returns null if there is none. */
export function renderRotateFlat(items: readonly SourceItem[], effect: ThreeDEffect): RenderedThreeD | null {
  const bounds = subpathsBounds(items.flatMap(({ subpaths }) => subpaths));
  if (!bounds) return null;
  const origin = originOf(bounds, effect);
  const rotation = eulerMatrix(effect.rotX, effect.rotY, effect.rotZ);
  const turn = ([x, y]: Point2): Vec3 => mat3MulVec3(rotation, [x - origin[0], y - origin[1], 0]);
  const tolerance = meshTolerance(bounds, effect, false) / 4;
  const turned = items
    .filter(({ isArea }) => isArea)
    .map(item => ({
      item,
      rings: polylinesOfSubpaths(item.subpaths, tolerance, true).map(({ points }) => points.map(turn)),
    }));
  const radius = Math.max(0.001, ...turned.flatMap(({ rings }) => rings.flat().map(lengthVec3)));
  const projection = threeDProjection(effect.perspective, radius, origin);

  const viewDir = projection.viewDir([0, 0, 0]);
  const plane = mat3MulVec3(rotation, [0, 0, 1]);
  const normal = dotVec3(plane, viewDir) < 0 ? scaleVec3(plane, -1) : plane;
  const light = effectLight(effect);
  const paintOf = ({ paint, subpaths }: SourceItem): Paint => {
    const own: Paint = effect.color ? { type: 'solid', color: effect.color } : paint;
    if (own.type === 'solid') {
      if (isUnlit(effect.material)) return own;
      const steps = effect.shading === 'banded' ? effect.steps : 0;
      const lit = shadeColor(hexToRgb01(own.color), normal, viewDir, effectMaterial(effect), light, steps);
      return { ...solidPaint(lit), ...(own.opacity !== undefined && { opacity: own.opacity }) };
    }
    if (!isGradientPaint(own)) return own;
    const { x1 = 0, y1 = 0, x2 = 0, y2 = 0, ...gradient } = absoluteGradient(own, subpathsBounds(subpaths)!);
    const [from, to] = [turn([x1, y1]), turn([x2, y2])].map(projection.project);
    return { ...gradient, x1: from[0], y1: from[1], x2: to[0], y2: to[1] } as Paint;
  };
  const faces = turned.flatMap(({ item, rings }): DrawnFace[] => {
    if (!rings.length) return [];
    const paint = paintOf(item);
    const isWire = effect.material === 'wire';
    return [
      {
        rings: rings.map(ring => ring.map(projection.project)),
        fill: isWire ? null : paint,
        stroke: isWire ? paint : null,
        strokeWidth: isWire ? 0.5 : 0,
        opacity: item.opacity * effect.opacity,
        source: item.source,
        ...(!effect.color && item.paint.type === 'solid' && { own: item.paint }),
      },
    ];
  });
  const shadow = effect.shadow
    ? castShadow(
        turned.flatMap(({ rings }) => (rings.length ? [outlineFirst(rings)] : [])),
        effect,
        light.direction,
        projection,
        { places: turned.flatMap(({ rings }) => rings.flat()), radius },
      )
    : null;
  return { faces, shadow };
}

/** Moves the outer ring, which is the widest, before its holes. */
function outlineFirst(rings: readonly Vec3[][]): Vec3[][] {
  const spans = rings.map(ring => Math.max(...ring.map(lengthVec3)));
  const widest = spans.indexOf(Math.max(...spans));
  return [rings[widest], ...rings.filter((_, i) => i !== widest)];
}
