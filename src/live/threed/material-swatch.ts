import { clamp } from '../../base/numbers';
import { hexToRgb01 } from '../../engines/paint/color';
import { type Color3, type Light, type Material, shadeColor } from './lighting';
import { normalizeVec3 } from './space';

const DAYLIGHT: Light = {
  direction: normalizeVec3([-0.45, -0.6, 0.66]),
  color: [1, 1, 1],
  intensity: 0.85,
  ambient: 0.35,
};

/** Draws a ball with a material. */
export function drawMaterialSwatch(
  canvas: HTMLCanvasElement,
  material: Material & { opacity?: number },
  base: string,
): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const size = canvas.width;
  const radius = size / 2 - 1;
  const picture = context.createImageData(size, size);
  const color = hexToRgb01(base);
  for (let row = 0; row < size; row++) {
    for (let column = 0; column < size; column++) {
      const [x, y] = [(column + 0.5 - size / 2) / radius, (row + 0.5 - size / 2) / radius];
      const distance = Math.hypot(x, y);
      if (distance > 1) continue;
      const z = Math.sqrt(1 - distance * distance);
      if (material.id === 'wire' && Math.abs((6 * Math.atan2(y, z)) % 1) >= 0.12) continue;
      const lit: Color3 = shadeColor(color, [x, y, z], [0, 0, 1], material, DAYLIGHT);
      const alpha = clamp((1 - distance) * radius, 0, 1) * (material.opacity ?? 1);
      picture.data.set(
        [...lit, alpha].map(value => Math.round(value * 255)),
        4 * (row * size + column),
      );
    }
  }
  context.putImageData(picture, 0, 0);
}
