import { beforeEach, describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { newSymbolFromSelection } from '../../symbols/symbol-operations';
import { createCompound, createGroup, createLayer } from '../document/create-node';
import type { Document } from '../document/document';
import type { Artboard } from '../document/node';
import { Preferences } from '../document/preferences';
import { Editor } from './editor';
import { constrainTo45, formatDocLength, hitTolerance, isIdentityTransform } from './measures';

let doc: Document;
let editor: Editor;
let events: string[];

/**
 * A layer with the path a, a group g containing b and c, and the path d. Three artboards are side by side.
 */
beforeEach(() => {
  doc = drawing(
    rectPath('a', 10, 10, 20, 20),
    [createGroup([], { id: 'g' }), rectPath('b', 110, 10, 20, 20), rectPath('c', 140, 10, 20, 20)],
    rectPath('d', 210, 10, 20, 20),
  );
  const artboards = [0, 100, 200].map((x, i) => ({ id: `ab${i}`, name: `${i}`, x, y: 0, w: 90, h: 90 }));
  doc.nodes.set('root', { ...doc.root, artboards });
  editor = new Editor(doc, new Preferences(null));
  events = [];
  for (const event of ['selection', 'isolation', 'active-layer', 'artboard', 'doc-change'] as const)
    editor.on(event, () => events.push(event));
});

describe('selecting', () => {
  it('replaces, adds and toggles, and leaves out what does not exist', () => {
    editor.select(['d', 'a']);
    editor.select(['b', 'gone'], { add: true });
    expect([...editor.selection]).toEqual(['d', 'a', 'b']);
    editor.select(['a'], { toggle: true });
    expect(editor.topSelection()).toEqual(['b', 'd']);
    events = [];
    editor.select(['gone']);
    expect([editor.hasSelection(), events]).toEqual([false, ['selection']]);
    editor.clearSelection();
    expect(events).toHaveLength(1);
  });

  it('knows the outermost selected objects and what a click stands for', () => {
    editor.select(['c', 'g', 'a']);
    expect(editor.topSelection()).toEqual(['a', 'g']);
    expect(editor.selectedNodes().map(node => node.id)).toEqual(['a', 'g', 'c']);
    expect(editor.selectionTarget('b')?.id).toBe('g');
    editor.isolation = 'g';
    expect(['b', 'g'].map(id => editor.selectionTarget(id)?.id)).toEqual(['b', 'g']);
    expect(['a', 'b', 'g'].map(id => editor.inIsolation(id))).toEqual([false, true, true]);
  });

  it('keeps single anchors until the whole object is selected', () => {
    editor.selectAnchors('a', [0, 1]);
    editor.selectAnchors('a', [1, 2], { toggle: true });
    expect([...editor.selectedAnchors('a')]).toEqual([0, 2]);
    expect(editor.isPartiallySelected('a')).toBe(true);
    editor.select(['a'], { add: true });
    expect([...editor.selectedAnchors('a')]).toEqual([0, 1, 2, 3]);
    editor.select(['g']);
    expect(editor.selectedAnchors('b').size).toBe(4);
    editor.selectAnchors('a', []);
    expect(editor.selectedAnchors('a').size).toBe(0);
  });

  it('keeps an artboard active wherever it goes in the list, and then the one in its place', () => {
    const [a, b, c] = doc.artboards;
    editor.setActiveArtboard(1);
    const active = (...artboards: Artboard[]) => {
      doc.transact('Artboards', () => doc.updateRoot({ artboards }));
      return editor.artboard()!.id;
    };
    expect([active(b, c, a), active(c, { ...b, w: 5 }), active(c), active(a, b, c)]).toEqual([
      'ab1',
      'ab1',
      'ab2',
      'ab2',
    ]);
    doc.undo();
    expect(editor.activeArtboard).toBe(0);
  });

  it('makes the one artboard active that the selection touches', () => {
    editor.select(['b']);
    expect(editor.activeArtboard).toBe(1);
    editor.select(['a', 'd']);
    expect(editor.activeArtboard).toBe(1);
    editor.setActiveArtboard(7);
    expect([editor.activeArtboard, editor.artboard(5)?.id]).toEqual([2, 'ab2']);
    expect([editor.artboardAt(90, 0), editor.artboardAt(95, 0)]).toEqual([0, -1]);
  });

  it('answers bounds that follow the document', () => {
    editor.select(['a']);
    const bounds = editor.selectionBounds()!;
    expect(bounds).toEqual({ x: 10, y: 10, w: 20, h: 20 });
    bounds.x = 99;
    expect(editor.selectionBounds()!.x).toBe(10);
    doc.transact('Resize', () => doc.update('a', { anchors: rectPath('', 0, 0, 5, 5).anchors }));
    expect(editor.selectionBounds()).toEqual({ x: 0, y: 0, w: 5, h: 5 });
    expect(editor.selectionFrame()).toEqual({ x: 0, y: 0, w: 5, h: 5, angle: 0 });
  });
});

describe('a document that changes', () => {
  it('sums up a large selection anew where it has changed, and only there', () => {
    const ids = Array.from({ length: 200 }, (_, i) => `many${i}`);
    doc.transact('Draw', () => {
      for (const [i, id] of ids.entries()) doc.insert(rectPath(id, 10 * i, 0, 5, 5), i % 2 ? 'layer' : 'g');
    });
    editor.select(ids);
    const looked: string[] = [];
    const names = () =>
      editor.summarize(
        'names',
        'all',
        nodes => {
          looked.push(...nodes.map(node => node.id));
          return nodes.map(node => node.name).join('');
        },
        parts => parts.join(''),
      );
    names();
    expect(new Set(looked)).toEqual(new Set(ids));
    looked.length = 0;
    doc.transact('Rename', () => doc.update('many150', { name: 'new' }));
    expect([names(), looked.includes('many150'), looked.length < 100]).toEqual(['new', true, true]);
    doc.transact('Move', () => doc.update('many7', { anchors: rectPath('', -50, 0, 5, 5).anchors }));
    expect(editor.selectionBounds()).toEqual({ x: -50, y: 0, w: 2045, h: 5 });
    doc.transact('Delete', () => doc.remove('many199'));
    expect(editor.selectionBounds()!.w).toBe(2035);
  });

  it('takes deleted objects and anchors out of the selection before anyone hears of it', () => {
    editor.selectAnchors('a', [0, 3]);
    editor.select(['b'], { add: true });
    const seen = vi.fn(() => [...editor.selection]);
    editor.on('doc-change', seen);
    doc.transact('Delete', () => {
      doc.remove('b');
      doc.update('a', {
        anchors: doc.get('a')!.type === 'path' ? rectPath('', 0, 0, 1, 1).anchors.slice(0, 3) : [],
      });
    });
    expect(seen).toHaveLastReturnedWith(['a']);
    expect([...editor.selectedAnchors('a')]).toEqual([0]);
    doc.undo();
    expect([...editor.selection]).toEqual(['a', 'b']);
  });

  it('gets a new active layer when the active one is deleted', () => {
    const layer = doc.transact('Add', () => doc.addLayer('Top'));
    editor.activeLayerId = layer.id;
    doc.transact('Delete', () => doc.remove(layer.id));
    expect(editor.activeLayerId).toBe('layer');
  });
});

describe('new artwork', () => {
  it('goes on top of the target layer unless a hook has another place', () => {
    expect(editor.drawTarget()).toEqual({ parentId: 'layer', index: 3 });
    editor.isolation = 'g';
    expect(editor.drawTarget()).toEqual({ parentId: 'g', index: 2 });
    editor.drawTargetHook = (_, target) => ({ ...target, index: 0 });
    doc.transact('Draw', () => editor.insertDrawn(rectPath('new', 0, 0, 1, 1)));
    expect(doc.get('g')!.children).toEqual(['new', 'b', 'c']);
    doc.transact('Hide', () => doc.update('layer', { hidden: true }));
    expect(editor.canDrawInTarget()).toBe(false);
  });

  it('goes into a sublayer of the isolated layer that was chosen, and into no layer beside it', () => {
    doc.transact('Sublayer', () => doc.insert({ ...createLayer('In'), id: 'in' }, 'layer'));
    editor.activeLayerId = 'in';
    editor.isolation = 'layer';
    expect(editor.drawTarget()).toEqual({ parentId: 'in', index: 0 });
    editor.isolation = 'g';
    expect(editor.drawTarget()).toEqual({ parentId: 'g', index: 2 });
  });

  it('never becomes the path that clips an isolated group', () => {
    doc.transact('Clip', () => doc.update('g', { clip: true }));
    editor.isolation = 'g';
    doc.transact('Draw', () => editor.insertDrawn(rectPath('new', 0, 0, 1, 1)));
    expect(doc.get('g')!.children).toEqual(['b', 'new', 'c']);
  });

  it('joins an isolated single object in a group, and leaves it when undone', () => {
    editor.isolation = 'a';
    expect(editor.targetLayer()?.id).toBe('layer');
    doc.transact('Draw', () => editor.insertDrawn(rectPath('new', 0, 0, 1, 1)));
    const group = doc.parentOf('a')!;
    expect([group.type, group.children, editor.isolation]).toEqual(['group', ['a', 'new'], group.id]);
    expect(doc.get('layer')!.children).toEqual([group.id, 'g', 'd']);
    doc.undo();
    expect([editor.isolation, editor.isolationLeaf, doc.parentOf('a')!.id]).toEqual(['a', null, 'layer']);
    doc.redo();
    expect([editor.isolation, editor.isolationLeaf, editor.inIsolation('new')]).toEqual([
      group.id,
      'a',
      true,
    ]);
  });

  it('is on the layer again once the isolated group has become a symbol, which nobody sees', () => {
    editor.isolation = 'g';
    doc.transact('New Symbol', () => newSymbolFromSelection(doc, ['g']));
    expect([editor.isolation, editor.targetLayer()?.id]).toEqual([null, 'layer']);
  });

  it('stands beside a compound path of which a member is isolated, not in it', () => {
    doc = drawing([createCompound([], {}, { id: 'c' }), rectPath('m', 0, 0, 9, 9)]);
    editor = new Editor(doc, new Preferences(null));
    editor.isolation = 'm';
    doc.transact('Draw', () => editor.insertDrawn(rectPath('new', 0, 0, 1, 1)));
    expect(doc.parentOf('new')!.children).toEqual(['c', 'new']);
  });
});

describe('measures', () => {
  it('keep their size on screen', () => {
    editor.view.set({ zoom: 2 });
    expect(hitTolerance(editor)).toBe(2);
    editor.prefs.set('selectionTolerance', 6);
    expect(hitTolerance(editor)).toBe(4);
  });

  it('constrain directions, counted from a base angle that turns counter-clockwise', () => {
    const near = (x: number, y: number, base?: number) => constrainTo45(0, 0, x, y, base);
    expect(near(10, 1)).toEqual({ x: expect.closeTo(10.05, 2), y: 0 });
    expect(near(10, 9).x).toBeCloseTo(near(10, 9).y);
    const turned = near(10, -1, 10);
    expect(Math.atan2(turned.y, turned.x)).toBeCloseTo((-10 * Math.PI) / 180);
  });

  it.each([
    ['in', 72, '1 in'],
    ['mm', 10, '3.53 mm'],
    ['pt', 12.5, '12.5 pt'],
  ])('write lengths in %s', (units, points, text) => {
    doc.nodes.set('root', { ...doc.root, units });
    expect(formatDocLength(editor, points)).toBe(text);
  });

  it('see no change in rounding errors', () => {
    expect(isIdentityTransform([1, 0, 0, 1, 0, 1e-10])).toBe(true);
    expect(isIdentityTransform([1, 0, 0, 1, 0, 1e-3])).toBe(false);
  });
});
