import type { Effect, Node } from '../../core/document/node';
import { registerEffectType } from '../../core/live/effect-types';
import {
  BEVEL_PROFILES,
  LIGHT_PRESETS,
  MATERIAL_PRESETS,
  type MeshDetail,
  SHADING_MODES,
  type SurfaceFields,
  THREE_D_KINDS,
  type ThreeDKind,
} from './threed-presets';

/** Settings of a 3D effect. Lengths are in points, angles in degrees. */
export interface ThreeDFields extends SurfaceFields {
  kind: ThreeDKind;
  /** Depth of an extrusion, or of the side wall of an inflated object. */
  depth: number;
  /** Rotation and scale of the back of an extrusion, relative to its front. */
  twist: number;
  taper: number;
  /** Whether extrusions and partial revolutions have faces at their ends. */
  cap: boolean;
  /** `none` or the id of a bevel profile. */
  bevel: string;
  bevelWidth: number;
  bevelHeight: number;
  /** Whether the bevel extends the outline instead of cutting into it. */
  bevelOut: boolean;
  bevelBack: boolean;
  /** Sweep angle of a revolution, distance of the artwork from the axis, and the side that the axis is on. */
  angle: number;
  offset: number;
  axis: 'left' | 'right';
  /** Height of an inflated object, as a fraction of the largest distance from its outline. */
  volume: number;
  bothSides: boolean;
  rotX: number;
  rotY: number;
  rotZ: number;
  /** Field of view; 0 for no perspective. */
  perspective: number;
  detail: MeshDetail;
  /** Id of a preset, or `custom`. */
  material: string;
  /** Empty to use the colors of the object. */
  color: string;
  /** Id of a preset, or `custom`. */
  light: string;
  /** Points towards the light. */
  lightX: number;
  lightY: number;
  lightZ: number;
  intensity: number;
  ambient: number;
  lightColor: string;
  shading: 'smooth' | 'faceted' | 'banded';
  /** Number of tones for banded shading. */
  steps: number;
  shadow: boolean;
  shadowPlane: 'below' | 'behind';
  shadowDistance: number;
  shadowOpacity: number;
}

export interface ThreeDEffect extends Effect, ThreeDFields {
  type: 'threeD';
}

const THREE_D_DEFAULTS = {
  kind: 'extrude',
  depth: 50,
  twist: 0,
  taper: 1,
  cap: true,
  bevel: 'none',
  bevelWidth: 4,
  bevelHeight: 4,
  bevelOut: false,
  bevelBack: false,
  angle: 360,
  offset: 0,
  axis: 'left',
  volume: 0.5,
  bothSides: false,
  rotX: 18,
  rotY: -28,
  rotZ: 0,
  perspective: 0,
  detail: 'medium',
  material: 'satin',
  roughness: 0.4,
  specular: 0.45,
  metallic: 0,
  reflection: 0,
  opacity: 1,
  color: '',
  light: 'studio',
  lightX: -0.45,
  lightY: -0.6,
  lightZ: 0.66,
  intensity: 0.85,
  ambient: 0.35,
  lightColor: '#ffffff',
  shading: 'smooth',
  steps: 8,
  shadow: false,
  shadowPlane: 'below',
  shadowDistance: 0,
  shadowOpacity: 0.35,
} as const satisfies Partial<ThreeDEffect>;

const THREE_D_KIND_OVERRIDES: Readonly<Record<ThreeDKind, Partial<ThreeDEffect>>> = {
  rotate: { rotX: 0, rotY: -35, rotZ: 0, perspective: 40, material: 'unlit', depth: 0 },
  extrude: {},
  revolve: { rotX: 15, rotY: 0, rotZ: 0, cap: true },
  inflate: { rotX: 22, rotY: -24, rotZ: 0, depth: 0, volume: 0.6, material: 'gloss' },
};

const ids = (rows: readonly { id: string }[], ...more: string[]) => [...rows.map(({ id }) => id), ...more];

