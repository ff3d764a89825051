/*
 * Puts random features into one another and checks that the result survives what a document goes
 * through. A seed picks two gallery documents and a chain of commands; the outcome is then undone,
 * redone, saved, reopened, pasted, exported as SVG and PDF, and merged with the edits of a second
 * copy. Names of documents and commands collect in one list that labels the failures. Most checks
 * are soft, so that a run can report several faults at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { showDataSet } from '../../src/automation/variables/apply-data-set';
import { seededRandom } from '../../src/base/random';
import type { Document } from '../../src/core/document/document';
import { atRest } from '../../src/core/document/documents-at-rest';
import type { Node } from '../../src/core/document/node';
import { artworkSettled } from '../../src/core/live/settled-artwork';
import { copySelection } from '../../src/editing/operations/copy-selection';
import { pasteClipboard } from '../../src/editing/operations/paste-clipboard';
import { withoutResult } from '../../src/engines/sharing/live-results';
import { parseDocument } from '../../src/files/format/read-document';
import { serializeDocument } from '../../src/files/format/write-document';
import { bakeForPdf } from '../../src/io/pdf/write/pdf-file-painter';
import { writePdfDocument } from '../../src/io/pdf/write/write-pdf-document';
import { bakeForSvg, svgDocument } from '../../src/io/svg/writer/svg-document';
import { renderRegion } from '../../src/raster/render-region';
import { galleryDocument, SCALE } from '../documents/gallery';
import { HEIGHT, WIDTH } from '../documents/parts';
import { gallery } from '../documents/whole-gallery';
import type { NestedNodes } from '../fixtures/drawing';
import { type Hand, startHand } from '../fixtures/hand';
import { mergeEdits, unsoundRecords } from '../fixtures/merge-edits';
import { runCommand } from '../fixtures/run-command';
import { unlikePixels } from '../fixtures/unlike-pixels';
import { installFeatures } from '../fixtures/whole-program';

/** Documents whose objects are generated from others, or are seen through something. */
const GENERATED = [
  'graphs',
  'perspective',
  'dimensions',
  'flares',
  'solids',
  'traces',
  'mockups',
  'pixel-effects',
  'gallery-filters',
  'svg-filters',
];

/** What puts artwork into something else. */
const CONTAINERS = [
  'symbol.new',
  'pattern.make',
  'object.clipMake',
  'transparency.makeMask',
  'envelope.makeWarp',
  'envelope.makeMesh',
  'envelope.makeTop',
  'perspective.attach',
  'mockup.make',
  'effect.3d.extrude',
  'effect.gallery',
  'effect.svgFilter.apply',
  'object.group',
  'blend.make',
  'repeat.grid',
];

/** What makes something else of it, too. */
const COMMANDS = [
  ...CONTAINERS,
  'object.compoundMake',
  'repeat.radial',
  'repeat.mirror',
  'interlace.make',
  'paintRegions.make',
  'effect.roughen',
  'effect.dropShadow',
  'effect.twist',
  'object.expandAppearance',
  'object.expand',
  'path.outlineStroke',
  'object.flipH',
  'object.rotate90cw',
  'edit.duplicate',
  'object.ungroupAll',
  'trace.make',
  'trace.expand',
  'dimension.detach',
  'graph.column',
  'perspective.release',
  'mockup.release',
  'envelope.release',
  'object.clipRelease',
  'symbol.breakLink',
  'edit.delete',
];

const AREA = { x: 0, y: 0, w: WIDTH, h: HEIGHT };

/** `VITE_SEEDS` tries as many combinations as it says, from `VITE_FIRST_SEED` on: more find more. */
const FIRST = Number(import.meta.env.VITE_FIRST_SEED ?? 1);
/**
 * With the defaults the seeds are 1 to 6. A first seed of 40 and a count of 3 give 40, 41 and 42,
 * so a failing seed can be repeated alone with a count of 1.
 */
const SEEDS = Array.from({ length: Number(import.meta.env.VITE_SEEDS ?? 6) }, (_, i) => FIRST + i);

let hand: Hand;
let faults: unknown[];

beforeEach(() => {
  faults = [];
  // Errors that the program logs instead of throwing are gathered here and fail the test at its
  // end.
  vi.spyOn(console, 'error').mockImplementation((...fault) => faults.push(fault));
});
afterEach(() => {
  vi.restoreAllMocks();
  hand.close();
});

