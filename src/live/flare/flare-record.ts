import type { Node, NodeBase } from '../../core/document/node';
import type { ColorFields, SolidPaint } from '../../core/document/paint-types';
import type { Point } from '../../core/geometry/types';
import { besideColor, keptPaint } from '../../engines/paint/kept-color';

declare module '../../core/document/node' {
  interface NodeKinds {
    flare: FlareNode;
  }
}

/** What a flare looks like. Opacities, brightness, growth and sizes are percentages, lengths are points. */
export interface FlareSettings {
  center: { diameter: number; opacity: number; brightness: number };
  halo: { growth: number; fuzziness: number };
  rays: { on: boolean; number: number; longest: number; fuzziness: number };
  /** `path` and `direction` say where rings of new flares lead; a flare that is there goes by its end point. */
  rings: { on: boolean; path: number; number: number; largest: number; direction: number };
}

/** A lens flare. All that it shows is made of these few values, always in the same way. */
export interface FlareNode extends NodeBase, FlareSettings {
  type: 'flare';
  cx: number;
  cy: number;
  /** The rings lie on the line from the centre to here. */
  ex: number;
  ey: number;
  /** Decides about everything random; 0 stands for 1. */
  seed: number;
  /** `#rrggbb`. */
  color: string;
  /** What `color` is printed with, and the swatch that it follows. It counts as long as it names the same colour. */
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

/** All settings of a flare, or of a stored choice; what these leave out is as usual. */
export function flareSettings(stored: StoredSettings | null | undefined): FlareSettings & { color: string } {
  return {
    center: { ...FLARE_DEFAULTS.center, ...stored?.center },
    halo: { ...FLARE_DEFAULTS.halo, ...stored?.halo },
    rays: { ...FLARE_DEFAULTS.rays, ...stored?.rays },
    rings: { ...FLARE_DEFAULTS.rings, ...stored?.rings },
    color: stored?.color || FLARE_DEFAULTS.color,
  };
}

/** Where the rings of a flare lead: 0 degrees is to the right, 90 straight up. */
export function flareEndPoint(
  cx: number,
  cy: number,
  { path, direction = 0 }: Pick<FlareSettings['rings'], 'path' | 'direction'>,
): { ex: number; ey: number } {
  const angle = (direction * Math.PI) / 180;
  return { ex: cx + Math.cos(angle) * path, ey: cy - Math.sin(angle) * path };
}

/** Direction and length of the line that the rings of a flare lie on, as `flareEndPoint` takes them. */
export function ringLine({ cx, cy, ex, ey }: FlareNode): { path: number; direction: number } {
  return {
    path: Math.hypot(ex - cx, ey - cy),
    direction: (Math.atan2(cy - ey, ex - cx) * 180) / Math.PI,
  };
}

/** The colour of a flare as a paint, with its inks and its swatch. */
export function flarePaint({ color, colorFields }: Pick<FlareNode, 'color' | 'colorFields'>): SolidPaint {
  return keptPaint(color, colorFields);
}

/** The fields of a flare in the colour of a paint. How transparent a flare is, it says itself. */
export function inColor(
  color: ColorFields,
): Pick<FlareNode, 'color'> & { colorFields: ColorFields | undefined } {
  return { color: color.color, colorFields: besideColor(color) };
}

/** The points by which a flare is changed, the end of its rings first. */
export function flareHandles({ cx, cy, ex, ey }: FlareNode): { end: Point; center: Point } {
  return { end: { x: ex, y: ey }, center: { x: cx, y: cy } };
}
