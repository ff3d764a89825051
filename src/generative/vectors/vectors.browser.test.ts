/*
 * Tests generated vector art in a browser, from choosing its place in the drawing to the messages
 * of the panel. The first group calls the placing functions directly with a fixed trace. The
 * second runs the panel against a scripted service whose pictures are really traced. Each test
 * starts from a fresh drawing with the layer order a, clip, blend, which the expected lists of
 * names rely on.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { type Hand, startHand } from '../../../test/fixtures/hand';
import { drawnPicture, platformWith, scriptedService } from '../../../test/fixtures/scripted-service';
import { createGroup } from '../../core/document/create-node';
import type { Node } from '../../core/document/node';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { installGenerative } from '../install';
import type { GeneratePanel } from '../panel/generate-panel';
import { generationTarget } from './generation-target';
import { fillShapeWithArt, placeGeneratedArt, swapGeneratedArt } from './place-art';

/**
 * Twice as wide as high, so that fitting it into the square object leaves a gap whose size the
 * tests can check.
 */
const RESULT: TraceResult = {
  w: 100,
  h: 50,
  stats: { paths: 1, anchors: 4, colors: 1 },
  shapes: [{ f: '#ff0000', d: 'M0 0L100 0L100 50L0 50Z' }],
};

let hand: Hand;
let red: string;
beforeEach(async () => {
  // A red square with an empty margin of 40 on each side.
  red = await drawnPicture(200, 200, context => {
    context.fillStyle = '#d02020';
    context.fillRect(40, 40, 120, 120);
  });
  const group = (id: string, more: object) => ({ ...createGroup(), id, ...more }) as Node;
  // In a nested list the first node is the group and the rest are its children, bottom to top. So
  // mask is the topmost child of clip and does the clipping.
  const doc = drawing(
    rectPath('a', 20, 20, 100, 100),
    [group('clip', { clip: true }), rectPath('seen', 200, 20, 50, 50), rectPath('mask', 200, 20, 50, 50)],
    [group('blend', { live: { kind: 'toString' } }), rectPath('in', 300, 20, 50, 50)],
  );
  hand = await startHand(doc, installGenerative);
  hand.app.user = { username: 'ada' };
});
afterEach(() => hand.close());

/**
 * Sets up the service before the panel generates anything. A list gives one answer for each
 * picture asked for, and an Error in it makes that picture fail. A function can return a promise
 * that stays open.
 */
async function panelWith(picture: unknown[] | (() => unknown)): Promise<GeneratePanel> {
  const service = scriptedService({ picture });
  hand.app.cirrane = platformWith(service);
  const panel = (await hand.app.dock.panels.get('generate')!.loaded()) as GeneratePanel;
  panel.use({ mode: 'vectors', prompt: 'a red square' });
  return panel;
}

const status = () => hand.app.dock.panels.get('generate')!.el.querySelector('.generate-status')!.textContent;
/**
 * Falls back to the id for nodes without a name, so the lists can mix new art with the objects of
 * the drawing.
 */
const names = (id: string) =>
  hand.editor.doc.get(id)!.children!.map(child => hand.editor.doc.get(child)!.name || child);

describe('new art', () => {
  it('never takes over the clipping, and becomes no part of a blend', () => {
    const { editor } = hand;
    const place = (id: string) => {
      editor.select([id]);
      const { parentId, index } = generationTarget(editor);
      return [parentId, index];
    };
    // Art for a goes right above it, at index 1. Art for mask takes index 1 inside clip, which
    // pushes mask up and keeps it on top as the clipping path. Art for in leaves the blend and
    // goes above it in the layer, at index 3.
    expect([place('a'), place('mask'), place('in')]).toEqual([
      ['layer', 1],
      ['clip', 1],
      ['layer', 3],
    ]);
  });

  it('is swapped where people have moved it, and keeps how it looks', () => {
    const { editor } = hand;
    const { doc } = editor;
    editor.select(['a']);
    const placed = placeGeneratedArt(editor, RESULT, generationTarget(editor), { prompt: 'a box' });
    doc.transact('Edit', () => {
      doc.update(placed.id, { opacity: 0.5, name: 'Mine' });
      // Moves the path inside the group, not the group itself, so the swap has to find the new
      // place from the artwork. The handles ix and ox hold absolute positions and must move along
      // with x, or the edges would bend.
      const [path] = doc.get(placed.id)!.children!;
      const anchors = (doc.get(path) as { anchors: { x: number; ix: number; ox: number }[] }).anchors;
      doc.update(path, {
        anchors: anchors.map(each => ({
          ...each,
          x: each.x + 100,
          ix: each.ix + 100,
          ox: each.ox + 100,
        })) as never,
      });
    });
    const next = swapGeneratedArt(editor, placed, RESULT);
    const id = next.kind === 'art' ? next.id : '';
    expect(doc.get(id)).toMatchObject({ name: 'Mine', opacity: 0.5 });
    // The object a spans 20 to 120 both ways. Art of 100 by 50 fits at scale 1 and is centered at
    // y = 20 + (100 - 50) / 2 = 45. Its x of 20 became 120 with the move.
    expect(editor.nodeBounds(id)).toMatchObject({ x: 120, y: 45, w: 100, h: 50 });
    doc.transact('Delete', () => doc.remove(id));
    expect(() => swapGeneratedArt(editor, next, RESULT)).toThrow('no longer in the document');
  });

  it('fills shapes, also one that clips something already', () => {
    const { editor } = hand;
    fillShapeWithArt(editor, 'a', RESULT, { prompt: 'leaves' });
    // The filled shape takes the place of a in the layer instead of being added above it.
    expect(names('layer')).toEqual(['Shape Fill: Leaves', 'clip', 'blend']);
    fillShapeWithArt(editor, 'mask', RESULT, { prompt: 'leaves' });
    // The art goes below mask, which has to stay the topmost child to go on clipping the group.
    expect(names('clip')).toEqual(['seen', 'Shape Fill: Leaves', 'mask']);
  });
});

