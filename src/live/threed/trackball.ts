/*
 * Draws a ball with a cube in it as SVG and turns pointer drags and arrow keys into new Euler
 * angles. Input never changes the shown rotation directly: each gesture builds a matrix, converts
 * it to angles and hands them to `onChange`, and the picture follows only once the owner passes a
 * rotation to `set`. Drags report with `live` true, keys with `live` false. Coordinates have x to
 * the right, y down and z towards the viewer, with the centre of the ball as origin.
 */
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { svgElement } from '../../shell/ui/svg-element';
import {
  axisAngleMatrix,
  crossVec3,
  dotVec3,
  eulerMatrix,
  lengthVec3,
  type Mat3,
  mat3Multiply,
  mat3MulVec3,
  matrixToEuler,
  type Vec3,
} from './space';

export interface Rotation {
  rotX: number;
  rotY: number;
  rotZ: number;
}

export interface BallControl<Value> {
  el: HTMLElement;
  set(value: Value): void;
}

export const BALL_SIZE = 132;
export const BALL_RADIUS = 0.42 * BALL_SIZE;
/**
 * Half the edge of the cube, about 26.6 units. Its corners lie √3 times as far out, about 46.1, so
 * they stay inside the radius of 55.44 however the cube is turned.
 */
const CUBE = 0.48 * BALL_RADIUS;

/** The corners of each side of a cube, with its normal. */
const SIDES: readonly { normal: Vec3; corners: readonly Vec3[] }[] = [
  {
    normal: [0, 0, 1],
    corners: [
      [-1, -1, 1],
      [1, -1, 1],
      [1, 1, 1],
      [-1, 1, 1],
    ],
  },
  {
    normal: [0, 0, -1],
    corners: [
      [-1, -1, -1],
      [1, -1, -1],
      [1, 1, -1],
      [-1, 1, -1],
    ],
  },
  {
    normal: [1, 0, 0],
    corners: [
      [1, -1, -1],
      [1, 1, -1],
      [1, 1, 1],
      [1, -1, 1],
    ],
  },
  {
    normal: [-1, 0, 0],
    corners: [
      [-1, -1, -1],
      [-1, 1, -1],
      [-1, 1, 1],
      [-1, -1, 1],
    ],
  },
  {
    normal: [0, 1, 0],
    corners: [
      [-1, 1, -1],
      [1, 1, -1],
      [1, 1, 1],
      [-1, 1, 1],
    ],
  },
  {
    normal: [0, -1, 0],
    corners: [
      [-1, -1, -1],
      [1, -1, -1],
      [1, -1, 1],
      [-1, -1, 1],
    ],
  },
];

const HINT =
  'Drag to turn the object. Arrow keys turn it in steps; with Alt, Left and Right spin it in its plane. Hold Shift for larger steps.';

