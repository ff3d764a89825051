import { beforeAll, describe, expect, test } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../../test/fixtures/drawing';
import { artworkReady } from '../../../base/artwork-modules';
import { createCompound, createPath, createText } from '../../../core/document/create-node';
import { lastingFields } from '../../../core/document/in-place-of';
import type { AppearanceItem, Node, NodePatch, PathNode, TextNode } from '../../../core/document/node';
import { CHAR_DEFAULTS, PARA_DEFAULTS } from '../../../core/document/node-defaults';
import type { PatternPaint, RadialPaint, SolidPaint } from '../../../core/document/paint-types';
import { makeAnchor } from '../../../core/geometry/curves';
import { applyMatrix } from '../../../core/geometry/matrix';
import { liveShapeOutline } from '../../../core/geometry/shapes';
import type { LiveShape, Matrix } from '../../../core/geometry/types';
import { layoutText } from '../../../engines/type/layout/layout';
import type { ImportTree } from '../../import-types';
import { svgDocument } from '../writer/svg-document';
import { SvgImporter } from './svg-importer';

beforeAll(async () => {
  lastingFields.add('spoken');
  await artworkReady();
});

const file = (content: string, attributes = 'width="200" height="100"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"
    xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape" ${attributes}>${content}</svg>`;
const read = (content: string, attributes?: string) => new SvgImporter(file(content, attributes)).run();

/** The nodes of all layers, as the tree that they are. */
function shape(tree: ImportTree): unknown[] {
  const describe = (id: string): unknown => {
    const node = tree.nodes.get(id)!;
    return node.children
      ? [node.type === 'group' && node.clip ? 'clip' : node.type, ...node.children.map(describe)]
      : node.type;
  };
  return tree.layers.flatMap(({ ids }) => ids.map(describe));
}

const first = (tree: ImportTree) => tree.nodes.get(tree.layers[0].ids[0]) as Node & NodePatch;
const solid = (color: string) => ({ type: 'solid', color });

describe('the page', () => {
  test.each([
    ['width="100mm" height="50mm" viewBox="0 0 100 50"', { x: 0, y: 0, w: 283.4646, h: 141.7323 }],
    ['viewBox="0 0 200 100"', { x: 0, y: 0, w: 200, h: 100 }],
    ['height="50" viewBox="0 0 200 100"', { x: 0, y: 0, w: 100, h: 50 }],
    ['width="4in" height="50mm"', { x: 0, y: 0, w: 288, h: 141.7323 }],
    ['width="100%"', { x: -5, y: 0, w: 16, h: 10 }],
  ])('%s', (attributes, artboard) => {
    const tree = read('<rect x="-4.5" y=".5" width="15.2" height="10"/>', attributes);
    for (const [side, size] of Object.entries(artboard))
      expect(tree.artboard[side as 'x']).toBeCloseTo(size, 3);
  });

  test('as large as a ruler says shows all that is on it, lengths with units included', () => {
    const tree = read('<rect width="96" height="1in"/>', 'width="2in" height="1in"');
    expect(tree).toMatchObject({ units: 'in', artboard: { w: 144, h: 72 } });
    expect(first(tree).shape).toMatchObject({ w: 72, h: 72 });
  });

  test('has the color that web pages show behind the drawing', () => {
    const size = 'width="30" height="20"';
    const tree = read('<path d="M0 0H9V9z" fill="#fff"/>', `${size} style="background: #123456"`);
    expect(first(tree)).toMatchObject({ name: 'Background', fill: solid('#123456') });
    expect(tree.layers[0].ids).toHaveLength(2);
    expect(shape(read('<path d="M0 0H9V9z"/>', `${size} style="background-color: white"`))).toEqual(['path']);
  });

  test('a file without anything gets a common one', () =>
    expect(read('', '')).toMatchObject({
      artboard: { w: 612, h: 792 },
      layers: [{ name: 'Layer 1', ids: [] }],
    }));
});

test('groups marked as layers become layers, and what lies between them another', () => {
  const tree = read(`
    <g xmlns:ns1="http://www.inkscape.org/namespaces/inkscape" ns1:groupmode="layer" ns1:label="Roads">
      <rect width="9" height="9"/></g>
    <rect width="9" height="9"/>
    <g inkscape:groupmode="layer" style="display:none"><rect width="9" height="9"/><circle r="3"/>
      <g inkscape:groupmode="layer" id="Notes" display="none"><circle r="3"/></g></g>`);
  expect(tree.layers.map(({ name, ids, hidden }) => [name, ids.length, !!hidden])).toEqual([
    ['Roads', 1, false],
    ['Layer 2', 1, false],
    ['Layer 3', 3, true],
  ]);
  expect(tree.nodes.get(tree.layers[2].ids[2])).toMatchObject({ name: 'Notes', hidden: true });
});

test('names are those that people gave, codes and titles included; named groups side by side are layers', () => {
  const names = (content: string) => read(content).layers.map(({ name }) => name);
  expect(names('<title/><g id="a" data-name="A"><circle r="3"/></g><g data-name="B"/>')).toEqual(['A', 'B']);
  expect(names('<g data-name="A"><circle r="3"/></g><circle r="3"/>')).toEqual(['A', 'Layer 2']);
  expect(names('<g id="Sky"/><g data-name="A"/><g id="g4"/>')).toEqual(['Sky', 'A']);
  const inLayer = (content: string) =>
    read(content, 'data-name="Layer 9"').layers.map(({ name, ids }) => [name, ids.length]);
  expect(inLayer('<g data-name="A"><circle r="3"/></g><circle r="3"/>')).toEqual([['Layer 1', 2]]);
  expect(inLayer('<style/><g data-name="A"><circle r="3"/></g>')).toEqual([['A', 1]]);
  const named = (id: string, title = '') => first(read(`<circle r="3" ${id}>${title}</circle>`)).name;
  const ids = ['04015', 'A14', 'Ring-circle', 'g4', 'rect-12', 'XMLID_5_', '_', 'Sign-circle-3'];
  expect(ids.map(id => named(`id="${id}"`))).toEqual(['04015', 'A14', 'Ring-circle', '', '', '', '', '']);
  expect(['', 'id="path7"'].map(id => named(id, '<title>Lake</title>'))).toEqual(['Lake', 'Lake']);
});

test('groups stay isolated, while the whole drawing needs no group for it', () => {
  const apart = 'style="isolation: isolate"';
  const tree = read(`<g ${apart}><circle r="3" style="mix-blend-mode: multiply"/></g>`, apart);
  expect([shape(tree), first(tree).isolate]).toEqual([[['group', 'path']], true]);
});

test('a color that the page chooses stays open until somebody changes it', () => {
  const tree = read('<rect width="9" height="9" fill="currentColor"/>');
  const rect = first(tree) as PathNode;
  const again = (node: PathNode) => svgDocument(drawing(node), { rect: { x: 0, y: 0, w: 9, h: 9 } });
  expect(again(rect)).toContain('fill="currentColor"');
  expect(again({ ...rect, fill: { ...rect.fill!, color: '#ff0000' } as SolidPaint })).toContain(
    'fill="#ff0000"',
  );
});

test('objects with effects come back as they were, without groups that only some programs need', () => {
  const shadow = { type: 'dropShadow', mode: 'multiply', x: 4, y: 4, blur: 5, opacity: 0.75 };
  const glow = { type: 'outerGlow', mode: 'screen', blur: 8, color: '#ff0000', opacity: 0.8 };
  const nodes = [
    rectPath('box', 10, 10, 40, 40, {
      name: 'Box',
      opacity: 0.5,
      effects: [{ ...shadow, color: '#cc0000' }],
    }),
    createText('Shadow', 10, 80, { effects: [{ ...shadow, color: '#000000' }] }),
    createText('Glow', 10, 80, { name: 'Head', effects: [glow] }),
  ];
  const tree = new SvgImporter(svgDocument(drawing(...nodes), { rect: { x: 0, y: 0, w: 99, h: 99 } })).run();
  const found = tree.layers[0].ids.map(id => tree.nodes.get(id)!);
  expect(found).toMatchObject(
    nodes.map(({ type, name, opacity = 1, effects }) => ({ type, name, opacity, effects })),
  );
});

test('borders on one side and arrows come back on the object that they belong to', () => {
  const live = { kind: 'rect', cx: 40, cy: 30, w: 60, h: 40, radii: 5, angle: 0 } as const;
  const [ink, fill] = [solid('#aa0000'), solid('#ffcc00')] as SolidPaint[];
  const border = (id: string, style: Partial<PathNode>, shape: LiveShape = live) =>
    createPath(
      liveShapeOutline(shape)!,
      true,
      { fill, stroke: ink, strokeWidth: 6, ...style },
      { id, shape },
    );
  const line = [10, 90].map(x => ({ x, y: 50, ix: x, iy: 50, ox: x, oy: 50 }));
  const nodes = [
    border('inside', { strokeAlign: 'inside' }),
    border('outside', { strokeAlign: 'outside' }),
    border('line', { strokeAlign: 'outside', fill: null }),
    createPath(line, false, { fill: null, stroke: ink, strokeWidth: 2, arrowEnd: { shape: 'triangle' } }),
    border('turned', { strokeAlign: 'inside' }, { ...live, angle: 90 }),
    border('round', { strokeAlign: 'inside' }, { kind: 'ellipse', cx: 50, cy: 50, w: 60, h: 60, angle: 30 }),
  ];
  const tree = new SvgImporter(svgDocument(drawing(...nodes), { rect: { x: 0, y: 0, w: 99, h: 99 } })).run();
  const found = tree.layers[0].ids.map(id => tree.nodes.get(id)!);
  expect(found).toMatchObject(
    nodes.map(({ fill, stroke, strokeWidth, strokeAlign, anchors }) => ({
      type: 'path',
      fill,
      stroke,
      strokeWidth,
      strokeAlign,
      anchors: anchors.map(({ x, y }) => ({ x: expect.closeTo(x, 2), y: expect.closeTo(y, 2) })),
    })),
  );
  const kinds = ['rect', 'rect', 'rect', undefined, 'rect', undefined];
  expect(found.map(node => (node as PathNode).shape?.kind)).toEqual(kinds);
  expect(found.filter(node => node.appearance)).toEqual([]);
  expect(found[3]).toMatchObject({ arrowEnd: { shape: 'triangle' } });

  const svg = svgDocument(drawing(nodes[0]), { rect: { x: 0, y: 0, w: 99, h: 99 } });
  const edited = new SvgImporter(svg.replace('<rect x="10"', '<rect x="15"')).run();
  expect(shape(edited)).toEqual([['group', 'path', ['clip', 'path', 'path']]]);
});

test('each group of a file is one, but for those that the program has put around one object', () => {
  const tree = read('<g id="Wood"><g opacity=".5"><circle r="9"/></g></g><a href="#b"><circle r="9"/></a>');
  expect([shape(tree), first(tree).name]).toEqual([[['group', ['group', 'path']], 'path'], 'Wood']);
  const around = read(`<clipPath id="c"><circle r="9"/></clipPath><g clip-path="url(#c)" data-around=""
    style="mix-blend-mode:screen"><path d="M0 0h9v9" style="mix-blend-mode:screen"/></g>`);
  expect([shape(around), first(around).blendMode ?? 'normal']).toEqual([
    [['clip', 'path', 'path']],
    'normal',
  ]);
});

test('a switch shows the first of its elements that is meant for this program', () => {
  const shown = (content: string) => {
    const tree = read(`<switch><title/>${content}<circle r="9"/></switch>`);
    return [shape(tree), tree.warnings.length];
  };
  expect(shown('<foreignObject/>')).toEqual([['path'], 1]);
  expect(shown('<g requiredFeatures="a"/>')).toEqual([[], 0]);
  expect(shown('<g><text>a</text><line/></g>')).toEqual([[['group', 'text', 'path']], 0]);
  expect(shown('<text requiredExtensions="a">a</text>')).toEqual([['path'], 0]);
  const linked = read('<switch><a href="#hall"><text>a</text><line/></a></switch>');
  expect([shape(linked), first(linked).url]).toEqual([[['group', 'text', 'path']], '#hall']);
});

describe('styles', () => {
  test.each([
    ['fill="blue"', '#0000ff'],
    ['style="fill:lime" fill="blue"', '#00ff00'],
    ['class="a" fill="blue"', '#ff0000'],
    ['class="a" style="fill:lime"', '#00ff00'],
    ['class="a b" style="fill:lime"', '#ffff00'],
    ['fill="inherit"', '#800080'],
    ['fill="currentColor" color="teal"', '#008080'],
    ['fill="url(#none) red"', '#ff0000'],
    ['fill="no color"', '#000000'],
    ['fill="var(--own, red)" style="--own: var(--none, lime)"', '#00ff00'],
    ['style="fill: light-dark(rgb(255, 0, 0), var(--none, blue))"', '#ff0000'],
    ['style="fill: var(--a); --a: var(--a)"', '#800080'],
  ])('%s', (attributes, color) => {
    const css = '.a {fill: red} .b {fill: yellow !important}';
    const tree = read(
      `<style>${css}</style><g style="fill: purple !important"><rect width="9" height="9" ${attributes}/></g>`,
    );
    const [, rect] = [...tree.nodes.values()].sort(node => (node.type === 'group' ? -1 : 1));
    expect(rect.fill).toEqual(solid(color));
  });

  test('strokes are as wide as they look', () => {
    const line = (attributes: string) =>
      first(read(`<line x2="9" stroke="red" ${attributes} transform="scale(4)"/>`));
    expect(line('stroke-dasharray="5"')).toMatchObject({ fill: null, strokeWidth: 4, dash: [20, 20] });
    expect(line('stroke-dasharray="5" pathLength="18"').dash).toEqual([10, 10]);
    expect(line('vector-effect="non-scaling-stroke" stroke-dasharray="0 0"')).toMatchObject({
      strokeWidth: 1,
      dash: [],
    });
    const stretched = read('<path d="M0 9H20" stroke="red" stroke-width="4" transform="scale(4 1)"/>');
    expect(first(stretched)).toMatchObject({ strokeWidth: 8 });
  });

  test('an object with one paint is as opaque as that, one with two has opaque and other paints', () => {
    const rect = (attributes: string) =>
      first(read(`<rect width="9" height="9" fill="rgba(255,0,0,.5)" fill-opacity=".5" ${attributes}/>`));
    expect(rect('')).toMatchObject({ opacity: 0.25, fill: solid('#ff0000') });
    expect(rect('stroke="red"')).toMatchObject({ opacity: 1, fill: { opacity: 0.25 } });
    // A glow covers more of what is see-through.
    expect(rect('filter="blur(2px)"')).toMatchObject({ opacity: 1, fill: { opacity: 0.25 } });
  });
});

test('parts that are transformed by their own box stay where they are', () => {
  const ownBox = 'transform-box: fill-box; transform-origin: center; transform:';
  const tree = read(`<g transform="translate(5 5)"><g style="${ownBox} rotate(90deg)">
    <rect x="10" y="20" width="20" height="10"/>
    <rect x="40" y="20" width="10" height="10" style="${ownBox} translate(50%, -100%)"/></g></g>`);
  const shapes = [...tree.nodes.values()].flatMap(node => (node as PathNode).shape ?? []);
  expect(shapes).toMatchObject([
    { cx: 32.5, cy: 12.5 },
    { cx: 42.5, cy: 42.5 },
  ]);
});

test('places, sizes, outlines and transforms may stand in styles', () => {
  const tree = read(
    `<style>
      circle { r: 5px; cx: 10px } .wide { r: var(--r); cx: 50% !important }
      rect { width: 10px; height: 20px; translate: 5px 10%; rotate: z 90deg; scale: 200% }
    </style>
    <circle cx="1" cy="2"/><circle class="wide" style="--r: 8px; cx: 3px"/><rect x="1"/>
    <path d="M0 0h1v1z" style='d: path("M0 0h9")'/>`,
    'viewBox="0 0 200 100" style="width: 400px; height: 200px"',
  );
  expect(tree.artboard).toMatchObject({ w: 400, h: 200 });
  const [dot, wide, rect, path] = tree.layers[0].ids.map(id => tree.nodes.get(id) as PathNode);
  expect([dot.shape, wide.shape, rect.shape]).toMatchObject([
    { cx: 20, cy: 4, w: 20 },
    { cx: 200, cy: 0, w: 32 },
    { cx: 10 - 40, cy: 20 + 24, w: 40, h: 80, angle: 90 },
  ]);
  expect(path.anchors.map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [18, 0],
  ]);
});

