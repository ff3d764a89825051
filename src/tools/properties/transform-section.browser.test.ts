import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import type { PathNode } from '../../core/document/node';
import { Preferences } from '../../core/document/preferences';
import { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { transformSection, transformSectionState } from './transform-section';

let editor: Editor;
let section: ReturnType<typeof transformSection>;

function show(w: number, h: number, more: Partial<PathNode> = {}): void {
  editor = new Editor(drawing(rectPath('a', 10, 20, w, h, more)), new Preferences(null));
  editor.select(['a']);
  section = transformSection({ editor } as unknown as App);
  document.body.replaceChildren(section.el);
}
const input = (label: string) => section.el.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`)!;
const shown = () => ['X', 'Y', 'W', 'H', 'Rotate'].map(label => input(label).value);
async function enter(label: string, text: string): Promise<void> {
  await userEvent.fill(input(label), text);
  await userEvent.keyboard('{Enter}');
  input(label).blur();
  section.refresh();
}
const bounds = () => editor.selectionBounds(false)!;

beforeEach(() => Object.assign(transformSectionState, { ref: 0, link: false }));
afterEach(() => document.body.replaceChildren());

describe('a rectangle', () => {
  beforeEach(() => show(100, 50));

  test('is measured at the reference point', () => {
    expect(shown()).toEqual(['10 pt', '20 pt', '100 pt', '50 pt', '0°']);
    section.el.querySelector<HTMLElement>('[aria-label="Bottom right"]')!.click();
    expect(shown().slice(0, 2)).toEqual(['110 pt', '70 pt']);
  });

  test('moves in one step', async () => {
    await enter('X', '30');
    expect([bounds().x, editor.doc.undoLabel]).toEqual([30, 'Move']);
  });

  test('scales both ways when its sides are linked', async () => {
    section.el.querySelector<HTMLElement>('[aria-label^="Constrain"]')!.click();
    await enter('W', '200');
    expect(bounds()).toMatchObject({ x: 10, y: 20, w: 200, h: 100 });
  });

  test('keeps its size when 0 is typed, and the field says so', async () => {
    await enter('W', '0');
    expect([editor.doc.canUndo, input('W').value]).toEqual([false, '100 pt']);
  });

  test('turns counter-clockwise, and then scales along its own axes', async () => {
    await enter('Rotate', '30');
    expect(shown()[4]).toBe('30°');
    await enter('Rotate', '30');
    editor.doc.undo();
    expect(editor.doc.canUndo).toBe(false);
    editor.doc.redo();
    await enter('W', '200');
    expect(editor.selectionFrame()!.w).toBeCloseTo(200, 6);
    expect(editor.selectionFrame()!.h).toBeCloseTo(50, 6);
  });

  test('is held by its own corner, which stays in place while it turns', async () => {
    await enter('Rotate', '30');
    expect(shown().slice(0, 2)).toEqual(['10 pt', '20 pt']);
    await enter('X', '0');
    const { anchors } = editor.doc.get('a') as PathNode;
    expect([anchors[0].x, anchors[0].y]).toEqual([expect.closeTo(0, 6), expect.closeTo(20, 6)]);
  });
});

test.each([0, 1e-14])('a line without width keeps it (%d)', async width => {
  show(width, 50);
  transformSectionState.link = true;
  await enter('H', '100');
  await enter('W', '70');
  expect(bounds()).toMatchObject({ w: expect.closeTo(0, 9), h: 100 });
});

test('without a selection everything is empty and out of use', () => {
  show(10, 10);
  editor.clearSelection();
  section.refresh();
  expect([shown().join(''), input('X').disabled]).toEqual(['', true]);
});
