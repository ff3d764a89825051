import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { resizeRectByHandle } from '../../editing/gestures/resize-rect';
import { installArrangeFeatures } from '../install';
import { addArtboard, updateArtboard } from './artboard-list';
import { artboardReference } from './artboard-size';

let hand: Hand;

beforeEach(async () => {
  const doc = drawing(rectPath('on', 20, 20, 40, 40), rectPath('beside', 300, 20, 40, 40));
  doc.transact('Artboards', () => {
    updateArtboard(doc, 0, { w: 100, h: 50 });
    addArtboard(doc, { x: 200, y: 0, w: 50, h: 50 });
  });
  hand = await startHand(doc, installArrangeFeatures);
  hand.app.setTool('artboard');
  // Round displacements, undisturbed by what is near.
  hand.editor.setViewOption('alignmentGuides', false);
  hand.editor.setViewOption('snapToPoint', false);
  artboardReference.index = 4;
});
afterEach(() => hand.close());

const boards = () => hand.editor.doc.artboards.map(({ x, y, w, h }) => [x, y, w, h]);
const x = (id: string) => hand.editor.nodeBounds(id)!.x;
const steps = () => hand.steps().slice(1);

describe('the Artboard tool', () => {
  it('draws artboards, squares with Shift, and nothing for an unsteady click', () => {
    hand.drag(
      [
        [300, 100],
        [340, 160],
      ],
      { shift: true },
    );
    hand.drag([
      [400, 100],
      [404, 100],
    ]);
    hand.drag(
      [
        [500, 200],
        [510, 230],
      ],
      { alt: true },
    );
    expect(boards().slice(2)).toEqual([
      [300, 100, 60, 60],
      [490, 170, 20, 60],
    ]);
    expect([hand.editor.activeArtboard, steps()]).toEqual([3, ['New Artboard', 'New Artboard']]);
  });

  it('moves an artboard with its artwork, or without it where the user wants that', () => {
    hand.click([225, 25]);
    expect([hand.editor.activeArtboard, steps()]).toEqual([1, []]);
    const way = [
      [10, 10],
      [40, 12],
    ] as const;
    hand.drag(way, { shift: true });
    expect([boards()[0], x('on'), x('beside')]).toEqual([[30, 0, 100, 50], 50, 300]);
    hand.app.prefs.set('artboardMoveArtwork', false);
    hand.drag([
      [50, 10],
      [40, 10],
    ]);
    expect([boards()[0], x('on'), steps()]).toEqual([
      [20, 0, 100, 50],
      50,
      ['Move Artboard', 'Move Artboard'],
    ]);
  });

  it('copies with Alt in one step; a drag that is given up leaves nothing behind', () => {
    const { doc } = hand.editor;
    const copy = () => {
      hand.press([10, 10], { alt: true });
      hand.move([10, 100]);
    };
    copy();
    hand.key('Escape');
    expect([boards().length, hand.editor.activeArtboard, hand.app.toolId]).toEqual([2, 0, 'artboard']);
    copy();
    hand.release([10, 110]);
    expect([boards()[0], boards()[2], doc.artboards[2].name]).toEqual([
      [0, 0, 100, 50],
      [0, 90, 100, 50],
      'Artboard 1 copy',
    ]);
    expect(doc.get('layer')!.children!.length).toBe(3);
    doc.undo();
    expect([boards().length, doc.get('layer')!.children!.length, steps()]).toEqual([2, 2, []]);
  });

  it('moves much artwork as a picture and changes it in the end', () => {
    const { doc } = hand.editor;
    doc.transact('Many', () => {
      for (let i = 0; i < 500; i++) doc.insert(rectPath(`m${i}`, i % 90, 10, 5, 5), 'layer');
    });
    hand.press([15, 15]);
    hand.move([115, 15]);
    expect([x('m7'), boards()[0][0], !!hand.editor.dragPreview]).toEqual([7, 100, true]);
    hand.release([115, 15]);
    expect([x('m7'), hand.editor.dragPreview]).toEqual([107, null]);
  });

  it('resizes by a handle and goes by keys', async () => {
    hand.drag([
      [100, 25],
      [150, 30],
    ]);
    for (const key of ['ArrowRight', 'ArrowRight', 'ArrowDown']) hand.key(key);
    expect([boards()[0], x('on'), steps()]).toEqual([
      [2, 1, 150, 50],
      22,
      ['Resize Artboard', 'Move Artboard'],
    ]);
    await hand.app.commands.run('edit.clear');
    hand.key('Delete');
    expect([boards(), hand.editor.activeArtboard]).toEqual([[[200, 0, 50, 50]], 0]);
    hand.key('Escape');
    expect(hand.app.toolId).toBe('selection');
  });

  it('opens the options, which keep the reference point in place', async () => {
    hand.doubleClick([210, 10]);
    await vi.waitFor(() => expect(topDialog()?.textContent).toContain('Artboard 2 of 2'));
    const fields = [...topDialog()!.querySelectorAll<HTMLInputElement | HTMLSelectElement>('input, select')];
    const field = (label: string) => fields.find(each => each.labels?.[0]?.textContent === label)!;
    const change = (label: string, value: string) => {
      field(label).value = value;
      field(label).dispatchEvent(new Event('input', { bubbles: true }));
    };
    change('Width', '1 in');
    topDialog()!.querySelector<HTMLElement>('[aria-label="Top left"]')!.click();
    expect(field('X').value).toBe('189 pt');
    change('Preset', 'icon-512');
    change('Name', '  ');
    field('Show Cross Hairs').click();
    await pressInDialog('OK');
    await vi.waitFor(() => expect(steps()).toEqual(['Artboard Options']));
    expect(hand.editor.doc.artboards[1]).toMatchObject({
      name: 'Artboard 2',
      x: 189,
      y: 0,
      w: 512,
      h: 512,
      showCross: true,
    });
  });
});

