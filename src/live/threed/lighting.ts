import { clamp } from '../../base/numbers';
import type { Paint } from '../../core/document/paint-types';
import { hexToRgb01, rgbToHex } from '../../engines/paint/color';
import { isFreeformPaint } from '../../engines/paint/freeform';
import { freeformAverageColor } from '../../engines/paint/freeform-color';
import { gradientColorAt, isGradientPaint } from '../../engines/paint/gradient';
import { addVec3, dotVec3, normalizeVec3, scaleVec3, subVec3, type Vec3 } from './space';
import type { ThreeDEffect } from './threed-effect';
import { isUnlit } from './threed-presets';

/** Red, green and blue, from 0 to 1. */
export type Color3 = readonly [number, number, number];

export interface Light {
  /** Points towards the light. */
  direction: Vec3;
  color: Color3;
  intensity: number;
  ambient: number;
}

export type Material = Pick<ThreeDEffect, 'roughness' | 'specular' | 'metallic' | 'reflection'> & {
  id: string;
};

/** The light that a point reflects: diffuse, highlight and environment reflection. */
export interface LightingTerms {
  diffuse: number;
  highlight: number;
  around: number;
}

export function rgb01ToHex([r, g, b]: Color3): string {
  return rgbToHex({ r: r * 255, g: g * 255, b: b * 255 });
}

/** Returns a single color for a paint: the middle of a gradient, or gray if the paint has no color. */
export function colorOfPaint(paint: Paint | null | undefined): string {
  if (isGradientPaint(paint) && paint.stops.length) return gradientColorAt(paint.stops, 0.5).color;
  if (isFreeformPaint(paint) && paint.points.length) return freeformAverageColor(paint);
  return paint?.type === 'solid' ? paint.color : '#b4b4b4';
}

export function effectLight(effect: ThreeDEffect): Light {
  const { lightX, lightY, lightZ, lightColor, intensity, ambient } = effect;
  const direction = normalizeVec3([lightX, lightY, lightZ]);
  return { direction, color: hexToRgb01(lightColor), intensity, ambient };
}

export function effectMaterial({
  material,
  roughness,
  specular,
  metallic,
  reflection,
}: ThreeDEffect): Material {
  return { id: material, roughness, specular, metallic, reflection };
}

export function lightingTerms(normal: Vec3, viewDir: Vec3, material: Material, light: Light): LightingTerms {
  const diffuse = Math.max(0, dotVec3(normal, light.direction));
  const polish = 1 - material.roughness;
  const half = normalizeVec3(addVec3(light.direction, viewDir));
  const shine = diffuse > 0 ? Math.max(0, dotVec3(normal, half)) ** (2 + 220 * polish ** 2) : 0;
  const mirrored = subVec3(scaleVec3(normal, 2 * dotVec3(normal, viewDir)), viewDir);
  return {
    diffuse,
    highlight: clamp(shine * material.specular * (0.35 + 0.65 * polish), 0, 1),
    around: clamp(environmentTerm(-mirrored[1]), 0, 1),
  };
}

/** Returns the brightness of the environment that polished surfaces reflect: sky, horizon or ground. */
function environmentTerm(height: number): number {
  const sky = 0.62 + 0.38 * clamp(height, 0, 1);
  const ground = 0.08 + 0.14 * clamp(1 + height, 0, 1);
  const horizon = 0.25 * Math.exp(-((height - 0.12) ** 2) / 0.004);
  return ground + (sky - ground) * clamp((height + 0.05) / 0.1, 0, 1) + horizon;
}

export function combineLighting(
  base: Color3,
  terms: LightingTerms,
  material: Material,
  light: Light,
): Color3 {
  const { metallic, reflection } = material;
  const { ambient, intensity } = light;
  const channel = (i: 0 | 1 | 2): number => {
    const tint = metallic * base[i] + 1 - metallic;
    const scattered =
      base[i] *
      (ambient + intensity * terms.diffuse * light.color[i]) *
      ((1 - 0.75 * metallic) * (1 - 0.6 * reflection));
    const metal = base[i] * metallic * 0.25 * (ambient + intensity * terms.diffuse);
    const highlight = terms.highlight * intensity * light.color[i] * tint;
    return clamp(scattered + metal + highlight + reflection * terms.around * tint, 0, 1);
  };
  return [channel(0), channel(1), channel(2)];
}

/** Returns the lit color of a surface point. Values of `steps` above 1 limit the number of tones. */
export function shadeColor(
  base: Color3,
  normal: Vec3,
  viewDir: Vec3,
  material: Material,
  light: Light,
  steps = 0,
): Color3 {
  if (isUnlit(material.id)) return base;
  const { diffuse, highlight, around } = lightingTerms(normal, viewDir, material, light);
  const terms = {
    diffuse: inSteps(diffuse, steps),
    highlight: inSteps(highlight, steps),
    around: inSteps(around, steps),
  };
  return combineLighting(base, terms, material, light);
}

export function inSteps(value: number, steps: number): number {
  return steps > 1 ? Math.round(value * (steps - 1)) / (steps - 1) : value;
}
