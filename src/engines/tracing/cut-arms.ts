import type { RasterImage } from '../../base/raster-image';
import type { Region } from './region-map';

/** Minimum number of pixels that an arm extends beyond its region. Corners extend less. */
const LEAST_REACH = 2;
const LEAST_AREA = 6;
/** Photos have thousands of regions, among which arms aren't noticeable. */
const MOST_REGIONS = 1000;

export interface Thicknesses {
  distances: Float32Array;
  thickness: Float32Array;
  thickest: number;
}

/**
 * Splits thin arms off thicker regions if `isSpur` accepts them, based on the regions beside them. Returns
 * the original region of each arm. Otherwise, a soft edge could become part of an adjacent region that has
 * the same mixed color.
 */
export function cutArms(
  region: Int32Array,
  regions: Region[],
  { data, width }: RasterImage,
  /**
   * The distance of each pixel from the edge of its region, the maximum distance in each region, and the
   * maximum distance in an arm.
   */
  { distances, thickness, thickest }: Thicknesses,
  isSpur: (arm: Region, sides: readonly number[]) => boolean,
): Map<number, number> {
  const owners = new Map<number, number>();
  if (regions.length > MOST_REGIONS) return owners;
  const { isFar, far } = farFromCores(region, width, { distances, thickness, thickest });
  for (const start of far) {
    if (!isFar[start]) continue;
    const owner = region[start];
    if (regions[owner].label < 0) continue;
    const pixels = [start];
    const edges = new Map<number, number>();
    const sum = [0, 0, 0];
    isFar[start] = 0;
    const look = (i: number) => {
      const other = region[i];
      if (other === undefined) return;
      if (other !== owner) edges.set(other, (edges.get(other) ?? 0) + 1);
      else if (isFar[i]) {
        isFar[i] = 0;
        pixels.push(i);
      }
    };
    for (const i of pixels) {
      for (let c = 0; c < 3; c++) sum[c] += data[4 * i + c];
      const x = i % width;
      if (x > 0) look(i - 1);
      if (x < width - 1) look(i + 1);
      look(i - width);
      look(i + width);
    }
    if (pixels.length < LEAST_AREA || edges.size < 2) continue;
    const [r, g, b] = sum.map(value => value / pixels.length);
    const arm = { ...regions[owner], area: pixels.length, r, g, b };
    const longest = Math.max(...edges.values());
    const sides = [...edges].flatMap(([side, length]) => (length * 8 >= longest ? side : []));
    if (!isSpur(arm, sides)) continue;
    for (const i of pixels) region[i] = regions.length;
    owners.set(regions.length, owner);
    regions.push(arm);
  }
  return owners;
}

/**
 * Returns the pixels in thin parts of thick regions that are too far from the thick part to be one of its
 * corners.
 */
function farFromCores(
  region: Int32Array,
  width: number,
  { distances, thickness, thickest }: Thicknesses,
): { isFar: Uint8Array; far: number[] } {
  const isFar = new Uint8Array(region.length);
  const thin: number[] = [];
  for (let i = 0; i < region.length; i++) {
    if (distances[i] > thickest || thickness[region[i]] <= thickest) continue;
    isFar[i] = 1;
    thin.push(i);
  }
  const beside = [-1, 1, -width, width];
  const around = [...beside, -width - 1, -width + 1, width - 1, width + 1];
  let reached = thin.filter(i => beside.some(step => region[i + step] === region[i] && !isFar[i + step]));
  for (const i of reached) isFar[i] = 0;
  // Every other step includes diagonals, which makes the distance nearly circular.
  for (let way = 2; way < thickest + LEAST_REACH; way++) {
    const next: number[] = [];
    for (const i of reached)
      for (const step of way % 2 ? beside : around) {
        const to = i + step;
        if (!isFar[to] || region[to] !== region[i]) continue;
        isFar[to] = 0;
        next.push(to);
      }
    reached = next;
  }
  return { isFar, far: thin.filter(i => isFar[i]) };
}
