import { withBleed } from '../../bounds/bleed';
import { transformRectBounds } from '../../bounds/rects';
import type { Node } from '../../document/node';
import type { Editor } from '../../editor/editor';
import { rulerOrigin } from '../../editor/ruler-origin';
import type { View } from '../../editor/view';
import { invertMatrix, multiplyMatrix, scaleMatrix } from '../../geometry/matrix';
import type { Matrix, Rect } from '../../geometry/types';
import { canvasRenderHooks, type ThemeColors } from '../canvas-hooks';
import { drawDocumentGrid, drawTransparencyGrid } from '../document-grid';
import { drawLayers, drawNode } from '../draw-node';
import { type DrawOptions, THINNEST_LINE } from '../draw-options';

/** Selects the leaves that a partial pass draws. */
export type LeafChoice = Pick<DrawOptions, 'leafFilter' | 'paintRange'>;

/** What a drawing pass includes apart from the artwork. */
export interface SceneParts {
  /** Draws pasteboard and artboards, and the grid if it is behind the artwork. */
  background?: boolean;
  /** Draws the borders of artboards and bleed, and the grid if it is in front. */
  borders?: boolean;
  /** Keeps the content of the bitmap. */
  keep?: boolean;
  /** Draws only what is behind and in front of the artwork. */
  withoutArtwork?: boolean;
  leaves?: LeafChoice;
  /** Draws the artwork as if this matrix had been applied to it in the document. */
  moved?: Matrix;
  /** Clip groups that don't move with their contents. The caller has to clip these. */
  unclipped?: ReadonlySet<string>;
}

/** The document of an editor, with everything that affects how its canvas shows it. */
export interface Scene {
  editor: Editor;
  colors: ThemeColors;
  skip: ReadonlySet<string> | null;
  /** The document rectangle to draw, if not everything visible. */
  viewRect?: Rect;
  /** The view for a bitmap other than the canvas; absent means that of the editor. */
  view?: View;
}

const VEIL = 'rgba(255, 255, 255, 0.55)';

const viewOf = ({ view, editor }: Scene): View => view ?? editor.view;

/** Returns the matrix from document points to canvas pixels. */
export function deviceMatrix({ view }: Pick<Editor, 'view'>): Matrix {
  return multiplyMatrix(scaleMatrix(view.dpr), view.matrix);
}

/** Draws the document, or selected leaves, onto a bitmap of the size of the canvas. */
export function drawScene(context: CanvasRenderingContext2D, scene: Scene, parts: SceneParts = {}): void {
  const { editor, colors } = scene;
  const { viewOptions } = editor;
  const { width, height } = context.canvas;
  context.save();
  try {
    context.resetTransform();
    context.fillStyle = colors.pasteboard;
    if (parts.background) context.fillRect(0, 0, width, height);
    else if (!parts.keep) context.clearRect(0, 0, width, height);
    context.setTransform(...deviceMatrix({ view: viewOf(scene) }));
    if (parts.background) {
      if (viewOptions.artboards) fillArtboards(context, editor);
      if (viewOptions.grid && !viewOptions.gridInFront) drawGrid(context, editor, colors);
    }
    if (!parts.withoutArtwork) drawArtwork(context, scene, parts);
    if (!parts.borders) return;
    if (viewOptions.grid && viewOptions.gridInFront) drawGrid(context, editor, colors);
    if (viewOptions.artboards) strokeArtboards(context, editor, colors);
  } finally {
    context.restore();
  }
}

/** Draws the layers, clipped if a feature requires it. */
function drawArtwork(context: CanvasRenderingContext2D, scene: Scene, parts: SceneParts): void {
  const { editor } = scene;
  const { doc } = editor;
  const view = viewOf(scene);
  let options: DrawOptions = {
    ...sceneOptions(scene),
    ...parts.leaves,
    skip: parts.moved ? (scene.skip ?? undefined) : besideIsolated(scene),
    imagesInOutline: !!doc.root.showImagesInOutline,
  };
  const { moved, unclipped } = parts;
  if (moved) options.viewRect = transformRectBounds(view.visibleRect(4), invertMatrix(moved));
  // The group's own bounds don't tell where its contents have moved.
  if (unclipped?.size) options = { ...options, viewRect: undefined, unclipped };
  for (const hook of canvasRenderHooks.artOptions) options = hook(editor, options) ?? options;
  context.save();
  try {
    const clip = firstClip(editor);
    if (clip) context.clip(clip);
    if (parts.moved) context.transform(...parts.moved);
    drawLayers(context, doc, options);
    if (!parts.leaves) for (const hook of canvasRenderHooks.afterArt) hook(context, editor, view, options);
  } finally {
    context.restore();
  }
}

