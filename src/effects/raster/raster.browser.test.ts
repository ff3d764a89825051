import { beforeEach, describe, expect, it, vi } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { createGroup, createImage, createLayer } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { GroupNode, ImageNode, Node, PathNode } from '../../core/document/node';
import { reverseAnchors, subpathsBounds } from '../../core/geometry/curves';
import { describeEffect, makeEffect } from '../../core/live/effect-types';
import { rawSubpaths } from '../../core/live/path-effects';
import { drawLayers } from '../../core/render/draw-node';
import { DEFAULT_RASTER_OPTIONS } from '../../engines/filters/raster-options';
import { installPaintPanels } from '../../paint/install';
import type { App } from '../../shell/app/app';
import { installVectorEffects } from '../install';
import { installAppearance } from '../install-appearance';
import { applyDocumentRasterSettings, documentRasterSettings } from './document-raster-settings';
import { rasterizeNodes } from './rasterize-nodes';

let app: App;

beforeEach(async () => {
  app = await openApp(each => {
    installPaintPanels(each);
    installAppearance(each);
    installVectorEffects(each);
  });
  return () => app.destroy();
});

const red = { type: 'solid', color: '#ff0000' } as const;

/** Draws the corner of a document on a transparent background. */
function picture(doc: Document, scale: number, size = 60): (x: number, y: number) => number[] {
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size });
  const context = canvas.getContext('2d')!;
  context.scale(scale, scale);
  drawLayers(context, doc, { scale, strict: true });
  return (x, y) => [...context.getImageData(x, y, 1, 1).data];
}

describe('the Rasterize effect', () => {
  const rasterized = (params: Record<string, unknown>, x = 10.5): Document =>
    drawing(rectPath('a', x, 10, 10, 10, { fill: red, effects: [makeEffect('rasterize', params)!] }));

  it('shows the pixels of its resolution, which belong to the document', () => {
    const seen = picture(rasterized({}), 4, 90);
    // Half a pixel is covered on each side.
    for (const x of [40, 41, 43, 80, 83]) expect(seen(x, 60)[3]).toBeCloseTo(128, -1);
    expect([seen(39, 60)[3], seen(44, 60)[3], seen(84, 60)[3]]).toEqual([0, 255, 0]);
    const hard = picture(rasterized({ useDocument: false, colorModel: 'bitmap' }, 10.4), 4, 90);
    expect([hard(40, 60), hard(80, 60)]).toEqual([
      [0, 0, 0, 255],
      [0, 0, 0, 0],
    ]);
  });

  it('lays white around the artwork, not around its bounds, also where it is cut off', () => {
    const disc = { useDocument: false, background: 'white', padding: 3 };
    const doc = rasterized(disc, 10);
    const white = (seen: ReturnType<typeof picture>, ...at: [number, number][]) =>
      at.map(([x, y]) => seen(x, y).join() === '255,255,255,255');
    expect(white(picture(doc, 1), [7, 7], [22, 22], [6, 10], [10, 23])).toEqual([true, true, false, false]);
    const large = rasterized(disc, 10);
    large.transact('Grow', () =>
      large.update('a', { anchors: rectPath('b', 10, 10, 900, 900).anchors, shape: undefined }),
    );
    expect(white(picture(large, 1), [7, 7], [6, 10], [10, 6])).toEqual([true, false, false]);
  });

  it('follows the document, in fills and strokes as well', () => {
    const own = makeEffect('rasterize', { useDocument: false, resolution: 150 })!;
    const following = makeEffect('rasterize')!;
    const appearance = [{ type: 'fill' as const, base: true, effects: [following] }];
    const doc = drawing(rectPath('a', 0, 0, 9, 9, { effects: [following, own], appearance }));
    doc.transact('Settings', () =>
      applyDocumentRasterSettings(doc, { resolution: 300, colorModel: 'grayscale' }),
    );
    const { effects, appearance: stack } = doc.get('a') as PathNode;
    expect([...effects, stack![0].effects![0]].map(describeEffect)).toEqual([
      'Rasterize (Grayscale, 300 ppi)',
      'Rasterize (150 ppi)',
      'Rasterize (Grayscale, 300 ppi)',
    ]);
    doc.transact('Damage', () => doc.updateRoot({ rasterResolution: 20, rasterOptions: 'x' as never }));
    expect(documentRasterSettings(doc)).toEqual(DEFAULT_RASTER_OPTIONS);
  });

  it('asks only for what it uses', async () => {
    const editor = app.addDocument(drawing(rectPath('a', 0, 0, 9, 9)));
    editor.select(['a']);
    const field = (label: string) =>
      [...topDialog()!.querySelectorAll('label')].find(each => each.textContent === label)!
        .control as HTMLInputElement;
    const choose = (label: string, value: string) => {
      field(label).value = value;
      field(label).dispatchEvent(new Event('change', { bubbles: true }));
    };
    void app.commands.run('effect.rasterSettings');
    await vi.waitUntil(topDialog);
    choose('Resolution', '150');
    await pressInDialog('OK');
    await expect.poll(() => editor.doc.root.rasterResolution).toBe(150);

    void app.commands.run('effect.rasterize');
    await vi.waitUntil(topDialog);
    expect([field('Color Model').disabled, document.activeElement]).toEqual([true, field('Resolution')]);
    choose('Resolution', 'other');
    expect([field('Color Model').disabled, field('Pixels per inch').value]).toEqual([false, '150']);
    choose('Color Model', 'grayscale');
    await pressInDialog('OK');
    const effects = () => (editor.doc.get('a') as PathNode).effects;
    await expect.poll(() => effects().map(describeEffect)).toEqual(['Rasterize (Grayscale, 150 ppi)']);
    expect(effects()[0].useDocument).toBe(false);
  });
});