describe('the panel', () => {
  it('places the first variation and swaps others in, each as one step', async () => {
    // The failure in the middle takes no place among the variations, so index 1 is the second
    // picture that arrived.
    const panel = await panelWith([red, new Error('busy'), red]);
    await panel.generate();
    await vi.waitFor(() => expect(status()).toContain('2 variations.'));
    expect(status()).toContain('1 could not be generated.');
    const { doc } = hand.editor;
    expect(names('layer').at(-1)).toBe('Generated: A red square');
    panel.choose(1);
    // Still four objects: the second variation replaced the first.
    expect([names('layer').length, panel.active]).toEqual([4, 1]);
    // One undo takes back the swap, the other the placement.
    doc.undo();
    doc.undo();
    expect(names('layer')).toEqual(['a', 'clip', 'blend']);
    expect(hand.app.generativeHistory!.entries[0]).toMatchObject({ kind: 'vectors', prompt: 'a red square' });
  });

  it('waits until a drag has ended, which keeps its selection and its own step', async () => {
    const panel = await panelWith([red]);
    const { doc } = hand.editor;
    hand.editor.select(['a']);
    // An open transaction stands for a drag that is still going on.
    const drag = doc.begin('Move');
    await panel.generate();
    // Leaves time for the art to turn up too early, which the next check would catch.
    await new Promise(resolve => setTimeout(resolve, 50));
    expect([panel.active, status()]).toEqual([-1, '']);
    drag.cancel();
    await vi.waitFor(() => expect(panel.active).toBe(0));
    expect(names('layer')).toEqual(['a', 'Generated: A red square', 'clip', 'blend']);
  });

  it('has scenes cover their artboard', async () => {
    const { editor } = hand;
    const scene = await drawnPicture(300, 200, context => {
      context.fillStyle = '#3070c0';
      context.fillRect(0, 0, 300, 200);
    });
    const panel = await panelWith([scene]);
    panel.use({ settings: { count: 1, contentType: 'scene' } });
    await panel.generate();
    await vi.waitFor(() => expect(panel.active).toBe(0));
    const { w, h } = editor.artboard()!;
    const bounds = editor.nodeBounds([...editor.selection][0])!;
    expect(bounds.w).toBeCloseTo(w, 0);
    expect(bounds.h).toBeCloseTo(h, 0);
    // The checks above allow a difference of up to half a unit either way. This one rules out a
    // visible gap at the edges, with 0.01 left for rounding.
    expect([bounds.w >= w - 0.01, bounds.h >= h - 0.01]).toEqual([true, true]);
  });

  it('keeps the chosen content when the prompt of a pattern is used again', async () => {
    const panel = await panelWith([red]);
    panel.use({ mode: 'pattern', settings: { count: 1, contentType: 'icon' } });
    await panel.generate();
    // Settings from the history must bring back icon and not a content type that the pattern mode
    // put in its place.
    panel.use({ mode: 'pattern', settings: hand.app.generativeHistory!.entries[0].settings });
    expect(panel.settings.contentType).toBe('icon');
  });

  it('says what went wrong and leaves the drawing as it was', async () => {
    const refused = Object.assign(new Error('no'), { code: 'moderation_flagged' });
    // Four ways to fail: the service refuses, the answer is no picture, the picture is blank, or
    // the answer holds no picture at all.
    const cases: [unknown, string][] = [
      [refused, 'declined by the content filter'],
      ['data:text/html,<script>alert(1)</script>', 'not a picture'],
      [await drawnPicture(50, 50, () => {}), 'nothing to trace'],
      [{}, 'No picture came back'],
    ];
    for (const [answer, sentence] of cases) {
      const panel = await panelWith([answer]);
      await panel.generate();
      expect(status()).toContain(sentence);
    }
    // This answer never arrives, so generating can end only through the Cancel button.
    const panel = await panelWith(() => new Promise(() => {}));
    const waiting = panel.generate();
    const progress = panel.el.querySelector<HTMLElement>('.generative-progress')!;
    await vi.waitFor(() => expect(progress.hidden).toBe(false));
    progress.querySelector('button')!.click();
    await waiting;
    expect([status(), names('layer')]).toEqual(['Cancelled.', ['a', 'clip', 'blend']]);
    // Neither the failures nor the cancelled run may leave an undo step behind.
    expect(hand.editor.doc.canUndo).toBe(false);
  });
});
