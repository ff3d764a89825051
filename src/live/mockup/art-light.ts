import { getOrMake } from '../../base/get-or-make';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectCorners } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, ImageNode, Node } from '../../core/document/node';
import {
  applyMatrix,
  IDENTITY_MATRIX,
  invertMatrix,
  multiplyMatrix,
  scaleMatrix,
} from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { type DecodedImage, decodedImage } from '../../core/render/decoded-images';
import { isEnvelope } from '../envelope/envelope-records';
import { type LightMap, lightMapOf, sampleLuminance } from './light-map';
import { meshOfArt } from './mockup-records';
import { meshCorners } from './quad';

/** The light of a photo on an object above it. */
export interface ArtLight {
  map: LightMap;
  /** Maps document coordinates to pixels of the map. */
  toMap: Matrix;
  /**
   * The brightness at which the object stays unchanged: the average under the whole object, including parts
   * outside the view.
   */
  level: number;
}

const MAP_SIDE = 512;
/** Number of samples in each direction for the average brightness. */
const SAMPLES = 48;

const maps = new WeakMap<DecodedImage, LightMap | null>();
const levels = new WeakMap<Node, { photo: Node; map: LightMap; level: number }>();

/** Returns the light on an object, or null if there is no photo below it. */
export function artLight(doc: DocumentView, node: Node): ArtLight | null {
  const photo = photoBelow(doc, node);
  const map = photo && photo.width > 0 && photo.height > 0 && photoLuminanceMap(doc, photo.asset);
  if (!map) return null;
  const toMap = multiplyMatrix(
    scaleMatrix(map.width / photo.width, map.height / photo.height),
    invertMatrix(photo.transform ?? IDENTITY_MATRIX),
  );
  let known = levels.get(node);
  if (known?.photo !== photo || known.map !== map) {
    known = { photo, map, level: meanLight(doc, node, map, toMap) };
    levels.set(node, known);
  }
  return known.level > 0 ? { map, toMap, level: known.level } : null;
}

/**
 * Stores the measured brightness in the lighting effect. Used for artwork that is about to be expanded, as
 * its new outline would give another average.
 */
export function effectsWithLevel(doc: DocumentView, node: Node): Effect[] | undefined {
  const level = artLight(doc, node)?.level;
  return node.effects?.map(effect =>
    effect.type === 'mockupLighting' && level ? { level, ...effect } : effect,
  );
}

/** Returns the nearest visible image below an object, in the same parent. */
function photoBelow(doc: DocumentView, node: Node): ImageNode | null {
  const siblings = doc.get(node.parent ?? '')?.children ?? [];
  // Artwork that took over the effects of its group has an id derived from the object, which is the one in
  // the list.
  const place = siblings.findIndex(id => id === node.id || node.id.startsWith(`${id}~`));
  for (let i = place - 1; i >= 0; i--) {
    const below = doc.get(siblings[i]);
    if (below?.type === 'image' && !below.hidden) return below;
  }
  return null;
}

function photoLuminanceMap(doc: DocumentView, asset: string): LightMap | null {
  const image = decodedImage(doc, asset);
  if (!image) return null;
  return getOrMake(maps, image, () => readLightMap(image));
}

function readLightMap(image: DecodedImage): LightMap | null {
  const [w, h] =
    'naturalWidth' in image ? [image.naturalWidth, image.naturalHeight] : [image.width, image.height];
  const scale = Math.min(1, MAP_SIDE / Math.max(w, h));
  const [width, height] = [w, h].map(side => Math.max(1, Math.round(side * scale)));
  try {
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
    context.imageSmoothingQuality = 'high';
    // Transparent parts of the photo count as white.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, width, height);
    context.drawImage(image, 0, 0, width, height);
    return lightMapOf(context.getImageData(0, 0, width, height));
  } catch {
    // The pixels of a linked image can't be read if its server doesn't allow it.
    return null;
  }
}

/** Returns the average brightness under an object, weighted by area on the page, or 0 outside the photo. */
function meanLight(doc: DocumentView, node: Node, map: LightMap, toMap: Matrix): number {
  const mesh = isEnvelope(node) ? meshOfArt(node) : null;
  const bounds = mesh ? null : sharedBounds(doc, node, 'geometric');
  if (!mesh && !bounds) return 0;
  const [p, q, r, s] = (mesh ? meshCorners(mesh) : rectCorners(bounds!)).map(({ x, y }) =>
    applyMatrix(toMap, x, y),
  );
  let [sum, area] = [0, 0];
  for (let i = 0; i < SAMPLES; i++)
    for (let j = 0; j < SAMPLES; j++) {
      const [u, v] = [(j + 0.5) / SAMPLES, (i + 0.5) / SAMPLES];
      const along = {
        x: (q.x - p.x) * (1 - v) + (r.x - s.x) * v,
        y: (q.y - p.y) * (1 - v) + (r.y - s.y) * v,
      };
      const down = { x: (s.x - p.x) * (1 - u) + (r.x - q.x) * u, y: (s.y - p.y) * (1 - u) + (r.y - q.y) * u };
      const light = sampleLuminance(
        map,
        p.x + (s.x - p.x) * v + along.x * u,
        p.y + (s.y - p.y) * v + along.y * u,
      );
      const size = Math.abs(along.x * down.y - along.y * down.x);
      if (Number.isNaN(light)) continue;
      sum += light * size;
      area += size;
    }
  return area > 0 ? Math.max(0.001, sum / area) : 0;
}
