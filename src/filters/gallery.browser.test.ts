/*
 * Tests gallery filters in a browser, from the pixels they produce to the dialog that edits them.
 * The first group compares drawings byte by byte, often with a freshly built copy of the same
 * document, to show that moving, undoing and drafts leave no stale picture behind. The second
 * group operates the dialog through its labels and buttons and then checks the stored effects and
 * the number of undo steps. Each test gets its own app with the effects installed.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { mountCanvas } from '../../test/fixtures/canvas';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { containsRect, inflateRect } from '../core/bounds/rects';
import { transformNodes } from '../core/bounds/transform-nodes';
import { createGroup, createText } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import type { Effect, PathNode } from '../core/document/node';
import { CHAR_DEFAULTS } from '../core/document/node-defaults';
import { translateMatrix } from '../core/geometry/matrix';
import { describeEffect, makeEffect } from '../core/live/effect-types';
import { generateLive } from '../core/live/generate-live';
import { artworkDrawable, artworkSettled } from '../core/live/settled-artwork';
import { drawLayers, drawNode } from '../core/render/draw-node';
import { inkBounds } from '../core/render/ink-bounds';
import { pictureHook } from '../core/render/node-pictures';
import { openEffectDialog } from '../effects/effect-commands';
import { installVectorEffects } from '../effects/install';
import { installAppearance } from '../effects/install-appearance';
import { filtersAhead } from '../effects/pixel-effect';
import { inkedBounds } from '../effects/raster/inked-bounds';
import { makeGalleryEntry } from '../engines/filters/gallery/gallery-stack';
import { PIXEL_PROCESSES } from '../engines/filters/processes';
import type { App } from '../shell/app/app';
import { installPixelEffects } from './install';

let app: App;

beforeEach(async () => {
  app = await openApp(each => {
    installAppearance(each);
    installVectorEffects(each);
    installPixelEffects(each);
  });
  // Vitest runs a function returned from beforeEach as cleanup after the test.
  return () => app.destroy();
});

const red = { type: 'solid', color: '#d04020' } as const;

/**
 * The seed is the same by default, so that two objects with the same filter can be compared pixel
 * by pixel.
 */
function filtered(filter: string, values = {}, seed = 5): { effects: Effect[] } {
  return { effects: [makeEffect('gallery', { stack: [makeGalleryEntry(filter, values)], seed })!] };
}

/** The pixels of a part of what a document shows. */
function pixels(doc: Document, x: number, y: number, size = 40, scale = 1): string {
  // The point (x, y) of the document lands on the canvas origin: with x = 5, a shape at 10 starts
  // at pixel 5. The bytes are joined to text, so one comparison covers them all.
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
  const context = canvas.getContext('2d')!;
  context.setTransform(scale, 0, 0, scale, -x * scale, -y * scale);
  drawLayers(context, doc, { scale, strict: true });
  return context.getImageData(0, 0, size, size).data.join();
}

