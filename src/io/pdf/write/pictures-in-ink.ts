import { childRecords, type DocumentView } from '../../../core/document/document-view';
import type { Effect, Node } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import type { Rect } from '../../../core/geometry/types';
import { liesBeneath } from '../../../core/render/effect-table';
import { isRepainted } from '../../../core/render/paper-matters';
import { activeRasterEffects, KNOCKOUT, onlyShadows } from '../../../core/render/raster-effects';
import { colorsOf } from '../../../engines/paint/gradient';
import { nodePaints } from '../../../engines/paint/node-paints';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import type { PlateViews } from './pdf-writer-options';
import { type Picture, pictureOf } from './pictures-of-nodes';
import { inkPicture, inksOf, pixelsOf } from './plate-pictures';

/** The object that a picture shows. */
interface Pictured {
  node: Node;
  area: Rect;
  scale: number;
}

/**
 * Writes the picture of an object with the inks that it has on its plates. Converting its colors would turn
 * spot inks and plain black into mixtures of process inks, and knock out what they should overprint. Returns
 * false, without writing, if all its colors have to be converted anyway.
 */
export async function showInOwnInks(
  painter: PdfFilePainter,
  context: PaintContext,
  { node, area, scale }: Pictured,
  { canvas, rect }: Picture,
): Promise<boolean> {
  const { pictures } = painter;
  const isFiltered = isRepainted(node);
  const views = platesWith(painter, node.id);
  // Filters also convert the colors on process plates, so only spot inks make a difference.
  if (!views || (isFiltered && !views.spots.size)) return false;
  const shown = pixelsOf(canvas);
  const inks = await inksOf(painter, views, async view => {
    const plate = view.get(node.id)!;
    const effects = plate.effects?.filter(effect => !liesBeneath(effect));
    const { opacityMask } = node;
    const object = { ...plate, opacity: 1, blendMode: 'normal', opacityMask, effects } as Node;
    const pixels = pixelsOf((await pictureOf(view, object, area, scale)).canvas);
    fillWithWhite(pixels.data, shown.data);
    return pixels;
  });
  const { opacity = 1, blendMode = 'normal' } = node;
  const mask = pictures.grays(shown, pixel => Math.round(shown.data[4 * pixel + 3] * opacity));
  const object = await inkPicture(painter, inks, { mask: ` /SMask ${mask} 0 R` });
  pictures.draw(context, object, { frame: rect, opacity: 1, blendMode });
  return true;
}

/**
 * Writes the shadows and glows of an object as its plates show them, multiplied with what lies beneath.
 * Returns false, without writing, if the file has no plates.
 */
export async function showShadowsInInk(
  painter: PdfFilePainter,
  context: PaintContext,
  { node, area, scale }: Pictured,
): Promise<boolean> {
  const views = platesWith(painter, node.id);
  if (!views) return false;
  let frame = area;
  const inks = await inksOf(painter, views, async view => {
    const shadows = { ...onlyShadows(view.get(node.id)!), blendMode: 'normal' } as Node;
    const { canvas, context: pixels, rect } = await pictureOf(view, shadows, area, scale);
    frame = rect;
    pixels.resetTransform();
    pixels.globalCompositeOperation = 'destination-over';
    pixels.fillStyle = '#ffffff';
    pixels.fillRect(0, 0, canvas.width, canvas.height);
    return pixelsOf(canvas);
  });
  const object = await inkPicture(painter, inks, { overprints: true });
  painter.pictures.draw(context, object, { frame, opacity: 1, blendMode: 'multiply' });
  return true;
}

/**
 * Returns the process plates, and the spot plates on which a node has ink; null if the file has no plates.
 */
function platesWith({ doc, colors, options }: PdfFilePainter, id: string): PlateViews | null {
  if (!options.plates || !colors.isCmyk || colors.shade || options.pdfx === 'x1a') return null;
  const { process, spots } = options.plates(doc, colors.press);
  if (!process[0].has(id)) return null;
  return { process, spots: new Map([...spots].filter(([, view]) => holdsInk(view, id))) };
}

/** Whether a node has anything but white on a plate. */
function holdsInk(plate: DocumentView, id: string): boolean {
  const shades = (effect: Effect) => liesBeneath(effect) || effect.mode === 'multiply';
  const holds = (node: Node): boolean => {
    if (node.hidden) return false;
    if (node.effects?.some(({ type }) => type === KNOCKOUT)) return false;
    if (activeRasterEffects(node)?.some(shades) || node.type === 'image') return true;
    return !nodePaints(node).every(isWhite) || childRecords(plate, node).some(holds);
  };
  const node = plate.get(id);
  return !!node && holds(node);
}

function isWhite(paint: Paint): boolean {
  const colors = colorsOf(paint);
  return colors.length > 0 && colors.every(({ color }) => color === '#ffffff');
}

/** Adds white where a plate shows less than the whole picture, since it has no ink there. */
function fillWithWhite(plate: Uint8ClampedArray, shown: Uint8ClampedArray): void {
  for (let i = 0; i < plate.length; i += 4) {
    const share = shown[i + 3] ? Math.min(1, plate[i + 3] / shown[i + 3]) : 0;
    if (share < 1) for (let k = i; k < i + 3; k++) plate[k] = 255 - (255 - plate[k]) * share;
  }
}
