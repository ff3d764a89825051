import { afterEach, describe, expect, it } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../../test/fixtures/drawing';
import { createGroup, createImage, createPath, createText } from '../../../core/document/create-node';
import { Document } from '../../../core/document/document';
import { lastingFields } from '../../../core/document/in-place-of';
import type { Effect, LayerNode, Node, PathNode } from '../../../core/document/node';
import type { GradientPaint } from '../../../core/document/paint-types';
import { liveShapeOutline } from '../../../core/geometry/shapes';
import type { LiveShape, Matrix } from '../../../core/geometry/types';
import { svgPaintWriters, svgPostProcessors, svgWriterHooks } from '../../export-hooks';
import { type SvgDocumentOptions, svgDocument, svgDocumentInSlices } from './svg-document';

const rect = { x: 0, y: 0, w: 200, h: 100 };
const solid = (color: string) => ({ type: 'solid', color }) as const;
const red = solid('#ff0000');

/** What is written between the tags of the only layer, without line breaks and indents. */
function written(nodes: (Node | NestedNodes)[], options: Partial<SvgDocumentOptions> = {}): string {
  const svg = svgDocument(drawing(...nodes), { rect, ...options });
  return (/<g id="Layer_1"[^>]*>([\s\S]*)<\/g>\s*<\/svg>/.exec(svg)?.[1] ?? '').replace(/\n\s*/g, '');
}

const rounded = (shape: LiveShape) =>
  liveShapeOutline(shape)!.map(anchor => {
    const [x, y, ix, iy, ox, oy] = [anchor.x, anchor.y, anchor.ix, anchor.iy, anchor.ox, anchor.oy].map(
      value => Math.round(value * 1e4) / 1e4,
    );
    return { ...anchor, x, y, ix, iy, ox, oy };
  });

const mirrored = (shape: LiveShape) =>
  liveShapeOutline(shape)!
    .toReversed()
    .map(({ ix, iy, ox, oy, ...anchor }) => ({ ...anchor, ix: ox, iy: oy, ox: ix, oy: iy }));

const shaped = (shape: LiveShape, extra: Partial<PathNode> = {}) =>
  createPath(
    liveShapeOutline(shape)!,
    shape.kind !== 'line',
    { stroke: null, fill: red },
    { shape, ...extra },
  );

afterEach(() => {
  for (const list of [...Object.values(svgWriterHooks), svgPostProcessors]) list.length = 0;
  delete svgPaintWriters.pattern;
});

