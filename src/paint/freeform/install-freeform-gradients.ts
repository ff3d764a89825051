/*
 * Connects freeform gradients to canvas drawing, panel swatches and the SVG and PDF exports by
 * wrapping the shared hook tables. The drawing code sits in a module of its own, and each hook
 * asks for it at the moment of the call. While it isn't available, the paint hooks return null and
 * baking leaves the node as it is.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { plug, wrap } from '../../base/plug';
import type { Node } from '../../core/document/node';
import { drawHooks } from '../../core/render/draw-hooks';
import { isFreeformPaint } from '../../engines/paint/freeform';
import { exportBakers, pdfPaintWriters, svgPaintWriters } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { paintCssRenderers } from '../../shell/ui/paint-swatch';

const artwork = artworkModule(() => import('./freeform-artwork'));

/** Adds freeform gradients to the canvas, to panels and to exports. */
export function installFreeformGradients(app: Pick<App, 'own'>): void {
  // The app owns all the registrations together. Only `paintStyle` serves other paints too, so it
  // must pass them on to the earlier hook.
  app.own(
    wrap(
      drawHooks,
      'paintStyle',
      earlier => (context, doc, node, paint, glyphMatrix) =>
        isFreeformPaint(paint)
          ? (now(artwork)?.freeformCanvasPaint(context, doc, node, paint, glyphMatrix) ?? null)
          : (earlier?.(context, doc, node, paint, glyphMatrix) ?? null),
    ),
    wrap(paintCssRenderers, 'freeform', () => paint => now(artwork)?.freeformCss(paint) ?? null),
    wrap(
      svgPaintWriters,
      'freeform',
      () =>
        (...paint) =>
          now(artwork)?.freeformSvgPattern(...paint) ?? null,
    ),
    wrap(
      pdfPaintWriters,
      'freeform',
      () =>
        (...paint) =>
          now(artwork)?.writeFreeformPdf(...paint) ?? null,
    ),
    plug(exportBakers, {
      key: 'freeform',
      test: usesFreeformPaint,
      // `drawn` means that the export can show the gradient itself, so nothing is replaced.
      bake: (node, _, __, drawn) => (drawn ? node : (now(artwork)?.bakeFreeform(node) ?? node)),
    }),
  );
}

/**
 * One freeform paint is enough, since baking handles fill and stroke together.
 */
function usesFreeformPaint(node: Node): boolean {
  return isFreeformPaint(node.fill) || isFreeformPaint(node.stroke);
}
