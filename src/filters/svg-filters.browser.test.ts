import { beforeEach, describe, expect, it, vi } from 'vitest';
import { mountCanvas } from '../../test/fixtures/canvas';
import { drawing, rectPath } from '../../test/fixtures/drawing';
import { openApp, pressInDialog, topDialog } from '../../test/fixtures/open-app';
import { isCanceled } from '../base/long-work';
import { rotatedFrameBounds } from '../core/bounds/frame-bounds';
import { geometricBounds, visualBounds } from '../core/bounds/node-bounds';
import { transformIntoVirtual } from '../core/bounds/virtual-copies';
import { createGroup } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import { childRecords } from '../core/document/document-view';
import type { Effect, Node, PathNode } from '../core/document/node';
import { describeEffect, makeEffect } from '../core/live/effect-types';
import { registerLiveKind } from '../core/live/live-kinds';
import { artworkDrawable, artworkSettled } from '../core/live/settled-artwork';
import { drawLayers } from '../core/render/draw-node';
import type { DrawOptions } from '../core/render/draw-options';
import { installVectorEffects } from '../effects/install';
import { installAppearance } from '../effects/install-appearance';
import { makeGalleryEntry } from '../engines/filters/gallery/gallery-stack';
import { PIXEL_PROCESSES } from '../engines/filters/processes';
import { BUILTIN_SVG_FILTERS } from '../engines/filters/svg/builtin-filters';
import { svgToDocument } from '../io/svg/reader/open-svg';
import { svgDocument } from '../io/svg/writer/svg-document';
import { threeDKind } from '../live/threed/threed-kind';
import type { App } from '../shell/app/app';
import { importSvgFiltersFromText } from './dialogs/svg-filter-dialog';
import { documentSvgFilters } from './document-svg-filters';
import { installPixelEffects } from './install';

let app: App;

beforeEach(async () => {
  app = await openApp(each => {
    installAppearance(each);
    installVectorEffects(each);
    installPixelEffects(each);
  });
  return () => app.destroy();
});

const red = { type: 'solid', color: '#d04020' } as const;
const markupOf = (name: string) => BUILTIN_SVG_FILTERS.find(entry => entry.name === name)!.markup;

function box(markup: string, more: object = {}, x = 20): Document {
  const effects = [makeEffect('svgFilter', { markup, ...more })!];
  return drawing(rectPath('a', x, 20, 40, 30, { fill: red, effects }));
}

function pixelsOf(
  doc: Document,
  options: DrawOptions = { strict: true },
): (x: number, y: number) => number[] {
  const canvas = Object.assign(document.createElement('canvas'), { width: 200, height: 100 });
  const context = canvas.getContext('2d')!;
  drawLayers(context, doc, options);
  return (x, y) => [...context.getImageData(x, y, 1, 1).data];
}

function pixelAt(doc: Document, x: number, y: number): number[] {
  return pixelsOf(doc)(x, y);
}

describe('an SVG filter', () => {
  it('colors, moves and widens objects', () => {
    expect(pixelAt(box(markupOf('Invert Colors')), 40, 35)).toEqual([47, 191, 223, 255]);
    expect(pixelAt(box(markupOf('Thicken')), 19, 35)[3]).toBeGreaterThan(200);
    expect(pixelAt(box(markupOf('Inner Shadow')), 40, 20)[0]).toBeLessThan(190);
    expect(pixelAt(box('<filter><feOffset dx="3"/></filter>'), 61, 35)).toEqual([208, 64, 32, 255]);
    // The region ends a tenth of the width beside the object.
    expect(pixelAt(box('<filter><feOffset dx="30"/></filter>'), 66, 35)[3]).toBe(0);
    expect(pixelAt(box('not a filter'), 40, 35)).toEqual([208, 64, 32, 255]);
  });

  it('finds edges with decimals as with whole numbers', () => {
    const edges = '<filter><feConvolveMatrix kernelMatrix=".1 .1 .1 .1 .1 .1 .1 .1 -.8"/></filter>';
    expect(pixelAt(box(edges), 40, 35)[3]).toBe(0);
  });

  it('goes with its object, whatever place its numbers name', () => {
    const markup = `<filter filterUnits="userSpaceOnUse" x="10" y="10" width="60" height="50">
      <feFlood x="20" y="20" width="20" height="30" flood-color="navy"/></filter>`;
    const place = { box: { x: 20, y: 20, w: 40, h: 30 } };
    for (const x of [20, 120]) {
      const doc = box(markup, place, x);
      expect([pixelAt(doc, x + 10, 35), pixelAt(doc, x + 30, 35)[3]]).toEqual([[0, 0, 128, 255], 0]);
    }
  });
});

