import interUrl from '@fontsource/inter/files/inter-latin-400-normal.woff2?url';
import interBoldUrl from '@fontsource/inter/files/inter-latin-700-normal.woff2?url';
import type { Document } from '../../src/core/document/document';
import type { Node } from '../../src/core/document/node';
import { SYMBOLS_NODE_ID } from '../../src/core/document/symbol-records';
import { decodedImage, imageLoadHook } from '../../src/core/render/decoded-images';
import { drawLayers } from '../../src/core/render/draw-node';
import type { DrawOptions } from '../../src/core/render/draw-options';
import { resetTextCaches, TextEngineHooks } from '../../src/engines/type/layout/hooks';
import { builtinPatternLibraries } from '../../src/paint/patterns/pattern-libraries';
import { storyFrames } from '../../src/type/stories/story-frames';
import { textWrapsFor } from '../../src/type/wrap/text-wraps';
import { drawing, type NestedNodes } from '../fixtures/drawing';
import { HEIGHT, WIDTH } from './parts';

/**
 * Documents that together use everything the program can draw. Whoever adds a feature adds a file to this folder that
 * exports `documents`, or an entry to one: every kind of output is then compared with what the canvas shows of it.
 *
 * Each is a function that answers the nodes of the layer, from bottom to top; the area shown is `WIDTH` by `HEIGHT`.
 * The container of symbols may be among them, though it stands outside of the layers in a document.
 *
 * Texts are set in Inter, regular or bold, the asset `photo` is a picture of 120 by 80 pixels, and all patterns of the
 * built-in libraries are there.
 */
export type Gallery = Readonly<Record<string, () => (Node | NestedNodes)[]>>;

/** Device pixels of a point in every picture of the gallery. */
export const SCALE = 2;

/** A document with nodes of the gallery, its fonts and pictures at hand. */
export async function galleryDocument(nodes: (Node | NestedNodes)[]): Promise<Document> {
  await fontsLoaded();
  const doc = drawing(...nodes);
  const layer = doc.get('layer')!;
  const children = layer.children!.filter(id => doc.get(id)?.type !== 'symbols');
  doc.nodes.set('layer', { ...layer, children } as Node);
  const symbols = doc.get(SYMBOLS_NODE_ID);
  if (symbols) doc.nodes.set(symbols.id, { ...symbols, parent: null } as Node);
  doc.assets.set('photo', photo);
  const patterns = builtinPatternLibraries().flatMap(({ swatches }) =>
    swatches.flatMap(({ needs }) => needs!.patterns!),
  );
  doc.nodes.set('root', { ...doc.root, patterns });
  await photoDecoded(doc);
  TextEngineHooks.wraps = node => textWrapsFor(doc, node);
  TextEngineHooks.story = node =>
    storyFrames(doc, node).map(frame => (frame.id === (node.source ?? node.id) ? node : frame));
  return doc;
}

/** What the canvas shows of a document, on white; every error passes. */
export function canvasPicture(doc: Document, options: DrawOptions = {}): HTMLCanvasElement {
  const { scale = SCALE } = options;
  const { canvas, context } = emptyPicture(scale);
  context.scale(scale, scale);
  const viewRect = { x: 0, y: 0, w: WIDTH, h: HEIGHT };
  drawLayers(context, doc, { viewRect, scale, hairline: 1 / scale, strict: true, ...options });
  return canvas;
}

export function canvasPixels(doc: Document): ImageData {
  const canvas = canvasPicture(doc);
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}

export function emptyPicture(scale = SCALE): {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
} {
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(WIDTH * scale);
  canvas.height = Math.round(HEIGHT * scale);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  return { canvas, context };
}

let fonts: Promise<void> | undefined;

function fontsLoaded(): Promise<void> {
  fonts ??= loadFonts();
  return fonts;
}

async function loadFonts(): Promise<void> {
  for (const [address, weight] of [
    [interUrl, '400'],
    [interBoldUrl, '700'],
  ])
    document.fonts.add(await new FontFace('Inter', `url(${address})`, { weight }).load());
  resetTextCaches();
}

const photo = { data: photograph(), mime: 'image/png' };

/** A small picture with a sky, a sun and a hill. */
function photograph(): string {
  const canvas = document.createElement('canvas');
  canvas.width = 120;
  canvas.height = 80;
  const context = canvas.getContext('2d')!;
  const fill = (color: string, draw: () => void) => {
    context.beginPath();
    context.fillStyle = color;
    draw();
    context.fill();
  };
  fill('#74c0fc', () => context.rect(0, 0, 120, 80));
  fill('#ffd43b', () => context.arc(90, 22, 12, 0, 7));
  fill('#2f9e44', () => context.ellipse(50, 90, 90, 40, 0, 0, 7));
  return canvas.toDataURL();
}

function photoDecoded(doc: Document): Promise<void> {
  if (decodedImage(doc, 'photo')) return Promise.resolve();
  return new Promise(resolve => {
    const end = imageLoadHook.on('ready', () => {
      end();
      resolve();
    });
  });
}