describe('shapes stay editable as long as nothing bends them', () => {
  test.each([
    [
      '<rect width="10" height="20" rx="2"/>',
      { kind: 'rect', cx: 5, cy: 10, w: 10, h: 20, radii: [2, 2, 2, 2] },
    ],
    ['<rect width="10" height="20" rx="2" ry="3"/>', undefined],
    ['<circle r="5" transform="rotate(30)"/>', { kind: 'ellipse', w: 10, h: 10, angle: 30 }],
    ['<circle r="5" transform="skewX(10)"/>', undefined],
    ['<circle r="5" transform="scale(-1, 1)"/>', undefined],
    ['<line x1="1" x2="5" transform="scale(2)"/>', { kind: 'line', x1: 2, x2: 10 }],
  ])('%s', (content, expected) => {
    const { shape } = first(read(content));
    if (!expected) expect(shape).toBeUndefined();
    else
      for (const [key, value] of Object.entries(expected)) {
        const found = shape![key as keyof typeof shape] as unknown;
        if (typeof value === 'number') expect(found).toBeCloseTo(value, 9);
        else expect(found).toEqual(value);
      }
  });

  test('a fill rule needs a compound path only where an outline crosses itself', () => {
    const star = 'M100 15l50 160-130-100h160l-130 100z';
    expect(
      shape(read(`<path fill-rule="evenodd" d="${star}"/><path fill-rule="evenodd" d="M0 0h9v9z"/>`)),
    ).toEqual([['compound', 'path'], 'path']);
  });
});

