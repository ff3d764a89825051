/*
 * Shades a surface whose height is the alpha of an image. For each pixel, `lit` combines the slope
 * of the surface with the direction and strength that the light function returns. That function is
 * built once per step from the light's child element, with a cone added for spotlights. Positions
 * and heights are converted to pixels beforehand, so they can be subtracted directly.
 */
import { clamp01 } from '../mix-colors';
import { slopes } from '../relief';
import { emptyImage, type FilterPlanes } from './filter-planes';
import type { FilterSpace } from './filter-space';
import { type Attributes, type FilterPrimitive, filterNumber } from './svg-filter';

type Vector = readonly [number, number, number];

/**
 * Applies lighting to an image, with its alpha channel as the height map. `color` is the color of the light.
 */
export function lit(
  step: FilterPrimitive,
  image: FilterPlanes,
  space: FilterSpace,
  color: Vector,
): FilterPlanes {
  const { w, h } = image;
  const { attrs, type } = step;
  const height = image.planes[3];
  const result = emptyImage(w, h, image.isLinear);
  const [r, g, b, a] = result.planes;
  const isSpecular = type === 'feSpecularLighting';
  const scale = filterNumber(attrs.surfaceScale, 1) * space.k;
  const constant = filterNumber(attrs[isSpecular ? 'specularConstant' : 'diffuseConstant'], 1);
  const exponent = filterNumber(attrs.specularExponent, 1);
  const light = lightOf(step, space);
  const { gx, gy } = slopes(height, w, h);
  for (let y = 0, i = 0; y < h; y++)
    for (let x = 0; x < w; x++, i++) {
      const [nx, ny] = [-2 * scale * gx[i], -2 * scale * gy[i]];
      // The values are copied out at once because the next call overwrites the object.
      const { x: lx, y: ly, z: lz, strength } = light(x, y, height[i] * scale);
      // Specular lighting uses the vector halfway between the light and the viewer.
      const toward = isSpecular ? lz + 1 : lz;
      // Covers the lengths of both the normal (nx, ny, 1) and the light vector, so neither is
      // normalized before. On a flat surface with lz = 0.5, diffuse light gives 0.5, and specular
      // light gives 1.5 / 1.732 = 0.866 before the exponent.
      const length = Math.sqrt(nx * nx + ny * ny + 1) * Math.sqrt(lx * lx + ly * ly + toward * toward);
      // Surfaces turned away get no light, and a negative base can't reach the power below. The
      // fallback of 1 is for specular light from straight behind, where the halfway vector is
      // zero.
      const facing = Math.max(0, (nx * lx + ny * ly + toward) / (length || 1));
      const factor = constant * strength * (isSpecular ? facing ** exponent : facing);
      r[i] = clamp01(factor * color[0]);
      g[i] = clamp01(factor * color[1]);
      b[i] = clamp01(factor * color[2]);
      // Specular highlights are transparent where they are dark, and the largest channel is the
      // lowest alpha that no premultiplied color exceeds. Diffuse results are opaque.
      a[i] = isSpecular ? Math.max(r[i], g[i], b[i]) : 1;
    }
  return result;
}

/**
 * Returns the direction and strength of the light at a point of the surface. Always returns the same object,
 * to avoid allocations.
 */
type Light = (x: number, y: number, z: number) => { x: number; y: number; z: number; strength: number };

function lightOf({ children }: FilterPrimitive, space: FilterSpace): Light {
  const source = children.find(({ type }) => /^fe(Distant|Point|Spot)Light$/.test(type));
  const attrs = source?.attrs ?? {};
  const ray = { x: 1, y: 0, z: 0, strength: 1 };
  // A step without a light element is treated as a distant light without attributes. The direction
  // is the same everywhere, so it is calculated once.
  if (!source || source.type === 'feDistantLight') {
    const [azimuth, elevation] = ['azimuth', 'elevation'].map(
      name => (filterNumber(attrs[name]) * Math.PI) / 180,
    );
    ray.x = Math.cos(azimuth) * Math.cos(elevation);
    ray.y = Math.sin(azimuth) * Math.cos(elevation);
    ray.z = Math.sin(elevation);
    return () => ray;
  }
  const from = pointOf(attrs, ['x', 'y', 'z'], space);
  const cone = source.type === 'feSpotLight' ? coneOf(attrs, from, space) : () => 1;
  return (x, y, z) => {
    const [dx, dy, dz] = [from[0] - x, from[1] - y, from[2] - z];
    const distance = Math.sqrt(dx * dx + dy * dy + dz * dz) || 1;
    ray.x = dx / distance;
    ray.y = dy / distance;
    ray.z = dz / distance;
    // Has to come after the direction is set, as the cone reads it from `ray`.
    ray.strength = cone(ray);
    return ray;
  };
}

/** Returns a function for the strength of a spotlight in a direction. */
function coneOf(attrs: Attributes, from: Vector, space: FilterSpace) {
  const to = pointOf(attrs, ['pointsAtX', 'pointsAtY', 'pointsAtZ'], space);
  const axis = to.map((value, i) => value - from[i]);
  const length = Math.hypot(...axis) || 1;
  // Without an angle, the cone covers the whole half in front of the light. The sign of an angle
  // is ignored, and 60 degrees gives a limit of 0.5.
  const limit = attrs.limitingConeAngle
    ? Math.cos((Math.abs(filterNumber(attrs.limitingConeAngle)) * Math.PI) / 180)
    : 0;
  const exponent = filterNumber(attrs.specularExponent, 1);
  return ({ x, y, z }: { x: number; y: number; z: number }): number => {
    // The ray points to the light but the axis points away from it, hence the minus. The result is
    // the cosine of the angle between them: 60 degrees off the axis gives 0.5, and an exponent of
    // 2 makes that 0.25.
    const along = -(x * axis[0] + y * axis[1] + z * axis[2]) / length;
    return along <= 0 || along < limit ? 0 : along ** exponent;
  };
}

/**
 * `place` counts from the center of the first pixel, which matches the whole numbers that `lit`
 * passes as x and y.
 */
function pointOf(attrs: Attributes, [x, y, z]: readonly string[], space: FilterSpace): Vector {
  return [
    space.place(filterNumber(attrs[x]), 'x'),
    space.place(filterNumber(attrs[y]), 'y'),
    space.height(filterNumber(attrs[z])),
  ];
}
