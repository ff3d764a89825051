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
 * The state that masks begin with. It should be theirs anyway, but some viewers go on with that of the object, which is
 * then made transparent twice.
 */
const FRESH_STATE = '<< /Type /ExtGState /ca 1 /CA 1 /BM /Normal /SMask /None >>';

export interface MaskGround {
  bounds: Rect;
  /** How much is seen where the mask has no artwork, 0 to 1. */
  ground: number;
  shade: Shade;
  /** How opaque the object is where the mask lets all of it through. */
  opacity?: number;
  patternBase?: Readonly<Matrix>;
}

/** The entry of a graphics state that makes an object as transparent as some artwork is dark; empty for none. */
export async function maskEntry(
  painter: PdfFilePainter,
  { bounds, ground, shade, opacity = 1, patternBase }: MaskGround,
  write: (context: PaintContext) => Promise<void>,
): Promise<string> {
  const { colors } = painter;
  return colors.shaded(shade, async () => {
    // What the mask does beside its object doesn't matter; its artwork may have been moved onto that.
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

/** The entry for a node's own opacity mask, for how it fades towards its edges, or for both. */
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

/** A mask from a shading alone, whose grays are the opacities. */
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
 * Writes something that is masked so that it blends with what lies beneath. Some viewers know only one of both at a
 * time, so that each has a level of its own.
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
 * Makes a mask let through less everywhere. An object could be transparent beside its mask, but some viewers then apply
 * that twice.
 */
function darken(painter: PdfFilePainter, context: PaintContext, area: string, opacity: number): void {
  if (!(opacity < 1)) return;
  const rest = painter.shared(`<< /Type /ExtGState /ca ${painter.f(1 - opacity)} >>`);
  painter.use(context, rest);
  context.ops.push(`0 g\n${area}f\n`);
}
