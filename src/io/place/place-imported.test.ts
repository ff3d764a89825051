/*
 * Tests `placeImported` on a real `Editor` with one small path, but with an app object that has
 * just the members needed here. `artwork` builds the import result, and the tests then check the
 * document, the selection and the messages. Both mocks are shared by the tests, so their calls are
 * cleared before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { createGroup } from '../../core/document/create-node';
import { definitionKinds } from '../../core/document/definitions';
import type { PathNode, Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { PATTERN_DEFAULTS, PATTERN_KIND, patternPaint } from '../../engines/paint/pattern-definitions';
import { SWATCH_KIND } from '../../engines/paint/swatch-definitions';
import type { App } from '../../shell/app/app';
import type { PlaceResult } from '../import-types';
import { placeImported } from './place-imported';

// No app is installed here, so the kinds of definitions that artwork can bring along are
// registered by hand.
definitionKinds.add(PATTERN_KIND).add(SWATCH_KIND);

let editor: Editor;
let app: App;
const report = vi.fn();
const notify = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  editor = new Editor(drawing(rectPath('old', 0, 0, 5, 5)), new Preferences(null));
  app = { editors: [editor], notify, tellImportWarnings: report } as unknown as App;
});

const ink = (id: string, name: string, color = '#ff0000'): Swatch => ({
  id,
  name,
  global: true,
  spot: true,
  paint: { type: 'solid', color },
});

/**
 * Makes one group with a path for each fill, all in the same place. The bounds are fixed, with
 * their center at (60, 35), which the expected positions below build on.
 */
function artwork(...fills: Paint[]): PlaceResult {
  const paths = fills.map((fill, i) => rectPath(`p${i}`, 10, 10, 100, 50, { fill, parent: 'g' }));
  const group = createGroup(
    paths.map(({ id }) => id),
    { id: 'g' },
  );
  return {
    subtree: { root: 'g', nodes: [group, ...paths] },
    assets: { img1: { data: 'data:,' } },
    bounds: { x: 10, y: 10, w: 100, h: 50 },
    warnings: ['A'],
  };
}

test('artwork is placed with its middle on the point, above the rest, as one step', async () => {
  const { doc } = editor;
  const placed = await placeImported(app, editor, artwork({ type: 'solid', color: '#00ff00' }), {
    point: { x: 500, y: 500 },
    name: 'Map',
  });
  const path = doc.leaves()[1] as PathNode;
  // Moving the center from (60, 35) to (500, 500) shifts everything by (440, 465), so the corner
  // at (10, 10) lands on (450, 475).
  expect([path.anchors[0].x, path.anchors[0].y]).toEqual([450, 475]);
  expect(doc.get(placed!)).toMatchObject({ type: 'group', name: 'Map', parent: 'layer' });
  expect([[...editor.selection], report.mock.calls]).toEqual([[placed], [[['A']]]]);
  // A single undo has to remove the group, its paths and the move together, which leaves only the
  // path from the setup.
  doc.undo();
  expect(doc.leaves()).toHaveLength(1);
});

test('artwork stays on the pixels that it was drawn on', async () => {
  const start = () => (editor.doc.leaves().at(-1) as PathNode).anchors[0];
  editor.setViewOption('snapToPixel', true);
  const art = artwork({ type: 'solid', color: '#00ff00' });
  await placeImported(app, editor, art, { point: { x: 500.3, y: 500.7 } });
  // The shift would be (440.3, 465.7). It is rounded to (440, 466), so the corner goes from (10,
  // 10) to whole pixels again.
  expect(start()).toMatchObject({ x: 450, y: 476 });
});

test('an ink is the one of that name in the document, or comes along once', async () => {
  const { doc } = editor;
  doc.transact('Add', () => doc.updateRoot({ swatches: [ink('own', 'Gold', '#aa8800')] }));
  const fill = (swatchId: string): Paint => ({ type: 'solid', color: '#ff0000', swatchId });
  const result = artwork(fill('gold'), fill('sky'), fill('sky2'), patternPaint('dots'));
  const art = { roots: [], nodes: [] };
  await placeImported(app, editor, {
    ...result,
    swatches: [ink('gold', 'Gold'), ink('sky', 'Sky'), ink('sky2', 'Sky')],
    patterns: [{ ...PATTERN_DEFAULTS, id: 'dots', name: 'Dots', art }],
  });
  // "Gold" is matched by name and keeps the document's own color. The two inks called "Sky" become
  // one, and the pattern adds a swatch of its own.
  expect(doc.root.swatches.map(({ name }) => name)).toEqual(['Gold', 'Sky', 'Dots']);
  expect(doc.root.patterns).toMatchObject([{ id: 'dots' }]);
  expect(doc.leaves().map(({ fill }) => fill)).toMatchObject([
    {},
    { color: '#aa8800', swatchId: 'own' },
    { color: '#ff0000', swatchId: 'sky' },
    { color: '#ff0000', swatchId: 'sky' },
    { id: 'dots' },
  ]);
});

test('nothing is placed without artwork, a free layer or the document', async () => {
  const { doc } = editor;
  const place = (result: PlaceResult) => placeImported(app, editor, result);
  const empty = { ...artwork(), subtree: null, bounds: null };
  expect(await place(empty)).toBe(null);
  expect(notify).toHaveBeenLastCalledWith('The file has no visible artwork.');
  doc.transact('Hide', () => doc.update('layer', { hidden: true }));
  expect(await place(artwork())).toBe(null);
  expect(notify).toHaveBeenLastCalledWith('Unlock or show a layer to place artwork.', { error: true });
  // A closed document is given up without a message, so the count below stays at the two earlier
  // ones. No assets may be left behind by any of the three attempts.
  app.editors.pop();
  expect(await place(artwork())).toBe(null);
  expect([notify.mock.calls.length, doc.assets.size]).toEqual([2, 0]);
});
