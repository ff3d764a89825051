import { frameMatrix, fromFramePoint } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { isIdentityTransform } from '../../core/editor/measures';
import { rulerOrigin } from '../../core/editor/ruler-origin';
import { rotateMatrix, scaleMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Frame, Matrix, Point, Rect } from '../../core/geometry/types';
import { measuredFrame } from '../../editing/gestures/measured-frame';
import { changeInStep } from '../../editing/operations/held-step';
import { applySelectionTransform } from '../../editing/operations/transform-selection';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { type NumberField, type NumberFieldOptions, numberField } from '../../shell/ui/number-field';
import { REFERENCE_POINTS, referencePointPicker } from '../../shell/ui/reference-point';
import { iconButton } from '../../shell/ui/small-controls';
import './transform-section.css';

type TypedField = 'x' | 'y' | 'w' | 'h' | 'angle';

/** The index of the reference point, and whether proportions are kept. Shared by all these sections. */
export const transformSectionState = { ref: 4, link: false };

/** Sides up to this length count as zero, for vertical and horizontal lines. */
const NO_LENGTH = 1e-6;

/** Maximum number of corrections to reach an entered size. */
const MOST_CORRECTIONS = 3;

/** Returns the rotation of the selection, in degrees counterclockwise. */
function selectionAngle(editor: Editor): number {
  return wrapAngle(-(measuredFrame(editor)?.angle ?? 0));
}

/** Normalizes an angle to [−180, 180). */
function wrapAngle(degrees: number): number {
  const angle = (((degrees % 360) + 540) % 360) - 180;
  return Math.abs(angle) < 1e-9 ? 0 : angle;
}

/**
 * Creates the fields for position, size and rotation of the selection. Call `refresh` when one of them may
 * have changed.
 */
export function transformSection(
  app: App,
  { compact = false }: { compact?: boolean } = {},
): { el: HTMLElement; refresh(): void } {
  const field = (options: NumberFieldOptions, of: TypedField): NumberField =>
    numberField({
      ...options,
      onCommit: (value, { live }) => {
        // Dragging a label creates one undo step.
        const coalesce = live ? `transform-${options.label}` : null;
        if (app.editor) typeTransform(app.editor, of, value, coalesce);
        // Replaces an entered value that had no effect.
        refresh();
      },
    });

  const grid = referencePointPicker(transformSectionState.ref, index => {
    transformSectionState.ref = index;
    refresh();
  });
  const x = field({ label: 'X' }, 'x');
  const y = field({ label: 'Y' }, 'y');
  const w = field({ label: 'W', min: 0 }, 'w');
  const h = field({ label: 'H', min: 0 }, 'h');
  const link = iconButton(
    'unlink',
    'Constrain width and height proportions',
    () => {
      transformSectionState.link = !transformSectionState.link;
      refresh();
    },
    { pressed: transformSectionState.link },
  );
  const angle = field({ label: 'Rotate', icon: 'rotate-ccw', kind: 'angle' }, 'angle');
  const flips = [
    iconButton('flip-h', 'Flip Horizontal', () => app.commands.run('object.flipH')),
    iconButton('flip-v', 'Flip Vertical', () => app.commands.run('object.flipV')),
  ];

  const refresh = (): void => {
    const { editor } = app;
    const frame = editor && measuredFrame(editor);
    const unit = editor?.doc.root.units ?? 'pt';
    for (const each of [x, y, w, h]) each.setUnit(unit);
    for (const control of [x.input, y.input, w.input, h.input, angle.input, ...flips]) {
      control.disabled = !frame;
    }
    grid.set(transformSectionState.ref);
    link.setAttribute('aria-pressed', String(transformSectionState.link));
    link.replaceChildren(icon(transformSectionState.link ? 'link' : 'unlink'));

    const measured = editor && frame && measure(editor, frame);
    x.set(measured?.x);
    y.set(measured?.y);
    w.set(frame?.w);
    h.set(frame?.h);
    angle.set(measured && selectionAngle(editor));
  };

  const el = buildElement(
    'div',
    { class: compact ? 'transform-section compact' : 'transform-section' },
    grid.el,
    buildElement(
      'div.transform-fields',
      (compact ? [x, y, w, h] : [x, w, y, h]).map(field => field.el),
    ),
    link,
    buildElement('div.transform-turn', angle.el, flips),
  );
  refresh();
  return { el, refresh };
}