/** Returns the isolated object. Everything outside it is dimmed. */
function isolatedNode({ isolation, doc }: Editor): Node | null {
  const node = isolation ? doc.get(isolation) : undefined;
  return node ?? null;
}

/** Whether everything outside the isolated object is dimmed. */
export function dimsIsolation(editor: Editor): boolean {
  return !!isolatedNode(editor) && !canvasRenderHooks.dimIsolation.some(allowed => allowed(editor) === false);
}

/** Dims the whole content of the bitmap. */
export function drawVeil(context: CanvasRenderingContext2D): void {
  context.save();
  context.resetTransform();
  context.fillStyle = VEIL;
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
  context.restore();
}

/** Draws the isolated object, or selected leaves of it, above the current content of the bitmap. */
export function drawIsolated(context: CanvasRenderingContext2D, scene: Scene, leaves?: LeafChoice): void {
  context.save();
  try {
    context.setTransform(...deviceMatrix({ view: viewOf(scene) }));
    drawNode(context, scene.editor.doc, isolatedNode(scene.editor), { ...sceneOptions(scene), ...leaves });
  } finally {
    context.restore();
  }
}

/**
 * Returns the nodes that a pass over all artwork skips. The isolated object is drawn separately, after
 * everything else was dimmed.
 */
function besideIsolated({ editor, skip }: Scene): ReadonlySet<string> | undefined {
  return dimsIsolation(editor) ? new Set([...(skip ?? []), editor.isolation!]) : (skip ?? undefined);
}

function sceneOptions(scene: Scene): DrawOptions {
  const { editor, skip, viewRect } = scene;
  const { viewOptions, repaint } = editor;
  const view = viewOf(scene);
  return {
    viewRect: viewRect ?? view.visibleRect(4),
    isPart: !!viewRect,
    outline: viewOptions.mode === 'outline',
    hairline: view.unit,
    outlineColor: '#000000',
    scale: view.zoom * view.dpr,
    // Pixel preview must look like an exported file.
    thinnest: scene.view ? 0 : THINNEST_LINE,
    textAsBars: !scene.view,
    skip: skip ?? undefined,
    repaint,
    drafts: 'canvas',
  };
}

/** Returns the path that clips the artwork, if any. */
export function firstClip(editor: Editor): Path2D | null {
  for (const hook of canvasRenderHooks.clipArt) {
    const clip = hook(editor);
    if (clip) return clip;
  }
  return null;
}

function fillArtboards(context: CanvasRenderingContext2D, { doc, view, viewOptions }: Editor): void {
  const settings = doc.root.transparencyGrid;
  const paper = (settings?.simulatePaper && settings.color1) || '#ffffff';
  for (const artboard of doc.artboards) {
    if (viewOptions.transparencyGrid)
      drawTransparencyGrid(context, artboard, view.visibleRect(), view.zoom, settings);
    else {
      context.fillStyle = paper;
      context.fillRect(artboard.x, artboard.y, artboard.w, artboard.h);
    }
  }
}

function strokeArtboards(
  context: CanvasRenderingContext2D,
  { doc, view }: Editor,
  colors: ThemeColors,
): void {
  context.lineWidth = view.unit;
  context.lineJoin = 'miter';
  context.setLineDash([]);
  context.strokeStyle = colors.artboardBorder;
  for (const { x, y, w, h } of doc.artboards) context.strokeRect(x, y, w, h);
  context.strokeStyle = colors.bleed;
  for (const artboard of doc.artboards) {
    const bled = withBleed(doc.root, artboard);
    if (bled) context.strokeRect(bled.x, bled.y, bled.w, bled.h);
  }
}

function drawGrid(context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors): void {
  const { view, doc, prefs } = editor;
  const style = prefs.get('gridStyle') === 'dots' ? 'dots' : 'lines';
  const { x, y } = rulerOrigin(editor);
  const seen = view.visibleRect();
  context.save();
  context.translate(x, y);
  const fromOrigin = { ...seen, x: seen.x - x, y: seen.y - y };
  drawDocumentGrid(context, fromOrigin, view.zoom, doc.root.grid, style, colors.grid);
  context.restore();
}