describe('the Artboard section', () => {
  const section = () =>
    [...hand.app.dock.el.querySelectorAll<HTMLElement>('.panel-section')].find(
      each => each.firstChild?.textContent === 'Artboard',
    );
  const control = (label: string) => section()!.querySelector<HTMLInputElement>(`[aria-label="${label}"]`)!;
  const type = (label: string, text: string) => {
    control(label).focus();
    control(label).value = text;
    control(label).blur();
  };

  it('shows and edits the active artboard while the tool is in hand', async () => {
    await vi.waitFor(() => expect(control('Name').value).toBe('Artboard 1'));
    type('Name', ' Cover ');
    type('W', '200');
    control('Landscape').click();
    control('Portrait').click();
    expect(boards()[0]).toEqual([25, -75, 50, 200]);
    control('New Artboard').click();
    await vi.waitFor(() => expect(boards()[2]).toEqual([270, -75, 50, 200]));
    expect(steps()).toEqual(['Rename Artboard', 'Resize Artboard', 'Artboard Orientation', 'New Artboard']);
    hand.app.setTool('selection');
    await vi.waitFor(() => expect(section()!.hidden).toBe(true));
  });
});

it('keeps proportions, and turns a rectangle over past its other side', () => {
  const start = { x: 0, y: 0, w: 100, h: 50 };
  const resized = (handle: 'e' | 'w' | 'se', x: number, y: number, options = {}) =>
    Object.values(resizeRectByHandle(start, handle, { x, y }, options));
  expect(resized('e', 200, 7, { shift: true })).toEqual([0, -25, 200, 100]);
  expect(resized('w', 130, 0)).toEqual([100, 0, 30, 50]);
  expect(resized('se', 110, 30, { alt: true })).toEqual([-10, 20, 120, 10]);
  expect(resized('se', 0, 0)).toEqual([0, 0, 1, 1]);
});
