import type { ClipboardData } from '../../editing/operations/clipboard-hooks';

/** From so many characters on, pictures hold up whatever is copied. */
const HEAVY = 10_000_000;

/** Whether a copy has so large pictures that other programs get smaller ones. */
export function hasLargePictures({ assets = {} }: ClipboardData): boolean {
  return Object.values(assets).reduce((size, { data }) => size + data.length, 0) > HEAVY;
}
