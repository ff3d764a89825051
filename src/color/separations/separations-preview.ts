import type { Editor } from '../../core/editor/editor';
import { deviceMatrix } from '../../core/render/screen/scene';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import type { App } from '../../shell/app/app';
import { documentRgbToCmykTransform } from '../management/document-profiles';
import { pressForScreen } from '../proof/color-levels';
import { looksByProfile } from '../proof/ink-colors';
import type { ProofLook } from '../proof/plate-look';
import { isPrepared } from '../proof/prepared-transforms';
import { renderOnCpu } from '../proof/proof-cpu';
import { renderProofOrSeparations } from '../proof/proof-gpu';
import { inkDocument, mixesInks, spotDocument } from './plate-document';
import { type Picture, type PlatesInSight, platesInSight } from './plates-in-sight';
import { type SeparationsLook, separationsParams, usedSpotInks } from './separation-plates';
import { separationsOptions } from './separations-options';

/**
 * Draws the selected plates over the canvas. Returns false if the conversion isn't ready yet. The canvas is
 * redrawn when it is.
 */
export function drawSeparationsPreview(app: App, context: CanvasRenderingContext2D, editor: Editor): boolean {
  if (!separationsOptions(editor).on || !documentRgbToCmykTransform(app, editor.doc)) return false;
  return drawPlates(context, editor, separationsParams(app, editor), usedSpotInks(app, editor).length > 0);
}

/**
 * Corrects a soft proof where inks are blended, since 40% black ink looks lighter than a color that lets 60%
 * of the light through. Spot inks are shown with their process equivalents.
 */
export function drawMixedInks(
  app: App,
  context: CanvasRenderingContext2D,
  editor: Editor,
  screen: ColorTransform,
): boolean {
  // The separations preview replaces the proof.
  if (separationsOptions(editor).on || isHurried(editor) || !mixesInks(editor.doc)) return false;
  const look = separationsParams(app, editor);
  if (!look || !isPrepared(screen)) return false;
  const all = { show: look.show.map(() => true), single: -1, inks: [], blackRel: [0, 0, 0] as const };
  return drawPlates(context, editor, { ...look, ...all, ...looksByProfile(screen) }, false);
}

/** Draws the printed result of the visible plates within the artboards. */
function drawPlates(
  context: CanvasRenderingContext2D,
  editor: Editor,
  look: SeparationsLook | null,
  hasSpots: boolean,
): boolean {
  const { doc } = editor;
  if (!look || !isPrepared(look.transform) || !doc.artboards.length) return false;
  const { canvas } = context;
  const print = (inks: PrintedInks) => {
    const printed = { ...look, ...inks };
    const picture = renderProofOrSeparations(canvas, printed) ?? renderOnCpu(canvas, printed, look.transform);
    drawOnPages(context, editor, picture);
  };
  if (!hasSpots && isHurried(editor)) {
    print({});
    return true;
  }
  const plates = platesInSight(editor);
  plates.begin(context, { asProcess: !!look.profile, press: look.transform.key });
  // If no artwork defines its own inks, the canvas colors can be converted directly.
  const needsPlates = editor.viewOptions.transparencyGrid || hasSpots || plates.nameInks();
  print(needsPlates ? printedInks(plates, look, canvas) : {});
  plates.end();
  return true;
}

type PrintedInks = Pick<ProofLook<Picture>, 'plates' | 'spots'>;

function printedInks(plates: PlatesInSight, look: SeparationsLook, canvas: Picture): PrintedInks {
  const press = pressForScreen(look.transform);
  return {
    plates: PROCESS_INKS.map((ink, i) =>
      look.show[i] ? plates.get(ink, canvas, doc => inkDocument(doc, ink, press)) : null,
    ),
    spots: look.inks.map(({ id, absorb }) => ({
      absorb,
      show: true,
      coverage: plates.get(id, canvas, doc => spotDocument(doc, id)),
    })),
  };
}

/**
 * Whether drawing plates would slow down a running drag. Until the drag ends, the canvas colors are converted
 * instead.
 */
function isHurried(editor: Editor): boolean {
  const { doc, dragPreview, viewOptions } = editor;
  return !viewOptions.transparencyGrid && platesInSight(editor).areSlow && !!(doc.tx || dragPreview);
}

/** Draws an image of the whole canvas, clipped to the artboards and their bleed. */
function drawOnPages(context: CanvasRenderingContext2D, editor: Editor, picture: Picture): void {
  const { artboards, root } = editor.doc;
  const { canvas } = context;
  context.save();
  context.setTransform(...deviceMatrix(editor));
  context.beginPath();
  const { left, top, right, bottom } = root.bleed;
  for (const { x, y, w, h } of artboards) context.rect(x - left, y - top, w + left + right, h + top + bottom);
  context.clip();
  context.resetTransform();
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  context.restore();
}