it('works on the solid that a 3D effect makes of a live group, wherever that puts its children', async () => {
  registerLiveKind('threeD', threeDKind);
  registerLiveKind('aside', {
    generate(doc, node) {
      const extra = new Map<string, Node>();
      const aside = childRecords(doc, node).map(child =>
        transformIntoVirtual(doc, child, [1, 0, 0, 1, 100, 0], extra),
      );
      for (const item of aside) extra.set(item.id, item);
      return { items: aside, extra };
    },
  });
  const filter = makeEffect('svgFilter', { markup: markupOf('Soft Shadow') })!;
  const solid = makeEffect('threeD', { kind: 'extrude', rotX: 0, rotY: 60, depth: 100, color: '#00ff00' })!;
  const drawn = async (effects: Effect[]) => {
    const group = createGroup([], { id: 'g', effects, live: { kind: 'aside' } });
    const doc = drawing([group, rectPath('a', 20, 20, 40, 30, { fill: red })]);
    await artworkSettled(doc);
    expect(geometricBounds(doc, doc.get('g'))).toEqual({ x: 120, y: 20, w: 40, h: 30 });
    expect(rotatedFrameBounds(doc, doc.get('g'), 90)?.w).toBeCloseTo(30);
    const at = pixelsOf(doc);
    return [30, 100, 125, 140, 155].map(x => at(x, 35));
  };
  const plain = await drawn([solid]);
  expect(plain[3][1]).toBeGreaterThan(plain[3][0]);
  // Nothing of it is cut off, however far it reaches beyond the flat artwork.
  expect(plain[1][3]).toBe(255);
  expect((await drawn([filter, solid])).slice(1)).toEqual(plain.slice(1));
  expect(await drawn([filter, solid])).toEqual(await drawn([solid, filter]));
});

/** Steps that nobody could wait for at full size, and images that no memory could hold. */
const endless = (count: number) => {
  const names = Array.from({ length: count }, (_, i) => `n${i}`);
  return `<filter>${names.map(name => `<feTurbulence baseFrequency="0.1" numOctaves="10" result="${name}"/>`).join('')}
    <feMerge>${names.map(name => `<feMergeNode in="${name}"/>`).join('')}</feMerge></filter>`;
};

describe('filters on each other', () => {
  it.each(['on one object', 'of a group and what it holds'])('%s all show, first roughly', async where => {
    const [first, second] = [markupOf('Invert Colors'), '<filter><feOffset dx="1"/></filter>'].map(
      markup => makeEffect('svgFilter', { markup })!,
    );
    const doc =
      where === 'on one object'
        ? drawing(rectPath('a', 20, 20, 700, 700, { fill: red, effects: [first, second] }))
        : drawing([
            createGroup([], { id: 'g', effects: [second] }),
            rectPath('a', 20, 20, 700, 700, { fill: red, effects: [first] }),
          ]);
    const inverted = [47, 191, 223, 255];
    const shown = () => pixelsOf(doc, { drafts: 'test', scale: 1 });
    // Images become whole only while nothing is drawn.
    const resting = { interval: 300 };
    await expect.poll(() => shown()(100, 50), resting).toEqual(inverted);
    const exported = pixelsOf(doc);
    const edge = [19, 20, 21, 22, 100];
    await expect.poll(() => edge.map(x => shown()(x, 50)), resting).toEqual(edge.map(x => exported(x, 50)));
    expect(exported(100, 50)).toEqual(inverted);
  });
});

