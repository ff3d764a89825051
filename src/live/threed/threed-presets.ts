/** Presets shared by 3D objects, their panel and their file formats. Angles are in degrees. */

export type ThreeDKind = 'rotate' | 'extrude' | 'revolve' | 'inflate';

export const THREE_D_KINDS: readonly { id: ThreeDKind; label: string; hint: string }[] = [
  { id: 'rotate', label: 'Rotate', hint: 'Turn the flat artwork in space' },
  { id: 'extrude', label: 'Extrude', hint: 'Give the artwork depth' },
  { id: 'revolve', label: 'Revolve', hint: 'Spin the artwork around an axis' },
  { id: 'inflate', label: 'Inflate', hint: 'Puff the artwork up like a cushion' },
];

export interface ThreeDView {
  id: string;
  label: string;
  rotX: number;
  rotY: number;
  rotZ: number;
}

const view = (id: string, label: string, rotX: number, rotY: number): ThreeDView => ({
  id,
  label,
  rotX,
  rotY,
  rotZ: 0,
});

export const THREE_D_VIEWS: readonly ThreeDView[] = [
  view('front', 'Front', 0, 0),
  view('back', 'Back', 0, 180),
  view('left', 'Left Side', 0, 90),
  view('right', 'Right Side', 0, -90),
  view('top', 'Top Down', 90, 0),
  view('bottom', 'Bottom Up', -90, 0),
  view('tilt', 'Tilted Back', -32, 0),
  view('quarterLeft', 'Quarter Turn Left', 18, 30),
  view('quarterRight', 'Quarter Turn Right', 18, -30),
  view('isoLeft', 'Isometric Left', 35.26, 45),
  view('isoRight', 'Isometric Right', 35.26, -45),
  view('cornerLow', 'Low Corner', -20, -40),
];

export type MeshDetail = 'low' | 'medium' | 'high';

export interface MeshQuality {
  /** Maximum deviation from curves, in points. */
  tolerance: number;
  /** The same as a fraction of the artwork's size, so that small artwork is just as smooth. */
  share: number;
  /** Number of segments in a full revolution. */
  segments: number;
  /** Number of cells across an inflated shape, and across its thin parts, such as the strokes of letters. */
  grid: number;
  thinGrid: number;
}

export const MESH_QUALITY: Readonly<Record<MeshDetail, MeshQuality>> = {
  low: { tolerance: 1.5, share: 0.0075, segments: 24, grid: 16, thinGrid: 2.3 },
  medium: { tolerance: 0.15, share: 0.003, segments: 48, grid: 28, thinGrid: 5 },
  high: { tolerance: 0.06, share: 0.00125, segments: 96, grid: 44, thinGrid: 9 },
};

export const SHADING_MODES = [
  { id: 'smooth', label: 'Smooth' },
  { id: 'faceted', label: 'Faceted' },
  { id: 'banded', label: 'Banded' },
] as const;

export interface SurfaceFields {
  roughness: number;
  specular: number;
  metallic: number;
  reflection: number;
  opacity: number;
}

export interface MaterialPreset extends SurfaceFields {
  id: string;
  label: string;
}

const material = (id: string, label: string, ...values: number[]): MaterialPreset => {
  const [roughness, specular, metallic, reflection, opacity] = values;
  return { id, label, roughness, specular, metallic, reflection, opacity };
};

export const MATERIAL_PRESETS: readonly MaterialPreset[] = [
  material('satin', 'Satin', 0.4, 0.45, 0, 0, 1),
  material('matte', 'Chalk', 0.95, 0.04, 0, 0, 1),
  material('gloss', 'Lacquer', 0.12, 0.85, 0, 0.08, 1),
  material('rubber', 'Rubber', 0.7, 0.18, 0, 0, 1),
  material('brushed', 'Brushed Metal', 0.45, 0.7, 1, 0.3, 1),
  material('chrome', 'Mirror Metal', 0.06, 1, 1, 0.85, 1),
  material('glass', 'Tinted Glass', 0.08, 0.9, 0, 0.15, 0.45),
  material('unlit', 'Flat Color', 1, 0, 0, 0, 1),
  material('wire', 'Wire Frame', 1, 0, 0, 0, 1),
];

/** Returns whether a material ignores lighting. Its faces have the plain color of the object. */
export function isUnlit(id: string): boolean {
  return id === 'unlit' || id === 'wire';
}

export interface LightPreset {
  id: string;
  label: string;
  /** Points towards the light; up is negative. */
  direction: readonly [x: number, y: number, z: number];
  intensity: number;
  ambient: number;
}

export const LIGHT_PRESETS: readonly LightPreset[] = [
  { id: 'studio', label: 'Key Light', direction: [-0.45, -0.6, 0.66], intensity: 0.85, ambient: 0.35 },
  { id: 'soft', label: 'Soft Front', direction: [-0.1, -0.2, 0.97], intensity: 0.6, ambient: 0.55 },
  { id: 'overhead', label: 'Overhead', direction: [0, -0.95, 0.3], intensity: 0.9, ambient: 0.3 },
  { id: 'side', label: 'Low Side', direction: [0.9, -0.25, 0.35], intensity: 0.95, ambient: 0.25 },
  { id: 'dramatic', label: 'Spotlight', direction: [-0.6, -0.75, 0.25], intensity: 1.1, ambient: 0.12 },
];

/** The cross-section of a bevel, from the face at [1, 0] to the side at [0, 1]. */
export type BevelPoints = readonly (readonly [inwards: number, depth: number])[];

export const BEVEL_PROFILES: readonly { id: string; label: string; points: BevelPoints }[] = [
  {
    id: 'chamfer',
    label: 'Chamfer',
    points: [
      [1, 0],
      [0, 1],
    ],
  },
  { id: 'round', label: 'Round', points: sampled(t => [1 - Math.sin(t), 1 - Math.cos(t)]) },
  { id: 'cove', label: 'Cove', points: sampled(t => [Math.cos(t), Math.sin(t)]) },
  {
    id: 'terrace',
    label: 'Terrace',
    points: [
      [1, 0],
      [1, 0.34],
      [0.5, 0.34],
      [0.5, 0.67],
      [0, 0.67],
      [0, 1],
    ],
  },
  {
    id: 'ridge',
    label: 'Ridge',
    points: [
      [1, 0],
      [0.2, 0.45],
      [0.55, 0.6],
      [0, 1],
    ],
  },
  {
    id: 'ogee',
    label: 'Ogee',
    points: sampled(t => [0.5 + 0.5 * Math.cos(2 * t), (1 - Math.cos(2 * t)) / 2 + 0.25 * Math.sin(4 * t)]),
  },
  {
    id: 'pillow',
    label: 'Pillow',
    points: sampled(t => [1 - Math.sin(t), 0.6 * (1 - Math.cos(t)) + (0.4 * t) / (Math.PI / 2)]),
  },
];

/** Samples a curve at nine points over a quarter turn. */
function sampled(curve: (t: number) => [number, number]): BevelPoints {
  return Array.from({ length: 9 }, (_, k) => {
    if (k === 0) return [1, 0];
    if (k === 8) return [0, 1];
    const [u, v] = curve((k / 8) * (Math.PI / 2));
    return [Math.min(1, Math.max(0, u)), Math.min(1, Math.max(0, v))];
  });
}
