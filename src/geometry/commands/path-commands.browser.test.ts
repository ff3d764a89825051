import { afterEach, expect, test, vi } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { installBrushes } from '../../brushes/install';
import { brushArtwork } from '../../brushes/stroke-kinds';
import { createCompound, createGroup, createPath, createText } from '../../core/document/create-node';
import type { Node, PathNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import { ellipseAnchors } from '../../core/geometry/shapes';
import { makeEffect } from '../../core/live/effect-types';
import { installVectorEffects } from '../../effects/install';
import { installAppearance } from '../../effects/install-appearance';
import { installPaintPanels } from '../../paint/install';
import type { App } from '../../shell/app/app';
import { installType } from '../../type/install';
import { installGeometryFeatures } from '../install';

let app: App;
afterEach(() => app.destroy());

const solid = (color: string): Paint => ({ type: 'solid', color });
const [red, blue] = [solid('#ff0000'), solid('#0000ff')];
const gradient: Paint = {
  type: 'linear',
  angle: 0,
  stops: [
    { offset: 0, color: '#ff0000' },
    { offset: 1, color: '#0000ff' },
  ],
};
const rect = (id: string, x = 0, extra: Partial<PathNode> = {}) =>
  rectPath(id, x, 0, 40, 40, { fill: red, ...extra });
const stroked = { stroke: blue, strokeWidth: 4 };
const line = (id: string, extra: Partial<PathNode> = {}) =>
  createPath([makeAnchor(0, 20), makeAnchor(100, 20)], false, { fill: null, ...stroked }, { id, ...extra });

async function open(...nodes: (Node | NestedNodes)[]) {
  app = await openApp(each => {
    installGeometryFeatures(each);
    installPaintPanels(each);
    installAppearance(each);
    installVectorEffects(each);
    installType(each);
    installBrushes(each);
  });
  const editor = app.addDocument(drawing(...nodes));
  const { doc } = editor;
  return {
    editor,
    doc,
    /** Runs a command on some objects and answers the undo texts, the last of which take it back. */
    async run(id: string, ...selected: string[]) {
      editor.select(selected);
      await app.commands.run(id);
      return doc.undoStack.map(({ label }) => label);
    },
    /** What the layer holds: the type of each object with its number of anchors, or with what it holds. */
    look: () => doc.children('layer').map(node => describe(node)),
  };
  function describe(node: Node): unknown {
    if (node.type === 'path') return node.anchors.length;
    return node.children ? [node.type, ...doc.children(node.id).map(describe)] : node.type;
  }
}

const field = (label: string) =>
  [...topDialog()!.querySelectorAll('label')]
    .filter(each => each.textContent === label)
    .map(each => (each.control ?? each.querySelector('input')) as HTMLInputElement);

function fill(label: string, value: string | boolean, at = 0) {
  const input = field(label)[at];
  if (typeof value === 'boolean') input.checked = value;
  else input.value = value;
  for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }));
}

test('strokes become shapes that look the same', async () => {
  const arrow = { arrowEnd: { shape: 'triangle' } };
  const { doc, run, look } = await open(
    rect('plain'),
    rect('filled', 50, { ...stroked, opacity: 0.5, name: 'Badge' }),
    line('line'),
    line('arrow', arrow),
    [createGroup([], { id: 'clip', clip: true }), rect('inside'), rect('outline', 0, stroked)],
  );
  expect(await run('path.outlineStroke', 'plain', 'filled', 'line', 'arrow', 'clip')).toEqual([
    'Outline Stroke',
  ]);
  expect(look()).toEqual([
    4,
    ['group', 4, ['compound', 4, 4]],
    4,
    ['group', 4, expect.anything()],
    ['group', 4, 4],
    ['compound', 4, 4],
  ]);
  const [, badge, bar, , clip] = doc.children('layer');
  expect(badge).toMatchObject({ name: 'Badge', opacity: 0.5 });
  expect(doc.children(badge.id).map(({ opacity, fill, stroke }) => [opacity, fill, stroke])).toEqual([
    [1, red, null],
    [1, blue, null],
  ]);
  expect(bar).toMatchObject({ fill: blue, stroke: null });
  expect(doc.children(clip.id).at(-1)).toMatchObject({ id: 'outline', stroke: null });
  doc.undo();
  expect(look()).toEqual([4, 4, 2, 2, ['group', 4, 4]]);
});