describe('a filter that takes long', () => {
  const large = (side = 700) =>
    drawing(
      rectPath('a', 20, 20, side, side, {
        fill: red,
        effects: [makeEffect('svgFilter', { markup: markupOf('Invert Colors') })!],
      }),
    );

  it('is worked out before a file is drawn, unless somebody cancels', async () => {
    const inPage = vi.spyOn(PIXEL_PROCESSES, 'svgFilter');
    const doc = large(710);
    const cancelling = new AbortController();
    const canceled = artworkDrawable(doc, ['a'], { signal: cancelling.signal });
    cancelling.abort();
    await expect(canceled).rejects.toSatisfy(isCanceled);
    await artworkDrawable(doc, ['a'], { areas: [{ x: 900, y: 0, w: 9, h: 9 }] });
    pixelsOf(doc);
    expect(inPage).toHaveBeenCalledTimes(1);
    const other = large(690);
    await artworkDrawable(other, ['a']);
    pixelsOf(other);
    expect(inPage).toHaveBeenCalledTimes(1);
    inPage.mockRestore();
  });

  it('holds up no frame of the canvas', async () => {
    const doc = large();
    const inverted = [47, 191, 223, 255];
    const shown = () => pixelsOf(doc, { drafts: 'canvas', scale: 1 })(100, 50);
    shown();
    await expect.poll(shown).toEqual(inverted);
  });

  it('shows on the canvas, also if a file needed it first', async () => {
    const doc = box('<filter><feFlood flood-color="navy"/></filter>');
    const { renderer, unmount } = mountCanvas(doc, 200, 100);
    renderer.renderNow();
    const exported = pixelAt(doc, 30, 30);
    await expect.poll(() => [...renderer.actx.getImageData(30, 30, 1, 1).data]).toEqual(exported);
    unmount();
  });
});

describe('a filter from anybody', () => {
  it('holds up no frame though it would take for ever', () => {
    const doc = box(endless(3000));
    const start = performance.now();
    drawLayers(document.createElement('canvas').getContext('2d')!, doc, { drafts: 'test' });
    expect(performance.now() - start).toBeLessThan(5000);
  });

  it('ends somewhere, though it fills all that there is', () => {
    const doc = box('<filter data-region="fit" xmlns:x="urn:x"><feFlood flood-color="navy"/></filter>');
    expect(visualBounds(doc, doc.get('a'))).toEqual({ x: 16, y: 16, w: 48, h: 38 });
    expect(pixelAt(doc, 18, 35)).toEqual([0, 0, 128, 255]);
  });
});

/** What a browser shows of SVG text. */
async function shownByBrowser(text: string): Promise<(x: number, y: number) => number[]> {
  const image = Object.assign(new Image(), { src: `data:image/svg+xml,${encodeURIComponent(text)}` });
  await image.decode();
  const context = document.createElement('canvas').getContext('2d')!;
  context.drawImage(image, 0, 0);
  return (x, y) => [...context.getImageData(x, y, 1, 1).data];
}

