import type { Editor } from '../../core/editor/editor';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import type { App } from '../../shell/app/app';
import { drawMixedInks } from '../separations/separations-preview';
import { lutTexture3d } from './lut-texture';
import { isPrepared } from './prepared-transforms';
import { renderOnCpu } from './proof-cpu';
import { renderProofOrSeparations, separationsGlAvailable } from './proof-gpu';
import { proofSetupTransform, type SetupTransform } from './proof-setups';

/** Returns the proof conversion of an editor. Returns null if the setup has none or it isn't ready yet. */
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

/** Without a GPU, larger canvases use approximate CSS filters instead. */
const MOST_PIXELS = 2_000_000;

function canLookUp({ view: { width, height, dpr } }: Editor): boolean {
  return separationsGlAvailable() || width * height * dpr ** 2 <= MOST_PIXELS;
}

/** Whether the canvas draws its own proof, so that no CSS filter is needed. */
export function softProofActive(app: App, editor: Editor): boolean {
  return editor.viewOptions.proofColors && canLookUp(editor) && !!proofLutFunction(app, editor);
}

/** Sample points per channel of the lookup table. */
const POINTS = 33;

/** Draws the soft proof over the canvas. Returns whether the canvas now shows it. */
export function drawSoftProof(app: App, context: CanvasRenderingContext2D, editor: Editor): boolean {
  const proof = editor.viewOptions.proofColors && canLookUp(editor) ? proofLutFunction(app, editor) : null;
  if (!proof) return false;
  const { key, transform, isScreen, inks } = proof;
  // The canvas already shows the exact colors.
  if (isScreen) return true;
  const { canvas } = context;
  const look = { mode: 'proof', lut: lutTexture3d(key, POINTS, transform.fast) } as const;
  const picture = renderProofOrSeparations(canvas, look) ?? renderOnCpu(canvas, look, transform, MOST_PIXELS);
  context.resetTransform();
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  if (inks) drawMixedInks(app, context, editor, inks);
  return true;
}
