import { isFiniteNumber, roundTo, wholeTurn } from '../../base/numbers';
import { buildElement } from './build-element';
import { followPointer } from './follow-pointer';
import './angle-dial.css';

export interface AngleDial {
  el: HTMLElement;
  get(): number;
  set(value: number, notify?: boolean): void;
}

const SVG = 'http://www.w3.org/2000/svg';
const RADIANS = Math.PI / 180;
const STEPS: Record<string, number> = { ArrowUp: 1, ArrowLeft: 1, ArrowDown: -1, ArrowRight: -1 };

/** Creates a dial for an angle in degrees, counterclockwise from the right. */
export function angleDial({
  label = 'Angle',
  onChange,
}: {
  label?: string;
  onChange?(value: number): unknown;
}): AngleDial {
  const hand = document.createElementNS(SVG, 'line');
  const el = buildElement(
    'div.angle-dial',
    {
      role: 'slider',
      tabindex: '0',
      'aria-label': `${label} dial`,
      'aria-valuemin': '-180',
      'aria-valuemax': '180',
    },
    face(hand),
  );
  let angle = 0;

  const set = (next: number, notify = true): void => {
    if (!isFiniteNumber(next)) return;
    angle = next;
    const shown = roundTo(next, 2);
    hand.setAttribute('x2', String(16 + 11 * Math.cos(next * RADIANS)));
    hand.setAttribute('y2', String(16 - 11 * Math.sin(next * RADIANS)));
    el.setAttribute('aria-valuenow', String(shown));
    el.setAttribute('aria-valuetext', `${shown}°`);
    if (notify) onChange?.(next);
  };

  const pointAt = (event: PointerEvent): void => {
    const { left, top, width, height } = el.getBoundingClientRect();
    const degrees = Math.atan2(top + height / 2 - event.clientY, event.clientX - left - width / 2) / RADIANS;
    set(event.shiftKey ? Math.round(degrees / 15) * 15 : roundTo(degrees, 1));
  };
  el.addEventListener('pointerdown', press => {
    if (press.button !== 0 || el.ariaDisabled === 'true') return;
    followPointer(el, press, pointAt);
    pointAt(press);
  });
  el.addEventListener('keydown', event => {
    const step = STEPS[event.key];
    if (!step || el.ariaDisabled === 'true') return;
    event.preventDefault();
    event.stopPropagation();
    set(withinTurn(angle + step * (event.shiftKey ? 15 : 1)));
  });
  set(0, false);
  return { el, get: () => angle, set };
}

/** Normalizes an angle to the range above −180 and up to 180. */
function withinTurn(angle: number): number {
  return 180 - wholeTurn(180 - angle);
}

function face(hand: SVGElement): SVGElement {
  const svg = document.createElementNS(SVG, 'svg');
  svg.setAttribute('viewBox', '0 0 32 32');
  svg.setAttribute('aria-hidden', 'true');
  const circle = document.createElementNS(SVG, 'circle');
  for (const [name, at] of Object.entries({ cx: 16, cy: 16, r: 13 })) circle.setAttribute(name, String(at));
  hand.setAttribute('x1', '16');
  hand.setAttribute('y1', '16');
  svg.append(circle, hand);
  return svg;
}