describe('a filtered object', () => {
  it('looks the same wherever it lies, and in every part of a picture', () => {
    const doc = drawing(
      rectPath('a', 10, 10, 60, 30, { fill: red, ...filtered('grain') }),
      rectPath('b', 200, 150, 60, 30, { fill: red, ...filtered('grain') }),
    );
    // Object b lies 190 to the right of a and 140 below it, and so does the second view: 195 - 5
    // and 145 - 5.
    expect(pixels(doc, 5, 5)).toBe(pixels(doc, 195, 145));
    expect(pixels(doc, 5, 5, 30).length).toBeGreaterThan(2000);
    // Without this, the comparison above would also pass if the filter did nothing.
    expect(pixels(doc, 5, 5)).not.toBe(pixels(drawing(rectPath('a', 10, 10, 60, 30, { fill: red })), 5, 5));
    // A small view inside the objects, again 190 and 140 apart, must show the same grain as the
    // whole.
    expect(pixels(doc, 30, 12, 8)).toBe(pixels(doc, 220, 152, 8));
  });

  it('changes with what it is made of, and with nothing else', () => {
    // The nested array puts the rectangle into the group. The filter is on the group, while the
    // change below is made to its child.
    const doc = drawing([
      createGroup([], { id: 'g', ...filtered('stamp') }),
      rectPath('a', 10, 10, 20, 20, { fill: red }),
    ]);
    const before = pixels(doc, 5, 5);
    doc.transact('Paint', () => doc.update('a', { fill: { type: 'solid', color: '#ffffff' } }));
    expect(pixels(doc, 5, 5)).not.toBe(before);
    doc.undo();
    expect(pixels(doc, 5, 5)).toBe(before);
  });

  it('is what it was after an undo, also where its picture was being made meanwhile', async () => {
    // A function, so that the comparison at the end can use a new document that was never edited.
    const group = () =>
      drawing([
        createGroup([], { id: 'g', ...filtered('stamp') }),
        rectPath('a', 0, 0, 600, 600, { fill: red, ...filtered('grain') }),
      ]);
    const doc = group();
    // The work is started here and awaited only after the repaint, so the document changes while
    // pictures are being made from its earlier state.
    const works = filtersAhead(doc, doc.get('g')!).map(work => work({}));
    const white = { type: 'solid', color: '#ffffff' } as const;
    doc.transact('Paint', () => doc.update('a', { fill: white }));
    await Promise.all(works);
    expect(doc.undo()).toBeTruthy();
    // A picture kept from the white state would make this differ.
    expect(pixels(doc, 5, 5)).toBe(pixels(group(), 5, 5));
  });

  it('gets what it holds in all its pixels, also where the canvas has a draft of that', async () => {
    const group = () =>
      drawing([
        createGroup([], { id: 'g', ...filtered('watercolor') }),
        rectPath('a', 0, 0, 620, 620, { fill: red, ...filtered('sponge') }),
      ]);
    const doc = group();
    const context = document.createElement('canvas').getContext('2d')!;
    // Listens before drawing starts, so that the event can't be missed.
    const shown = new Promise(done => pictureHook.on('done', () => done(true)));
    // Draws at a tenth of the size with drafts allowed. The comparison below is at full size and
    // must not be built on such a draft.
    drawNode(context, doc, doc.get('g')!, { scale: 0.1, drafts: 'canvas' });
    await shown;
    expect(pixels(doc, 5, 5)).toBe(pixels(group(), 5, 5));
  });

  it('is worked out before a picture is drawn of live artwork that has moved', async () => {
    const doc = drawing([
      createGroup([], { id: 'g', effects: [makeEffect('twist', { angle: 10 })!] }),
      rectPath('a', 0, 0, 620, 620, { fill: red, ...filtered('sponge') }),
    ]);
    await artworkSettled(doc);
    doc.transact('Move', () => transformNodes(doc, ['g'], translateMatrix(7.3, 4.1)));
    // Makes sure that the case under test occurs: the live artwork counts as moved.
    expect(generateLive(doc, doc.get('g')).moved).toBeTruthy();
    await artworkDrawable(doc, undefined, { asPicture: true });
    // The spy is set after the preparation, so it sees only what drawing itself calls. Drawing
    // must find the filter's result ready.
    const inPage = vi.spyOn(PIXEL_PROCESSES, 'gallery');
    pixels(doc, 5, 5);
    expect(inPage).not.toHaveBeenCalled();
    // PIXEL_PROCESSES is shared, so the spy must not outlive this test.
    inPage.mockRestore();
  });

  it('shows on the canvas what an undo brings back, also before its picture was begun', async () => {
    const ids = Array.from({ length: 12 }, (_, i) => `a${i}`);
    // The 12 squares lie in 4 columns and 3 rows and fill the 400 by 300 canvas. Square 5, for
    // example, is at (100, 100).
    const doc = drawing(
      ...ids.map((id, i) =>
        rectPath(id, 100 * (i % 4), 100 * Math.floor(i / 4), 90, 90, { fill: red, ...filtered('grain') }),
      ),
    );
    const { renderer, unmount } = mountCanvas(doc, 400, 300);
    // Tells for each square whether the pixel at its center is mainly green. The squares are
    // filtered, so channels are compared instead of exact colors.
    const greenness = () =>
      ids.map((_, i) => {
        const [x, y] = [100 * (i % 4), 100 * Math.floor(i / 4)];
        const [r, g, b] = renderer.actx.getImageData(x + 45, y + 45, 1, 1).data;
        return g > r && g > b;
      });
    // All squares change in one transaction, so a single undo brings all of them back.
    const paint = (color: string) => {
      doc.transact('Paint', () => {
        for (const id of ids) doc.update(id, { fill: { type: 'solid', color } });
      });
      renderer.renderNow();
    };
    await artworkDrawable(doc);
    renderer.renderNow();
    // Green is replaced by blue right after one rendering, with no wait for the filtered pictures,
    // and the undo then asks for green again.
    paint('#20a040');
    paint('#2040d0');
    doc.undo();
    // Pictures may arrive later, so this renders again and again until all squares are green.
    await vi.waitFor(() => {
      renderer.renderNow();
      expect(greenness()).toEqual(ids.map(() => true));
    });
    unmount();
  });

  it('has no pixels for the room that bounds leave around letters', () => {
    const char = { ...CHAR_DEFAULTS, fontSize: 80, fill: red };
    const doc = drawing({ ...createText('Sale', 100, 200, { char }), id: 't', ...filtered('grain') });
    const [ink, drawn] = [inkedBounds(doc, doc.get('t')!)!, inkBounds(doc, [doc.get('t')!], 2)!];
    // The two checks enclose the result: the bounds must hold everything that is drawn, but may
    // exceed it by no more than 10 on each side.
    expect(containsRect(ink, drawn)).toBe(true);
    expect(containsRect(inflateRect(drawn, 10), ink)).toBe(true);
  });

  it('stays as it is where a later version has stored a filter that is unknown here', () => {
    // An unknown filter name must leave the object looking exactly as it does without an effect.
    const doc = drawing(rectPath('a', 0, 0, 30, 30, { fill: red, ...filtered('nothing of the kind') }));
    expect(pixels(doc, 0, 0)).toBe(pixels(drawing(rectPath('a', 0, 0, 30, 30, { fill: red })), 0, 0));
  });
});