describe('SVG files', () => {
  it('blend a multiplied object and its shadow one by one, as the canvas does', async () => {
    const shadow = makeEffect('dropShadow', { x: 20, y: 0, blur: 0, color: '#808080', opacity: 100 })!;
    const doc = box('<filter><feOffset dx="0"/></filter>');
    const { effects } = doc.get('a') as PathNode;
    doc.transact('Multiply', () => doc.update('a', { blendMode: 'multiply', effects: [...effects, shadow] }));
    const text = svgDocument(doc, { rect: { x: 0, y: 0, w: 200, h: 100 } });
    expect(text.match(/mix-blend-mode:multiply/g)).toHaveLength(2);
    expect((await shownByBrowser(text))(30, 35)).toEqual([208, 64, 32, 255]);
  });

  it.each([
    { mode: 'multiply' },
    { mode: 'screen', opacity: 0.5 },
    { mode: 'normal', blendMode: 'multiply' },
  ])(
    'blend the shadow of an object that becomes a picture, as the canvas does: %o',
    async ({ mode, ...look }) => {
      const stack = [makeGalleryEntry('smartBlur', {})];
      const shadow = { x: 45, y: 0, blur: 0, color: '#30a0c0', opacity: 100, mode };
      const effects = [makeEffect('gallery', { stack })!, makeEffect('dropShadow', shadow)!];
      const doc = drawing(
        rectPath('ground', 0, 0, 200, 100, { fill: { type: 'solid', color: '#e0c040' } }),
        rectPath('a', 20, 20, 40, 40, { fill: red, effects, ...look } as Partial<PathNode>),
      );
      const text = svgDocument(doc, { rect: { x: 0, y: 0, w: 200, h: 100 } });
      expect(text).toContain('<image');
      const [seen, wanted] = [await shownByBrowser(text), pixelsOf(doc)];
      for (const x of [10, 40, 85, 150])
        for (const [i, value] of seen(x, 40).entries())
          expect(Math.abs(value - wanted(x, 40)[i]), `${x}: ${seen(x, 40)} ${wanted(x, 40)}`).toBeLessThan(4);
    },
  );

  it('show a filter in its place on every artboard', async () => {
    const markup = '<filter><feTurbulence/><feFlood flood-color="navy"/></filter>';
    const text = svgDocument(box(markup, { scale: 2 }, 120), { rect: { x: 100, y: 10, w: 80, h: 60 } });
    const seen = await shownByBrowser(text);
    expect([14, 18, 62, 66].map(x => seen(x, 25)[3])).toEqual([0, 255, 255, 0]);
  });

  it('change colors as in a browser, and keep sharp shadows of blurred objects', async () => {
    const channels = (names: string, attributes: string) =>
      `<feComponentTransfer>${[...names].map(name => `<feFunc${name} type="linear" ${attributes}/>`).join('')}
        </feComponentTransfer>`;
    const filters = [
      '<feFlood flood-color="navy"/><feOffset dx="50"/><feComposite in2="SourceAlpha" operator="in"/>',
      channels('RGB', 'slope="1.4"'),
      channels('RGB', 'slope=".5"'),
      channels('RGB', 'slope=".5" intercept=".25"'),
      channels('R', 'slope=".5"'),
      channels('A', 'slope=".5"'),
      `<feGaussianBlur stdDeviation="5" result="b"/><feOffset in="SourceAlpha" dx="50" result="s"/>
        <feMerge><feMergeNode in="s"/><feMergeNode in="b"/></feMerge>`,
      '<feGaussianBlur stdDeviation="5"/><feColorMatrix values="1 0 0 0 0 0 1 0 0 0 0 0 1 0 0 0 0 0 19 -9"/>',
      '<feFlood flood-color="navy" x="60" y="20" width="20" height="20"/><feOffset dx="10"/><feTile/>',
      '<feDiffuseLighting color="teal" lighting-color="currentColor"><feDistantLight elevation="60"/></feDiffuseLighting>',
    ];
    for (const filter of filters) {
      const text = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"><filter id="f" x="-1" width="3"
        color-interpolation-filters="sRGB">${filter}</filter>
        <rect x="60" y="20" width="40" height="60" fill="#a06040" filter="url(#f)"/></svg>`;
      const [drawn, wanted] = [pixelsOf(await svgToDocument(text)), await shownByBrowser(text)];
      for (const x of [80, 112, 148])
        for (const [i, value] of drawn(x, 50).entries())
          expect(Math.abs(value - wanted(x, 50)[i]), `${filter} at ${x}`).toBeLessThan(6);
    }
  });

  it('reach as far as the drawing if their region has no size', async () => {
    for (const [step, type] of [
      ['<feDropShadow/>', 'dropShadow'],
      ['<feMorphology radius="1"/>', 'svgFilter'],
    ]) {
      const doc = await svgToDocument(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100">
        <filter id="f" filterUnits="userSpaceOnUse" x="-5" y="-5">${step}</filter>
        <rect x="150" width="20" height="20" filter="url(#f)"/></svg>`);
      expect(doc.children(doc.layers[0].id)).toMatchObject([{ effects: [{ type }] }]);
      expect(pixelsOf(doc)(160, 10)[3]).toBe(255);
    }
  });

  it('are drawn as in a browser when they are turned or mirrored, and written so again', async () => {
    for (const transform of ['rotate(30 60 40)', 'matrix(-1 0 0 1 120 0)', 'matrix(1 .3 -.5 .85 35 -10)']) {
      const text = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"><filter id="f" x="-.5" y="-.5"
        width="2" height="2"><feOffset dx="12" dy="4" result="o"/><feFlood flood-color="navy"/><feComposite in2="o"
        operator="in"/><feMerge><feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge><feMorphology radius="1 3"/>
        </filter><rect x="40" y="30" width="40" height="20" fill="#d04020" filter="url(#f)" transform="${transform}"/></svg>`;
      const doc = await svgToDocument(text);
      const written = await shownByBrowser(svgDocument(doc, { rect: { x: 0, y: 0, w: 200, h: 100 } }));
      const wanted = await shownByBrowser(text);
      const drawn = pixelsOf(doc);
      for (const seen of [drawn, written]) {
        let wrong = 0;
        for (let y = 0; y < 100; y += 2)
          for (let x = 0; x < 200; x += 2)
            if (seen(x, y).some((value, i) => Math.abs(value - wanted(x, y)[i]) > 100)) wrong++;
        // Slanting edges lie between pixels; a shadow on the wrong side would be several hundred.
        expect(wrong, transform).toBeLessThan(60);
      }
    }
  });

  it('are sharp in small drawings, which are shown larger than they are', async () => {
    const size = async (side: number, filter = 'url(#f)') =>
      (
        await svgToDocument(`<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="9"><filter id="f">
          <feMorphology radius="1"/></filter><rect width="9" height="9" filter="${filter}"/></svg>`)
      ).root.rasterResolution;
    expect([await size(32), await size(500), await size(2000), await size(32, 'none')]).toEqual([
      2250, 144, 72, 72,
    ]);
  });

  it('tell of effects that could not be drawn, and hold the rest', () => {
    const doc = drawing(rectPath('a', 20, 20, 40, 30, { fill: red, effects: [makeEffect('deinterlace')!] }));
    const failing = vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL').mockReturnValue('data:,');
    const onWarning = vi.fn();
    const text = svgDocument(doc, { rect: { x: 0, y: 0, w: 200, h: 100 }, onWarning });
    failing.mockRestore();
    expect(onWarning).toHaveBeenCalledOnce();
    expect(text).toContain('<path');
  });

  it('give an object its filter back, however often they are written', async () => {
    const rect = { x: 0, y: 0, w: 200, h: 100 };
    const written = svgDocument(box('<filter><feOffset dx="3"/></filter>', { name: 'Aside' }), { rect });
    const opened = await svgToDocument(written);
    expect(opened.children(opened.layers[0].id)).toMatchObject([
      { type: 'path', effects: [{ type: 'svgFilter' }] },
    ]);
    expect(svgDocument(opened, { rect })).toBe(written);
  });

  it('hold a filter and nothing else that its text has', () => {
    const evil = `<svg:svg xmlns:svg="http://www.w3.org/2000/svg" xmlns:x="urn:x"><svg:filter onload="steal()" x:y="1">
      <svg:feGaussianBlur stdDeviation="2" onclick="steal()"><svg:animate/><svg:script>steal()</svg:script></svg:feGaussianBlur>
      <svg:feFlood flood-color="url(http://evil)"/><svg:feComposite in2="SourceGraphic" operator="in"/></svg:filter></svg:svg>`;
    const text = svgDocument(box(evil, { name: '<b>' }), { rect: { x: 0, y: 0, w: 200, h: 100 } });
    expect(text).not.toMatch(/steal|animate|script|evil|svg:|x:y/);
    const parsed = new DOMParser().parseFromString(text, 'image/svg+xml');
    expect(parsed.querySelector('parsererror')).toBeNull();
    expect([...parsed.querySelector('filter')!.children].map(({ localName }) => localName)).toEqual([
      'title',
      'feGaussianBlur',
      'feFlood',
      'feComposite',
    ]);
  });
});

describe('the dialog for SVG filters', () => {
  const effects = () => (app.editor!.doc.get('a') as PathNode).effects;

  it('applies what is chosen or written, and keeps imported filters with it', async () => {
    const editor = app.addDocument(drawing(rectPath('a', 0, 0, 40, 30, { fill: red })));
    editor.select(['a']);
    const file =
      '<svg xmlns="http://www.w3.org/2000/svg"><filter id="mine"><feOffset dx="2"/></filter></svg>';
    expect(importSvgFiltersFromText(app, file)).toBe(true);
    await vi.waitUntil(topDialog);
    expect(topDialog()!.querySelector('[aria-selected="true"]')!.textContent).toBe('mine');
    await pressInDialog('OK');
    await vi.waitUntil(() => !topDialog());
    expect(effects().map(describeEffect)).toEqual(['SVG Filter: mine']);

    void app.commands.run('effect.svgFilter.apply');
    await vi.waitUntil(topDialog);
    const code = topDialog()!.querySelector('textarea')!;
    for (const text of ['<filter><feOffset', '<filter><feOffset dy="4"/></filter>']) {
      code.value = text;
      code.dispatchEvent(new Event('input'));
      expect(code.ariaInvalid).toBe(text.endsWith('>') ? null : 'true');
    }
    await pressInDialog('OK');
    await vi.waitUntil(() => !topDialog());
    expect(effects().map(describeEffect)).toEqual(['SVG Filter: mine', 'SVG Filter: Custom']);
    expect(documentSvgFilters(editor.doc).map(({ name }) => name)).toEqual(['mine']);
    expect(importSvgFiltersFromText(app, file)).toBe(false);
  });

  it('stores changes of the list, whatever is chosen after them', async () => {
    const editor = app.addDocument(drawing(rectPath('a', 0, 0, 40, 30, { fill: red })));
    const { doc } = editor;
    const old = { id: 'old', name: 'Old', markup: '<filter><feOffset dx="2"/></filter>' };
    doc.transact('', () => doc.updateRoot({ svgFilters: [old] }));
    editor.select(['a']);
    void app.commands.run('effect.svgFilter.apply');
    await vi.waitUntil(topDialog);
    const choose = async (name: string) => {
      const rows = [...topDialog()!.querySelectorAll<HTMLElement>('[role="option"]')];
      rows.find(({ textContent }) => textContent === name)!.click();
      // Previews follow with the next frame.
      await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
    };
    await choose('Old');
    const buttons = [...topDialog()!.querySelectorAll('button')];
    buttons.find(({ textContent }) => textContent === 'Delete')!.click();
    for (const { name } of BUILTIN_SVG_FILTERS.slice(0, 2)) await choose(name);
    await pressInDialog('OK');
    await vi.waitUntil(() => !topDialog());
    expect(documentSvgFilters(doc)).toEqual([]);
  });
});
