import { seededRandom } from '../../base/random';
import { selectionFrameBounds } from '../../core/bounds/frame-bounds';
import { frameMatrix, fromFramePoint } from '../../core/bounds/rects';
import { transformNodes } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { Editor } from '../../core/editor/editor';
import type { TransformEachParams } from '../../core/editor/editor-types';
import { multiplyMatrix, rotateMatrix, scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Frame, Matrix } from '../../core/geometry/types';
import { copyInPlace } from '../gestures/copy-in-place';

/** Transforms each selected object, or a copy of it, individually. Must run inside a transaction. */
export function transformEach(editor: Editor, params: TransformEachParams, copy = false): void {
  const { doc, prefs } = editor;
  const top = editor.topSelection();
  const random = params.random ? (params.seed === undefined ? Math.random : seededRandom(params.seed)) : null;
  const options: TransformOptions = {
    scaleStrokes: params.scaleStrokes ?? prefs.get('scaleStrokes'),
    scaleCorners: params.scaleCorners ?? prefs.get('scaleCorners'),
    scaleText: true,
    transformPatterns: params.patterns ?? prefs.get('transformPatterns'),
    ...(params.objects === false && { transformObjects: false }),
  };
  const visual = prefs.get('previewBounds');
  const matrixOf = (id: string): Matrix | null => {
    const frame = selectionFrameBounds(doc, [id], visual);
    return frame && matrixInFrame(frame, params, random);
  };
  // One call for all objects, because features that edit similar objects together need all changes at once.
  transformNodes(doc, copy ? copyInPlace(editor, top) : top, matrixOf, options);
}

function matrixInFrame(frame: Frame, params: TransformEachParams, random: (() => number) | null): Matrix {
  const { refX = 0.5, refY = 0.5, reflectX, reflectY } = params;
  let { moveX = 0, moveY = 0, angle = 0 } = params;
  let sx = scaleFactor(params.scaleX, frame.w, params.absolute);
  let sy = scaleFactor(params.scaleY, frame.h, params.absolute);
  if (random) {
    // The order of these calls must not change, or a seed would give other results.
    moveX *= 2 * random() - 1;
    moveY *= 2 * random() - 1;
    angle *= 2 * random() - 1;
    sx = 1 + (sx - 1) * random();
    sy = 1 + (sy - 1) * random();
  }
  const [fx, fy] = [frame.x + frame.w * refX, frame.y + frame.h * refY];
  const held = fromFramePoint(frame, fx, fy);
  const scaled = frameMatrix(frame, scaleMatrix(reflectX ? -sx : sx, reflectY ? -sy : sy, fx, fy));
  const turned = multiplyMatrix(rotateMatrix(-angle, held.x, held.y), scaled);
  return multiplyMatrix(translateMatrix(moveX, moveY), turned);
}

function scaleFactor(wanted: number | undefined, size: number, absolute = false): number {
  if (!absolute) return (wanted ?? 100) / 100;
  return size > 1e-9 ? (wanted ?? size) / size : 1;
}