test('effects on the line are outlined with it, all in one step', async () => {
  const { run, look } = await open(line('zigzag', { effects: [makeEffect('zigzag', { ridges: 2 })!] }));
  expect(await run('path.outlineStroke', 'zigzag')).toEqual(['Outline Stroke']);
  const [anchors] = look();
  expect(anchors).toBeGreaterThan(6);
});

test('what was selected when Outline Stroke was chosen is outlined, whatever somebody selects meanwhile', async () => {
  const zigzag = line('zigzag', { effects: [makeEffect('zigzag', { ridges: 2 })!] });
  const { editor, run, look } = await open(zigzag, line('other'));
  const outlined = run('path.outlineStroke', 'zigzag');
  await Promise.resolve();
  editor.select(['other']);
  await outlined;
  expect([look()[1], editor.topSelection()]).toEqual([2, ['other']]);
  expect(look()[0]).toBeGreaterThan(6);
});

test('what a brush has drawn stays selected as a whole', async () => {
  await brushArtwork();
  const painted = line('painted', { brush: { id: 'def.soft-round', seed: 1 } });
  const { editor, doc, run } = await open(painted, line('plain'));
  expect(await run('path.outlineStroke', 'painted', 'plain')).toEqual(['Outline Stroke']);
  const [bristles, bar] = doc.children('layer');
  expect(doc.children(bristles.id).every(({ stroke }) => !stroke)).toBe(true);
  expect(new Set(editor.topSelection())).toEqual(new Set([bristles.id, bar.id]));
});

test('a logo stays selected while the lines beside it are outlined, and lettering alone once it is', async () => {
  const lettering = [createGroup([], { id: 'lettering' }), createText('ab', 0, 90, { id: 'text' })] as const;
  const { editor, run, look } = await open(rect('logo'), line('line'), [...lettering]);
  const all = ['logo', 'line', 'lettering'];
  await run('path.outlineStroke', ...all);
  expect(editor.topSelection()).toEqual(all);
  await run('type.createOutlines', ...all);
  expect(editor.topSelection()).toEqual(['text']);
  editor.select(all);
  await app.commands.run('pathfinder.unite');
  expect(look()).toHaveLength(1);
});

test('a compound shape is outlined, offset and cut as it is seen', async () => {
  const cut = createPath([makeAnchor(-9, 20), makeAnchor(99, 20)], false, { fill: null }, { id: 'cut' });
  const { editor, doc, run, look } = await open(rect('a', 0, stroked), rect('b', 20), cut);
  editor.select(['a', 'b']);
  await app.commands.run('pathfinder.makeCompoundShape', { kind: 'minusFront' });
  const [{ id }] = doc.children('layer');
  doc.transact('Fade', () => doc.update(id, { opacity: 0.5 }));
  const before = look();
  const results = async (command: string, selected: string) => {
    const steps = doc.undoStack.length;
    expect(await run(command, selected)).toHaveLength(steps + 1);
    const found = look();
    doc.undo();
    expect(look()).toEqual(before);
    return found;
  };
  expect(await results('path.outlineStroke', id)).toEqual([['group', ['group', 4, ['compound', 4, 4]]], 2]);
  expect(await results('path.divideBelow', 'cut')).toEqual([4, 4]);
  // Alone it is taken apart into its members, and ends with them.
  expect(await results('pathfinder.divide', id)).toEqual([['group', 4, 4, 4], 2]);

  const done = run('path.offset', id);
  await vi.waitFor(() => topDialog() ?? Promise.reject());
  fill('Preview', true);
  await vi.waitFor(() => expect(doc.children('layer')).toHaveLength(3));
  await pressInDialog('OK');
  await done;
  expect(doc.children('layer')[0]).toMatchObject({ type: 'path', opacity: 0.5, anchors: { length: 4 } });
});