describe('the Effect Gallery', () => {
  // Finds a field by the exact text of its label, through the label's `control`.
  const labeled = (label: string) =>
    [...topDialog()!.querySelectorAll('label')].find(({ textContent }) => textContent === label)!
      .control as HTMLInputElement;
  // Reads the node anew on each call, so that it shows the state after the latest change.
  const effects = () => (app.editor!.doc.get('a') as PathNode).effects;

  it('stacks filters as one step, and starts with what was used last', async () => {
    const editor = app.addDocument(drawing(rectPath('a', 0, 0, 40, 30, { fill: red })));
    editor.select(['a']);
    // Not awaited, because the command waits for the dialog, which this test has yet to operate.
    void app.commands.run('effect.px.crystallize');
    await vi.waitUntil(topDialog);
    expect(document.activeElement).toBe(labeled('Cell Size'));
    labeled('Cell Size').value = '7 pt';
    // Setting a value from a script fires no event, so the dialog has to be told.
    labeled('Cell Size').dispatchEvent(new Event('input', { bubbles: true }));
    // Adds a copy of the selected filter. The change of `Filter` below then applies to the copy,
    // and the first layer stays as it is.
    topDialog()!.querySelector<HTMLElement>('[aria-label^="New filter layer"]')!.click();
    labeled('Filter').value = 'chrome';
    labeled('Filter').dispatchEvent(new Event('change', { bubbles: true }));
    await pressInDialog('OK');
    // Also waits for the undo step, as the dialog may be gone before the effect is stored.
    await vi.waitUntil(() => !topDialog() && app.editor!.doc.undoStack.length);
    // The second layer has the values of its new filter, without the `size` it was copied with.
    expect(effects()[0].stack).toEqual([
      { filter: 'crystallize', size: 7 },
      { filter: 'chrome', detail: 4, smoothness: 7 },
    ]);
    expect([describeEffect(effects()[0]), editor.doc.undoStack.length]).toEqual(['Effect Gallery', 1]);
    expect(app.prefs.get('pxfxLast')).toMatchObject({ crystallize: { size: 7 } });

    // Kept for the check at the end: editing an effect must not give it a new seed.
    const { seed } = effects()[0];
    void openEffectDialog(app, 'gallery', { edit: { id: 'a', index: 0 } });
    await vi.waitUntil(topDialog);
    topDialog()!.querySelector<HTMLElement>('[aria-label="Hide Crystallize"]')!.click();
    await pressInDialog('OK');
    await vi.waitUntil(() => !topDialog() && editor.doc.undoStack.length === 2);
    // With one of the two filters hidden, the effect is named after the one that is still visible.
    expect(effects().map(effect => [describeEffect(effect), effect.seed])).toEqual([['Chrome', seed]]);
  });

  it('leaves an effect as it was when its last filter is taken away', async () => {
    const editor = app.addDocument(drawing(rectPath('a', 0, 0, 40, 30, { fill: red, ...filtered('stamp') })));
    editor.select(['a']);
    void app.commands.run('effect.gallery');
    await vi.waitUntil(topDialog);
    topDialog()!.querySelector<HTMLElement>('[aria-label="Delete filter layer"]')!.click();
    expect(topDialog()!.textContent).toContain('Empty: OK removes nothing and adds nothing.');
    await pressInDialog('OK');
    await vi.waitUntil(() => !topDialog());
    // The old effect is still there, and no undo step was made.
    expect([effects().map(describeEffect), editor.doc.undoStack.length]).toEqual([['Stamp'], 0]);
  });

  it('opens once when another effect is asked for while it loads', async () => {
    const editor = app.addDocument(drawing(rectPath('a', 0, 0, 40, 30, { fill: red })));
    editor.select(['a']);
    // Not awaited, so that the next two commands are run while this one is still loading.
    const first = app.commands.perform('effect.px.stamp');
    const second = ['effect.gallery', 'effect.svgFilter.apply'].map(id => app.commands.perform(id));
    // The later requests are refused with false instead of waiting for their turn.
    expect(await Promise.all(second)).toEqual([false, false]);
    expect(document.querySelectorAll('dialog[open]').length).toBe(1);
    await pressInDialog('OK');
    expect(await first).toBe(true);
    expect([effects().map(describeEffect), editor.doc.undoStack.length]).toEqual([['Stamp'], 1]);
  });
});
