/*
 * Turns a mirroring transform into a patch for the node's stroke: `mirrorStroke` tests the matrix,
 * then sends the node's own stroke and each item of its appearance stack through `mirrored`. That
 * helper returns just the fields that differ between left and right, so spreading its result
 * leaves everything else as it was. Brush references are changed, not the document's brushes,
 * which other strokes may share.
 */
import { paintFollower } from '../core/bounds/paint-follower';
import type { TransformHook } from '../core/bounds/transform-hooks';
import { liveShapeTransform } from '../core/bounds/transform-live-shape';
import type { TransformOptions } from '../core/bounds/transform-options';
import type { DocumentView } from '../core/document/document-view';
import type { AppearanceItem, Node } from '../core/document/node';
import type { GradientPaint, Paint } from '../core/document/paint-types';
import type { Matrix } from '../core/geometry/types';
import { transformAppearancePaints } from '../core/live/appearance-kind';
import type { BrushRef } from '../engines/brushes/brush';
import { flipProfileAcross } from '../engines/brushes/width-profile';
import { isGradientPaint } from '../engines/paint/gradient';
import { reverseGradient } from '../engines/paint/gradient-edits';
import { strokeGradientMode } from '../engines/paint/stroke-gradient';
import { findBrush, resolveBrush } from './document-brushes';

type SidedStroke = Pick<AppearanceItem, 'brush' | 'widthProfile' | 'stroke'>;

/** Swaps the sides of a stroke when its path is mirrored, since they are relative to the path direction. */
export const mirrorStroke: TransformHook = (node, matrix, options, doc) => {
  const [a, b, c, d] = matrix;
  // The determinant is negative only for mirroring: a horizontal flip [-1, 0, 0, 1] gives -1 and
  // goes on, while a quarter turn [0, 1, -1, 0] gives 1 and returns null.
  if (a * d - b * c >= 0 || keepsDirection(node, matrix, options)) return null;
  const follow = paintFollower(doc, node, matrix, options);
  const hasStack = node.appearance?.some(hasSides);
  // Another hook transforms the appearance stack as well.
  const stack =
    hasStack && (transformAppearancePaints(node, matrix, options, doc)?.appearance ?? node.appearance);
  return {
    ...(hasSides(node) && mirrored(doc, { ...node, stroke: follow(node.stroke) })),
    ...(stack && { appearance: stack.map(item => ({ ...item, ...mirrored(doc, item) })) }),
  };
};

const runsAcross = (paint: Paint | null | undefined): paint is GradientPaint =>
  isGradientPaint(paint) && strokeGradientMode(paint) === 'across';

const hasSides = ({ brush, widthProfile, stroke }: SidedStroke): boolean =>
  !!brush || !!widthProfile || runsAcross(stroke);

function mirrored(doc: DocumentView, { brush, widthProfile, stroke }: SidedStroke): SidedStroke {
  return {
    ...(runsAcross(stroke) && { stroke: reverseGradient(stroke) }),
    ...(widthProfile && { widthProfile: flipProfileAcross(widthProfile) }),
    ...(brush && { brush: mirroredBrush(doc, brush) }),
  };
}

/** Returns a brush reference with mirrored artwork. */
function mirroredBrush(doc: DocumentView, ref: BrushRef): BrushRef {
  const [own, resolved] = [findBrush(doc, ref.id), resolveBrush(doc, { brush: ref })];
  if (!own || !resolved || !('flipAcross' in own && 'flipAcross' in resolved)) return ref;
  const { flipAcross: _, ...others } = ref;
  // Flips the effective value, but stores it only where it differs from the document brush. With
  // false in the brush, one mirroring stores true, and a second one drops the override again.
  const flipAcross = !resolved.flipAcross;
  return flipAcross === own.flipAcross ? others : { ...others, flipAcross };
}

/** Rounded rectangles are always rebuilt clockwise, so their direction doesn't change. */
function keepsDirection(node: Node, matrix: Matrix, options: TransformOptions): boolean {
  // Radii can be one number or a list, so both are flattened: [8, 0, 0, 0] counts as rounded, 0 or
  // missing radii don't.
  const shape = node.type === 'path' ? liveShapeTransform(node.shape, matrix, options) : undefined;
  return shape?.kind === 'rect' && [shape.radii ?? 0].flat().some(radius => radius > 0);
}
