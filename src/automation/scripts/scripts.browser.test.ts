import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog } from '../../../test/fixtures/open-app';
import { createGroup, createText } from '../../core/document/create-node';
import type { PathNode, TextNode } from '../../core/document/node';
import type { LiveShape } from '../../core/geometry/types';
import { runScript, runScriptAndNotify } from './run-script';
import { SAMPLE_SCRIPTS } from './sample-scripts';

let hand: Hand;
const run = (source: string, timeoutMs?: number) => runScript(hand.app, source, { name: 'Test', timeoutMs });
const steps = () => hand.editor.doc.undoStack.map(({ label }) => label);

beforeEach(async () => {
  const shape: LiveShape = { kind: 'rect', cx: 5, cy: 5, w: 10, h: 10 };
  hand = await startHand(
    drawing(
      rectPath('a', 0, 0, 10, 10, { shape }),
      [createGroup(['c'], { id: 'b' }), rectPath('c', 50, 40, 10, 10)],
      rectPath('d', 100, 0, 10, 10),
    ),
  );
});
afterEach(() => {
  vi.restoreAllMocks();
  hand.close();
  expect(document.querySelector('iframe')).toBeNull();
});

test('a thousand objects are drawn, renamed and recolored in one undo step', async () => {
  const { doc } = hand.editor;
  const result = await run(`
    const group = await tq.create({ type: 'group', name: 'All' });
    const corners = (x, y) => [{ x, y }, { x: x + 5, y }, { x, y: y + 5 }];
    for (let i = 0; i < 1000; i++)
      tq.create({ type: 'path', closed: true, anchors: corners(i % 40 * 9, i / 40 * 9) }, { parent: group });
    const paths = (await tq.objects({ type: 'path' })).filter(({ parent }) => parent === group);
    for (const [i, { id }] of paths.entries())
      await tq.update(id, { name: 'No. ' + i, fill: { type: 'solid', color: '#ff0000' }, parent: 'root' });
    return paths.length;`);
  expect(result).toEqual({ ok: true, value: '1000', changes: 2001 });
  const group = hand.editor.doc.leaves().at(-1)!.parent!;
  expect(doc.get(group)!.children).toHaveLength(1000);
  expect(doc.leaves().at(-1)).toMatchObject({ name: 'No. 999', fill: { color: '#ff0000' } });
  expect(steps()).toEqual(['Test']);
  doc.undo();
  expect(doc.has(group)).toBe(false);
});

test('a script reads what it has just changed', async () => {
  const result = await run(`
    const made = await tq.create({ type: 'path', anchors: [{ x: 0, y: 0 }, { x: 5, y: 5 }] }, { parent: 'b' });
    const seen = [(await tq.get(made)).parent];
    for (let i = 1; i <= 300; i++) {
      const { name, anchors } = await tq.get('a');
      await tq.update('a', { name: (name || '') + '.', anchors: anchors.map(each => ({ x: each.x + 1, y: each.y })) });
    }
    const { name, bounds } = await tq.get('a');
    seen.push(name.length, bounds.x, (await tq.get('b')).children.includes(made));
    await tq.remove(made);
    seen.push(typeof await tq.get(made), (await tq.get('b')).bounds.x);
    return JSON.stringify(seen);`);
  expect(result.value).toBe(JSON.stringify(['b', 300, 300, true, 'undefined', 50]));
  expect(steps()).toEqual(['Test']);
});

test('new words of a text look like those in their place', async () => {
  const { doc } = hand.editor;
  const runs = [{ len: 7 }, { len: 2, fontWeight: 700 }];
  doc.transact('Type', () =>
    doc.insert({ ...createText('Total: 12', 0, 0, { id: 'total' }), runs } as TextNode, 'layer'),
  );
  await run(`await tq.update('total', { text: 'Total: 1250' })`);
  expect(doc.get('total')).toMatchObject({ runs: [{ len: 7 }, { len: 4, fontWeight: 700 }] });
});

