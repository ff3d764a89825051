import { sharedBounds } from '../../../core/bounds/node-bounds';
import { intersectRect } from '../../../core/bounds/rects';
import type { Effect, Node } from '../../../core/document/node';
import { liesBeneath } from '../../../core/render/effect-table';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';
import { type Picture, pictureOf, scaleFor } from './pictures-of-nodes';

/** Returns a function that adds the soft edges of an object to a mask; null if the object isn't visible. */
export async function fadeOf(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
): Promise<((mask: PaintContext) => void) | null> {
  const { pictures } = painter;
  const whole = await pictureWith(painter, context, node, []);
  const feathers = node.effects!.filter(effect => !liesBeneath(effect));
  const faded = whole && (await pictureWith(painter, context, node, feathers));
  if (!faded) return null;
  const { width, height } = whole.canvas;
  const [before, after] = [whole, faded].map(({ context }) => context.getImageData(0, 0, width, height).data);
  for (const { canvas } of [whole, faded]) canvas.width = canvas.height = 0;
  const picture = pictures.grays({ width, height }, i =>
    Math.min(255, Math.round((255 * after[4 * i + 3]) / (before[4 * i + 3] || 1))),
  );
  return mask => pictures.draw(mask, picture, { frame: faded.rect, opacity: 1, blendMode: 'multiply' });
}

/** Draws an opaque object with these effects; null if it isn't visible. */
async function pictureWith(
  painter: PdfFilePainter,
  { cull }: PaintContext,
  node: Node,
  effects: Effect[],
): Promise<Picture | null> {
  const { doc } = painter;
  const bounds = sharedBounds(doc, node, 'painted');
  const area = bounds && intersectRect(bounds, cull);
  const object = { ...node, opacity: 1, blendMode: 'normal', effects } as Node;
  return area && pictureOf(doc, object, area, scaleFor(painter, area));
}
