import { sharedBounds } from '../../core/bounds/node-bounds';
import { createImage } from '../../core/document/create-node';
import type { Node } from '../../core/document/node';
import type { Matrix } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';
import { liesBeneath } from '../../core/render/effect-table';
import { pictureWithEffects } from '../../core/render/node-pictures';
import { newLayer } from '../../core/render/offscreen-layers';
import { activeRasterEffects } from '../../core/render/raster-effects';
import type { Markup, SvgWriter } from '../../io/export-hooks';
import type { SvgFileWriter } from '../../io/svg/writer/svg-writer';
import { composited } from '../../io/svg/writer/write-compositing';
import { documentRasterSettings } from './document-raster-settings';
import { inWholePixels } from './whole-pixels';

const MOST_SIDE = 4096;

/** Writes a node as an image at the document's raster resolution, for effects that SVG can't express. */
export function writeEffectRaster(node: Node, writer: SvgWriter, depth: number): Markup | null {
  try {
    return effectPicture(node, writer, depth);
  } catch (error) {
    // Exports the object without its effects instead of failing.
    console.warn(error);
    writer.warn('Some effects could not be drawn and are missing in the file.');
    return null;
  }
}

function effectPicture(node: Node, writer: SvgWriter, depth: number): Markup {
  const { doc } = writer;
  // Shadows and glows blend with the artwork below, so they are written like those of other objects.
  const beneath = node.effects!.filter(liesBeneath);
  const object = { ...node, effects: node.effects!.filter(effect => !liesBeneath(effect)) } as Node;
  const effects = activeRasterEffects(object) ?? [];
  const { picture, rest } = pictureWithEffects(doc, node, effects, { strict: true });
  const write = (image: HTMLCanvasElement, matrix: Matrix, more?: Markup) =>
    imageElement(writer, { ...node, effects: beneath } as Node, depth, image, matrix, more);
  // Uses exactly the image shown on the canvas.
  if (picture && !rest.length && !picture.matrix[1] && !picture.matrix[2])
    return write(picture.image, picture.matrix);
  const painted = sharedBounds(doc, object, 'painted');
  if (!painted?.w || !painted.h) return '';
  const last = effects.at(-1);
  const ppi = Math.max(72, documentRasterSettings(doc).resolution, Number(last?.resolution) || 0);
  const scale = Math.min(ppi / 72, MOST_SIDE / painted.w, MOST_SIDE / painted.h);
  const rect = inWholePixels(painted, 72 * scale);
  const { canvas, context } = newLayer(Math.round(rect.w * scale), Math.round(rect.h * scale));
  context.setTransform(scale, 0, 0, scale, -rect.x * scale, -rect.y * scale);
  const plain = { ...object, opacity: 1, blendMode: 'normal' } as Node;
  drawNode(context, doc, plain, { viewRect: rect, scale, strict: true });
  const place: Matrix = [rect.w / canvas.width, 0, 0, rect.h / canvas.height, rect.x, rect.y];
  // Intentionally visible pixels must not be smoothed.
  return write(canvas, place, last?.type === 'rasterize' ? ' image-rendering="pixelated"' : '');
}

/** Writes an image in place of a node, with the node's opacity, blend mode and effects. */
function imageElement(
  writer: SvgWriter,
  node: Node,
  depth: number,
  canvas: HTMLCanvasElement,
  matrix: Matrix,
  more: Markup = '',
): Markup {
  const [stepX, , , stepY, left, top] = matrix;
  const { x, y } = writer.map(left, top);
  const [px, py, w, h] = [x, y, canvas.width * stepX, canvas.height * stepY].map(value => writer.n(value));
  const data = canvas.toDataURL();
  // If there isn't enough memory, browsers return an empty data URL.
  if (!data.startsWith('data:image/png')) throw new Error('The picture of an object could not be stored.');
  const { opacity, blendMode, effects, name, id } = node;
  const own = { opacity, blendMode, effects, name, id, opacityMask: undefined };
  const image = { ...node, ...createImage('', canvas.width, canvas.height, matrix), ...own } as Node;
  return composited(
    writer as SvgFileWriter,
    image,
    depth,
    (id, attributes, at) =>
      `${writer.nl(at)}<image${id} x="${px}" y="${py}" width="${w}" height="${h}"` +
      ` preserveAspectRatio="none"${more}${writer.href(data)}${attributes}/>`,
  );
}
