import { clamp } from '../../../base/numbers';

const STEPS = 64;
/** Up to this share of its cell a dot is a whole circle. */
const WHOLE = Math.PI / 4;

/** The radii of dots that run into each other and cover so much of their cells, which are 1 wide. */
const merged = Float64Array.from({ length: STEPS + 1 }, (_, n) => {
  const share = WHOLE + ((1 - WHOLE) * n) / STEPS;
  let [low, high] = [0.5, Math.SQRT1_2];
  for (let round = 0; round < 40; round++) {
    const middle = (low + high) / 2;
    if (coverage(middle) < share) low = middle;
    else high = middle;
  }
  return high;
});

/** The radius of the dot that covers a share of its cell, which is 1 wide. */
export function dotRadius(share: number): number {
  if (share <= WHOLE) return Math.sqrt(Math.max(0, share) / Math.PI);
  const place = (clamp(share, WHOLE, 1) - WHOLE) / (1 - WHOLE);
  const i = Math.min(STEPS - 1, Math.floor(place * STEPS));
  return merged[i] + (merged[i + 1] - merged[i]) * (place * STEPS - i);
}

/** How much of its cell a circle covers that reaches over its sides. */
function coverage(radius: number): number {
  const beyond = radius * radius * Math.acos(0.5 / radius) - 0.5 * Math.sqrt(radius * radius - 0.25);
  return Math.PI * radius * radius - 4 * beyond;
}