test('areas are closed, also where the file leaves out the last step, and lines stay lines', () => {
  const path = (attributes: string) => first(read(`<path fill-rule="evenodd" ${attributes}/>`));
  expect(path('d="M0 0H9V9H0V0"')).toMatchObject({ closed: true, anchors: { length: 4 } });
  // Diagrams name the first corner of their boxes twice.
  const box = first(read('<polygon points="0,0 9,0 9,9 0,9 0,0"/>'));
  expect(box).toMatchObject({ closed: true, anchors: { length: 4 } });
  expect(path('d="M0 0H9V9H0" stroke="red"')).toMatchObject({ closed: false, anchors: { length: 4 } });
  expect(path('d="M0 0L9 9H0L9 0" fill="none" stroke="red"')).toMatchObject({ type: 'path', closed: false });
});

describe('gradients', () => {
  const gradient = (attributes: string, box = 'width="200" height="100"', type = 'linear') =>
    first(
      read(`<${type}Gradient id="g" ${attributes}><stop offset=".5" stop-color="red"/><stop offset=".2" stop-opacity=".5"/>
        <stop offset="100%"/></${type}Gradient><rect ${box} fill="url(#g)"/>`),
    ).fill;

  test('run along the longer side of a box, whatever its numbers round to', () => {
    const fill = '<radialGradient id="g"><stop/><stop offset="1" stop-color="red"/></radialGradient>';
    const tree = read(`${fill}<path d="M37.71676 51.402H374.8192V228.1476H37.71676z" fill="url(#g)"/>`);
    expect((first(tree) as PathNode).fill).toMatchObject({ angle: 0 });
  });

  test('run where they run in the file', () => {
    expect(gradient('')).toMatchObject({
      type: 'linear',
      x1: 0,
      y1: 0,
      x2: 200,
      y2: 0,
      stops: [{ offset: 0.5, color: '#ff0000' }, { offset: 0.5, opacity: 0.5 }, { offset: 1 }],
    });
    // Its lines of one color lean with the shape, and it runs at right angles to them.
    const leaning = gradient('', 'width="200" height="100" transform="skewX(45)"') as {
      x2: number;
      y2: number;
    };
    expect([leaning.x2, leaning.y2].map(Math.round)).toEqual([100, -100]);
    expect(gradient('fx=".25"', undefined, 'radial')).toMatchObject({
      type: 'radial',
      x1: 100,
      y1: 50,
      x2: 200,
      y2: 50,
      angle: 0,
      aspect: 0.5,
      focal: [-0.5, 0],
    });
  });

  test('that go on get as many stops as the shape shows', () => {
    const reflected = gradient('x2=".25" spreadMethod="reflect"') as {
      stops: { offset: number }[];
      x2: number;
    };
    expect(reflected.stops.map(stop => stop.offset)).toEqual([
      0.125, 0.125, 0.25, 0.25, 0.375, 0.375, 0.625, 0.625, 0.75, 0.75, 0.875, 0.875,
    ]);
    expect(reflected.x2).toBe(200);
    // Its circles grow around the focal point at 80, and the last one reaches beyond the far corners.
    const repeated = gradient('r=".25" fx=".4" spreadMethod="repeat"', undefined, 'radial') as RadialPaint;
    const { x1 = 0, x2 = 0, focal, stops } = repeated;
    expect(stops).toHaveLength(4 * 3);
    expect([x1 + focal![0] * (x2 - x1), x2 - x1]).toEqual([expect.closeTo(80), expect.closeTo(200)]);
  });
});