test('offset copies lie below when they are larger, and above when smaller', async () => {
  const { doc, run } = await open(rect('a'), rect('b', 100));
  const offset = async (distance: string) => {
    const done = run('path.offset', 'a', 'b');
    await vi.waitFor(() => topDialog() ?? Promise.reject());
    fill('Offset', distance);
    fill('Preview', true);
    await vi.waitFor(() => expect(doc.children('layer')).toHaveLength(4));
    fill('Preview', false);
    await vi.waitFor(() => expect(doc.children('layer')).toHaveLength(2));
    await pressInDialog('OK');
    const steps = await done;
    const places = doc.children('layer').map(({ id }) => (id.length === 1 ? id : '+'));
    doc.undo();
    return [steps, places.join('')];
  };
  expect(await offset('10')).toEqual([['Offset Path'], '+a+b']);
  expect(await offset('-10')).toEqual([['Offset Path'], 'a+b+']);
});

test('what is too narrow to be shrunk is told', async () => {
  const { run, look } = await open(
    rect('a'),
    rectPath('thin', 100, 0, 8, 40),
    rectPath('thinner', 200, 0, 6, 40),
  );
  const notices = vi.spyOn(app, 'notify');
  const done = run('path.offset', 'a', 'thin', 'thinner');
  await vi.waitFor(() => topDialog() ?? Promise.reject());
  fill('Offset', '-5');
  await pressInDialog('OK');
  await done;
  expect(look()).toHaveLength(4);
  expect(notices.mock.calls).toEqual([['2 paths are too narrow for this offset and have no copy.']]);
});

test('of a compound path, only the ring that is selected is offset, beside it and in its look', async () => {
  const rings = createCompound([], { opacity: 0.5 }, { id: 'rings' });
  const { doc, run } = await open([rings, rect('outer'), rect('inner', 5)]);
  const done = run('path.offset', 'inner');
  await pressInDialog('OK');
  await done;
  expect(doc.children('layer')).toMatchObject([{ type: 'path', opacity: 0.5 }, { id: 'rings' }]);
});

test('offset copies in a selected group are selected without the group', async () => {
  const { doc, editor, run } = await open([createGroup([], { id: 'drawing' }), rect('a'), rect('b', 100)]);
  const done = run('path.offset', 'drawing');
  await pressInDialog('OK');
  await done;
  const [copyOfA, a, copyOfB, b] = doc.children('drawing').map(({ id }) => id);
  expect([a, b]).toEqual(['a', 'b']);
  expect([...editor.selection]).toEqual([copyOfA, copyOfB]);
});

test('the copy of a clipping path lies beside its group, which would cut it off', async () => {
  const clipped = createGroup([], { clip: true, id: 'clipped' });
  const { doc, editor, run } = await open([clipped, rect('photo'), rect('edge', 5)]);
  editor.isolation = 'clipped';
  const done = run('path.offset', 'edge');
  await pressInDialog('OK');
  await done;
  expect(doc.children('layer')).toMatchObject([{ type: 'path' }, { id: 'clipped', children: { length: 2 } }]);
  expect([...editor.selection].every(id => editor.inIsolation(id))).toBe(true);
});

test('simplifying shows what it does, and is one step', async () => {
  const many = Array.from({ length: 100 }, (_, i) => {
    const angle = (i * Math.PI) / 50;
    return makeAnchor(50 + 40 * Math.cos(angle), 50 + 40 * Math.sin(angle));
  });
  const { doc, run, look } = await open(createPath(many, true, {}, { id: 'round' }), rect('square'));
  const canceled = run('path.simplify', 'round', 'square');
  await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Current: 8 pts'));
  expect([look(), doc.undoStack.length]).toEqual([[4, 4], 0]);
  await pressInDialog('Cancel');
  expect([await canceled, look()]).toEqual([[], [100, 4]]);
  const done = run('path.simplify', 'round', 'square');
  await pressInDialog('OK');
  expect([await done, look()]).toEqual([['Simplify'], [4, 4]]);
});

test('of a compound path, only the ring that is selected gets other anchors', async () => {
  const ring = createCompound([], {}, { id: 'rings' });
  const { doc, run } = await open([ring, rect('outer'), rect('inner', 5)]);
  await run('path.addAnchors', 'inner');
  expect(doc.children('rings').map(path => (path as PathNode).anchors.length)).toEqual([4, 8]);
});

