import type { Solid, SolidMaterial } from './collect-solids';

/** Writes an OBJ file and its material library. `scale` is the size of a point in the unit of the file. */
export function writeOBJ(
  solids: readonly Solid[],
  { scale, name }: { scale: number; name: string },
): { obj: string; mtl: string } {
  const lines = ['# Tessary 3D export', `mtllib ${objName(name)}.mtl`];
  const library = ['# Tessary materials'];
  const names = new Map<string, string>();
  let corners = 0;
  const addTriples = (keyword: string, values: readonly number[], factor: number): void => {
    for (let i = 0; i < values.length; i += 3)
      lines.push(`${keyword} ${[0, 1, 2].map(k => objNumber(values[i + k] * factor)).join(' ')}`);
  };
  for (const solid of solids) {
    lines.push(`o ${objName(solid.name)}`);
    for (const { material, positions, normals } of solid.parts) {
      const key = JSON.stringify(material);
      if (!names.has(key)) {
        names.set(key, `material_${names.size + 1}`);
        library.push('', ...materialLines(names.get(key)!, material));
      }
      addTriples('v', positions, scale);
      addTriples('vn', normals, 1);
      lines.push(`usemtl ${names.get(key)}`);
      for (const end = corners + positions.length / 3; corners < end; corners += 3)
        lines.push(`f ${[1, 2, 3].map(k => `${corners + k}//${corners + k}`).join(' ')}`);
    }
  }
  return { obj: `${lines.join('\n')}\n`, mtl: `${library.join('\n')}\n` };
}

/** Removes spaces and special characters, which would end a name in OBJ files. */
export function objName(name: string): string {
  return name.replace(/\s+/g, '_').replace(/[^\p{L}\p{N}_.-]/gu, '') || 'Object';
}

function materialLines(name: string, material: SolidMaterial): string[] {
  const { color, roughness, metallic, opacity } = material;
  const shine = objNumber((1 - roughness) * (metallic ? 0.9 : 0.5));
  return [
    `newmtl ${name}`,
    `Kd ${color.map(objNumber).join(' ')}`,
    'Ka 0 0 0',
    `Ks ${shine} ${shine} ${shine}`,
    `Ns ${objNumber(2 + 900 * (1 - roughness) ** 2)}`,
    `d ${objNumber(opacity)}`,
    `Pr ${objNumber(roughness)}`,
    `Pm ${objNumber(metallic)}`,
    `illum ${opacity < 1 ? 4 : 2}`,
  ];
}

/** Rounds a number to six decimals and removes trailing zeros and the sign of -0. */
function objNumber(value: number): string {
  return String(Number(value.toFixed(6)) || 0);
}