test('markers lie where the paint order puts them', () => {
  const order = (value: string) =>
    read(`<marker id="m"><circle r="2" fill="red"/></marker><path d="M0 0h9v9" stroke="red" fill="blue"
      marker-start="url(#m)" paint-order="${value}"/>`);
  const painted = (tree: ImportTree) =>
    first(tree).children!.map(id => {
      const node = tree.nodes.get(id)!;
      return node.type === 'path' ? [!!node.fill, !!node.stroke] : 'marker';
    });
  expect(painted(order('markers'))).toEqual(['marker', [true, true]]);
  expect(painted(order('stroke markers'))).toEqual([[false, true], 'marker', [true, false]]);
});

describe('patterns', () => {
  test('stay patterns on fills and strokes, however many areas have them', () => {
    const areas = ['fill', 'stroke'].map(use => `<rect width="100" height="50" ${use}="url(#p)"/>`).join('');
    const tree = read(`<pattern id="p" patternUnits="userSpaceOnUse" width="8" height="8">
      <rect width="1" height="1" fill="red"/></pattern>${areas.repeat(9)}`);
    const [{ id }] = tree.patterns!;
    expect(tree.patterns).toMatchObject([{ width: 8, height: 8, art: { nodes: [{ type: 'path' }] } }]);
    expect(tree.nodes.size).toBe(18);
    expect([...tree.nodes.values()].slice(0, 2)).toMatchObject([
      { fill: { type: 'pattern', id } },
      { stroke: { type: 'pattern', id } },
    ]);
  });

  test('are one pattern wherever they begin, unless they look otherwise', () => {
    const tree = read(
      ['', 'patternTransform="translate(3 4)"', 'stroke="red"']
        .map(
          (own, i) => `<pattern id="p${i}" ${own} patternUnits="userSpaceOnUse" width="8" height="8">
            <path d="M0 0H8"/></pattern><rect width="50" height="50" fill="url(#p${i})"/>`,
        )
        .join(''),
    );
    const fills = [...tree.nodes.values()].map(({ fill }) => (fill as PatternPaint).id);
    expect(fills.map(id => fills.indexOf(id))).toEqual([0, 0, 2]);
  });

  test('are turned about their own origin', () => {
    const tree =
      read(`<pattern id="p" width="2" height="2" patternUnits="userSpaceOnUse" patternTransform="rotate(90)"
      transform-origin="20 30"><circle r="1" fill="red"/></pattern><rect width="200" height="100" fill="url(#p)"/>`);
    const { transform } = first(tree).fill as PatternPaint;
    expect(applyMatrix(transform!, 20, 30)).toEqual({ x: 20, y: 30 });
  });

  test('without any artwork show nothing, or the color that stands in', () => {
    const fills = ['url(#p)', 'url(#p) red', 'url(#g) red', 'url(#none) red'].map(
      fill =>
        first(read(`<pattern id="p"/><linearGradient id="g"/><rect width="9" height="9" fill="${fill}"/>`))
          .fill,
    );
    expect(fills).toEqual([null, ...Array(3).fill(solid('#ff0000'))]);
  });
});

test('symbols that a file only defines are laid out, or hidden beside what it shows', () => {
  const symbols = ['a', 'b'].map(
    id => `<symbol id="${id}" viewBox="0 0 8 8"><rect x="2" y="2" width="4" height="4"/></symbol>`,
  );
  expect(read(symbols.join(''), 'style="display:none"').artboard).toEqual({ x: 0, y: 0, w: 18, h: 8 });
  const marks = (content: string) => {
    const tree = read(content, 'style="display:none"');
    const groups = tree.layers[0].ids.map(id => tree.nodes.get(id) as Node & NodePatch);
    return groups.map(({ hidden, importedSymbol }) => [!!hidden, importedSymbol?.name, importedSymbol?.m[4]]);
  };
  expect(marks(symbols.join(''))).toEqual([
    [false, 'a', 0],
    [false, 'b', 10],
  ]);
  expect(marks(`${symbols.join('')}<use href="#a" width="8" height="8"/>`)).toEqual([
    [false, 'a', 0],
    [true, 'b', 0],
  ]);
});

test('of code with several drawings, the first one is read, which people are told', () => {
  const svg = '<svg viewBox="0 0 8 8"><rect width="8" height="8"/></svg>';
  const tree = new SvgImporter(`${svg}\n<p>and</p>${svg}`).run();
  expect(tree.layers[0].ids).toHaveLength(1);
  expect(tree.warnings).toEqual(['The SVG had markup errors and was read leniently.']);
});

describe('objects with several fills and strokes come back', () => {
  const line = { type: 'stroke', stroke: solid('#ff0000'), strokeWidth: 6 } as AppearanceItem;
  const appearance = [line, { type: 'fill', base: true } as AppearanceItem];
  const reopened = (...nodes: (Node | NestedNodes)[]) => {
    const svg = svgDocument(drawing(...nodes), { rect: { x: 0, y: 0, w: 99, h: 99 } });
    return first(new SvgImporter(svg).run());
  };

  test('with their holes, rounded corners and masks', () => {
    const ring = createCompound([], { strokeAlign: 'outside' }, { fillRule: 'evenodd' });
    expect(reopened([ring, rectPath('a', 0, 0, 30, 30), rectPath('b', 9, 9, 9, 9)]).fillRule).toBe('evenodd');
    const box = rectPath('a', 10, 10, 30, 30, { appearance });
    const round = box.anchors.map(anchor => ({ ...anchor, corner: { r: 5, type: 'round' as const } }));
    expect(reopened({ ...box, anchors: round }).anchors).toHaveLength(8);
    const art = { root: 'm', nodes: [rectPath('m', 0, 0, 30, 30)] };
    const opacityMask = { art, transform: [1, 0, 0, 1, 0, 0] as Matrix };
    expect(reopened({ ...box, opacityMask })).toMatchObject({
      appearance: [line, {}, {}],
      opacityMask: {},
    });
  });

  test('with their patterns', () => {
    const outline = 'd="M0 0H40V40H0z"';
    const tree =
      read(`<pattern id="p" width="8" height="8" patternUnits="userSpaceOnUse"><path d="M0 0H4V4z"/></pattern>
      <g data-appearance="stack" data-appearance-d="M0 0H40V40H0z">
        <path ${outline} fill="none" stroke="#ff0000" data-appearance-item="stroke"/>
        <path ${outline} fill="url(#p)" data-appearance-item="fill base"/></g>`);
    expect(first(tree)).toMatchObject({ type: 'path', fill: { type: 'pattern' } });
  });
});

