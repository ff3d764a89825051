import type { Node, NodeBase } from '../../core/document/node';
import type { ColorFields, SolidPaint } from '../../core/document/paint-types';
import type { Point } from '../../core/geometry/types';
import { besideColor, keptPaint } from '../../engines/paint/kept-color';

declare module '../../core/document/node' {
  interface NodeKinds {
    flare: FlareNode;
  }
}

/**
 * Settings of a flare. Diameter and path are in points, the direction is in degrees, and other sizes are
 * percentages.
 */
export interface FlareSettings {
  center: { diameter: number; opacity: number; brightness: number };
  halo: { growth: number; fuzziness: number };
  rays: { on: boolean; number: number; longest: number; fuzziness: number };
  /** `path` and `direction` only apply to new flares. Existing ones have an end point instead. */
  rings: { on: boolean; path: number; number: number; largest: number; direction: number };
}

/** A lens flare. Its artwork is generated from these fields and always looks the same. */
export interface FlareNode extends NodeBase, FlareSettings {
  type: 'flare';
  cx: number;
  cy: number;
  /** The end of the line of rings, which starts at the center. */
  ex: number;
  ey: number;
  /** Seed for all random values. 0 counts as 1. */
  seed: number;
  /** `#rrggbb`. */
  color: string;
  /** The inks and the linked swatch of `color`. Ignored if `color` no longer matches. */
  colorFields?: ColorFields;
}

export const FLARE_DEFAULTS: Readonly<FlareSettings & { color: string }> = Object.freeze({
  center: { diameter: 100, opacity: 50, brightness: 30 },
  halo: { growth: 20, fuzziness: 50 },
  rays: { on: true, number: 15, longest: 300, fuzziness: 100 },
  rings: { on: true, path: 300, number: 10, largest: 50, direction: 45 },
  color: '#ffffff',
});

type StoredSettings = { [Group in keyof FlareSettings]?: Partial<FlareSettings[Group]> } & { color?: string };

export function isFlare(node: Node | null | undefined): node is FlareNode {
  return node?.type === 'flare';
}

/** Returns complete settings, with defaults for missing fields. */
export function flareSettings(stored: StoredSettings | null | undefined): FlareSettings & { color: string } {
  return {
    center: { ...FLARE_DEFAULTS.center, ...stored?.center },
    halo: { ...FLARE_DEFAULTS.halo, ...stored?.halo },
    rays: { ...FLARE_DEFAULTS.rays, ...stored?.rays },
    rings: { ...FLARE_DEFAULTS.rings, ...stored?.rings },
    color: stored?.color || FLARE_DEFAULTS.color,
  };
}

/** Returns the end point of the rings. 0° points right, 90° up. */
export function flareEndPoint(
  cx: number,
  cy: number,
  { path, direction = 0 }: Pick<FlareSettings['rings'], 'path' | 'direction'>,
): { ex: number; ey: number } {
  const angle = (direction * Math.PI) / 180;
  return { ex: cx + Math.cos(angle) * path, ey: cy - Math.sin(angle) * path };
}

/** Returns the length and direction of the line of rings, in the form that `flareEndPoint` accepts. */
export function ringLine({ cx, cy, ex, ey }: FlareNode): { path: number; direction: number } {
  return {
    path: Math.hypot(ex - cx, ey - cy),
    direction: (Math.atan2(cy - ey, ex - cx) * 180) / Math.PI,
  };
}

/** Returns the color of a flare as a paint, with its inks and its swatch. */
export function flarePaint({ color, colorFields }: Pick<FlareNode, 'color' | 'colorFields'>): SolidPaint {
  return keptPaint(color, colorFields);
}

/**
 * Returns the color fields of a flare for a paint. Leaves out opacity, which flares have separate settings
 * for.
 */
export function inColor(
  color: ColorFields,
): Pick<FlareNode, 'color'> & { colorFields: ColorFields | undefined } {
  return { color: color.color, colorFields: besideColor(color) };
}

/** Returns the handles of a flare, in the order of hit testing. */
export function flareHandles({ cx, cy, ex, ey }: FlareNode): { end: Point; center: Point } {
  return { end: { x: ex, y: ey }, center: { x: cx, y: cy } };
}