test('what no file could hold is refused, and the rest is fitted', async () => {
  const { doc } = hand.editor;
  const fails = async (call: string) => (await run(`await tq.${call}`)).error;
  expect(await fails(`update('a', { anchors: 5 })`)).toBe('The value of "anchors" cannot be used.');
  expect(await fails(`update('a', { fill: { type: 'solid', color: 'url(x)' } })`)).toMatch('"fill"');
  expect(await fails(`update('root', {})`)).toBe('No object with id "root".');
  doc.nodes.set('symbols', { id: 'symbols', type: 'symbols', name: '', children: [] } as never);
  expect(await fails(`remove('symbols')`)).toBe('No object with id "symbols".');
  expect(await fails(`update('x', {})`)).toBe('No object with id "x".');
  expect(await fails(`create({ type: 'rect' })`)).toMatch('not "rect"');
  expect(await fails(`create({ type: 'constructor' })`)).toMatch('not "constructor"');
  expect(await fails(`remove('layer')`)).toMatch('last layer');
  expect(await fails(`command('edit.undo')`)).toMatch('cannot run');
  expect(await fails(`command('none')`)).toBe('Unknown command "none".');
  expect(steps()).toEqual([]);
  expect(await run(`await tq.update('a', { anchors: [{ x: 1, y: 2 }, { x: 3, y: 4 }], id: 'z' })`)).toEqual({
    ok: true,
    changes: 1,
  });
  const changed = doc.get('a') as PathNode;
  expect(changed.anchors[1]).toEqual({ x: 3, y: 4, ix: 3, iy: 4, ox: 3, oy: 4 });
  expect(changed.shape).toBeUndefined();
});

test('a script reaches nothing but the document, and ends whatever it does', async () => {
  const blocked = await run(`
    const tries = [() => fetch('${location.origin}/'), () => import('${location.origin}/x.js'),
      () => new Promise((done, fail) => { const s = new WebSocket('wss://example.org');
        s.onerror = () => fail(new Error()); s.onopen = done; }),
      () => importScripts('${location.origin}/x.js'), () => indexedDB.databases(), () => window, () => parent];
    const failed = await Promise.all(tries.map(async each => { try { await each(); return 'ran ' + each } catch { return '' } }));
    return failed.join('');`);
  expect(blocked).toEqual({ ok: true, value: '', changes: 0 });
  expect(await run('for (;;);', 400)).toMatchObject({
    ok: false,
    error: expect.stringMatching('took longer'),
  });
  const greedy = `let line;
    const { get } = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data');
    Object.defineProperty(MessageEvent.prototype, 'data', { get() { line = this.target; return get.call(this); } });
    await tq.get('a');
    for (;;) line.postMessage({ __tq: 'call', id: 1, method: 'objects' });`;
  expect(await run(greedy)).toMatchObject({
    error: 'The script asked for too much at once and was stopped.',
  });
  expect((await run('return (')).error).toMatch(/^Syntax error: /);
  expect((await run(`tq.remove('none')`)).error).toBe('No object with id "none".');
  expect((await run(`throw new Error('Enough')`)).error).toBe('Enough');
});

test('a question is answered, and numbers stand where the objects are', async () => {
  const { editor, app } = hand;
  editor.select(['a', 'b']);
  const { source } = SAMPLE_SCRIPTS.find(({ id }) => id === 'number-objects')!;
  const running = run(source);
  await vi.waitFor(() => expect(document.querySelector('dialog')).not.toBeNull());
  await pressInDialog('OK');
  expect(await running).toMatchObject({ value: 'Numbered 2 objects.' });
  const texts = editor.doc.leaves().filter(({ type }) => type === 'text');
  expect(texts).toMatchObject([
    { text: '1', x: 0, y: -4 },
    { text: '2', x: 50, y: 36 },
  ]);
  const notify = vi.spyOn(app, 'notify');
  await runScriptAndNotify(app, 'Quiet', `await tq.update('a', { name: 'x' })`);
  expect(notify).not.toHaveBeenCalled();
  await runScriptAndNotify(app, 'Idle', '');
  expect(notify).toHaveBeenLastCalledWith('Idle finished.', { error: false });
});

test('a script stays with its document', async () => {
  const { app, editor } = hand;
  const running = run(
    `while (!(await tq.get('a')).name) {} await tq.command('select.all'); return tq.doc.name`,
  );
  const other = app.newDocument({ name: 'Other' });
  expect(app.editor).toBe(other);
  editor.doc.transact('Go', () => editor.doc.update('a', { name: 'go' }));
  expect(await running).toMatchObject({ ok: true });
  expect(app.editor).toBe(editor);
  const orphan = run('for (;;) await tq.selection();');
  await app.closeDocument(editor, { force: true });
  expect((await orphan).error).toBe('The document of the script was closed.');
});