test('symbols know which symbol they are', () => {
  const tree =
    read(`<symbol id="s" viewBox="0 0 10 10"><title>Tree</title><circle cx="5" cy="5" r="4"/></symbol>
    <use href="#s" width="20" height="20"/><use href="#s" x="50" width="20" height="20"/>`);
  const marks = tree.layers[0].ids.map(id => (tree.nodes.get(id) as Node & NodePatch).importedSymbol);
  expect(marks).toEqual([
    { key: 's|20|20', name: 'Tree', m: [2, 0, 0, 2, 0, 0] },
    { key: 's|20|20', name: 'Tree', m: [2, 0, 0, 2, 50, 0] },
  ]);
  // Instances can't each have the color that their element hands down.
  const colored = read(`<symbol id="s"><circle r="4"/></symbol><use href="#s" fill="red"/><use href="#s"/>`);
  const keys = colored.layers[0].ids.map(id => (colored.nodes.get(id) as NodePatch).importedSymbol!.key);
  expect(new Set(keys).size).toBe(2);
});

describe('clips and masks', () => {
  const clipped = (clip: string, attributes = 'clip-path="url(#c)"') =>
    read(`${clip}<g ${attributes}><rect width="60" height="60" fill="red"/></g>`);

  test.each([
    [
      '<clipPath id="c"><circle r="5"/><rect width="5" height="5"/></clipPath>',
      ['clip', 'path', ['compound', 'path', 'path']],
    ],
    [
      '<clipPath id="c"><path d="M0 0h9v9H0zM2 2h5v5H2z" clip-rule="evenodd"/><circle r="5"/></clipPath>',
      ['clip', 'path', ['group', ['compound', 'path', 'path'], 'path']],
    ],
    ['<clipPath id="c"><text y="9">A</text></clipPath>', ['clip', 'path', 'text']],
    ['<clipPath id="c"><circle r="5" display="none"/></clipPath>', undefined],
  ])('%s', (clip, expected) => expect(shape(clipped(clip))[0]).toEqual(expected));

  test('shapes that styles describe clip, too', () => {
    const clip = (value: string) => {
      const tree = clipped('', `style="clip-path: ${value}"`);
      return tree.nodes.get(first(tree).children!.at(-1)!) as Node & NodePatch;
    };
    expect(clip('circle(20px at 100% center)').anchors).toMatchObject([
      { x: 40, y: 30 },
      { x: 60, y: 10 },
      {},
      {},
    ]);
    expect(clip('inset(10% 20px)').anchors).toMatchObject([{ x: 20, y: 6 }, { x: 40 }, { y: 54 }, {}]);
    expect(clip('polygon(50% 0, 100% 100%, 0 100%)').anchors).toMatchObject([{ x: 30, y: 0 }, {}, { y: 60 }]);
  });

  const white = '<rect width="50" height="50" fill="white"/>';
  test.each([
    [`${white}<circle cx="20" cy="20" r="9"/>`, ['clip', 'path', ['compound', 'path', 'path']], false],
    [`${white}<circle r="9"/>`, ['group', 'path'], true],
    ['<rect width="50" height="50" fill="gray"/>', ['group', 'path'], true],
  ])('a mask of %s', (content, expected, isMask) => {
    const tree = clipped(`<mask id="c">${content}</mask>`, 'mask="url(#c)"');
    expect([shape(tree)[0], !!first(tree).opacityMask]).toEqual([expected, isMask]);
  });

  test('are cut off at their own box in turned groups, not at the upright one around it', () => {
    const turned = (content: string) => shape(read(`<g transform="rotate(45)">${content}</g>`));
    const inner = (width: number) => `<svg width="20" height="20"><rect width="${width}" height="10"/></svg>`;
    expect(turned(inner(20))).toEqual([['group', 'path']]);
    expect(turned(inner(22))).toEqual([['group', ['clip', 'path', 'path']]]);
  });

  test('look as they do where they stand, not where they are used', () => {
    const mask = '<g fill="white"><mask id="c"><rect width="50" height="50"/></mask></g>';
    expect(shape(clipped(mask, 'fill="black" mask="url(#c)"'))).toEqual([['clip', 'path', 'path']]);
    const clip = '<g clip-rule="evenodd"><clipPath id="c"><path d="M0 0h9v9H0zM2 2h5v5H2z"/></clipPath></g>';
    const tree = clipped(clip);
    expect(tree.nodes.get(first(tree).children!.at(-1)!)).toMatchObject({ fillRule: 'evenodd' });
  });
});

