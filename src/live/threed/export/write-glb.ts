import { decodeSrgb } from '../../../base/srgb-curve';
import type { Solid, SolidMaterial } from './collect-solids';

const [FLOAT, UNSIGNED_INT] = [5126, 5125];
const [ARRAY_BUFFER, ELEMENT_ARRAY_BUFFER] = [34962, 34963];

/** Writes a binary glTF file. `scale` is the size of a point in meters. */
export function writeGLB(
  solids: readonly Solid[],
  { scale, name }: { scale: number; name: string },
): Uint8Array<ArrayBuffer> {
  const buffer = new BinaryBuffer();
  const materials = new Map<string, { index: number; record: object }>();
  const materialOf = (material: SolidMaterial): number => {
    const key = JSON.stringify(material);
    const known = materials.get(key) ?? {
      index: materials.size,
      record: materialRecord(material, materials.size + 1),
    };
    materials.set(key, known);
    return known.index;
  };
  const meshes = solids.map(solid => ({
    name: solid.name,
    primitives: solid.parts.map(({ material, positions, normals }) => {
      const places = Float32Array.from(positions, value => value * scale);
      const indices = Uint32Array.from({ length: places.length / 3 }, (_, i) => i);
      return {
        attributes: {
          POSITION: buffer.add(places, ARRAY_BUFFER, {
            componentType: FLOAT,
            type: 'VEC3',
            ...extent(places),
          }),
          NORMAL: buffer.add(Float32Array.from(normals), ARRAY_BUFFER, {
            componentType: FLOAT,
            type: 'VEC3',
          }),
        },
        indices: buffer.add(indices, ELEMENT_ARRAY_BUFFER, { componentType: UNSIGNED_INT, type: 'SCALAR' }),
        material: materialOf(material),
        mode: 4,
      };
    }),
  }));
  const description = {
    asset: { version: '2.0', generator: 'Tessary' },
    scene: 0,
    scenes: [{ name, nodes: solids.map((_, i) => i) }],
    nodes: solids.map((solid, mesh) => ({ name: solid.name, mesh })),
    meshes,
    materials: [...materials.values()].map(({ record }) => record),
    accessors: buffer.accessors,
    bufferViews: buffer.views,
    buffers: [{ byteLength: buffer.length }],
  };
  return packed(new TextEncoder().encode(JSON.stringify(description)), buffer);
}

/** Collects binary data. Each list starts at a multiple of four bytes. */
class BinaryBuffer {
  length = 0;
  readonly chunks: { at: number; bytes: Uint8Array }[] = [];
  readonly views: object[] = [];
  readonly accessors: object[] = [];

  /** Adds a list and returns the index of its accessor. */
  add(
    values: Float32Array | Uint32Array,
    target: number,
    accessor: { type: string; componentType: number },
  ): number {
    const bytes = new Uint8Array(values.buffer);
    this.views.push({ buffer: 0, byteOffset: this.length, byteLength: bytes.length, target });
    this.chunks.push({ at: this.length, bytes });
    this.length += Math.ceil(bytes.length / 4) * 4;
    const count = values.length / (accessor.type === 'VEC3' ? 3 : 1);
    return this.accessors.push({ bufferView: this.views.length - 1, ...accessor, count }) - 1;
  }
}

function packed(json: Uint8Array, buffer: BinaryBuffer): Uint8Array<ArrayBuffer> {
  const jsonLength = Math.ceil(json.length / 4) * 4;
  const bytes = new Uint8Array(28 + jsonLength + buffer.length);
  const view = new DataView(bytes.buffer);
  const numbers = [0x46546c67, 2, bytes.length, jsonLength, 0x4e4f534a];
  for (const [i, value] of numbers.entries()) view.setUint32(4 * i, value, true);
  bytes.fill(0x20, 20, 20 + jsonLength).set(json, 20);
  view.setUint32(20 + jsonLength, buffer.length, true);
  view.setUint32(24 + jsonLength, 0x004e4942, true);
  for (const chunk of buffer.chunks) bytes.set(chunk.bytes, 28 + jsonLength + chunk.at);
  return bytes;
}

function extent(places: Float32Array): { min: number[]; max: number[] } {
  const [min, max] = [
    [Infinity, Infinity, Infinity],
    [-Infinity, -Infinity, -Infinity],
  ];
  places.forEach((value, i) => {
    min[i % 3] = Math.min(min[i % 3], value);
    max[i % 3] = Math.max(max[i % 3], value);
  });
  return { min, max };
}

function materialRecord(
  { color, opacity, metallic, roughness, doubleSided }: SolidMaterial,
  number: number,
): object {
  return {
    name: `Material ${number}`,
    pbrMetallicRoughness: {
      baseColorFactor: [...color.map(decodeSrgb), opacity],
      metallicFactor: metallic,
      roughnessFactor: roughness,
    },
    ...(opacity < 1 && { alphaMode: 'BLEND' }),
    ...(doubleSided && { doubleSided }),
  };
}
