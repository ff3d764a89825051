import { roundTo } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { Cmyk } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { drawLayers } from '../../core/render/draw-node';
import type { ProcessInk } from '../../engines/color/icc/press-models';
import type { App } from '../../shell/app/app';
import { documentRgbToCmyk, documentRgbToCmykTransform } from '../management/document-profiles';
import { inkDocument, spotDocument } from './plate-document';
import { spotInks } from './spot-inks';
import { shownOnScreen } from './unmade-artwork';

/** The amount of each ink at a point, in percent. */
export interface InkReadout extends Cmyk {
  spots: { id: string; name: string; value: number }[];
}

/** Returns the amount of each ink at a point of the document. */
export function inkReadout(app: App, editor: Editor, x: number, y: number): InkReadout {
  const { doc } = editor;
  const spots = spotInks(doc);
  const press = documentRgbToCmykTransform(app, doc);
  const converted = press ? null : documentRgbToCmyk(app, doc, sample(editor, doc, x, y));
  const inkOn = (plate: DocumentView) =>
    roundTo(100 * (1 - sample(editor, shownOnScreen(plate), x, y)[0]), 1);
  const amountOf = (ink: ProcessInk) =>
    press ? inkOn(inkDocument(doc, ink, press)) : roundTo(converted![ink], 1);
  return {
    c: amountOf('c'),
    m: amountOf('m'),
    y: amountOf('y'),
    k: amountOf('k'),
    spots: spots.map(({ id, name }) => ({ id, name, value: inkOn(spotDocument(doc, id)) })),
  };
}

let pixel: CanvasRenderingContext2D | null = null;

/** Returns the color of a pixel on the canvas, from 0 to 1. Returns white if it can't be read. */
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