test.each(SEEDS)('features get along with each other, whatever is put into what (%i)', async seed => {
  // Documents, objects and commands are chosen with this one generator, so the order of the calls
  // to it matters: one more draw anywhere changes what a seed stands for.
  const random = seededRandom(seed);
  const among = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)];
  const documents = Object.fromEntries(gallery);
  const names = [among(GENERATED), among(gallery)[0]];
  const nodes = names.flatMap(name => documents[name]().slice(0, 3).map(interactive));
  const empty = await galleryDocument([]);
  hand = await startHand(withVariables(await galleryDocument(nodes)), installFeatures);
  const { app, editor } = hand;
  const { doc } = editor;
  const before = new Map(doc.nodes);
  // Taken before the first edit, by way of a file, so that it starts out like `doc` but shares no
  // objects with it. It plays the second person further down.
  const original = (await parseDocument(await serializeDocument(doc))).doc;
  const done: string[] = names;
  const act = async (within = editor, commands = COMMANDS) => {
    const objects = within.doc.layers.flatMap(({ children }) => children ?? []);
    const first = Math.floor(random() * objects.length);
    // One to three neighbours, fewer at the end of the list: of 5 objects, a start at 4 leaves
    // just the last.
    within.select(objects.slice(first, first + 1 + Math.floor(random() * 3)));
    // Chosen among the commands that are enabled for this selection, so it has to follow the
    // selecting. If there are none, the step is skipped and leaves no trace in the list.
    const command = among(commands.filter(id => app.commands.isEnabled(id)));
    if (!command) return;
    done.push(command);
    await runCommand(hand.app, command);
    // A command may leave the app editing a pattern or symbol, which would change what the next
    // step works on.
    for (const end of ['pattern.done', 'symbol.exitEdit'])
      if (app.commands.isEnabled(end)) await runCommand(hand.app, end);
  };
  await act(editor, CONTAINERS);
  for (let step = 0; step < 3; step++) await act();
  await showDataSet(app, editor, 'changed');
  await act();
  const after = new Map(doc.nodes);
  const trail = done.join(', ');
  const shown = await pictureOf(doc);

  // `undo` is called until it reports that nothing is left. `redo` below does likewise, which
  // brings back the edited state that the later checks need.
  while (doc.undo());
  expect.soft(recordsOf(doc.nodes), `undone: ${trail}`).toEqual(recordsOf(before));
  while (doc.redo());
  expect.soft(recordsOf(doc.nodes), `redone: ${trail}`).toEqual(recordsOf(after));
  const saved = await parseDocument(await serializeDocument(doc));
  const reopened = app.addDocument(saved.doc);
  expect.soft(saved.repaired, `repaired: ${trail}`).toBe(0);
  expect.soft(unlikePixels(shown, await pictureOf(reopened.doc)), `reopened: ${trail}`).toBeLessThan(0.001);

  editor.select(doc.layers.flatMap(({ children }) => children ?? []));
  if (copySelection(editor)) {
    const other = app.addDocument(empty);
    pasteClipboard(other, 'place');
    expect.soft(unlikePixels(shown, await pictureOf(other.doc)), `pasted: ${trail}`).toBeLessThan(0.001);
  }

  const file = svgDocument(bakeForSvg(doc), { rect: AREA, isFile: true });
  expect.soft(twiceHandled(file), `handlers: ${trail}`).toEqual([]);
  // There is nothing to compare here: the export has to finish without throwing or logging an
  // error.
  await writePdfDocument(bakeForPdf(doc), [AREA]);

  const theirs = app.addDocument(original);
  const start = new Map(theirs.doc.nodes);
  const count = done.length;
  await act(theirs);
  await act(theirs);
  const both = `${trail} | ${done.slice(count).join(', ')}`;
  // Both sides began with the same drawing, and each is passed with its own snapshot from before
  // its edits, from which its changes can be told.
  mergeEdits(doc, before, { before: start, after: theirs.doc.nodes });
  for (const state of ['shared', 'undone', 'redone']) {
    if (state === 'undone') while (doc.undo());
    if (state === 'redone') while (doc.redo());
    expect.soft(unsoundRecords(doc), `shared and ${state}: ${both}`).toEqual([]);
    // The picture is dropped, but an error logged while drawing it ends up in `faults`.
    await pictureOf(doc);
  }
  expect(faults, both).toEqual([]);
});

/** Every object of an exported file reacts to clicks, each by its own script. */
function interactive(node: Node | NestedNodes): Node | NestedNodes {
  if (Array.isArray(node)) return [interactive(node[0]), ...node.slice(1)] as NestedNodes;
  const { id, type } = node;
  // The ids 'words' and 'seen' must match the variables in `withVariables`, or the data set would
  // have nothing to change.
  const bindings = type === 'text' ? { text: 'words', visibility: 'seen' } : { visibility: 'seen' };
  return { ...node, svgEvents: { onclick: `clicked('${id}')` }, bindings } as Node;
}

function withVariables(doc: Document): Document {
  const variables = [
    { id: 'words', name: 'Words', type: 'text' as const },
    { id: 'seen', name: 'Seen', type: 'visibility' as const },
  ];
  const dataSets = [{ id: 'changed', name: 'Changed', values: { words: 'New', seen: true } }];
  doc.nodes.set('root', { ...doc.root, variables, dataSets });
  return doc;
}

/** What can be compared: results of traces come in their own time. */
const recordsOf = (nodes: ReadonlyMap<string, Node>) =>
  new Map([...nodes].map(([id, node]) => [id, withoutResult(node, node)]));

/** Scripts that one click would run twice, since an element that has them lies in another. */
function twiceHandled(svg: string): string[] {
  const { documentElement } = new DOMParser().parseFromString(svg, 'image/svg+xml');
  return [...documentElement.querySelectorAll('[onclick]')].flatMap(element => {
    const script = element.getAttribute('onclick')!;
    // Starts at the parent, so that an element isn't compared with itself. If `clicked('a')`
    // stands on a group and again on a path in it, a click on the path bubbles up and runs it
    // twice; it is then reported once, for the path.
    for (let above = element.parentElement; above; above = above.parentElement)
      if (above.getAttribute('onclick') === script) return [script];
    return [];
  });
}

/** As a file would show it: pictures may still be traced anew in the document itself. */
function pictureOf(doc: Document): Promise<ImageData> {
  return atRest(doc, async still => {
    await artworkSettled(still);
    const canvas = await renderRegion(still, AREA, { scale: SCALE, background: '#ffffff' });
    return canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
  });
}