/** Creates a ball that rotates an object when dragged. */
export function trackballWidget(
  label: string,
  onChange: (rotation: Rotation, live: boolean) => unknown,
): BallControl<Rotation> {
  // Replaced only by `set`; both `draw` and the input handlers start from it. If the owner ignores
  // `onChange`, the next key press starts from the same rotation again.
  let rotation: Rotation = { rotX: 0, rotY: 0, rotZ: 0 };
  const matrix = () => eulerMatrix(rotation.rotX, rotation.rotY, rotation.rotZ);
  const turnTo = (next: Mat3, live: boolean): void => {
    const { x, y, z } = matrixToEuler(next);
    onChange({ rotX: x, rotY: y, rotZ: z }, live);
  };

  const cube = svgElement('g', {});
  const middle = { cx: BALL_SIZE / 2, cy: BALL_SIZE / 2 };
  const flat = 0.28 * BALL_RADIUS;
  const drawing = svgElement(
    'svg',
    { viewBox: `0 0 ${BALL_SIZE} ${BALL_SIZE}`, 'aria-hidden': 'true' },
    svgElement('circle', { ...middle, r: BALL_RADIUS, class: 'ball' }),
    svgElement('ellipse', { ...middle, rx: BALL_RADIUS, ry: flat }),
    svgElement('ellipse', { ...middle, rx: flat, ry: BALL_RADIUS }),
    cube,
  );
  const el: HTMLElement = buildElement(
    'div.threed-ball',
    {
      role: 'application',
      tabindex: '0',
      'aria-roledescription': 'trackball',
      'aria-description': HINT,
      onpointerdown: press => {
        if (press.button !== 0) return;
        press.preventDefault();
        el.focus({ preventScroll: true });
        // The box is measured once per press, so all positions of a drag share the same origin and
        // scale.
        const placeOf = ballPlace(el);
        // The whole drag is computed from the rotation at the press, not from the previous move,
        // so rounding does not add up and calls of `set` during the drag do not count twice.
        const start = matrix();
        const [x0, y0] = placeOf(press);
        followPointer(el, press, event => {
          let [x, y] = placeOf(event);
          // Shift restricts the drag to one axis.
          if (event.shiftKey && Math.abs(x - x0) >= Math.abs(y - y0)) y = y0;
          else if (event.shiftKey) x = x0;
          // A press that has not moved reports nothing, so a plain click leaves the rotation
          // alone.
          if (x !== x0 || y !== y0)
            turnTo(mat3Multiply(arcballRotation(x0, y0, x, y, BALL_RADIUS), start), true);
        });
      },
      onkeydown: event => {
        const turn = turnByKey(event);
        // Other keys pass through untouched; handled ones neither scroll the page nor reach
        // handlers further up.
        if (!turn) return;
        event.preventDefault();
        event.stopPropagation();
        // The turn is the left factor, so it acts after the current rotation: arrows turn about
        // the axes of the screen, not those of the object.
        turnTo(mat3Multiply(turn, matrix()), false);
      },
    },
    drawing,
  );

  const draw = (): void => {
    const turned = matrix();
    // The z of a turned normal tells how far a side faces the viewer: 1 is head-on, 0 is edge-on,
    // and sides at or below 0 are dropped as hidden.
    const seen = SIDES.map(side => ({ ...side, height: mat3MulVec3(turned, side.normal)[2] }))
      .filter(({ height }) => height > 1e-6)
      .sort((a, b) => a.height - b.height);
    const places = (corners: readonly Vec3[]) =>
      corners
        .map(corner => mat3MulVec3(turned, corner))
        .map(([x, y]) => `${(BALL_SIZE / 2 + x * CUBE).toFixed(2)},${(BALL_SIZE / 2 + y * CUBE).toFixed(2)}`)
        .join(' ');
    cube.replaceChildren(
      ...seen.map(({ normal, corners, height }) =>
        svgElement('polygon', {
          points: places(corners),
          'fill-opacity': (0.25 + 0.6 * height).toFixed(3),
          class: normal[2] > 0 ? 'front' : null,
        }),
      ),
    );
    const [x, y, z] = [rotation.rotX, rotation.rotY, rotation.rotZ].map(Math.round);
    el.ariaLabel = `${label}: X ${x}°, Y ${y}°, Z ${z}°`;
  };
  draw();
  return {
    el,
    // Redraws without calling `onChange`, so an owner can call it from that callback without a
    // loop.
    set(next) {
      rotation = next;
      draw();
    },
  };
}

/**
 * Returns a function that converts pointer positions to drawing units, relative to the center of the ball.
 */
export function ballPlace(el: HTMLElement): (event: PointerEvent) => [x: number, y: number] {
  const { left, top, width, height } = el.getBoundingClientRect();
  // An element without layout has width 0 and gets scale 1 instead of a division by zero. At 264
  // pixels wide the scale is 0.5, so 100 pixels right of the centre become 50 units.
  const scale = BALL_SIZE / (width || BALL_SIZE);
  return ({ clientX, clientY }) => [
    (clientX - left - width / 2) * scale,
    (clientY - top - height / 2) * scale,
  ];
}

/** Returns the rotation of a ball that was dragged from one point to another. */
function arcballRotation(x0: number, y0: number, x1: number, y1: number, radius: number): Mat3 {
  // Lifts a point onto the unit sphere. Points on or beyond the rim get z = 0, so a drag that
  // stays outside the ball spins the object in its plane.
  const lift = (x: number, y: number): Vec3 => {
    const distance = Math.hypot(x, y);
    if (distance >= radius) return [x / distance, y / distance, 0];
    return [x / radius, y / radius, Math.sqrt(radius * radius - distance * distance) / radius];
  };
  const [from, to] = [lift(x0, y0), lift(x1, y1)];
  const axis = crossVec3(from, to);
  const sine = lengthVec3(axis);
  // Without a usable axis there is no turn to compute.
  if (sine < 1e-9) return eulerMatrix();
  // From the centre to the right rim, [0, 0, 1] and [1, 0, 0] give the axis [0, 1, 0], sine 1 and
  // cosine 0, hence 90°.
  return axisAngleMatrix(axis, (Math.atan2(sine, dotVec3(from, to)) * 180) / Math.PI);
}

function turnByKey({ key, altKey, shiftKey }: KeyboardEvent): Mat3 | null {
  const step = shiftKey ? 15 : 5;
  switch (key) {
    case 'ArrowRight':
      return axisAngleMatrix(altKey ? [0, 0, 1] : [0, 1, 0], step);
    case 'ArrowLeft':
      return axisAngleMatrix(altKey ? [0, 0, 1] : [0, 1, 0], -step);
    case 'ArrowDown':
      return axisAngleMatrix([1, 0, 0], -step);
    case 'ArrowUp':
      return axisAngleMatrix([1, 0, 0], step);
    default:
      return null;
  }
}