test('anchors come and go', async () => {
  const { doc, editor, run, look } = await open(rect('a'), line('b'));
  await run('path.addAnchors', 'a', 'b');
  expect(look()).toEqual([8, 3]);
  editor.selectAnchors('a', [1, 3]);
  await app.commands.run('path.removeAnchors');
  expect(look()).toEqual([6, 3]);
  editor.selectAnchors('a', [0, 1, 2, 3, 4]);
  await app.commands.run('path.removeAnchors');
  expect([look(), editor.anchors.size]).toEqual([[3], 0]);
  expect(doc.undoStack).toHaveLength(3);
});

test('a path cuts what lies below it, and only that', async () => {
  const circle = createPath(ellipseAnchors(20, -20, 40, 40), true, {}, { id: 'cutter' });
  const { doc, run, look } = await open(
    rect('below', 0, { fill: gradient }),
    rect('locked', 0, { locked: true }),
    rect('far', 200),
    circle,
    rect('above'),
  );
  expect(await run('path.divideBelow', 'cutter')).toEqual(['Divide Objects Below']);
  expect(look()).toHaveLength(5);
  expect(doc.has('cutter')).toBe(false);
  const [first, second] = doc.children('layer');
  expect(first.fill).toEqual(second.fill);
  expect(first.fill).toMatchObject({ x1: 0, x2: 40 });
});

test('a grid of live rectangles takes the place of each object', async () => {
  const { doc, run } = await open(rectPath('a', 0, 0, 100, 100), rectPath('b', 200, 0, 100, 50));
  const done = run('path.splitGrid', 'a', 'b');
  await vi.waitFor(() => topDialog() ?? Promise.reject());
  fill('Number', '3', 1);
  fill('Add Guides', true);
  expect(field('Width')[0].value).toContain('25.333');
  fill('Height', '10');
  expect(field('Total')[0].value).toContain('32');
  await pressInDialog('OK');
  expect(await done).toEqual(['Split Into Grid']);
  const cells = doc.children('layer') as PathNode[];
  expect(cells).toHaveLength(12);
  expect(cells[0].shape).toMatchObject({ kind: 'rect', h: 10, cy: 5 });
  expect(doc.root.guides).toHaveLength(16);
});

test('Expand does all that it was asked for in one step', async () => {
  const { doc, editor, run, look } = await open(
    rect('a', 0, { fill: gradient, ...stroked, opacity: 0.5 }),
    createText('I', 0, 100, { id: 'text' }),
  );
  const done = run('object.expand', 'a', 'text');
  await vi.waitFor(() => topDialog() ?? Promise.reject());
  fill('Number of steps', '3');
  await pressInDialog('OK');
  expect(await done).toEqual(['Expand']);
  expect(look()[0]).toEqual(['group', ['group', 4, 4, 4, 4], ['compound', 4, 4]]);
  expect(doc.get('text')!.type).toBe('group');
  expect(editor.topSelection().length).toBeGreaterThan(1);
  doc.undo();
  expect(look()).toEqual([4, 'text']);
});

test('each frame of a story expands to the words that it has shown, and leaves the others theirs', async () => {
  const frame = (id: string, text: string, links: object) =>
    createText(text, 0, 0, {
      id,
      kind: 'area',
      width: 70,
      height: 40,
      effects: [makeEffect('warp')!],
      ...links,
    });
  const first = frame('first', 'A story that goes on in another frame', { threadNext: 'second' });
  const { doc, run } = await open(first, frame('second', '', { threadPrev: 'first' }));
  const pieces = () => ['first', 'second'].map(id => doc.descendants(id).length);
  await run('object.expandAppearance', 'first', 'second');
  const expected = pieces();
  expect(expected[0]).not.toBe(expected[1]);
  doc.undo();
  await run('object.expand', 'first', 'second');
  expect(pieces()).toEqual(expected);
  doc.undo();
  await run('object.expandAppearance', 'first');
  expect(pieces()).toEqual([expected[0], 0]);
  await run('object.expandAppearance', 'second');
  expect(pieces()).toEqual(expected);
});
