import type { DocumentView } from '../../core/document/document-view';
import type { ColorFields, Paint, SolidPaint } from '../../core/document/paint-types';
import { blackAsLight, isBlackInk } from '../../engines/paint/chosen-color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { mixInks } from '../../engines/paint/mix-inks';
import { inksOf } from '../../engines/paint/named-inks';
import { type Color3, hexToRgb01 } from './lighting';
import type { DrawnFace } from './render-threed';

/**
 * Light gives faces colours that a press would mix of all its inks. What is painted with black or a spot ink keeps to
 * that: highlights are tints of it, and shades are black ink over it. Only coloured light takes all inks.
 */
export function facesInInks(
  doc: DocumentView,
  faces: readonly DrawnFace[],
  lightColor: string,
): readonly DrawnFace[] {
  const isWhite = new Set(hexToRgb01(lightColor)).size === 1;
  if (doc.root.colorMode !== 'CMYK' || !isWhite) return faces;
  const isSpot = ({ swatchId }: SolidPaint) =>
    !!swatchId && !!doc.root.swatches?.find(({ id }) => id === swatchId)?.spot;
  const drawn: DrawnFace[] = [];
  // There may be more faces than a call takes arguments.
  const draw = (run: readonly DrawnFace[]) => {
    for (const face of run) drawn.push(face);
  };
  for (let i = 0; i < faces.length; ) {
    const { own, layer } = faces[i];
    const start = i;
    while (i < faces.length && faces[i].own === own && faces[i].layer === layer) i++;
    const run = faces.slice(start, i);
    if (!own || run.every(({ fill, stroke }) => (fill ?? stroke) === own)) draw(run);
    else if (isSpot(own) && run[0].opacity === 1) {
      const shade = { opacity: shadeOpacity(own, layer?.opacity), blendMode: 'multiply' } as const;
      draw(run.map(face => recolored(face, color => tintOf(own, color))));
      draw(run.map(face => ({ ...recolored(face, color => shadeOf(own, color)), layer: shade })));
    } else if (isBlackInk(inksOf(own))) draw(run.map(face => recolored(face, grayLike)));
    else draw(run);
  }
  return drawn;
}

function recolored(face: DrawnFace, change: (color: string) => ColorFields): DrawnFace {
  const inked = <Part extends ColorFields>(part: Part): Part => ({ ...part, ...change(part.color) });
  const paint = (old: Paint | null): Paint | null => {
    if (old?.type === 'solid') return inked(old);
    return isGradientPaint(old) ? { ...old, stops: old.stops.map(inked) } : old;
  };
  const fill = paint(face.fill);
  return { ...face, fill, stroke: face.stroke === face.fill ? fill : paint(face.stroke) };
}

const grayLike = (color: string): ColorFields => blackAsLight(255 * hexToRgb01(color)[1]);

const tintOf = (own: SolidPaint, color: string): ColorFields => {
  const { light, white } = partsOf(own, color);
  return mixInks(own, { color: '#ffffff' }, light && white / light);
};

const shadeOf = (own: SolidPaint, color: string): ColorFields =>
  blackAsLight(255 * Math.min(1, partsOf(own, color).light));

/** Shade over see-through faces darkens the paper that shines through, too: it is as faint as their ink is beside that. */
function shadeOpacity({ color }: SolidPaint, seen = 1): number {
  const ink = seen * Math.max(0.01, mean(hexToRgb01(color)));
  return ink / (1 - seen + ink);
}

const mean = ([r, g, b]: Color3) => (r + g + b) / 3;

/** How much of the light that comes from a face is white, and how much there is of both that and the ink's colour. */
function partsOf(own: SolidPaint, color: string): { light: number; white: number } {
  const [ink, lit] = [hexToRgb01(own.color), hexToRgb01(color)];
  const [inkMean, litMean] = [mean(ink), mean(lit)];
  let [both, square] = [0, 0];
  ink.forEach((value, i) => {
    both += (value - inkMean) * (lit[i] - litMean);
    square += (value - inkMean) ** 2;
  });
  const colored = square > 1e-4 ? both / square : litMean / Math.max(inkMean, 1e-4);
  const part = Math.min(1, Math.max(0, colored));
  const white = Math.max(0, litMean - part * inkMean);
  return { light: part + white, white };
}
