/*
 * Runs the dialogs for exact transforms, from the initial values to the undo step. The input that
 * stays fixed is gathered in one request, which the preview and the final transform both use, so
 * they calculate the same result. While the form is open, changes go only into a preview
 * transaction. That is disposed of before the chosen values are applied to the document.
 */
import { geometricBounds } from '../../core/bounds/node-bounds';
import { hasPatternPaint } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import type { TransformEachParams } from '../../core/editor/editor-types';
import type { Matrix, Point } from '../../core/geometry/types';
import { selectionCenter } from '../../editing/gestures/selection-middle';
import { transformEach } from '../../editing/operations/transform-each';
import { applySelectionTransform, transformTop } from '../../editing/operations/transform-selection';
import type { App } from '../../shell/app/app';
import type { TransformDialogOptions, TransformKind } from '../../shell/ui/dialog-types';
import { transformFields } from './transform-fields';
import { type TransformValues, transformDialogMatrix, transformDialogValues } from './transform-values';

/** The titles of the dialogs and undo steps. */
const TITLES: Record<TransformKind, string> = {
  move: 'Move',
  rotate: 'Rotate',
  reflect: 'Reflect',
  scale: 'Scale',
  shear: 'Shear',
  each: 'Transform Each',
};

/**
 * Asks for exact values and transforms the selection or copies of it. Shows a preview while the dialog is
 * open.
 */
export async function openTransformDialog(
  app: App,
  kind: TransformKind,
  options: TransformDialogOptions = {},
): Promise<void> {
  const { editor, prefs } = app;
  // An origin passed by the caller, such as a tool's reference point, takes precedence over the
  // center of the selection.
  const origin = options.origin ?? (editor && selectionCenter(editor));
  if (!editor?.hasSelection() || !origin) return;
  const { doc } = editor;
  const title = TITLES[kind];
  const top = editor.topSelection();
  const patterns = hasPatternPaint(doc, top);
  const request: TransformRequest = {
    editor,
    kind,
    origin,
    patterns,
    // The same seed makes the preview and the result identical.
    seed: Math.floor(Math.random() * 2 ** 32),
  };
  // Starts the Move dialog with the offsets of the last transform if that was a pure move. This
  // overwrites dx and dy in the remembered values and leaves the other choices as they are.
  const move = kind === 'move' && lastMove(editor);
  if (move) Object.assign(transformDialogValues.move, move);

  const preview = new PreviewTransaction(doc, title);
  const values = await app.dialogs.form<TransformValues>({
    title,
    className: kind === 'each' ? 'transform-each-dialog' : undefined,
    fields: transformFields(kind, transformDialogValues[kind], {
      prefs,
      patterns,
      size: geometricBounds(doc, doc.get(top[0])) ?? { w: 0, h: 0 },
    }),
    extraButtons: [{ label: 'Copy', action: 'copy', left: true }],
    previewToggle: true,
    onChange(current) {
      // With the preview switched off, or with neither objects nor patterns chosen, any earlier
      // preview is removed instead of staying visible.
      if (current.preview && changesAnything(request, current)) preview.show(() => show(request, current));
      else preview.clear();
    },
    // The button that closed the dialog is left out, so that a copy isn't remembered as one of the
    // values.
    remember: ({ __action: _, ...chosen }) => rememberChoices(request, chosen),
  });
  // Has to come before apply, which transforms the document itself. A preview still in place would
  // be transformed a second time.
  preview.dispose();
  if (!values) return;
  const { __action: action, ...chosen } = values;
  if (changesAnything(request, chosen)) apply(request, title, chosen, action === 'copy');
}

/** The input that doesn't change while the dialog is open. */
interface TransformRequest {
  editor: Editor;
  kind: TransformKind;
  /**
   * The fixed point for the matrix of the dialogs other than Transform Each, which uses a
   * reference point relative to each object instead.
   */
  origin: Point;
  patterns: boolean;
  seed: number;
}

function changesAnything({ patterns }: TransformRequest, values: TransformValues): boolean {
  // A missing objects value counts as chosen. With objects off, something changes only if the
  // selection has patterns and they are chosen.
  return values.objects !== false || (patterns && !!values.patterns);
}