describe('an SVG file', () => {
  it('is what a careful person would write', () => {
    const doc = drawing(shaped({ kind: 'rect', cx: 60, cy: 35, w: 100, h: 50 }));
    expect(svgDocument(doc, { rect })).toBe(`<?xml version="1.0" encoding="UTF-8"?>
<svg xmlns="http://www.w3.org/2000/svg" version="1.1" width="200" height="100" viewBox="0 0 200 100">
  <g id="Layer_1" data-name="Layer 1">
    <rect x="10" y="10" width="100" height="50" fill="#ff0000"/>
  </g>
</svg>
`);
    expect(svgDocument(doc, { rect, minify: true, responsive: true })).toBe(
      '<svg xmlns="http://www.w3.org/2000/svg" version="1.1" viewBox="0 0 200 100">' +
        '<g id="Layer_1"><rect x="10" y="10" width="100" height="50" fill="#f00"/></g></svg>',
    );
    expect(svgDocument(doc, { rect, zoom: 1.5 })).toContain('width="300" height="150" viewBox="0 0 200 100"');
    const empty = svgDocument(Document.create({ width: 9, height: 9 }), { rect: { x: 0, y: 0, w: 9, h: 9 } });
    expect(empty).toMatch(/viewBox="0 0 9 9">\n<\/svg>\n$/);
  });

  it('is the same when the page goes on between the objects', async () => {
    const group = (name: string, more: object, ...nodes: Node[]): NestedNodes => [
      createGroup([], { name, ...more }),
      ...nodes,
    ];
    const doc = drawing(
      group('Plain', {}, rectPath('a', 1, 1, 9, 9), rectPath('b', 20, 1, 9, 9)),
      group('Faint', { opacity: 0.5 }, rectPath('c', 1, 20, 9, 9)),
      group('Plain', {}, rectPath('far', 900, 900, 9, 9)),
      group('Plain', {}, rectPath('d', 40, 1, 9, 9)),
      group('', { spoken: { title: 'Sea' } }, rectPath('e', 60, 1, 9, 9)),
    );
    lastingFields.add('spoken');
    for (const minify of [false, true]) {
      let rests = 0;
      const svg = await svgDocumentInSlices(doc, { rect, minify }, async () => void rests++);
      expect(svg).toBe(svgDocument(doc, { rect, minify }));
      expect(rests).toBeGreaterThan(6);
      expect(svg.match(/<title>/g)).toHaveLength(1);
    }
  });

  it('tells about its document, and carries a comment that cannot end early', () => {
    const doc = drawing();
    const info = { title: 'A & B', author: ['Ann', 'Bob'], description: 'x < y', keywords: ['k'] };
    doc.nodes.set('root', { ...doc.root, info } as Node);
    const svg = svgDocument(doc, { rect, title: 'Other', comment: 'a --->-', background: '#FFFFFF' });
    expect(svg).toContain('?>\n<!--a ->- -->\n<svg');
    expect(svg).toContain('<title>A &amp; B</title>\n  <desc>x &lt; y</desc>\n  <metadata>');
    expect(svg).toContain('<dc:creator>Ann</dc:creator><dc:creator>Bob</dc:creator>');
    expect(svg).toContain('<rect width="100%" height="100%" fill="#ffffff"/>');
    expect(svgDocument(doc, { rect, title: 'Fig. 2', hasSiblings: true })).toContain('<title>Fig. 2</title>');
    expect(svgDocument(doc, { rect, background: 'transparent' })).not.toContain('100%');
    const small = svgDocument(doc, { rect, minify: true, comment: 'mark' });
    expect(small).toMatch(/^<!--mark--><svg .*<title>A &amp; B<\/title>/);
    expect(small).not.toContain('metadata');
  });

  it('leaves out what is hidden, a template or elsewhere', () => {
    const far = rectPath('far', 500, 500, 9, 9);
    const doc = drawing(rectPath('a', 0, 0, 9, 9, { hidden: true }), far, rectPath('b', 0, 0, 9, 9));
    expect(svgDocument(doc, { rect }).match(/<path/g)).toHaveLength(1);
    expect(svgDocument(doc, { rect, cull: false }).match(/<path/g)).toHaveLength(2);
    doc.nodes.set('layer', { ...doc.get('layer'), template: true } as LayerNode);
    expect(svgDocument(doc, { rect })).not.toContain('<path');
    expect(svgDocument(doc, { rect, ids: ['b'] })).toContain('\n  <path d="M 0 0 H 9 V 9 H 0 Z"');
  });
});

it('a part of the artwork has nothing of what only touches it', () => {
  const line = { stroke: red, strokeWidth: 20 };
  const doc = drawing(
    createImage('photo', 50, 50, [1, 0, 0, 1, 225, 50]),
    createImage('photo', 50, 50, [1, 0, 0, 1, 175, 50]),
    rectPath('beside', 200, 0, 9, 9),
    rectPath('framed beside', 211, 0, 9, 9, line),
    rectPath('within', 209, 0, 9, 9, line),
  );
  doc.assets.set('photo', { data: 'data:image/png;base64,AA' });
  const svg = svgDocument(doc, { rect });
  expect([svg.match(/<image/g), svg.match(/<path/g)]).toEqual([['<image'], ['<path']]);
});

it('a part of the artwork has members of a group beside it whose shadow falls into it', () => {
  const effects = [{ type: 'dropShadow', x: -9, y: 0, blur: 0 }];
  const members = [
    rectPath('a', 190, 0, 9, 9),
    rectPath('near', 205, 0, 9, 9),
    rectPath('far', 250, 0, 9, 9),
  ];
  const svg = svgDocument(drawing([createGroup([], { effects }), ...members]), { rect });
  expect(svg.match(/<path/g)).toHaveLength(2);
});

