import type { Editor } from '../../editor/editor';
import { View } from '../../editor/view';
import { offscreenLayerPool } from '../offscreen-layers';
import { deviceMatrix, dimsIsolation, drawIsolated, drawScene, drawVeil, type Scene } from './scene';

/**
 * Whether the canvas shows the pixels of the artwork. Up to 100 % they are no larger than those of the
 * screen.
 */
export const showsPixels = ({ viewOptions, view }: Editor): boolean =>
  viewOptions.pixelPreview && view.zoom > 1;

/** Zoom from which lines separate the pixels. */
const GRID_ZOOM = 6;

/**
 * Draws the document with its artwork at one pixel per point. The pixels start at the document's origin, as
 * in exported files, regardless of the view.
 */
export function drawPixelPreview(context: CanvasRenderingContext2D, scene: Scene): void {
  const { editor } = scene;
  const seen = editor.view.visibleRect();
  const [x, y] = [Math.floor(seen.x), Math.floor(seen.y)];
  const [width, height] = [Math.ceil(seen.x + seen.w) - x, Math.ceil(seen.y + seen.h) - y];
  const view = new View();
  view.set({ panX: -x, panY: -y, width, height });
  const pixels = { ...scene, view, viewRect: undefined };
  const layer = offscreenLayerPool.acquire(width, height);
  const enlarge = () => {
    context.save();
    context.setTransform(...deviceMatrix(editor));
    context.imageSmoothingEnabled = false;
    context.drawImage(layer.canvas, 0, 0, width, height, x, y, width, height);
    context.restore();
  };
  try {
    drawScene(context, scene, { background: true, withoutArtwork: true });
    drawScene(layer.context, pixels);
    enlarge();
    if (dimsIsolation(editor)) {
      drawVeil(context);
      layer.context.clearRect(0, 0, width, height);
      drawIsolated(layer.context, pixels);
      enlarge();
    }
    drawScene(context, scene, { keep: true, withoutArtwork: true, borders: true });
    if (editor.prefs.get('showPixelGrid') && editor.view.zoom >= GRID_ZOOM)
      drawPixelGrid(context, scene, { x, y, width, height });
  } finally {
    offscreenLayerPool.release(layer);
  }
}

function drawPixelGrid(
  context: CanvasRenderingContext2D,
  { editor }: Scene,
  { x, y, width, height }: { x: number; y: number; width: number; height: number },
): void {
  context.save();
  context.setTransform(...deviceMatrix(editor));
  context.beginPath();
  for (let i = 1; i < width; i++) {
    context.moveTo(x + i, y);
    context.lineTo(x + i, y + height);
  }
  for (let i = 1; i < height; i++) {
    context.moveTo(x, y + i);
    context.lineTo(x + width, y + i);
  }
  context.resetTransform();
  context.strokeStyle = 'rgba(128, 128, 128, 0.35)';
  context.lineWidth = 1;
  context.setLineDash([]);
  context.stroke();
  context.restore();
}
