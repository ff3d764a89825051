import { roundTo } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { Cmyk } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { drawLayers } from '../../core/render/draw-node';
import { shareOfLight } from '../../engines/color/icc/mix-light';
import type { App } from '../../shell/app/app';
import { documentRgbToCmyk } from '../management/document-profiles';
import type { OwnInkPlate } from './own-inks';
import { LIGHT, lightPlate, ownInkPlates, plateOnScreen } from './plate-document';
import { spotInks } from './spot-inks';

/** The ink at one place, in percent. */
export interface InkReadout extends Cmyk {
  spots: { id: string; name: string; value: number }[];
}

/** Tells how much of each ink is printed at a point of the document. */
export function inkReadout(app: App, editor: Editor, x: number, y: number): InkReadout {
  const { doc } = editor;
  const inks = spotInks(doc);
  const own = ownInkPlates(doc);
  const rgb = sample(editor, inks.length || own.size ? plateOnScreen(doc, 'process') : doc, x, y);
  const converted = documentRgbToCmyk(app, doc, rgb);
  const paper = (plate: OwnInkPlate) =>
    own.has(plate) ? sample(editor, plateOnScreen(doc, plate), x, y) : [1, 1, 1];
  const [red, green, blue] = paper('own:cmy');
  const [gray] = paper('own:k');
  // Where something is mixed as light, all colours are converted together.
  const light = lightPlate(doc) ? shareOfLight(255 * sample(editor, plateOnScreen(doc, LIGHT), x, y)[0]) : 0;
  const whole = light ? documentRgbToCmyk(app, doc, sample(editor, doc, x, y)) : converted;
  const sum = (ink: keyof Cmyk, left: number) => {
    const apart = Math.min(100, converted[ink] + 100 * (1 - left));
    return roundTo(apart * (1 - light) + whole[ink] * light, 1);
  };
  return {
    c: sum('c', red),
    m: sum('m', green),
    y: sum('y', blue),
    k: sum('k', gray),
    spots: inks.map(({ id, name }) => {
      const [red] = sample(editor, plateOnScreen(doc, id), x, y);
      return { id, name, value: roundTo((1 - red) * (1 - light) * 100, 1) };
    }),
  };
}

let pixel: CanvasRenderingContext2D | null = null;

/** The colour of one pixel of the canvas, 0 to 1; white where it can't be read. */
function sample({ view, viewOptions }: Editor, doc: DocumentView, x: number, y: number): number[] {
  pixel ??= Object.assign(document.createElement('canvas'), { width: 1, height: 1 }).getContext('2d', {
    willReadFrequently: true,
  })!;
  const scale = view.zoom * view.dpr;
  const side = 4 / scale;
  pixel.resetTransform();
  pixel.fillStyle = '#ffffff';
  pixel.fillRect(0, 0, 1, 1);
  pixel.setTransform(scale, 0, 0, scale, 0.5 - x * scale, 0.5 - y * scale);
  try {
    drawLayers(pixel, doc, {
      viewRect: { x: x - side / 2, y: y - side / 2, w: side, h: side },
      hairline: view.unit,
      scale,
      overprint: viewOptions.overprint,
    });
    return [...pixel.getImageData(0, 0, 1, 1).data.slice(0, 3)].map(value => value / 255);
  } catch {
    return [1, 1, 1];
  }
}
