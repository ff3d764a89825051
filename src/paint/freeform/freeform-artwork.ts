/*
 * Turns a freeform gradient into what each output can show: a canvas pattern, an SVG pattern, a
 * CSS background or a plain average color. Canvas and SVG share one path: the gradient is rendered
 * to a small raster, and a matrix stretches the raster's unit square over the visible part of the
 * object. CSS and baking need no raster and work from the points alone. The PDF writer is passed
 * on from its own module, so that a single import brings all the outputs.
 */
import { roundTo } from '../../base/numbers';
import { freeformPlace, shownMatrix } from '../../core/bounds/freeform-frame';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { FreeformPaint, Paint } from '../../core/document/paint-types';
import { multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { inSpaceOf } from '../../core/render/paint-space';
import { hexToRgb } from '../../engines/paint/color';
import { isFreeformPaint } from '../../engines/paint/freeform';
import { freeformAverageColor } from '../../engines/paint/freeform-color';
import type { SvgWriter } from '../../io/export-hooks';
import { freeformRaster } from './freeform-raster';

export { writeFreeformPdf } from './freeform-pdf';

/** Returns the gradient as a canvas fill style. */
export function freeformCanvasPaint(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  paint: FreeformPaint,
  glyphMatrix: Matrix | null = null,
): string | CanvasPattern {
  // Null if the object has no place for the gradient or no raster could be made; the average color
  // then stands in.
  const picture = freeformPicture(doc, node, paint);
  const pattern = picture && context.createPattern(picture.raster, 'no-repeat');
  if (!pattern) return freeformAverageColor(paint);
  const { width, height } = picture.raster;
  // A canvas pattern is measured in raster pixels, so they are scaled to the unit square first: in
  // a 128 by 64 raster, pixel 128,64 becomes 1,1. Only then does `place` apply.
  const placed = multiplyMatrix(picture.place, [1 / width, 0, 0, 1 / height, 0, 0]);
  pattern.setTransform(new DOMMatrix(inSpaceOf(node, placed, glyphMatrix)));
  return pattern;
}

/** Writes the gradient as an SVG pattern with a single image. */
export function freeformSvgPattern(
  writer: SvgWriter,
  paint: FreeformPaint,
  node: Node,
  mapped: boolean | Matrix,
): string | null {
  const picture = freeformPicture(writer.doc, node, paint);
  const url = picture?.raster.toDataURL('image/png');
  // A canvas that can't be encoded gives the short text `data:,`. The prefix of a PNG data URL
  // alone has 22 characters, so a real picture is always longer than 30.
  if (!picture || !url || url.length < 30) return null;
  const { place } = picture;
  // Used if `mapped` is true: the pattern is then in document coordinates, less the origin of the
  // written file.
  const moved = multiplyMatrix(translateMatrix(-writer.ox, -writer.oy), place);
  const [a, b, c, d, e, f] = mapped === true ? moved : inSpaceOf(node, place, mapped || null);
  // The first four numbers scale a unit square up to the whole object, so they keep six decimals;
  // the offsets use the writer's own number format.
  const numbers = [...[a, b, c, d].map(value => String(roundTo(value, 6))), writer.n(e), writer.n(f)];
  // Cell and image are both one unit in size, and the aspect ratio is ignored, so a raster of any
  // proportions fills the cell exactly.
  return writer.def(
    'ff',
    id =>
      `${writer.nl(2)}<pattern id="${id}" patternUnits="userSpaceOnUse" width="1" height="1"` +
      ` patternTransform="matrix(${numbers.join(' ')})">` +
      `<image width="1" height="1" preserveAspectRatio="none"${writer.href(url)}/></pattern>`,
  );
}

/**
 * Renders the part of the gradient that an object shows. `place` maps the image's unit square to the
 * document.
 */
function freeformPicture(
  doc: DocumentView,
  node: Node,
  paint: FreeformPaint,
): { raster: HTMLCanvasElement; place: Matrix } | null {
  // `shown` is the part of the frame to render. The same `place` must give both raster and matrix,
  // or the picture would be shifted against its object.
  const place = freeformPlace(doc, node, paint);
  const raster = place && freeformRaster(paint, place.aspect, place.shown);
  return raster && { raster, place: shownMatrix(place) };
}

/** Approximates the gradient in CSS: soft discs over the average color, good enough for small swatches. */
export function freeformCss(paint: FreeformPaint): string | null {
  if (!paint.points.length) return null;
  const discs = paint.points.map(({ x, y, color, opacity = 1, spread = 0 }) => {
    const { r, g, b } = hexToRgb(color);
    const place = `${Math.round(x * 100)}% ${Math.round(y * 100)}%`;
    // The spread sets where a disc fades out: 45% at 0, 63% at 0.3 and 105% at 1.
    const end = `${Math.round(45 + spread * 60)}%`;
    return `radial-gradient(circle at ${place}, rgba(${r},${g},${b},${opacity}) 0%, rgba(${r},${g},${b},0) ${end})`;
  });
  // CSS paints the first layer on top and allows a plain color only in the last one, so the
  // average color has to come last.
  return [...discs, freeformAverageColor(paint)].join(', ');
}

/** Returns the node with each freeform gradient replaced by its average color. */
export function bakeFreeform(node: Node): Node {
  // Other paints, null and undefined pass through unchanged.
  const plain = (paint: Paint | null | undefined) =>
    isFreeformPaint(paint) ? { type: 'solid' as const, color: freeformAverageColor(paint) } : paint;
  return { ...node, fill: plain(node.fill), stroke: plain(node.stroke) } as Node;
}