registerEffectType('threeD', {
  label: '3D and Materials',
  command: 'effect.3d.extrude',
  isOnly: true,
  defaults: THREE_D_DEFAULTS,
  lengths: ['depth', 'bevelWidth', 'bevelHeight', 'offset', 'shadowDistance'],
  ranges: {
    depth: [0, 2000],
    twist: [-3600, 3600],
    taper: [0.01, 4],
    bevelWidth: [0, 500],
    bevelHeight: [0, 500],
    angle: [1, 360],
    offset: [0, 2000],
    volume: [0, 1],
    perspective: [0, 160],
    roughness: [0, 1],
    specular: [0, 1],
    metallic: [0, 1],
    reflection: [0, 1],
    opacity: [0.05, 1],
    lightX: [-1, 1],
    lightY: [-1, 1],
    lightZ: [-1, 1],
    intensity: [0, 2],
    ambient: [0, 1],
    steps: [2, 64],
    shadowDistance: [0, 1000],
    shadowOpacity: [0, 1],
  },
  enums: {
    kind: ids(THREE_D_KINDS),
    bevel: ids(BEVEL_PROFILES, 'none'),
    axis: ['left', 'right'],
    detail: ['low', 'medium', 'high'],
    material: ids(MATERIAL_PRESETS, 'custom'),
    light: ids(LIGHT_PRESETS, 'custom'),
    shading: ids(SHADING_MODES),
    shadowPlane: ['below', 'behind'],
  },
  normalize: effect => normalizeThreeD(effect as ThreeDEffect),
  describe: effect => describeThreeD(effect as ThreeDEffect),
});

function normalizeThreeD(effect: ThreeDEffect): ThreeDEffect {
  const { rotX, rotY, rotZ, lightX, lightY, lightZ, lightColor } = effect;
  return {
    ...effect,
    rotX: wrapAngle(rotX),
    rotY: wrapAngle(rotY),
    rotZ: wrapAngle(rotZ),
    steps: Math.round(effect.steps),
    lightColor: /^#[0-9a-f]{6}$/i.test(lightColor) ? lightColor.toLowerCase() : '#ffffff',
    lightZ: Math.hypot(lightX, lightY, lightZ) < 0.001 ? 1 : lightZ,
  };
}

/** Normalizes an angle to the range from -180 to 180. Keeps 180. */
function wrapAngle(angle: number): number {
  return angle === 180 ? angle : ((((angle + 180) % 360) + 360) % 360) - 180;
}

function describeThreeD({ kind }: Pick<ThreeDEffect, 'kind'>): string {
  return `3D: ${THREE_D_KINDS.find(({ id }) => id === kind)?.label ?? 'Extrude'}`;
}

/** Returns the default effect of a kind. */
export function threeDKindDefaults(kind: ThreeDKind, params: Partial<ThreeDEffect> = {}): ThreeDEffect {
  const fields: ThreeDEffect = {
    type: 'threeD',
    ...THREE_D_DEFAULTS,
    ...THREE_D_KIND_OVERRIDES[kind],
    kind,
  };
  return { ...fields, ...materialPresetFields(fields.material), ...params };
}

/**
 * Changes the kind of an effect. Keeps the view and all customized settings; a material that was the default
 * of the old kind becomes the default of the new one.
 */
export function switchThreeDKind(effect: ThreeDEffect, kind: ThreeDKind): ThreeDEffect {
  if (effect.kind === kind) return effect;
  const { rotX: _x, rotY: _y, rotZ: _z, perspective: _p, material, ...own } = THREE_D_KIND_OVERRIDES[kind];
  const before = threeDKindDefaults(effect.kind).material;
  const switched: ThreeDEffect = { ...effect, ...own, kind };
  if (effect.material === before)
    Object.assign(switched, materialPresetFields(material ?? THREE_D_DEFAULTS.material));
  if (kind === 'extrude' && !effect.depth) switched.depth = THREE_D_DEFAULTS.depth;
  return switched;
}

export function materialPresetFields(id: string): Partial<ThreeDEffect> {
  const preset = MATERIAL_PRESETS.find(each => each.id === id);
  if (!preset) return {};
  const { label: _, id: material, ...surface } = preset;
  return { material, ...surface };
}

export function lightPresetFields(id: string): Partial<ThreeDEffect> {
  const preset = LIGHT_PRESETS.find(each => each.id === id);
  if (!preset) return {};
  const { direction, intensity, ambient } = preset;
  const [lightX, lightY, lightZ] = direction;
  return { light: id, lightX, lightY, lightZ, intensity, ambient };
}

/** Returns the visible 3D effect of a node, if it has one. */
export function findThreeDEffect(node: Node): ThreeDEffect | null {
  return (node.effects?.find(fx => fx?.type === 'threeD' && !fx.hidden) as ThreeDEffect | undefined) ?? null;
}

/** Returns the 3D effect of a node, visible or hidden. */
export function findAnyThreeDEffect(node: Node): ThreeDEffect | null {
  return (node.effects?.find(fx => fx?.type === 'threeD') as ThreeDEffect | undefined) ?? null;
}

/** Types of nodes that can have a 3D effect. */
const THREE_D_NODE_TYPES: ReadonlySet<string> = new Set(['path', 'compound', 'group', 'text']);

export function canBeThreeD({ type }: Node): boolean {
  return THREE_D_NODE_TYPES.has(type);
}

export function isThreeDObject(node: Node): boolean {
  return canBeThreeD(node) && findThreeDEffect(node) !== null;
}
