/*
 * Writes raster effects into a PDF, either as shadows beneath an object that is drawn elsewhere or
 * as a picture that replaces the whole object. Both ways limit the work to the visible part of the
 * node and turn errors into a warning. Shadows go first, so that the object covers them. Inks are
 * tried before ordinary pictures, and opacity and blend mode are removed from the rendered node,
 * then applied when the result is placed.
 */
import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect, intersectRect } from '../../../core/bounds/rects';
import type { Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import { hasBlendMode, isBlendMode } from '../../../core/render/blend-modes';
import { effectColor, liesBeneath } from '../../../core/render/effect-table';
import {
  activeRasterEffects,
  drawEffectBeneath,
  type RasterEffectContext,
  rasterEffectMargin,
  shadowsOf,
} from '../../../core/render/raster-effects';
import { holdsOverprints } from './lets-through';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { showInOwnInks, showShadowsInInk } from './pictures-in-ink';
import { emptyPicture, pictureOf, scaleFor } from './pictures-of-nodes';

/** Writes a picture in place of a node, above its shadows. Returns false if that fails. */
export async function writeAsPicture(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
): Promise<boolean> {
  return attempted(painter, context, node, async area => {
    await showShadows(painter, context, node, area);
    const scale = scaleFor(painter, area);
    const picture = await pictureOf(painter.doc, byItself(node), area, scale);
    // True means that the picture has already been placed in its own inks, so placing it again
    // would paint it twice.
    if (await showInOwnInks(painter, context, { node, area, scale }, picture)) return;
    // `byItself` rendered the node opaque and with normal blending, so its look is applied here,
    // once.
    const { opacity = 1, blendMode = 'normal' } = node;
    await painter.pictures.show(context, picture.canvas, picture.rect, { opacity, blendMode });
  });
}

/** Writes the shadows and glows beneath a node. */
export async function writeShadows(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
): Promise<void> {
  await attempted(painter, context, node, area => showShadows(painter, context, node, area));
}

/**
 * Calls `write` with the part of the node's painted bounds that lies within `cull`. An error
 * becomes a warning and `false`, so the rest of the export can go on.
 */
async function attempted(
  painter: PdfFilePainter,
  { cull }: PaintContext,
  node: Node,
  write: (area: Rect) => Promise<void>,
): Promise<boolean> {
  const bounds = sharedBounds(painter.doc, node, 'painted');
  const area = bounds && intersectRect(bounds, cull);
  // Nothing visible counts as success, since the caller has nothing to replace.
  if (!area) return true;
  try {
    await write(area);
    return true;
  } catch (error) {
    console.warn(error);
    painter.warnings.add('Effects such as shadows and blurs could not be included in the PDF.');
    return false;
  }
}

async function showShadows(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  area: Rect,
): Promise<void> {
  const { doc, colors, options, pictures } = painter;
  const shadows = activeRasterEffects(node)?.filter(liesBeneath) ?? [];
  if (!shadows.length) return;
  const scale = scaleFor(painter, area);
  const { opacity = 1, blendMode = 'normal' } = node;
  // An overprinting object isn't blended with its own shadow, so the shadow differs between plates.
  const preserves = (options.overprint ?? 'preserve') === 'preserve';
  // A node with a blend mode of its own is excluded: it shows its shadow through whether it
  // overprints or not.
  const isOver = preserves && !hasBlendMode(node) && holdsOverprints(doc, node);
  const isColored = shadows.some(({ shadowFrom }) => shadowFrom === 'darkness');
  // One shadow that doesn't multiply sends all of them down the path of ordinary pictures.
  const isInked = (isOver || isColored) && shadows.every(({ mode }) => mode === 'multiply');
  if (isInked && (await showShadowsInInk(painter, context, { node, area, scale }))) return;
  // Dividing by the scale turns pixels into document units: 12 pixels at scale 2 are 6 units. The
  // layer needs this margin because parts of the node outside `area` can still cast a shadow into
  // it.
  const margin = rasterEffectMargin(shadows, scale) / scale;
  const layer = await pictureOf(doc, byItself(node), inflateRect(area, margin), scale);
  // An effect can yield several shadows, as an outer glow does with its two halos, and each gets a
  // picture of its own.
  for (const effect of shadows.flatMap(shadowsOf)) {
    const shadow = emptyPicture(area, scale);
    // If the layer starts at x = 4 and the shadow at x = 10, the offset is -6 units, or -12 pixels
    // at scale 2.
    const [x, y] = [layer.rect.x - shadow.rect.x, layer.rect.y - shadow.rect.y];
    const place: RasterEffectContext = {
      doc,
      node,
      x: Math.round(x * scale),
      y: Math.round(y * scale),
      transform: [scale, 0, 0, scale, 0, 0],
    };
    drawEffectBeneath(shadow.context, layer, effect, scale, place);
    // An effect's own mode wins unless it is `normal` or unknown; then the shadow blends as its
    // node does.
    const mode = isBlendMode(effect.mode) && effect.mode !== 'normal' ? effect.mode : blendMode;
    const look = { opacity, blendMode: mode };
    // A shadow taken from the darkness of the artwork is placed as a full picture. Others have one
    // color, so the canvas supplies just their shape and the color is written as inks.
    if (effect.shadowFrom === 'darkness') await pictures.show(context, shadow.canvas, shadow.rect, look);
    else {
      const inks = colors.colorValues({ color: effectColor(effect)! });
      pictures.showTint(context, shadow.canvas, inks, shadow.rect, look);
    }
  }
}

/** Returns a node without its opacity, blend mode and shadows. Effects that change the object itself stay. */
const byItself = (node: Node): Node =>
  ({
    ...node,
    opacity: 1,
    blendMode: 'normal',
    effects: node.effects?.filter(effect => !liesBeneath(effect)),
  }) as Node;
