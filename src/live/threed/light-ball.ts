/*
 * Shows a light direction as a dot on a ball and lets users move it by pointer or arrow keys.
 * Input never changes the stored light: it goes to `onChange`, and the ball is redrawn only when
 * `set` is called with the new direction. A flat position gives only x and y, so depth follows
 * from the unit length, and its sign from the side the light is already on.
 */
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { svgElement } from '../../shell/ui/svg-element';
import { normalizeVec3, type Vec3 } from './space';
import { BALL_RADIUS, BALL_SIZE, type BallControl, ballPlace } from './trackball';

/**
 * Y points down as on the screen, so up is negative.
 */
const KEYS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * Creates a ball on which users drag the light. Dragging keeps the light in front of the ball or behind it.
 */
export function lightBallWidget(
  label: string,
  onChange: (direction: Vec3, live: boolean) => unknown,
): BallControl<Vec3> {
  let light: Vec3 = [0, 0, 1];
  const half = BALL_SIZE / 2;
  const ball = svgElement('circle', { cx: half, cy: half, r: BALL_RADIUS, class: 'lit' });
  const ray = svgElement('line', { x1: half, y1: half, x2: half, y2: half });
  const dot = svgElement('circle', { r: 7, class: 'dot' });
  const drawing = svgElement('svg', { viewBox: `0 0 ${BALL_SIZE} ${BALL_SIZE}`, 'aria-hidden': 'true' });
  const glow = svgElement('radialGradient', { id: 'threed-glow', r: 0.75 });
  drawing.append(glow, ball, ray, dot);

  const el: HTMLElement = buildElement(
    'div.threed-ball',
    {
      role: 'application',
      tabindex: '0',
      'aria-roledescription': 'light direction control',
      'aria-description': 'Drag the dot, or use the arrow keys, to move the light.',
      onpointerdown: press => {
        if (press.button !== 0) return;
        press.preventDefault();
        el.focus({ preventScroll: true });
        const placeOf = ballPlace(el);
        // Read once per press, so the whole drag stays on the side where it began.
        const isBehind = light[2] < 0;
        const move = (event: PointerEvent) => {
          const [x, y] = placeOf(event);
          onChange(lightAt(x / BALL_RADIUS, y / BALL_RADIUS, isBehind), true);
        };
        followPointer(el, press, move);
        // Moves the light to the pressed point at once, without waiting for a drag.
        move(press);
      },
      onkeydown: event => {
        const way = KEYS[event.key];
        if (!way) return;
        event.preventDefault();
        event.stopPropagation();
        const step = event.shiftKey ? 0.2 : 0.05;
        // Steps start from the stored light, so repeated keys add up only if the caller passes
        // each result back to `set`. Unlike dragging, a key press is reported as not live.
        onChange(lightAt(light[0] + way[0] * step, light[1] + way[1] * step, light[2] < 0), false);
      },
    },
    drawing,
  );

  const draw = (): void => {
    const [x, y, z] = light;
    // Shifts the center of the glow toward the light: x from -1 to 1 gives 0.18 to 0.82 of the
    // ball's width.
    glow.setAttribute('cx', (0.5 + 0.32 * x).toFixed(3));
    glow.setAttribute('cy', (0.5 + 0.32 * y).toFixed(3));
    glow.replaceChildren(
      svgElement('stop', { offset: 0, 'stop-color': '#ffffff' }),
      svgElement('stop', { offset: 1, 'stop-color': z < 0 ? '#2a2a2a' : '#4a4a4a' }),
    );
    const [px, py] = [String(half + x * BALL_RADIUS), String(half + y * BALL_RADIUS)];
    ray.setAttribute('x2', px);
    ray.setAttribute('y2', py);
    dot.setAttribute('cx', px);
    dot.setAttribute('cy', py);
    dot.classList.toggle('behind', z < 0);
    el.ariaLabel = `${label}: ${lightDescription(light)}`;
  };
  draw();
  return {
    el,
    // Accepts directions of other lengths, as drawing needs a unit vector to keep the dot within
    // the ball.
    set(next) {
      light = normalizeVec3(next);
      draw();
    },
  };
}

/** Returns the light direction for a point on the unit ball. Points outside are moved to the rim. */
function lightAt(x: number, y: number, isBehind: boolean): Vec3 {
  const distance = Math.hypot(x, y);
  // Stopping just short of the rim keeps the height at about 0.1 or more. At zero, the sign would
  // be lost and a light behind the ball would jump to the front. A point at (3, 4) has distance 5
  // and scale 0.199, so it becomes (0.597, 0.796).
  const scale = distance > 0.995 ? 0.995 / distance : 1;
  const [u, v] = [x * scale, y * scale];
  const height = Math.sqrt(1 - u * u - v * v);
  return [u, v, isBehind ? -height : height];
}

/**
 * Makes the text for screen readers. Offsets up to 0.3 count as centered, so [-0.5, -0.1, 0.86]
 * gives "Light from left, in front".
 */
function lightDescription([x, y, z]: Vec3): string {
  const words = [y < -0.3 ? 'upper' : y > 0.3 && 'lower', x < -0.3 ? 'left' : x > 0.3 && 'right'];
  const place = words.filter(Boolean).join(' ') || 'center';
  return `Light from ${place}, ${z < 0 ? 'behind' : 'in front'}`;
}