it('a picture keeps its title, be it the only one of its photo or one of several', () => {
  const photo = (x: number) => createImage('photo', 5, 5, [1, 0, 0, 1, x, 0], { spoken: { title: 'Sea' } });
  const shown = (...nodes: Node[]) => {
    const doc = drawing(...nodes);
    doc.assets.set('photo', { data: 'data:image/png;base64,AA' });
    return svgDocument(doc, { rect, minify: true }).match(/<(image|use)[^>]*><title>Sea<\/title><\/\1>/g);
  };
  expect([shown(photo(0)), shown(photo(0), photo(9))]).toMatchObject([{ length: 1 }, { length: 2 }]);
});

describe('an element', () => {
  it('is a basic shape as long as the path is one', () => {
    const box = { kind: 'rect', cx: 50, cy: 50, w: 40, h: 20 } as const;
    const at = { cx: 50, cy: 50, w: 40, h: 40 };
    const cases: [LiveShape, Partial<PathNode>, RegExp][] = [
      [{ ...box, radii: 5 }, {}, /^<rect x="30" y="40" width="40" height="20" rx="5" /],
      [{ ...box, radii: 50, angle: 360 }, {}, /rx="10" /],
      [{ ...box, radii: [5, 5, 5, 6] }, {}, /^<path /],
      [{ ...box, radii: 5, cornerTypes: ['round', 'round', 'round', 'chamfer'] }, {}, /^<path /],
      [{ ...box, angle: 30 }, {}, /^<path /],
      [{ ...box, radii: 5, angle: 90 }, {}, /^<rect x="40" y="30" width="20" height="40" rx="5" /],
      [{ ...box, angle: 90 }, { stroke: red, dash: [3] }, /^<path /],
      [box, { anchors: liveShapeOutline({ ...box, w: 41 })! }, /^<path /],
      [{ kind: 'ellipse', ...at }, {}, /^<circle cx="50" cy="50" r="20" /],
      // As files keep it.
      [{ kind: 'ellipse', ...at }, { anchors: rounded({ kind: 'ellipse', ...at }) }, /^<circle /],
      [{ kind: 'ellipse', ...at, angle: 30 }, {}, /^<circle /],
      [{ kind: 'ellipse', ...at }, { anchors: mirrored({ kind: 'ellipse', ...at }) }, /^<circle /],
      [{ kind: 'ellipse', ...at, h: 20 }, {}, /^<ellipse cx="50" cy="50" rx="20" ry="10" /],
      [{ kind: 'ellipse', ...at, pieStart: 0, pieEnd: 90 }, {}, /^<path /],
      [{ kind: 'ellipse', ...at }, { stroke: red, dash: [3] }, /^<path /],
      [{ kind: 'line', x1: 1, y1: 2, x2: 3, y2: 4 }, { stroke: red }, /^<line x1="1" y1="2" x2="3" y2="4" /],
    ];
    for (const [shape, extra, expected] of cases) expect(written([shaped(shape, extra)])).toMatch(expected);
  });

  it('says of its stroke what differs from the standard', () => {
    const stroke = (extra: Partial<PathNode>) =>
      / stroke="#ff0000"(.*)\/>/.exec(written([rectPath('a', 0, 0, 9, 9, { stroke: red, ...extra })]))?.[1];
    expect(stroke({})).toBe(' stroke-miterlimit="10"');
    expect(stroke({ miterLimit: 4, strokeWidth: 2, strokeCap: 'round' })).toBe(
      ' stroke-width="2" stroke-linecap="round"',
    );
    expect(stroke({ strokeJoin: 'bevel', dash: [3, 1.5], dashOffset: 2 })).toBe(
      ' stroke-linejoin="bevel" stroke-dasharray="3 1.5" stroke-dashoffset="2"',
    );
    expect(stroke({ strokeWidth: 0 })).toBeUndefined();
  });

  it('lets nothing of its fill through its stroke, however transparent it is', () => {
    const both = (extra: Partial<PathNode>) =>
      written([rectPath('a', 0, 0, 9, 9, { fill: red, stroke: red, ...extra })]);
    expect(both({ opacity: 0.5 })).toMatch(/fill="#ff0000" stroke="#ff0000"[^>]* opacity="0.5"\/>$/);
    expect(
      both({ blendMode: 'multiply', strokeAlign: 'inside' }).match(/style="mix-blend-mode:multiply"/g),
    ).toHaveLength(1);
  });

  it('has the focal point of its gradient where it is, also on turned letters', () => {
    const stops = [{ offset: 0, color: '#ff0000' }];
    const fill = {
      type: 'radial',
      angle: 0,
      focal: [0.5, 0],
      stops,
      x1: 50,
      y1: 50,
      x2: 90,
      y2: 50,
    } as const;
    const text = createText('a', 0, 0, {
      transform: [0, 1, -1, 0, 0, 0],
      fill: { ...fill, focal: [0.5, 0] },
    });
    expect(svgDocument(drawing(text), { rect })).toMatch(
      /fx="20"[^>]*gradientTransform="matrix\(0 -1 1 0 50 -50\)"/,
    );
  });

  it('blends within a group with a shadow, and not with that shadow', () => {
    const effects = [{ type: 'dropShadow', x: 2, y: 2, blur: 0, mode: 'multiply', color: '#0000ff' }];
    const shadowed = (blendMode: 'normal' | 'screen') =>
      written([[createGroup([], { effects }), rectPath('a', 0, 0, 9, 9, { fill: red, blendMode })]]);
    expect(shadowed('screen')).toMatch(/style="isolation:isolate"[^>]*>.*mix-blend-mode:screen/);
    expect(shadowed('normal')).not.toContain('isolation');
  });

  it('has a line inside or outside as one of double width that is cut off at the outline', () => {
    const shape = { kind: 'rect', cx: 20, cy: 15, w: 20, h: 10 } as const;
    const border = (strokeAlign: 'inside' | 'outside') =>
      written([shaped(shape, { fill: null, stroke: red, strokeWidth: 2, strokeAlign })]);
    expect(border('inside')).toMatch(
      /<g clip-path="url\(#c1\)"[^>]*><rect[^>]* fill="none"[^>]* stroke-width="4"/,
    );
    expect(border('outside')).toMatch(
      /<g mask="url\(#m1\)"[^>]*><rect[^>]* fill="none"[^>]* stroke-width="4"/,
    );
  });

  it('has an id of its own by its name', () => {
    const names = ['Star 1', 'Star 1', '3D', '!?', ' <Fish & Chips> '];
    const svg = written(names.map((name, i) => rectPath(`r${i}`, 0, 0, 9, 9, { name })));
    expect(Array.from(svg.matchAll(/ id="([^"]*)"/g), ([, id]) => id)).toEqual([
      'Star_1',
      'Star_1_2',
      '_3D',
      'Fish__Chips',
    ]);
    expect(Array.from(svg.matchAll(/ data-name="([^"]*)"/g), ([, name]) => name)).toEqual([
      'Star 1',
      'Star 1',
      '3D',
      '!?',
      ' &lt;Fish &amp; Chips&gt; ',
    ]);
    // Readers would take these ids for some that a program has made up.
    expect(written([rectPath('a', 0, 0, 9, 9, { name: 'nav-path-2' })])).toContain('data-name="nav-path-2"');
    const prefixed = svgDocument(drawing(rectPath('a', 0, 0, 9, 9, { name: 'A' })), {
      rect,
      idPrefix: 'p1-',
    });
    expect(prefixed).toContain('id="p1-A"');
  });

  it('shares gradients that are the same', () => {
    const fill: GradientPaint = {
      type: 'linear',
      angle: 0,
      stops: [{ offset: 0, color: '#FF0000', opacity: 0.25 }],
    };
    const doc = drawing(
      ...[0, 0, 5].map((x, i) => rectPath(`r${i}`, x, 0, 10, 10, { fill, stroke: null })),
      rectPath('absolute', 0, 0, 90, 90, { fill: { ...fill, x1: 0, y1: 5, x2: 10, y2: 5 } }),
    );
    const svg = svgDocument(doc, { rect, precision: 1 });
    expect(svg.match(/<linearGradient/g)).toHaveLength(2);
    expect(svg).toContain('<stop offset="0" stop-color="#ff0000" stop-opacity="0.25"/>');
  });

  it('is filtered as its effects say', () => {
    const filtered = (...effects: Effect[]) =>
      svgDocument(drawing(rectPath('a', 0, 0, 9, 9, { effects })), { rect });
    expect(filtered({ type: 'dropShadow', blur: 10 })).toContain('stdDeviation="5"');
    expect(filtered({ type: 'outerGlow', blur: 10 })).toMatch(/stdDeviation="10"[\s\S]*stdDeviation="5"/);
    expect(filtered({ type: 'blur', radius: 0 }, { type: 'blur', radius: 3, hidden: true })).not.toContain(
      'filter',
    );
    // The glow lights up the shadow beneath it, which isn't drawn over it.
    const lit = filtered(
      { type: 'dropShadow', x: 5, mode: 'multiply' },
      { type: 'outerGlow', mode: 'screen' },
    );
    expect(Array.from(lit.matchAll(/mix-blend-mode:(\w+)/g), ([, mode]) => mode)).toEqual([
      'normal',
      'screen',
      'screen',
    ]);
  });

  it('is moved with the exported area', () => {
    const doc = drawing(createImage('photo', 20, 10, [2, 0, 0, 2, 60, 40]), rectPath('a', 60, 40, 9, 9));
    doc.assets.set('photo', { data: 'data:image/png;base64,AA' });
    const svg = svgDocument(doc, { rect: { x: 50, y: 30, w: 100, h: 100 } });
    expect(svg).toContain('transform="matrix(2 0 0 2 10 10)"');
    expect(svg).toContain('d="M 10 10 H 19 V 19 H 10 Z"');
    expect(svg).toContain('xmlns:xlink=');
  });
});