describe('filters', () => {
  const effects = (content: string, attributes = 'filter="url(#f)"', scale = '2') => {
    const tree = read(
      `<filter id="f">${content}</filter><rect width="9" height="9" ${attributes} transform="scale(${scale})"/>`,
    );
    return [first(tree).effects, tree.warnings];
  };
  const matrix = (alpha: number) =>
    `<feColorMatrix values="0 0 0 0 1 0 0 0 0 0 0 0 0 0 0 0 0 0 ${alpha} 0"/>`;
  const solidAlpha =
    '<feColorMatrix in="SourceAlpha" values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 127 0" result="a"/>';
  const shadow = { type: 'dropShadow', mode: 'normal', x: 2, y: 4, blur: 12, color: '#ff0000', opacity: 0.5 };

  test.each([
    ['<feGaussianBlur stdDeviation="2 4"/>', [{ type: 'blur', radius: 6 }]],
    [
      '<feDropShadow dx="1" stdDeviation="3" flood-opacity=".4"/>',
      [{ ...shadow, color: '#000000', opacity: 0.4 }],
    ],
    [
      `<feFlood flood-color="red" flood-opacity=".5" result="c"/><feComposite in="c" in2="SourceGraphic" operator="in"/>
        <feGaussianBlur stdDeviation="3"/><feOffset dx="1" dy="2"/><feComposite in="SourceGraphic"/>`,
      [shadow],
    ],
    [
      '<feDropShadow dx="1" stdDeviation="3" color="red" style="flood-color: currentColor; flood-opacity: .5"/>',
      [shadow],
    ],
    [
      `<feOffset in="SourceAlpha" dx="1" dy="2"/><feGaussianBlur stdDeviation="3"/>${matrix(0.5)}<feMerge>
        <feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge>`,
      [shadow],
    ],
    [
      `<feGaussianBlur in="SourceAlpha" stdDeviation="3" result="b"/><feFlood/><feComposite in2="b" operator="out"/>
        <feComposite in2="SourceAlpha" operator="in" result="i"/><feBlend in="i" in2="SourceGraphic" mode="color-dodge"/>`,
      [{ type: 'innerGlow', mode: 'colorDodge', blur: 6, color: '#000000', opacity: 1, source: 'edge' }],
    ],
    // Two soft shadows, one in the object, and all blurred.
    [
      `<feFlood flood-opacity="0" result="none"/>${solidAlpha}<feOffset dx="1" dy="2"/><feGaussianBlur stdDeviation="3"/>
        <feComposite in2="a" operator="out"/>${matrix(0.5)}<feBlend in2="none" result="s1"/>
        ${solidAlpha}<feOffset dy="5"/>${matrix(0.2)}<feBlend mode="multiply" in2="s1" result="s2"/>
        <feBlend in="SourceGraphic" in2="s2" result="shape"/>
        ${solidAlpha}<feOffset dy="1"/><feGaussianBlur stdDeviation="1"/>
        <feComposite in2="a" operator="arithmetic" k2="-1" k3="1"/>${matrix(0.3)}<feBlend in2="shape"/>
        <feGaussianBlur stdDeviation="4"/>`,
      [
        { type: 'blur', radius: 8 },
        shadow,
        { ...shadow, mode: 'multiply', x: 0, y: 10, blur: 0, opacity: 0.2 },
        { type: 'innerGlow', mode: 'normal', blur: 2, color: '#ff0000', opacity: 0.3, source: 'edge' },
      ],
    ],
  ])('%s', (content, expected) => {
    const [found, warnings] = effects(content) as [Record<string, unknown>[], string[]];
    const rounded = found.map(effect => ({ ...effect, blur: Math.round(effect.blur as number) }));
    expect([rounded, warnings]).toEqual([expected.map(effect => ({ blur: Number.NaN, ...effect })), []]);
  });

  test('darker copies are shadows', () => {
    const channels = ['R', 'G', 'B'].map(name => `<feFunc${name} type="linear" slope=".25"/>`);
    const content = `<feComponentTransfer>${channels.join('')}</feComponentTransfer><feOffset dx="1" dy="2"/>
      <feMerge><feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge>`;
    expect(effects(content)).toMatchObject([[{ type: 'dropShadow', darkness: 0.75, x: 2, y: 4 }], []]);
  });

  test('that fall into an object from one side are no glows of the program', () => {
    const inside = (y: number) => `${solidAlpha}<feOffset dy="${y}"/><feGaussianBlur stdDeviation="2"/>
      <feComposite in2="a" operator="arithmetic" k2="-1" k3="1"/><feBlend in2="SourceGraphic"/>`;
    expect(effects(inside(1))).toMatchObject([[{ type: 'innerGlow' }], []]);
    expect(effects(inside(4))[0]).toEqual([]);
  });

  test('of flat objects blur as flat, which no effect of the program does', () => {
    const found = ['1 .5', '1 .2'].map(scale => effects('<feDropShadow/>', undefined, scale)[0]);
    expect(found).toMatchObject([[{ type: 'dropShadow' }], []]);
  });

  test('that the program has no effect for are left out', () => {
    expect(effects('<feTurbulence/>')).toEqual([
      [],
      ['Some filter effects are not supported and were left out.'],
    ]);
    for (const filter of ['blur(2px)', 'url(#f) drop-shadow(0 0 1px)'])
      expect(effects('', `filter="${filter}"`)).toEqual([[], ['CSS filter functions were ignored.']]);
  });
});

