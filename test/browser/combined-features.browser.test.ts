import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { seededRandom } from '../../src/base/random';
import type { Document } from '../../src/core/document/document';
import { parseDocument } from '../../src/files/format/read-document';
import { serializeDocument } from '../../src/files/format/write-document';
import { installFeatures } from '../../src/install';
import { bakeForSvg, svgDocument } from '../../src/io/svg/writer/svg-document';
import { renderRegion } from '../../src/raster/render-region';
import { copySelection } from '../../src/tools/operations/copy-selection';
import { pasteClipboard } from '../../src/tools/operations/paste-clipboard';
import { galleryDocument, SCALE } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import { type Hand, startHand } from '../fixtures/hand';
import { runCommand } from '../fixtures/run-command';
import { unlikePixels } from '../fixtures/unlike-pixels';

/** What puts artwork into something else, or makes something else of it. */
const COMMANDS = [
  ...['object.group', 'object.clipMake', 'object.compoundMake', 'transparency.makeMask', 'symbol.new'],
  ...['pattern.make', 'blend.make', 'repeat.radial', 'repeat.grid', 'repeat.mirror', 'interlace.make'],
  ...['paintRegions.make', 'envelope.makeWarp', 'envelope.makeMesh', 'envelope.makeTop'],
  ...['effect.roughen', 'effect.dropShadow', 'effect.twist', 'object.expandAppearance', 'object.expand'],
  ...['path.outlineStroke', 'object.flipH', 'object.rotate90cw', 'edit.duplicate', 'object.ungroupAll'],
];

const AREA = { x: 0, y: 0, w: WIDTH, h: HEIGHT };

/** `VITE_SEEDS` tries as many combinations as it says: more find more. */
const SEEDS = Array.from({ length: Number(import.meta.env.VITE_SEEDS ?? 12) }, (_, i) => i + 1);

let hand: Hand;
let faults: unknown[];

beforeEach(() => {
  faults = [];
  vi.spyOn(console, 'error').mockImplementation((...fault) => faults.push(fault));
});
afterEach(() => {
  vi.restoreAllMocks();
  hand.close();
});

test.each(SEEDS)('features get along with each other, whatever is put into what (%i)', async seed => {
  const random = seededRandom(seed);
  const among = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)];
  const nodes = [among(gallery), among(gallery)].flatMap(([, make]) => make().slice(0, 3));
  const empty = await galleryDocument([]);
  hand = await startHand(await galleryDocument(nodes), installFeatures);
  const { app, editor } = hand;
  const { doc } = editor;
  const before = new Map(doc.nodes);
  const done: string[] = [];
  for (let step = 0; step < 5; step++) {
    const objects = doc.layers.flatMap(({ children }) => children ?? []);
    const first = Math.floor(random() * objects.length);
    editor.select(objects.slice(first, first + 1 + Math.floor(random() * 3)));
    const command = among(COMMANDS.filter(id => app.commands.isEnabled(id)));
    done.push(command);
    await runCommand(hand.app, command);
    for (const end of ['pattern.done', 'symbol.exitEdit'])
      if (app.commands.isEnabled(end)) await runCommand(hand.app, end);
  }
  const after = new Map(doc.nodes);
  const trail = done.join(', ');
  const shown = await pictureOf(doc);

  while (doc.undo());
  expect(new Map(doc.nodes), `undone: ${trail}`).toEqual(before);
  while (doc.redo());
  expect(new Map(doc.nodes), `redone: ${trail}`).toEqual(after);
  const saved = await parseDocument(await serializeDocument(doc));
  const reopened = app.addDocument(saved.doc);
  expect(unlikePixels(shown, await pictureOf(reopened.doc)), `reopened: ${trail}`).toBeLessThan(0.001);

  editor.select(doc.layers.flatMap(({ children }) => children ?? []));
  if (copySelection(editor)) {
    const other = app.addDocument(empty);
    pasteClipboard(other, 'place');
    expect(unlikePixels(shown, await pictureOf(other.doc)), `pasted: ${trail}`).toBeLessThan(0.001);
  }
  svgDocument(bakeForSvg(doc), { rect: AREA });
  expect(faults, trail).toEqual([]);
});

async function pictureOf(doc: Document): Promise<ImageData> {
  const canvas = await renderRegion(doc, AREA, { scale: SCALE, background: '#ffffff' });
  return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
}