it('turns photos of a camera that was held upright by itself', () => {
  const notes = 'Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0';
  const jpeg = (text: string) => `data:image/jpeg;base64,${btoa(text)}`;
  const photo = jpeg(`\xff\xd8\xff\xe1\0\x1e${notes}\xff\xc0\0\x11\x08\0\x03\x01\x02\x03\0\0`);
  const doc = drawing(createImage('photo', 30, 40, [1, 0, 0, 1, 5, 6]));
  doc.assets.set('photo', { mime: 'image/jpeg', data: photo });
  const svg = svgDocument(doc, { rect });
  expect(svg).toMatch(/<image width="40" height="30" [^>]* transform="matrix\(0 1 -1 0 35 6\)"\/>/);
  const [, data] = /xlink:href="([^"]*)"/.exec(svg)!;
  expect(data).toBe(jpeg(atob(photo.split(',')[1]).replace('\x01\0\x06\0', '\x01\0\x01\0')));
});

describe('a group', () => {
  const clip = (last: Node | NestedNodes) =>
    written([[createGroup([], { clip: true }), rectPath('in', 0, 0, 9, 9), last]]);

  it('is clipped, with the stroke of its clipping path on top', () => {
    expect(clip(rectPath('c', 0, 0, 5, 5))).toMatch(/^<g clip-path="url\(#c1\)"><path [^>]*\/><\/g>$/);
    expect(clip(rectPath('c', 0, 0, 5, 5, { stroke: red }))).toMatch(
      /^<g><g clip-path="url\(#c1\)"><path [^>]*\/><\/g><path d="M 0 0 H 5 V 5 H 0 Z" fill="none" stroke="#ff0000"/,
    );
    const shade = rectPath('in', 0, 0, 9, 9, { blendMode: 'multiply' });
    const letters = createText('A', 0, 9);
    expect(written([[createGroup([], { clip: true }), shade, letters]])).toMatch(
      /^<g clip-path="url\(#c1\)" style="isolation:isolate"><path /,
    );
    expect(clip(createGroup([]))).toBe('');
    const effects = [{ type: 'dropShadow', x: 2, y: 2, mode: 'multiply', color: '#0000ff' }];
    const shadowed = rectPath('in', 0, 0, 9, 9, { fill: red, effects });
    expect(written([[createGroup([], { clip: true }), shadowed, rectPath('c', 0, 0, 5, 5)]])).toMatch(
      /<g clip-path="url\(#c1\)" data-shadow="" style="mix-blend-mode:multiply"[^>]*><g [^>]*><use [^>]*><\/g><\/g><g clip-path="url\(#c1\)"/,
    );
  });

  it('disappears from small files when it says nothing', () => {
    const inner = [createGroup([]), [createGroup([]), rectPath('a', 0, 0, 9, 9, { fill: solid('#000000') })]];
    const svg = svgDocument(drawing(inner as NestedNodes), { rect, minify: true });
    expect(svg).toContain('><g id="Layer_1"><path d="M0 0H9V9H0z"/></g></svg>');
  });
});

