import { beforeEach, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../../test/fixtures/drawing';
import { openApp } from '../../../../test/fixtures/open-app';
import { createImage, createText } from '../../../core/document/create-node';
import { CHAR_DEFAULTS } from '../../../core/document/node-defaults';
import type { Editor } from '../../../core/editor/editor';
import { pixelsToDataUrl } from '../../../raster/image-pixels';
import type { App } from '../../../shell/app/app';
import { writeDxf } from '../../dxf/write/write-dxf';
import { installIO } from '../../install';
import { postProcessSvg } from './post-process';

let app: App;

beforeEach(async () => {
  app = await openApp(installIO);
});

const open = (...nodes: Parameters<typeof drawing>): Editor => app.addDocument(drawing(...nodes));
const sizeOf = (svg: string) => /viewBox="0 0 ([^"]*)"/.exec(svg)?.[1];

test('the artboard, the selection or any area is exported', async () => {
  const svg = app.exporters!.svg!;
  const editor = open(rectPath('a', 10, 10, 50, 30, { name: 'A' }), rectPath('b', 20, 20, 50, 30));
  expect(sizeOf(await svg(editor))).toBe('600 400');
  expect(sizeOf(await svg(editor, { rect: { x: 0, y: 0, w: 30, h: 20 } }))).toBe('30 20');
  await expect(svg(editor, { selection: true })).rejects.toThrow('Select artwork to export.');
  editor.select(['a']);
  const selected = await svg(editor, { selection: true, minify: true });
  expect([sizeOf(selected), selected.match(/<path/g)?.length]).toEqual(['50 30', 1]);
  expect(await svg(editor, { objectIds: 'minimal' })).not.toContain(' id=');
  await expect(svg(editor, { rect: { x: 0, y: 0, w: 0, h: 9 } })).rejects.toThrow('Nothing to export.');
});

test('text becomes outlines where the type features can make them', async () => {
  const editor = open(createText('Hi', 10, 50));
  expect(await app.exporters!.svg!(editor, { textMode: 'outlines' })).toContain('>Hi</text>');
  app.textOutlines = async node => [
    { index: 0, fill: node.fill, stroke: null, strokeWidth: 0, contours: [rectPath('x', 0, 0, 9, 9)] },
  ];
  const outlined = await app.exporters!.svg!(editor, { textMode: 'outlines' });
  expect(outlined).toContain('<path d="M 0 0 H 9 V 9 H 0 Z" fill="#000000"/>');
  expect(outlined).not.toContain('<text');
});

test('other programs get photos in formats that they know, also where these were cut out', async () => {
  const webp = async (alpha: number) => {
    const pixels = new Uint8ClampedArray(8 * 8 * 4)
      .fill(90)
      .map((value, i) => (i === 3 ? alpha : i % 4 === 3 ? 255 : value));
    return pixelsToDataUrl({ width: 8, height: 8, data: pixels }, 'image/webp');
  };
  const photo = (id: string) => ({ ...createImage(id, 8, 8), id });
  const editor = open(photo('whole'), photo('cut'));
  editor.doc.assets.set('whole', { data: await webp(255) }).set('cut', { data: await webp(0) });
  const svg = await app.exporters!.svg!(editor);
  expect(Array.from(svg.matchAll(/data:[^;]+/g), String)).toEqual(['data:image/jpeg', 'data:image/png']);
  const { images } = await writeDxf(editor.doc, { rect: editor.artboard()! });
  expect(images.map(({ name }) => name.split('.').at(-1))).toEqual(['jpg', 'png']);
});

test('looks can be written as styles or classes, which browsers read alike', async () => {
  const char = { ...CHAR_DEFAULTS, fontSize: 33, tracking: 100, language: 'none' };
  const editor = open(
    rectPath('a', 0, 0, 9, 9, { name: 'A', blendMode: 'multiply' }),
    rectPath('b', 5, 0, 9, 9, { blendMode: 'multiply' }),
    createText('Hi', 10, 50, { char }),
  );
  const svg = app.exporters!.svg!;
  const inline = await svg(editor, { styling: 'inline', objectIds: 'unique' });
  expect(inline).toMatch(/^<\?xml version="1.0" encoding="UTF-8"\?>\n<svg /);
  expect(inline).toContain('id="path-1" style="fill:#ffffff;mix-blend-mode:multiply"/>');
  expect(inline).toMatch(/<text x="10" y="50" id="text-2" style="fill:#000000;/);
  const classes = await svg(editor, { styling: 'css' });
  expect(classes.match(/class="st0"/g)).toHaveLength(2);
  expect(classes).toContain('<defs><style>\n    .st0{fill:#ffffff;mix-blend-mode:multiply}\n    .st1{');
  const apart = await svg(editor, { styling: 'css', objectIds: 'unique', fileName: '2 homes' });
  const names = Array.from(apart.matchAll(/(?:id|class)="([^"]*)"/g), ([, name]) => name);
  expect([names.length > 4, names.filter(name => !name.startsWith('_2_homes-'))]).toEqual([true, []]);
  const sibling = await svg(editor, { styling: 'css', hasSiblings: true, fileName: 'home' });
  expect(sibling).toMatch(/id="A" class="home-st0"/);
  const foreign = await svg(editor, { styling: 'css', hasSiblings: true, fileName: '首页 हिंदी' });
  expect(foreign).toMatch(/id="A" class="首页_हिंदी-st0"/);
  for (const text of [inline, classes]) {
    const host = document.body.appendChild(document.createElement('div'));
    host.innerHTML = text.replace(/^<\?xml.*\n/, '');
    const { fontSize, letterSpacing } = getComputedStyle(host.querySelector('text')!);
    expect([fontSize, letterSpacing]).toEqual(['33px', '3.3px']);
    host.remove();
  }
});

test('ids that something refers to stay, and what cannot be read is left alone', () => {
  const gradient =
    '<defs><linearGradient id="g1"/></defs><rect id="R" fill="url(#g1)"/><use id="U" href="#R"/>';
  const svg = `<svg xmlns="http://www.w3.org/2000/svg">${gradient}</svg>`;
  expect(postProcessSvg(svg, { objectIds: 'minimal' })).toBe(svg.replace(' id="U"', ''));
  expect(postProcessSvg('<svg', { styling: 'css' })).toBe('<svg');
  expect(postProcessSvg(svg, {})).toBe(svg);
});
