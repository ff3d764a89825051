import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { createPath, createText } from '../../core/document/create-node';
import type { TextNode } from '../../core/document/node';
import { ellipseAnchors, lineAnchors } from '../../core/geometry/shapes';
import { ensureTypeDefaults } from '../attributes/type-targets';
import { installType } from '../install';

let hand: Hand;

beforeEach(async () => {
  hand = await startHand(
    drawing(
      rectPath('rect', 50, 50, 100, 60),
      createPath(ellipseAnchors(210, 40, 80, 80), true, {}, { id: 'circle' }),
      createPath(lineAnchors(350, 100, 550, 100), false, {}, { id: 'line' }),
      createText('one two\nthree', 50, 250, { id: 'text' }),
    ),
    installType,
  );
  hand.app.setTool('type');
});
afterEach(() => {
  hand.close();
  vi.restoreAllMocks();
});

const edited = () => hand.app.typeSession?.node as TextNode;
const range = () => hand.app.typeSession?.selectedText;

describe('making type', () => {
  test('a click makes point type, whose placeholder the first key replaces', () => {
    hand.click([300, 300]);
    expect(edited()).toMatchObject({ kind: 'point', text: 'Lorem ipsum', x: 300, y: 300 });
    hand.app.typeSession!.insert('a');
    expect(edited().text).toBe('a');
    hand.app.prefs.set('typePlaceholder', false);
    hand.click([400, 300]);
    expect(edited().text).toBe('');
    hand.app.setTool('selection');
    expect(hand.editor.doc.leaves()).toHaveLength(5);
  });

  test('a drag makes a frame and fills it, with Shift a square; a tiny one makes nothing', () => {
    hand.drag([
      [500, 350],
      [400, 320],
    ]);
    expect(edited()).toMatchObject({ kind: 'area', x: 400, y: 320, width: 100, height: 30 });
    expect(edited().text).toMatch(/^Lorem ipsum dolor .*\.$/);
    hand.drag(
      [
        [500, 400],
        [560, 420],
      ],
      { shift: true },
    );
    expect(edited()).toMatchObject({ width: 60, height: 60 });
    hand.drag([
      [20, 380],
      [21, 390],
    ]);
    expect(hand.steps()).toEqual(['Area Type', 'Area Type']);
  });

  test('a click on something painted makes no type of the outline that it covers', () => {
    const { doc } = hand.editor;
    const fill = { type: 'solid', color: '#ffffff' } as const;
    doc.transact('Cover', () => doc.insert(rectPath('banner', 20, 70, 200, 20, { fill }), 'layer'));
    hand.click([50, 80]);
    expect(edited().kind).toBe('point');
    hand.key('Escape');
    doc.undo();
    hand.editor.select(['rect']);
    hand.app.setTool('type');
    hand.click([50, 80]);
    expect(edited().kind).toBe('area');
  });

  test.each([
    ['dot', createPath(ellipseAnchors(300, 300, 4, 4), true)],
    ['tick', createPath(lineAnchors(304, 300, 304, 310), false)],
  ])('a click beside a %s, which has no room for words, makes a text of its own', (_, small) => {
    const { doc } = hand.editor;
    ensureTypeDefaults(hand.app).char.fontSize = 6;
    doc.transact('Draw', () => doc.insert(small, 'layer'));
    hand.click([307, 302]);
    expect([edited().kind, doc.has(small.id)]).toEqual(['point', true]);
  });

  test('large letters run along a line that has room for a few of them', () => {
    ensureTypeDefaults(hand.app).char.fontSize = 72;
    hand.click([400, 100]);
    expect(edited().kind).toBe('path');
  });

  test('a click that leaves a text leaves no placeholder behind', () => {
    hand.click([300, 300]);
    hand.app.typeSession!.insert('mine');
    const steps = hand.steps();
    hand.click([400, 380]);
    expect(edited().text).toBe('Lorem ipsum');
    hand.key('Escape');
    expect([hand.editor.doc.leaves().length, hand.steps()]).toEqual([5, steps]);
  });

  test.each([
    ['type', 'rect', [50, 80], 'area', false],
    ['type', 'circle', [210, 80], 'area', true],
    ['type', 'line', [400, 100], 'path', false],
    ['area-type', 'rect', [100, 80], 'area', false],
    ['type-on-path', 'circle', [210, 80], 'path', false],
    ['vertical-area-type', 'circle', [250, 80], 'area', false],
  ] as const)('%s on the %s puts type in its place', (tool, id, at, kind, shaped) => {
    hand.app.setTool(tool);
    const { children } = hand.editor.doc.get('layer')!;
    const place = children!.indexOf(id);
    hand.click(at);
    expect([edited().kind, !!edited().areaPath]).toEqual([kind, shaped]);
    expect(hand.editor.doc.has(id)).toBe(false);
    expect(hand.editor.doc.get('layer')!.children!.indexOf(edited().id)).toBe(place);
  });

  test.each([
    ['type-on-path', 'circle', 'path'],
    ['area-type', 'rect', 'area'],
    ['type', 'rect', 'point'],
  ])('Enter with the tool %s and the %s selected makes %s type', (tool, id, kind) => {
    hand.editor.select([id]);
    hand.app.setTool(tool);
    hand.key('Enter');
    expect([edited().kind, hand.editor.doc.has(id)]).toEqual([kind, kind === 'point']);
  });

  test('tools that need a path say so, and so does a locked layer', () => {
    const notify = vi.spyOn(hand.app, 'notify');
    for (const tool of ['area-type', 'type-on-path']) {
      hand.app.setTool(tool);
      hand.click([300, 300]);
    }
    hand.editor.doc.transact('Lock', () => hand.editor.doc.update('layer', { locked: true }));
    hand.app.setTool('type');
    hand.click([300, 300]);
    expect(notify.mock.calls.map(([message]) => message)).toEqual([
      'To use the Area Type tool, click a closed path.',
      'To use the Type on a Path tool, click a path.',
      'The target layer is locked or hidden.',
    ]);
    expect(hand.steps()).toEqual(['Lock']);
  });
});

