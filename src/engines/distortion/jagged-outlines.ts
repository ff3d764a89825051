import type { ClaimAnchors } from '../../core/document/styled-outlines';
import { segmentLength } from '../../core/geometry/curves';
import type { Rect, Subpath } from '../../core/geometry/types';
import { hashNoise } from './noise';
import { type PathSamples, resampleWithNormals, smoothAnchorsFromPoints } from './resample';

interface JaggedOptions {
  /**
   * Distance by which anchors move: in points, or as a fraction of the average box size if `relative` is set.
   */
  size: number;
  relative: boolean;
  smooth: boolean;
}

export interface RoughenOptions extends JaggedOptions {
  /** Number of anchors that are added per inch. */
  detail: number;
  seed: number;
  /** Index of the first outline, if others of the same text were distorted before. */
  first?: number;
}

export interface ZigZagOptions extends JaggedOptions {
  /** Number of anchors that are added to each segment. */
  ridges: number;
}

const POINTS_PER_INCH = 72;
const MOST_ON_SEGMENT = 400;

/** Adds anchors to outlines and moves all anchors randomly. */
export function roughenSubpaths<S extends Subpath>(
  subpaths: S[],
  options: RoughenOptions,
  bounds: Rect,
  claim?: ClaimAnchors,
): S[] {
  const size = sizeInPoints(options, bounds);
  if (!size) return subpaths;
  const density = Math.max(0, options.detail) / POINTS_PER_INCH;
  return subpaths.map((subpath, index) => {
    const n = index + (options.first ?? 0);
    const samples = resampleWithNormals(subpath.anchors, subpath.closed, segment => {
      const count = Math.min(MOST_ON_SEGMENT, Math.floor(segmentLength(segment, 0.5) * density));
      claim?.(count);
      return count;
    });
    for (let i = 0; i < samples.length; i += 4) {
      samples[i] += hashNoise(options.seed, n, i / 4, 1) * size;
      samples[i + 1] += hashNoise(options.seed, n, i / 4, 2) * size;
    }
    return { ...subpath, anchors: smoothAnchorsFromPoints(samples, subpath.closed, options.smooth) };
  });
}

/** Turns outlines into zigzag lines. Anchors move to alternating sides. */
export function zigZagSubpaths<S extends Subpath>(
  subpaths: S[],
  options: ZigZagOptions,
  bounds: Rect,
  claim?: ClaimAnchors,
): S[] {
  const size = sizeInPoints(options, bounds);
  if (!size) return subpaths;
  return subpaths.map(subpath => {
    const samples = resampleWithNormals(subpath.anchors, subpath.closed, () => {
      claim?.(options.ridges);
      return options.ridges;
    });
    moveAcross(samples, size);
    return { ...subpath, anchors: smoothAnchorsFromPoints(samples, subpath.closed, options.smooth, 1 / 5) };
  });
}

function moveAcross(samples: PathSamples, size: number): void {
  for (let i = 0; i < samples.length; i += 4) {
    const way = i % 8 ? -size : size;
    samples[i] += samples[i + 2] * way;
    samples[i + 1] += samples[i + 3] * way;
  }
}

function sizeInPoints({ size, relative }: JaggedOptions, { w, h }: Rect): number {
  return relative ? (size * (w + h)) / 2 : size;
}
