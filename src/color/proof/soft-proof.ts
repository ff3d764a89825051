import type { Editor } from '../../core/editor/editor';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import type { App } from '../../shell/app/app';
import { drawMixedInks } from '../separations/separations-preview';
import { lutTexture3d } from './lut-texture';
import { isPrepared } from './prepared-transforms';
import { renderOnCpu } from './proof-cpu';
import { renderProofOrSeparations, separationsGlAvailable } from './proof-gpu';
import { proofSetupTransform, type SetupTransform } from './proof-setups';

/** What an editor's canvas is proofed by; null for setups without a conversion, and while that is in the making. */
function proofLutFunction(
  app: App,
  { doc, viewOptions }: Editor,
): (SetupTransform & { transform: ColorTransform; isScreen: boolean }) | null {
  const proof = proofSetupTransform(app, doc, viewOptions.proof || 'cmyk');
  if (!proof?.transform) return null;
  const { transform, rgb } = proof;
  const isScreen = rgb === 'srgb' || rgb === 'monitor';
  return isScreen || isPrepared(transform) ? { ...proof, transform, isScreen } : null;
}

/** Without a graphics card, larger canvases are left to the browser's filters, which only come close to the colours. */
const MOST_PIXELS = 2_000_000;

function canLookUp({ view: { width, height, dpr } }: Editor): boolean {
  return separationsGlAvailable() || width * height * dpr ** 2 <= MOST_PIXELS;
}

/** Whether an editor's canvas shows its proof by itself, so that the browser needs no filter for it. */
export function softProofActive(app: App, editor: Editor): boolean {
  return editor.viewOptions.proofColors && canLookUp(editor) && !!proofLutFunction(app, editor);
}

/** Points of each channel that a proof is looked up in. */
const POINTS = 33;

/** Shows what the canvas holds as the editor's proof setup says. Answers whether it did. */
export function drawSoftProof(app: App, context: CanvasRenderingContext2D, editor: Editor): boolean {
  const proof = editor.viewOptions.proofColors && canLookUp(editor) ? proofLutFunction(app, editor) : null;
  if (!proof) return false;
  const { key, transform, isScreen, inks } = proof;
  // It shows the artwork already, and exactly.
  if (isScreen) return true;
  const { canvas } = context;
  const look = { mode: 'proof', lut: lutTexture3d(key, POINTS, transform.fast) } as const;
  const picture = renderProofOrSeparations(canvas, look) ?? renderOnCpu(canvas, look, transform, MOST_PIXELS);
  context.resetTransform();
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  if (inks) drawMixedInks(app, context, editor, inks);
  return true;
}
