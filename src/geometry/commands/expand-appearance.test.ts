import { beforeEach, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { plug } from '../../base/plug';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { lastingFields } from '../../core/document/in-place-of';
import type { Effect, PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import { transformAnchors } from '../../core/geometry/curves';
import { registerLiveKind } from '../../core/live/live-kinds';
import { registerPathEffect } from '../../core/live/path-effect-registry';
import { VirtualDocument } from '../../core/live/virtual-document';
import '../../effects/distort-effects';
import { makeEffect } from '../../core/live/effect-types';
import { makeCompoundOfLive } from './compound-of-live';
import { expandAppearance, expandLive } from './expand-appearance';
import { hasExpandableAppearance, selectedLiveGroups } from './expandable';

const shadow = makeEffect('dropShadow')!;
const rounded = makeEffect('roundCorners', { radius: 2 })!;
const copies = makeEffect('transform', { copies: 2, moveH: 20 })!;
const marks = makeEffect('cropMarks')!;
const rect = (id: string, ...effects: Effect[]) => rectPath(id, 0, 0, 10, 10, { name: id, effects });

let doc: Document;
let editor: Editor;

beforeEach(() => {
  const group = createGroup([], { id: 'group', opacity: 0.5 });
  doc = drawing(
    rect('plain', shadow),
    rect('one', rounded, shadow),
    rect('many', copies, shadow),
    rect('marked', marks, shadow),
    [group, rect('inner', rounded)],
  );
  editor = new Editor(doc, new Preferences(null));
});

test('outlines become what effects made of them, and shadows stay effects', async () => {
  editor.select(['plain', 'one', 'many']);
  expect(await expandAppearance(editor)).toBe(true);
  const [plain, one, many] = doc.children('layer');
  expect(plain).toMatchObject({ anchors: { length: 4 }, effects: [shadow] });
  expect(one).toMatchObject({ id: 'one', anchors: { length: 8 }, effects: [shadow] });
  expect(many).toMatchObject({ type: 'group', name: 'many', children: { length: 3 }, effects: [shadow] });
  expect(editor.topSelection()).toEqual([one.id, many.id]);
  expect(doc.undoStack.map(({ label }) => label)).toEqual(['Expand Appearance']);
  expect(await expandAppearance(editor)).toBe(false);
});

test('parts with a paint of their own come apart in one group, and groups stay what they are', async () => {
  doc.transact('Fade', () => doc.update('marked', { opacity: 0.4 }));
  editor.select(['marked', 'group']);
  expect(hasExpandableAppearance(doc, doc.get('group'))).toBe(true);
  await expandAppearance(editor);
  const [, , , marked, group] = doc.children('layer');
  expect(marked).toMatchObject({ type: 'group', name: 'marked', opacity: 0.4, effects: [shadow] });
  const parts = doc.children(marked.id);
  expect(parts.map(({ type, stroke, opacity }) => [type, stroke, opacity])).toEqual([
    ['path', null, 1],
    ['compound', { type: 'solid', color: '#000000' }, 1],
  ]);
  expect(group).toMatchObject({ id: 'group', opacity: 0.5, children: ['inner'] });
  expect((doc.get('inner') as PathNode).anchors).toHaveLength(8);
});

test('what clips a group goes on doing so with its stack of paints expanded', () => {
  const stack = { fill: null, appearance: [{ type: 'fill', base: true, opacity: 0.5 }] } as Partial<PathNode>;
  const clip = rectPath('clip', 2, 2, 5, 5, stack);
  doc = drawing([createGroup([], { id: 'clipped', clip: true }), rect('photo'), clip]);
  doc.transact('Expand', () => expandLive(doc, 'clip'));
  expect(doc.children('clipped')[1]).toMatchObject({
    type: 'path',
    anchors: clip.anchors,
    appearance: undefined,
  });
});

test('an effect that has failed stays one', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const fail = (): never => {
    throw new Error('no answer');
  };
  registerPathEffect('testFailing', { apply: fail, combine: fail });
  const failing = { effects: [{ type: 'testFailing' }] };
  doc.transact('Fail', () => ['one', 'group'].forEach(id => void doc.update(id, failing)));
  editor.select(['one', 'group']);
  await expandAppearance(editor);
  expect([doc.get('one'), doc.get('group')]).toMatchObject([failing, failing]);
  warn.mockRestore();
});

test('what an object is besides its looks stays with what it becomes', async () => {
  const undo = plug(lastingFields, 'svgEvents');
  const svgEvents = { onclick: 'go()' };
  const rings = makeEffect('transform', { copies: 1, moveH: 20 })!;
  doc.transact('React', () => doc.update('group', { svgEvents, opacity: 1, effects: [rings] }));
  editor.select(['group']);
  await expandAppearance(editor);
  undo();
  expect(doc.get('group')).toMatchObject({ type: 'group', svgEvents });
  expect(doc.get('group')!.effects ?? []).toEqual([]);
});

test('a live object joins a compound path with all that it shows', async () => {
  registerLiveKind('pair', {
    generate: (view, { children }) => {
      const path = view.get(children![0]) as PathNode;
      const copy = {
        ...path,
        id: `${path.id}~2`,
        anchors: transformAnchors(path.anchors, [1, 0, 0, 1, 50, 0]),
      };
      return { items: [path, copy], vdoc: new VirtualDocument(view, new Map([[copy.id, copy]])) };
    },
  });
  const live = createGroup([], { id: 'live', live: { kind: 'pair' } });
  doc = drawing(rect('first'), [createGroup([], { id: 'around' }), [live, rect('source')]]);
  editor = new Editor(doc, new Preferences(null));
  editor.select(['first', 'around']);
  expect(selectedLiveGroups(editor)).toEqual(['live']);
  // What only cuts its children into pieces joins with these as they are.
  registerLiveKind('pieces', {
    joinsWith: 'children',
    generate: (_, { children }) => ({ items: children! }),
  });
  doc.transact('Cut', () => doc.update('around', { live: { kind: 'pieces' } }));
  expect(selectedLiveGroups(editor)).toEqual(['live']);
  doc.undo();
  await makeCompoundOfLive(editor, ['live']);
  const [compound, ...others] = doc.children('layer');
  expect([compound.type, others]).toEqual(['compound', []]);
  expect(doc.children(compound.id).map(path => (path as PathNode).anchors[0].x)).toEqual([0, 0, 50]);
  expect(doc.undoStack.map(({ label }) => label)).toEqual(['Make Compound Path']);
});
