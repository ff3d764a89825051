import { inflateRect, transformRectBounds } from '../../../core/bounds/rects';
import type { BlendMode, Node } from '../../../core/document/node';
import { invertMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { isMasked, maskArtOf } from '../../../core/live/mask-art';
import { blendOperation } from '../../../core/render/blend-modes';
import { PRINTS_OPAQUE } from './graphics-states';
import type { PaintContext } from './paint-context';
import { matrixOps, rectOps } from './path-operators';
import { SHADES, type Shade } from './pdf-colors';
import type { PdfFilePainter } from './pdf-file-painter';

/**
 * The state at the start of a mask. It should be the default, but some viewers keep the state of the masked
 * object and apply its opacity twice.
 */
const FRESH_STATE = '<< /Type /ExtGState /ca 1 /CA 1 /BM /Normal /SMask /None >>';

export interface MaskGround {
  bounds: Rect;
  /** How visible the object is where the mask has no artwork, from 0 to 1. */
  ground: number;
  shade: Shade;
  /** The opacity of the object where the mask is white. */
  opacity?: number;
  patternBase?: Readonly<Matrix>;
}

/**
 * Returns a graphics-state entry that makes an object more transparent where the mask's artwork is darker.
 */
export async function maskEntry(
  painter: PdfFilePainter,
  { bounds, ground, shade, opacity = 1, patternBase }: MaskGround,
  write: (context: PaintContext) => Promise<void>,
): Promise<string> {
  const { colors } = painter;
  return colors.shaded(shade, async () => {
    // Only the artwork over the object matters. It is compared in the mask's own space, since the mask may
    // have been moved.
    const cull = transformRectBounds(inflateRect(bounds, 2), patternBase && invertMatrix(patternBase));
    const context = painter.context({ cull }, patternBase);
    painter.use(context, painter.shared(FRESH_STATE));
    const area = rectOps(inflateRect(bounds, 2));
    context.ops.push(`${ground} g\n${area}f\n`);
    await write(context);
    darken(painter, context, area, opacity);
    const form = painter.form(context, bounds, '');
    return `/SMask << /Type /Mask /S /Luminosity /G ${form} 0 R /BC [${painter.f(ground * opacity)}] >>`;
  });
}

/** Returns the entry for a node's opacity mask, for its soft edges (`fade`), or for both. */
export async function opacityMaskEntry(
  painter: PdfFilePainter,
  node: Node,
  bounds: Rect,
  fade: ((mask: PaintContext) => void) | null = null,
): Promise<string> {
  const { opacity, opacityMask } = node;
  const art = isMasked(node) ? maskArtOf(painter.doc, opacityMask!) : null;
  if (!art)
    return fade
      ? maskEntry(painter, { bounds, ground: 1, shade: SHADES.light, opacity }, async mask => fade(mask))
      : '';
  const { clip, invert } = opacityMask!;
  const shade = invert ? SHADES.dark : SHADES.light;
  const ground = !clip === !invert ? 1 : 0;
  return maskEntry(painter, { bounds, ground, shade, opacity, patternBase: art.transform }, async context => {
    context.ops.push(`q\n${matrixOps(art.transform)}`);
    await painter.within(art.view, async () => {
      await painter.node(context, painter.doc.get(art.root.id));
    });
    context.ops.push('Q\n');
    fade?.(context);
  });
}

/** Returns the entry for a mask with only a shading, whose grays are the opacities. */
export function shadingMask(
  painter: PdfFilePainter,
  shading: number,
  { bounds, place, opacity }: { bounds: Rect; place: string; opacity: number },
): string {
  const context = painter.context({ cull: bounds });
  const { ops, res } = context;
  painter.use(context, painter.shared(FRESH_STATE));
  ops.push(`q\n${place}/${res.name(res.shading, 'Sh', shading)} sh\nQ\n`);
  darken(painter, context, rectOps(inflateRect(bounds, 2)), opacity);
  return `/SMask << /Type /Mask /S /Luminosity /G ${painter.form(context, bounds, '', '/DeviceGray')} 0 R >>`;
}

/**
 * Draws masked artwork with a blend mode. Uses a separate form for each, since some viewers only support one
 * of them at a time.
 */
export function blended(
  painter: PdfFilePainter,
  context: PaintContext,
  bounds: Rect,
  blendMode: BlendMode,
  write: (context: PaintContext) => void,
): void {
  const isBlended = blendOperation(blendMode) !== 'source-over';
  if (!isBlended || painter.options.pdfx === 'x1a') {
    if (isBlended) painter.warnings.add(PRINTS_OPAQUE);
    write(context);
    return;
  }
  const inner = painter.context(context);
  write(inner);
  const form = painter.form(inner, bounds);
  if (form !== null) painter.show(context, form, painter.extGState(1, 1, blendMode));
}

/**
 * Makes a whole mask darker. An object could have opacity in addition to its mask, but some viewers apply
 * that twice.
 */
function darken(painter: PdfFilePainter, context: PaintContext, area: string, opacity: number): void {
  if (!(opacity < 1)) return;
  const rest = painter.shared(`<< /Type /ExtGState /ca ${painter.f(1 - opacity)} >>`);
  painter.use(context, rest);
  context.ops.push(`0 g\n${area}f\n`);
}