describe('in text', () => {
  test('one click sets the caret, two select a word, three the paragraph; Shift extends', () => {
    hand.click([52, 247]);
    expect([edited().id, hand.app.typeSession!.caret]).toEqual(['text', 0]);
    hand.doubleClick([52, 247]);
    expect(range()).toBe('one');
    hand.click([52, 247]);
    expect(range()).toBe('one two\n');
    hand.click([50, 261], { shift: true });
    expect(range()).toBe('one two\n');
    hand.drag([
      [52, 247],
      [50, 261],
      [300, 261],
    ]);
    expect(range()).toMatch(/three$/);
  });

  test('a click on the letters of another one on the same circle continues there', () => {
    const { doc } = hand.editor;
    const pathAnchors = ellipseAnchors(300, 200, 200, 200);
    doc.transact('Seal', () => {
      for (const [text, start] of [
        ['one', 0],
        ['two', 314],
      ] as const)
        doc.insert(
          createText(text, 0, 0, { kind: 'path', pathAnchors, pathClosed: true, pathOptions: { start } }),
          'layer',
        );
    });
    const clicks = [
      [300, 290],
      [500, 310],
      [400, 200],
      [300, 290],
      [400, 200],
    ] as const;
    const texts = clicks.map(place => {
      hand.click(place);
      return edited().text;
    });
    expect(texts).toEqual(['one', 'two', 'two', 'one', 'one']);
    hand.editor.isolation = edited().id;
    hand.click([300, 290]);
    hand.click([500, 310]);
    expect([edited().text, hand.editor.textEdit!.caret]).toEqual(['one', 3]);
  });

  test('a press beside it that becomes a zoom with two fingers leaves it open', () => {
    hand.click([52, 247]);
    hand.press([300, 400], { pointerType: 'touch' });
    hand.app.tool!.cancel();
    expect(edited().id).toBe('text');
  });

  test('the bracket moves type along its path in one step, and a tool change takes it back', () => {
    hand.app.setTool('type-on-path');
    hand.click([400, 100]);
    const { id } = edited();
    const start = () => (hand.editor.doc.get(id) as TextNode).pathOptions?.start;
    hand.app.setTool('type-on-path');
    expect(start()).toBe(0);
    hand.drag([
      [350, 100],
      [390, 110],
    ]);
    expect([start(), hand.steps().at(-1)]).toEqual([40, 'Move Type on a Path']);
    hand.press([390, 100]);
    hand.move([450, 100]);
    hand.app.setTool('selection');
    expect([start(), hand.editor.doc.tx]).toEqual([40, null]);
  });
});
