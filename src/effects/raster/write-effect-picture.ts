import { sharedBounds } from '../../core/bounds/node-bounds';
import type { Node } from '../../core/document/node';
import type { Matrix } from '../../core/geometry/types';
import { drawNode } from '../../core/render/draw-node';
import { pictureWithEffects } from '../../core/render/node-pictures';
import { newLayer } from '../../core/render/offscreen-layers';
import { activeRasterEffects, liesBeneath } from '../../core/render/raster-effects';
import type { Markup, SvgWriter } from '../../io/export-hooks';
import { documentRasterSettings } from './document-raster-settings';
import { inWholePixels } from './whole-pixels';

const MOST_SIDE = 4096;

/** Writes a node whose effects no SVG element can express as a picture at the resolution of raster effects. */
export function writeEffectPicture(node: Node, writer: SvgWriter, depth: number): Markup | null {
  try {
    return effectPicture(node, writer, depth);
  } catch (error) {
    // The rest of the file is worth having, with the object as it is without them.
    console.warn(error);
    writer.warn('Some effects could not be drawn and are missing in the file.');
    return null;
  }
}

function effectPicture(node: Node, writer: SvgWriter, depth: number): Markup {
  const { doc } = writer;
  const effects = activeRasterEffects(node) ?? [];
  const { picture, rest } = pictureWithEffects(doc, node, effects, { strict: true });
  const { opacity = 1, blendMode = 'normal' } = node;
  const isPlain = opacity === 1 && blendMode === 'normal';
  // The very pixels that the canvas shows. A shadow is written as for any object, unless it shines through this one.
  const isUpright = !picture?.matrix[1] && !picture?.matrix[2];
  if (picture && isUpright && (isPlain ? rest.every(liesBeneath) : !rest.length)) {
    const { image, matrix } = picture;
    return imageElement(writer, { ...node, effects: rest } as Node, depth, image, matrix);
  }
  const painted = sharedBounds(doc, node, 'painted');
  if (!painted?.w || !painted.h) return '';
  const last = effects.at(-1);
  const ppi = Math.max(72, documentRasterSettings(doc).resolution, Number(last?.resolution) || 0);
  const scale = Math.min(ppi / 72, MOST_SIDE / painted.w, MOST_SIDE / painted.h);
  const rect = inWholePixels(painted, 72 * scale);
  const { canvas, context } = newLayer(Math.round(rect.w * scale), Math.round(rect.h * scale));
  context.setTransform(scale, 0, 0, scale, -rect.x * scale, -rect.y * scale);
  drawNode(context, doc, { ...node, blendMode: 'normal' }, { viewRect: rect, scale, strict: true });
  const place: Matrix = [rect.w / canvas.width, 0, 0, rect.h / canvas.height, rect.x, rect.y];
  // Pixels that are meant to be seen stay as sharp as they are.
  const sharp = last?.type === 'rasterize' ? ' image-rendering="pixelated"' : '';
  return imageElement(writer, { ...node, opacity: 1, effects: [] } as Node, depth, canvas, place, sharp);
}

/** A picture in the place of a node, with its opacity and blending. */
function imageElement(
  writer: SvgWriter,
  node: Node,
  depth: number,
  canvas: HTMLCanvasElement,
  [stepX, , , stepY, left, top]: Matrix,
  more: Markup = '',
): Markup {
  const { x, y } = writer.map(left, top);
  const [px, py, w, h] = [x, y, canvas.width * stepX, canvas.height * stepY].map(value => writer.n(value));
  const rest = { ...node, opacityMask: undefined, isolate: false, knockout: false };
  const data = canvas.toDataURL();
  // What browsers answer for a picture that they have no memory for.
  if (!data.startsWith('data:image/png')) throw new Error('The picture of an object could not be stored.');
  return (
    `${writer.nl(depth)}<image${writer.nameId(node.name)} x="${px}" y="${py}" width="${w}" height="${h}"` +
    ` preserveAspectRatio="none"${more}${writer.href(data)}${writer.commonAttrs(rest)}/>`
  );
}