describe('Rasterize', () => {
  const options = { ...DEFAULT_RASTER_OPTIONS, padding: 5 };
  const edit = (...nodes: Parameters<typeof drawing>) => app.addDocument(drawing(...nodes));

  it('puts a picture of the selection in its place', async () => {
    const multiplied = { fill: red, blendMode: 'multiply', name: 'Sun' } as const;
    const editor = edit(
      rectPath('below', 0, 0, 5, 5),
      rectPath('a', 10, 10, 20, 10, multiplied),
      rectPath('above', 0, 0, 5, 5),
    );
    editor.select(['a']);
    void app.commands.run('object.rasterize');
    await pressInDialog('OK');
    await expect.poll(() => editor.doc.get('a')?.type).toBe('image');
    const { doc } = editor;
    const [below, image, above] = doc.get('layer')!.children!.map(id => doc.get(id) as ImageNode);
    expect([below.id, above.id, [...editor.selection]]).toEqual(['below', 'above', [image.id]]);
    expect(image).toMatchObject({ type: 'image', name: 'Sun', blendMode: 'multiply', width: 20, height: 10 });
    expect(image.transform).toEqual([1, 0, 0, 1, 10, 10]);
    expect(doc.assets.get(image.asset)).toMatchObject({ mime: 'image/png', name: 'Rasterized artwork' });
    expect(doc.undoStack.map(({ label }) => label)).toEqual(['Rasterize']);
  });

  it('makes one picture of what several layers show, each in its own way', async () => {
    const faded = { ...createLayer('Faded', '#ff0000'), opacity: 0.5 };
    const blue = { type: 'solid', color: '#0000ff' } as const;
    const editor = edit(rectPath('a', 0, 0, 9, 9, { fill: red }), [
      faded,
      rectPath('b', 4, 0, 9, 9, { fill: blue }),
    ]);
    const colors = () => [2, 6, 11].map(x => picture(editor.doc, 1)(x, 4).join());
    const before = colors();
    await rasterizeNodes(editor, ['a', 'b'], DEFAULT_RASTER_OPTIONS);
    expect(editor.doc.leaves().map(({ type }) => type)).toEqual(['image']);
    await expect.poll(colors).toEqual(before);
    expect(editor.doc.undoStack).toHaveLength(1);
  });

  it('has text flow around the picture where it did around any of what it shows', async () => {
    const textWrap = { offset: 6, invert: false };
    const wrapOf = async (...nodes: Parameters<typeof drawing>) => {
      const editor = edit(...nodes);
      const ids = editor.doc.get('layer')!.children!;
      const id = await rasterizeNodes(editor, ids, DEFAULT_RASTER_OPTIONS);
      return editor.doc.get(id!)!.textWrap;
    };
    const look = { fill: red, stroke: null };
    const photo = rectPath('photo', 0, 0, 40, 30, { ...look, textWrap });
    const beside = rectPath('beside', 50, 0, 40, 30, look);
    expect(await wrapOf(photo, beside)).toEqual(textWrap);
    expect(await wrapOf([createGroup([], { id: 'g' }), photo])).toEqual(textWrap);
    expect(await wrapOf(beside)).toBeUndefined();
  });

  it('loses nothing that is edited meanwhile, below the selected group either', async () => {
    const editor = edit([createGroup([], { id: 'g' }), rectPath('a', 0, 0, 9, 9, { fill: red })]);
    const { doc } = editor;
    const done = rasterizeNodes(editor, ['g'], options);
    doc.transact('Edit', () => doc.update('a', { opacity: 0.5 }));
    expect(await done).toBeNull();
    expect(doc.get('a')).toMatchObject({ opacity: 0.5 });
  });

  it('keeps the artwork when one of its pictures is broken', async () => {
    const editor = edit([
      createGroup([], { id: 'g' }),
      createImage('photo', 9, 9),
      rectPath('a', 0, 0, 9, 9),
    ]);
    editor.doc.assets.set('photo', { data: 'data:image/png;base64,AAAA' });
    await expect(rasterizeNodes(editor, ['g'], options)).rejects.toThrow('could not be loaded');
    expect(editor.doc.has('g')).toBe(true);
  });

  it('clips the picture to the outline of all that it shows', async () => {
    const turned = rectPath('b', 10, 0, 20, 10, { fill: red });
    const group = [createGroup([], { id: 'g' }), rectPath('a', 0, 0, 20, 10, { fill: red })] as Node[];
    const editor = edit([...group, { ...turned, anchors: reverseAnchors(turned.anchors) }]);
    const { doc } = editor;
    const id = await rasterizeNodes(editor, ['g'], { ...options, clip: true });
    const clipped = doc.get(id!) as GroupNode;
    const [image, outline] = clipped.children.map(child => doc.get(child)!);
    expect([clipped.clip, (image as ImageNode).width]).toEqual([true, 40]);
    expect(outline).toMatchObject({ type: 'path', fill: null, stroke: null });
    expect(subpathsBounds(rawSubpaths(doc, outline))).toEqual({ x: 0, y: 0, w: 30, h: 10 });
  });
});