it('writes plain instances as references to their symbol', () => {
  const transform = (x: number) => [1, 0, 0, 1, x, 0] as Matrix;
  const instance = (id: string, x: number, extra = {}) =>
    ({
      id,
      type: 'instance',
      name: '',
      symbol: 'fish',
      transform: transform(x),
      ...extra,
    }) as unknown as Node;
  const symbol = createGroup(['fin'], { id: 'fish', name: 'Fish', symbolDef: {} } as object);
  const doc = drawing(instance('a', 30), instance('b', 60));
  for (const node of [symbol, rectPath('fin', -4, -5, 9, 9)]) doc.nodes.set(node.id, node);
  const svg = svgDocument(doc, { rect, symbols: true, cull: false }).replace(/\n\s*/g, '');
  expect(svg).toContain(
    '<defs><symbol id="Fish" overflow="visible"><title>Fish</title><path d="M 0 0 H 9 V 9 H 0 Z" fill="#ffffff"/></symbol></defs>',
  );
  expect(svg).toContain('<use xlink:href="#Fish" transform="translate(26 -5)"/><use ');
});

it('lets features add, replace, define and wrap', () => {
  const pattern = { type: 'pattern', id: 'p' } as const;
  svgPaintWriters.pattern = (writer, { id }) =>
    writer.def('pat', own => `<pattern id="${own}" class="${id}"/>`);
  svgWriterHooks.attrs.push(node => (node.id === 'a' ? ' onclick="go()"' : null));
  svgWriterHooks.head.push(() => '<script/>');
  svgWriterHooks.element.push((node, writer, depth) => {
    if (node.id === 'gone') return '';
    if (node.id !== 'own') return null;
    const art = drawing(rectPath('art', 30, 0, 9, 9, { name: 'Art' }));
    return writer.within({ doc: art, origin: { x: 30, y: 0 }, cull: false, names: false }, () =>
      writer.node(art.get('art')!, depth),
    );
  });
  svgPostProcessors.push((node, markup, { nl }) => (node.id === 'a' ? `${nl}<a>${markup}${nl}</a>` : null));
  const svg = svgDocument(
    drawing(
      rectPath('a', 0, 0, 9, 9, { fill: pattern }),
      rectPath('gone', 0, 0, 9, 9),
      rectPath('own', 0, 0, 9, 9),
      rectPath('b', 1, 0, 9, 9, { fill: pattern, name: 'B' }),
    ),
    { rect },
  );
  expect(svg.replace(/\n\s*/g, '')).toContain(
    '<script/><defs><pattern id="pat1" class="p"/></defs><g id="Layer_1" data-name="Layer 1">' +
      '<a><path d="M 0 0 H 9 V 9 H 0 Z" fill="url(#pat1)" onclick="go()"/></a>' +
      '<path d="M 0 0 H 9 V 9 H 0 Z" fill="#ffffff"/>' +
      '<path d="M 1 0 H 10 V 9 H 1 Z" id="B" fill="url(#pat1)"/></g>',
  );
});
