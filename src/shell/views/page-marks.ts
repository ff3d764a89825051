import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { drawPrintTiling, printTilingPage } from './print-tiling';
import { drawVideoRulers } from './video-rulers';

/** Draws the print tiling and the video rulers if they are visible. */
export function drawPageMarks(context: CanvasRenderingContext2D, editor: Editor, app: App): void {
  if (editor.viewOptions.printTiling) drawPrintTiling(context, editor, printTilingPage(app));
  if (editor.viewOptions.videoRulers) drawVideoRulers(context, editor);
}
