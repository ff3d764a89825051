import type { ClipboardData } from '../../editing/operations/clipboard-hooks';

/** Total length of image data from which copying becomes slow. */
const HEAVY = 10_000_000;

/** Returns whether the images of a copy are so large that other programs get smaller versions. */
export function hasLargePictures({ assets = {} }: ClipboardData): boolean {
  return Object.values(assets).reduce((size, { data }) => size + data.length, 0) > HEAVY;
}
