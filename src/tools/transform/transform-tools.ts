/*
 * Turns a drag around a reference point into the matrix for rotating, reflecting, scaling or
 * shearing. The base class hands each tool the reference point, the press and the current pointer,
 * and the tool computes its matrix from these alone. Nothing is kept between calls, so a result is
 * measured from the press and not from the previous move. Shift is read from the current pointer,
 * so it can be pressed or released during the drag.
 */
import { reflectMatrix, rotateMatrix, scaleMatrix, skewMatrix } from '../../core/geometry/matrix';
import { directionOf, distanceBetween } from '../../core/geometry/points';
import { formatAngle } from '../../editing/gestures/gesture';
import { type ReferenceDrag, ReferencePointTransformTool } from './reference-point-tool';

/** Minimum scale factor. Smaller ones would flatten the artwork irreversibly. */
const LEAST_FACTOR = 0.001;

export class RotateTool extends ReferencePointTransformTool {
  static override readonly dialogCommand: string = 'object.transform.rotate';

  protected override transformAt({ origin, press, at }: ReferenceDrag) {
    const turned = directionOf(origin, at) - directionOf(origin, press);
    const angle = at.shift ? nearest45(turned) : turned;
    return { matrix: rotateMatrix(angle, origin.x, origin.y), text: formatAngle(angle) };
  }
}

/** Reflects the selection across the line from the reference point to the pointer. */
export class ReflectTool extends ReferencePointTransformTool {
  static override readonly dialogCommand: string = 'object.transform.reflect';

  protected override transformAt({ origin, at }: ReferenceDrag) {
    const axis = directionOf(origin, at);
    return { matrix: reflectMatrix(origin.x, origin.y, at.shift ? nearest45(axis) : axis) };
  }
}

export class ScaleTool extends ReferencePointTransformTool {
  static override readonly dialogCommand: string = 'object.transform.scale';

  protected override transformAt({ origin, press, at }: ReferenceDrag) {
    // With the origin at 150, a press at 200 and the pointer at 250, the factor is 100 / 50 = 2. A
    // press level with the origin leaves nothing to divide by, so that axis keeps its size.
    const stretch = (axis: 'x' | 'y') => {
      const span = press[axis] - origin[axis];
      return Math.abs(span) > 1e-6 ? (at[axis] - origin[axis]) / span : 1;
    };
    const both = distanceBetween(origin, at) / Math.max(1e-6, distanceBetween(origin, press));
    const [sx, sy] = (at.shift ? [both, both] : [stretch('x'), stretch('y')]).map(factor =>
      Math.abs(factor) < LEAST_FACTOR ? LEAST_FACTOR : factor,
    );
    const percent = (factor: number) => `${Math.round(factor * 1000) / 10}%`;
    return {
      matrix: scaleMatrix(sx, sy, origin.x, origin.y),
      text: `W: ${percent(sx)}\nH: ${percent(sy)}`,
    };
  }
}

/** Shears the selection along the axis of the larger pointer movement. */
export class ShearTool extends ReferencePointTransformTool {
  static override readonly dialogCommand: string = 'object.transform.shear';

  protected override transformAt({ origin, press, at }: ReferenceDrag) {
    const [dx, dy] = [at.x - press.x, at.y - press.y];
    // The pressed point follows the pointer: an arm of 50 and a movement of 25 give about 26.6
    // degrees. A negative arm gives an angle beyond 90 degrees with the same tangent.
    const slant = (moved: number, arm: number) => (Math.atan2(moved, arm || 1) * 180) / Math.PI;
    const horizontal = at.shift || Math.abs(dx) >= Math.abs(dy);
    const matrix = horizontal
      ? skewMatrix(slant(dx, press.y - origin.y), 0, origin.x, origin.y)
      : skewMatrix(0, slant(dy, press.x - origin.x), origin.x, origin.y);
    return { matrix };
  }
}

const nearest45 = (degrees: number) => Math.round(degrees / 45) * 45;