describe('text', () => {
  const texts = (content: string) =>
    [...read(content).nodes.values()].filter((node): node is TextNode => node.type === 'text');

  test('text that runs from right to left begins at its right', () => {
    const rtl = 'direction="rtl" unicode-bidi="embed"';
    const [begun, ended] =
      texts(`<text x="90" ${rtl}>שלום</text><text ${rtl} text-anchor="end"><tspan x="10" y="20">אב</tspan>
      <tspan x="10" y="40">גד</tspan></text>`);
    expect([begun.text, begun.x, begun.para.align]).toEqual(['שלום', 90, 'right']);
    expect([ended.text, ended.x, ended.para.align]).toEqual(['אב\nגד', 10, 'left']);
    const marked = ['שלום!', 'ab של'].map(words => texts(`<text>\u200f${words}\u200f</text>`)[0].text);
    expect(marked).toEqual(['שלום!', '\u200fab של\u200f']);
  });

  test('keeps its runs and lines', () => {
    const [text] = texts('<text x="10" y="20">Hello <tspan font-weight="bold">World</tspan></text>');
    expect(text).toMatchObject({
      text: 'Hello World',
      x: 10,
      y: 20,
      runs: [{ len: 6 }, { len: 5, fontWeight: 700 }],
    });
    const lines = [20, 34.01, 48, 70].map(y => `<tspan x="10" y="${y}">${y}</tspan>`);
    expect(texts(`<text>${lines.join('\n')}</text>`).map(({ text, char }) => [text, char.leading])).toEqual([
      ['20\n34.01\n48', 14],
      ['70', null],
    ]);
    expect(texts('<text font-size="16" y="20">a<tspan dy="-5">b</tspan></text>')[0].runs).toMatchObject([
      { len: 1 },
      { len: 1, baselineShift: 5 },
    ]);
    const fonts = {
      'Lato-BoldItalic, Lato': ['Lato', 700, 'italic'],
      'OpenSans-Light': ['Open Sans', 300, 'normal'],
      "HarbourSans-Regular, 'Harbour Sans'": ['Harbour Sans', 400, 'normal'],
      'Harbour-Sans, Lato': ['Harbour-Sans', 400, 'normal'],
    };
    for (const [list, font] of Object.entries(fonts)) {
      const [{ char }] = texts(`<text font-family="${list}">a</text>`);
      expect([char.fontFamily, char.fontWeight, char.fontStyle]).toEqual(font);
    }
    const code = '<text><tspan x="0" y="9">if</tspan><tspan x="0" y="18">  then </tspan></text>';
    const indented = [code, `<g xml:space="preserve">${code}</g>`].map(content => texts(content)[0].text);
    expect(indented).toEqual(['if\nthen', 'if\n  then ']);
    expect(texts('<text stroke="red" stroke-dasharray="3">a</text>')[0].dash).toEqual([3, 3]);
    expect(texts('<text><tspan x="10 40 70">abc</tspan></text>').map(({ x }) => x)).toEqual([10, 40, 70]);
    expect(texts('<text x="10 60 90">😀e\u0301</text>').map(({ text }) => text)).toEqual(['😀', 'e\u0301']);
  });

  test('is one text where words and letters stand at places of their own', () => {
    const right = (content: string) => {
      const found = texts(`<text font-size="20">${content}</text>`);
      const layout = layoutText(found[0]);
      return [found.map(({ text }) => text), layout.lines.map(({ xs }) => found[0].x + xs[xs.length - 2])];
    };
    // Farther apart than in any common font, whichever stands in for the one that isn't named.
    const words = { 0: 'Wide ', 65: 'and ', 115: 'even ', 175: 'w' };
    const spread = Object.entries(words).map(([x, word]) => `<tspan x="${x}">${word}</tspan>`);
    expect(right(spread.join(''))).toEqual([['Wide and even w'], [expect.closeTo(175, 1)]]);
    // Between pieces of one line a space is one, and only the line breaks of the file are none.
    expect(right('<tspan x="0">Wide</tspan> <tspan x="60">and</tspan>')[0]).toEqual(['Wide and']);
    expect(right('<tspan x="0">10</tspan>\n  <tspan x="24">0</tspan>')[0]).toEqual(['100']);
    expect(right('<tspan x="0 14 28 41">wave</tspan>')).toEqual([['wave'], [expect.closeTo(41, 1)]]);
    const placed = '<tspan x="0">To</tspan><tspan x="27">d</tspan>';
    expect(right(`<tspan font-family="Inter">${placed}</tspan>`)[1]).toEqual([expect.closeTo(27, 1)]);
  });

  test('keeps the places of letters in and behind an inner element', () => {
    const found = texts(`<text x="10 40 70 100 130" y="0 30 60">a<tspan fill="red">bc</tspan> d</text>
      <text x="0 50 99"> <tspan>e</tspan> <tspan>f</tspan></text>`);
    expect(found.map(({ text, x, y }) => [text, x, y])).toEqual([
      ['a', 10, 0],
      ['b', 40, 30],
      ['c', 70, 60],
      ['d', 130, 60],
      ['e', 0, 0],
      ['f', 99, 0],
    ]);
  });

  test('reads what is stored as it is seen, letter by letter, as it is written', () => {
    const seen = (text: string) => {
      const places = Array.from(text, (_, i) => 10 * i).join(' ');
      return texts(`<text font-size="16" x="${places}">${text}</text>`).map(each => [each.text, each.x]);
    };
    expect(seen('?(1987) םולש')).toEqual([['שלום (1987)?', 0]]);
    expect(seen('see םולש now')).toEqual([['see שלום now', 0]]);
    expect(seen('\ufeea\ufee0\ufedf\u0627')).toEqual([['الله', 0]]);
  });

  test('is Greek in old fonts, and raised as far as the file says', () => {
    const [formula] = texts(`<text font-size="20">
      <tspan font-family="Symbol" x="10" y="50">ab</tspan><tspan font-size="12" dy="-7">2</tspan></text>`);
    expect(formula.text).toBe('αβ2');
    expect(formula.runs![1]).toMatchObject({ len: 1, fontSize: 12, baselineShift: 7 });
  });

  test('has its stroke below the letters where the file wants it, small capitals and lines above', () => {
    const [text] = texts(
      `<text paint-order="stroke" stroke="red" stroke-width="4" font-variant="small-caps"
        style="/* old: */ text-decoration: overline">a</text>`,
    );
    expect(text).toMatchObject({
      stroke: null,
      appearance: [{ type: 'stroke', stroke: solid('#ff0000'), strokeWidth: 4 }, { type: 'contents' }],
      char: { caps: 'small', strike: true, underline: false },
    });
  });

  test('is as large as it looks, also in frames', () => {
    const [point, area] = texts(`<g transform="scale(2)" font-size="9">
      <text x="10" y="20">a<tspan font-size="5">b</tspan></text>
      <flowRoot><flowRegion><rect x="1" width="50" height="40"/></flowRegion><flowPara>a</flowPara><flowPara>b</flowPara>
      </flowRoot></g>`);
    expect(point).toMatchObject({
      x: 20,
      y: 40,
      transform: [1, 0, 0, 1, 0, 0],
      char: { fontSize: 18 },
      runs: [{ len: 1 }, { len: 1, fontSize: 10 }],
    });
    expect(area).toMatchObject({
      kind: 'area',
      text: 'a\nb',
      x: 2,
      y: 0,
      width: 100,
      height: 80,
      char: { fontSize: 18 },
    });
  });

  test('runs along its path', () => {
    const [text] = texts(
      '<path id="p" d="M0 50h100"/><text><textPath href="#p" startOffset="20">Way</textPath></text>',
    );
    expect(text).toMatchObject({
      kind: 'path',
      text: 'Way',
      pathAnchors: [{ x: 0 }, { x: 100 }],
      pathOptions: { start: 20 },
    });
  });

  test('runs down in columns, also where the program writes them', () => {
    const text = createText('縦書き、「例」。です\n二行目', 60, 10, {
      vertical: true,
      char: { ...CHAR_DEFAULTS, verticalRoman: true },
    });
    const svg = svgDocument(drawing(text), { rect: { x: 0, y: 0, w: 99, h: 99 } });
    const tree = new SvgImporter(svg).run();
    expect(tree.layers[0].ids).toHaveLength(1);
    const { x, y } = text;
    expect(first(tree)).toMatchObject({ type: 'text', text: text.text, vertical: true, x, y });
  });

  test('moved along its path or away from it stays on the path', () => {
    const [one, two, three] = texts(`<path id="p" d="M0 50h100"/><text dy="7"><textPath href="#p">One
      <tspan x="60">two</tspan></textPath><textPath href="#p">three</textPath></text>`);
    expect([one, two, three].map(text => [text.text, text.pathOptions!.start])).toEqual([
      ['One', 0],
      ['two', 60],
      ['three', 0],
    ]);
    expect([one, three].map(text => text.char.baselineShift)).toEqual([-7, 0]);
    const [four] = texts(
      `<text x="30" dx="5" y="20"><textPath path="M0 50h100" startOffset="10">four</textPath></text>`,
    );
    expect(four.pathOptions!.start).toBe(45);
  });
  describe('that files show in pieces comes back whole', () => {
    const opened = (text: TextNode, change = (svg: string) => svg, options = {}) =>
      texts(change(svgDocument(drawing(text), { rect: { x: 0, y: 0, w: 99, h: 99 }, ...options })));
    const anchors = [makeAnchor(0, 50), makeAnchor(90, 20)];

    test.each<[string, Partial<TextNode>]>([
      ['along a path', { kind: 'path', pathAnchors: anchors, pathOptions: { effect: 'skew' } }],
      ['in columns', { vertical: true }],
      ['in a frame', { kind: 'area', width: 50, height: 80 }],
      ['in one centered line', { para: { ...PARA_DEFAULTS, align: 'center' } }],
      ['in centered lines', { text: 'Low\ntide', para: { ...PARA_DEFAULTS, align: 'center' } }],
      ['with an empty line', { text: 'Low\n\nRun' }],
      ['all raised', { runs: [{ len: 8, position: 'super' }] }],
      ['in capitals', { char: { ...CHAR_DEFAULTS, caps: 'all' } }],
      ['with wide letters', { char: { ...CHAR_DEFAULTS, horizontalScale: 140, tracking: 50 } }],
    ])('%s', (_, fields) => {
      const runs = [{ len: 3 }, { len: 5, fill: solid('#ff0000') as SolidPaint }];
      const text = createText('Low tide', 10, 10, { runs, ...fields });
      const whole = [{ text: 'Low tide', runs, ...fields }];
      expect(opened(text)).toMatchObject(whole);
      expect(opened(text, svg => svg, { minify: true, isFile: true })).toMatchObject(whole);
    });

    test('with its gradient, wherever the page was', () => {
      const stops = ['#ff0000', '#0000ff'].map((color, offset) => ({ offset, color }));
      const fill = { type: 'linear', angle: 0, stops, x1: 510, y1: 0, x2: 590, y2: 0 } as const;
      const frame = { kind: 'area', width: 80, height: 40, transform: [-1, 0, 0, 1, 1100, 0] } as const;
      const text = createText('Tide', 510, 10, { ...frame, transform: [...frame.transform], fill });
      const back = opened(text, svg => svg, { rect: { x: 500, y: 0, w: 99, h: 99 } });
      expect(back).toMatchObject([{ kind: 'area', fill: { x1: 10, x2: 90 } }]);
    });

    test('unless somebody has changed the pieces since', () => {
      const text = createText('Tide', 0, 0, { kind: 'path', pathAnchors: anchors });
      expect(opened(text, svg => svg.replace('>T<', '>R<'))).toMatchObject([{ text: 'Ride', kind: 'point' }]);
      const frame = createText('Low Tdie', 0, 0, { kind: 'area', width: 90, height: 40 });
      expect(opened(frame, svg => svg.replace('Tdie<', 'Tide<'))).toMatchObject([{ text: 'Low Tide' }]);
      const red = (svg: string) => svg.replace('fill="#000000"', 'fill="#ff0000"');
      expect(opened(text, red)).toMatchObject([{ kind: 'point', fill: solid('#ff0000') }]);
      const moved = (svg: string) => svg.replace(/ transform="[^"]*"/, '');
      expect(opened(text, moved)).toMatchObject([{ kind: 'point' }]);
      // Letters of another font don't stand where they did.
      const unheard = { ...text, char: { ...text.char, fontFamily: 'Unheard Of' } };
      expect(opened(unheard, moved)).toMatchObject([{ kind: 'path' }]);
    });

    test('with a second stroke, and says its title once', () => {
      const stroke = { type: 'stroke', stroke: solid('#0000ff') as SolidPaint, strokeWidth: 3 } as const;
      const appearance: AppearanceItem[] = [stroke, { type: 'contents' }];
      const effects = [{ type: 'dropShadow', x: 2, y: 2, blur: 1, mode: 'multiply' }];
      const text = createText('Tide', 10, 20, { appearance, effects, spoken: { title: 'Sea' } });
      const [back, ...others] = opened(text, svg => {
        expect(svg.match(/<title>Sea/g)).toHaveLength(1);
        return svg;
      });
      expect(others).toEqual([]);
      expect(back).toMatchObject({ text: 'Tide', spoken: { title: 'Sea' }, appearance });
      expect(opened(text, svg => svg, { minify: true, isFile: true })).toHaveLength(1);
    });
  });
});