/** Returns the reference point of a box, in its own coordinates. */
function heldPoint(frame: Rect): Point {
  const { x, y } = REFERENCE_POINTS[transformSectionState.ref];
  return { x: frame.x + frame.w * x, y: frame.y + frame.h * y };
}

/** Returns the position of the reference point relative to the ruler origin, as displayed. */
function measure(editor: Editor, frame: Frame): Point {
  const held = heldPoint(frame);
  const point = fromFramePoint(frame, held.x, held.y);
  const origin = rulerOrigin(editor);
  return { x: point.x - origin.x, y: point.y - origin.y };
}

/** The input of an edit. `at` is the displayed position of the reference point. */
interface TransformRequest {
  editor: Editor;
  frame: Frame;
  at: Point;
  value: number;
}

interface TransformStep {
  label: string;
  matrix: Matrix;
}

/** Returns the transform for an entered value, or null if nothing changes. */
type TransformEdit = (request: TransformRequest) => TransformStep | null;

const EDITS: Readonly<Record<TypedField, TransformEdit>> = {
  x: ({ at, value }) => moveBy(value - at.x, 0),
  y: ({ at, value }) => moveBy(0, value - at.y),
  w: ({ frame, value }) => scaleTo(frame, 'w', value),
  h: ({ frame, value }) => scaleTo(frame, 'h', value),
  angle: turnTo,
};

/** Applies an entered position, size or angle to the selection. */
export function typeTransform(
  editor: Editor,
  field: TypedField,
  value: number,
  coalesce: string | null = null,
): void {
  const edit = EDITS[field];
  const frame = measuredFrame(editor);
  const step = frame && edit({ editor, frame, at: measure(editor, frame), value });
  if (!step) return;
  changeInStep(editor.doc, step.label, coalesce, () => {
    applySelectionTransform(editor, step.label, step.matrix);
    const { lastTransform } = editor;
    // Corners and strokes don't scale in proportion, so the first result may need corrections.
    for (let round = 0; step.label === 'Scale' && round < MOST_CORRECTIONS; round++) {
      const scaled = measuredFrame(editor);
      const rest = scaled && edit({ editor, frame: scaled, at: measure(editor, scaled), value });
      if (!rest || isIdentityTransform(rest.matrix)) break;
      applySelectionTransform(editor, rest.label, rest.matrix);
    }
    editor.lastTransform = lastTransform;
  });
}

function moveBy(dx: number, dy: number): ReturnType<TransformEdit> {
  return dx || dy ? { label: 'Move', matrix: translateMatrix(dx, dy) } : null;
}

/** Scales along the selection's own axes. A side without length isn't scaled. */
function scaleTo(frame: Frame, side: 'w' | 'h', value: number): ReturnType<TransformEdit> {
  if (!(value > 0)) return null;
  const factor = frame[side] > NO_LENGTH ? value / frame[side] : 1;
  const { link } = transformSectionState;
  const sx = frame.w > NO_LENGTH && (side === 'w' || link) ? factor : 1;
  const sy = frame.h > NO_LENGTH && (side === 'h' || link) ? factor : 1;
  const held = heldPoint(frame);
  return { label: 'Scale', matrix: frameMatrix(frame, scaleMatrix(sx, sy, held.x, held.y)) };
}

function turnTo({ editor, frame, value }: TransformRequest): ReturnType<TransformEdit> {
  const by = value - selectionAngle(editor);
  const held = heldPoint(frame);
  const about = fromFramePoint(frame, held.x, held.y);
  return by ? { label: 'Rotate', matrix: rotateMatrix(-by, about.x, about.y) } : null;
}
