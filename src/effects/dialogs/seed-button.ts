import { randomSeed } from '../../base/random';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';

/** Builds a button that draws a new random seed for an effect. */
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
