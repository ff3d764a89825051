import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { drawPrintTiling, printTilingPage } from './print-tiling';
import { drawVideoRulers } from './video-rulers';

/** Draws the pages of a printer and the rulers of artboards for video, as far as they are shown. */
export function drawPageMarks(context: CanvasRenderingContext2D, editor: Editor, app: App): void {
  if (editor.viewOptions.printTiling) drawPrintTiling(context, editor, printTilingPage(app));
  if (editor.viewOptions.videoRulers) drawVideoRulers(context, editor);
}