/** Shows the transform in the open preview. */
function show(request: TransformRequest, values: TransformValues): void {
  // Opens no transaction of its own, because it runs inside the preview. Copies aren't previewed:
  // the originals appear transformed even if Copy is pressed afterwards.
  const { editor, kind, origin } = request;
  if (kind === 'each') {
    transformEach(editor, eachParams(request, values));
    return;
  }
  const matrix = transformDialogMatrix(kind, values, origin);
  transformTop(editor, matrix, { opts: transformOptions(request, values) });
}

function apply(request: TransformRequest, title: string, values: TransformValues, copy: boolean): void {
  const { editor, kind, origin } = request;
  // applySelectionTransform gets the title and the copy flag and handles the ordinary kinds.
  // Transform Each needs its own transaction and its own record for repeating.
  if (kind !== 'each') {
    const opts = transformOptions(request, values);
    applySelectionTransform(editor, title, transformDialogMatrix(kind, values, origin), { copy, opts });
    return;
  }
  const params = eachParams(request, values);
  editor.doc.transact(title, () => transformEach(editor, params, copy));
  // Without the seed, Transform Again uses new random values.
  const { seed: _, ...each } = params;
  editor.lastTransform = { each, copy };
}

/**
 * Strokes and corners are saved only by dialogs that have these fields, since the others leave
 * them undefined. The choice for patterns is saved only if the selection has patterns, because the
 * disabled checkbox would otherwise overwrite the preference with false. It is also skipped when
 * only patterns were transformed.
 */
function rememberChoices({ editor, kind, patterns }: TransformRequest, values: TransformValues): void {
  const { prefs } = editor;
  if (values.strokes !== undefined) prefs.set('scaleStrokes', values.strokes);
  if (values.corners !== undefined) prefs.set('scaleCorners', values.corners);
  if (patterns && values.objects !== false) prefs.set('transformPatterns', !!values.patterns);
  transformDialogValues[kind] = values;
}

function transformOptions({ editor, patterns }: TransformRequest, values: TransformValues): TransformOptions {
  const { prefs } = editor;
  // Dialogs without fields for strokes and corners fall back to the preferences. The same goes for
  // patterns if the selection has none.
  return {
    scaleStrokes: values.strokes ?? prefs.get('scaleStrokes'),
    scaleCorners: values.corners ?? prefs.get('scaleCorners'),
    scaleText: true,
    transformPatterns: patterns ? !!values.patterns : prefs.get('transformPatterns'),
    ...(values.objects === false && { transformObjects: false }),
  };
}

function eachParams({ patterns, seed }: TransformRequest, values: TransformValues): TransformEachParams {
  const { moveX, moveY, angle, reflectX, reflectY, random, objects } = values;
  const absolute = values.mode === 'absolute';
  // The scale fields carry percentages or, in absolute mode, a width and height, and the absolute
  // flag tells transformEach which. Without a chosen reference point, 0.5 and 0.5 stand for the
  // middle of each object.
  return {
    scaleX: absolute ? values.width : values.scaleX,
    scaleY: absolute ? values.height : values.scaleY,
    absolute,
    moveX,
    moveY,
    angle,
    reflectX,
    reflectY,
    random,
    seed,
    refX: values.ref?.x ?? 0.5,
    refY: values.ref?.y ?? 0.5,
    scaleStrokes: values.strokes,
    scaleCorners: values.corners,
    objects,
    ...(patterns && { patterns: !!values.patterns }),
  };
}

/** Returns the last transform as offsets if it was only a move, otherwise null. */
function lastMove({ lastTransform }: Editor): { dx: number; dy: number } | null {
  // Without a previous matrix, for example after Transform Each, the zeros fail the test below,
  // because a - 1 is then -1, and the result is null.
  const [a, b, c, d, dx, dy] = lastTransform?.matrix ?? ([0, 0, 0, 0, 0, 0] as Matrix);
  // A pure move has the identity in its first four entries: [1, 0, 0, 1, 10, -5] gives dx 10 and
  // dy -5. The tolerance allows for rounding errors.
  const moves = [a - 1, b, c, d - 1].every(difference => Math.abs(difference) < 1e-9);
  return moves ? { dx, dy } : null;
}
