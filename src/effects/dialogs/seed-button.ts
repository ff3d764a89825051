import { randomSeed } from '../../engines/distortion/noise';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';

/** Draws other random numbers for an effect that works with some. */
export function fxSeedButton(seed: number, changed: () => void): { el: HTMLElement; get(): number } {
  let current = seed;
  const draw = (): void => {
    current = randomSeed();
    changed();
  };
  const el = buildElement(
    'button.btn.small.fx-seed',
    { type: 'button', 'data-tip': 'Draw a new random variation', onclick: draw },
    icon('fx-seed', 16),
    'New Variation',
  );
  return { el, get: () => current };
}