describe('pictures', () => {
  const png = () => Object.assign(document.createElement('canvas'), { width: 100, height: 200 }).toDataURL();
  const inner = `data:image/svg+xml,${encodeURIComponent(file('<circle r="5"/>', 'viewBox="0 0 10 10"'))}`;

  test('have their size, once each, and drawings in drawings are artwork', () => {
    const tree = read(`<image href="${png()}"/><image xlink:href="${png()}" width="50"/>`);
    const nodes = tree.layers[0].ids.map(id => tree.nodes.get(id) as Node & NodePatch);
    expect(nodes.map(({ width, height, transform }) => [width, height, transform![0]])).toEqual([
      [100, 200, 1],
      [100, 200, 0.5],
    ]);
    expect(tree.assets.size).toBe(1);
    expect(shape(read(`<image href="${inner}" width="20" height="20"/>`))).toEqual([
      ['clip', 'path', 'path'],
    ]);
  });

  test('that show their pixels are enlarged by whole steps', async () => {
    const text = file(`<image href="${png()}" style="image-rendering: pixelated"/>`);
    const tree = await new SvgImporter(text).runAsync();
    expect(first(tree)).toMatchObject({ width: 1000, height: 2000, transform: [0.1, 0, 0, 0.1, 0, 0] });
  });

  test('elsewhere are linked or missed', () => {
    const tree = read(
      '<image href="//a.org/b.jpg" width="9" height="9"/><image href="c.png"/><image href="c.png"/>',
    );
    expect([...tree.assets.values()]).toEqual([
      { mime: 'image/jpeg', data: 'https://a.org/b.jpg', external: true },
    ]);
    expect(tree.warnings).toHaveLength(2);
  });
});

describe('files that mean harm', () => {
  test('leave no numbers beyond all bounds in the document', () => {
    const tree =
      read(`<path d="M0 0L1e308 0z" transform="scale(1e9)"/><g transform="scale(1e300)"><g transform="scale(1e300)">
      <text>a</text></g></g><rect width="1" height="1" stroke="red" stroke-miterlimit="1e999" font-size="-1"/>`);
    expect(shape(tree)).toEqual(['path']);
    expect(JSON.stringify([...tree.nodes.values()].map(({ parent: _, ...node }) => node))).not.toMatch(
      /[^l]:null,"(x|y|miter)/,
    );
  });

  test('may be nested deeper than any drawing', async () => {
    const deep = `${'<g>'.repeat(4000)}<rect width="1" height="1"/>${'</g>'.repeat(4000)}`;
    const tree = await new SvgImporter(file(deep)).runAsync();
    expect(tree.warnings).toEqual(['Some elements could not be read and were skipped.']);
  });

  test('end', async () => {
    const doubled = Array.from(
      { length: 30 },
      (_, i) => `<g id="g${i + 1}"><use href="#g${i}"/><use href="#g${i}"/></g>`,
    );
    const tree = await new SvgImporter(
      file(`<rect id="g0" width="1" height="1"/>${doubled.join('')}`),
    ).runAsync();
    expect(tree.warnings).toContain('The file is very large; only part of it was imported.');
    const clips = doubled.join('').replaceAll('<g ', '<g ');
    const clip = `<defs><rect id="g0" width="1" height="1"/>${clips}</defs><clipPath id="c"><use href="#g15"/></clipPath>`;
    const clipped = await new SvgImporter(
      file(`${clip}<rect width="9" height="9" clip-path="url(#c)"/>`),
    ).runAsync();
    expect(clipped.layers).toHaveLength(1);
  });

  test('never refer to themselves for ever', () => {
    const tree = read('<g id="a"><use href="#a"/><use href="#a"/><rect width="5" height="5"/></g>');
    expect([shape(tree), tree.warnings]).toEqual([
      [['group', 'path']],
      ['A recursive <use> reference was skipped.'],
    ]);
    for (const [name, attribute] of [
      ['clipPath', 'clip-path'],
      ['mask', 'mask'],
      ['pattern', 'fill'],
      ['marker', 'marker-end'],
    ])
      expect(() =>
        read(`<${name} id="x" width="9" height="9" patternUnits="userSpaceOnUse"><path d="M0 0h9v9" ${attribute}="url(#x)"/></${name}>
          <path d="M0 0h9v9" ${attribute}="url(#x)"/>`),
      ).not.toThrow();
  });
});
