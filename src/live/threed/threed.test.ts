import { beforeAll, describe, expect, test } from 'vitest';
import { drawing, rectPath } from '../../../test/fixtures/drawing';
import { loadEngineFromDisk } from '../../../test/fixtures/geometry-engine';
import { createGroup, createImage, createPath } from '../../core/document/create-node';
import type { Node, PathNode } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import { flattenSubpath, makeAnchor } from '../../core/geometry/curves';
import { ellipseAnchors, roundedRectAnchors, starAnchors } from '../../core/geometry/shapes';
import type { Anchor } from '../../core/geometry/types';
import '../../core/live/core-live-kinds';
import { normalizeEffect } from '../../core/live/effect-types';
import { expandLiveNode } from '../../core/live/expand-live';
import { generateLive } from '../../core/live/generate-live';
import { registerLiveKind } from '../../core/live/live-kinds';
import { checkRecord } from '../../files/format/check-records';
import { bakeForSvg, svgDocument } from '../../io/svg/writer/svg-document';
import { EdgeBands } from './edge-bands';
import { orderFaces, type SpaceFace } from './face-order';
import type { Mesh } from './mesh';
import { isSimpleShape } from './moving-rings';
import { threeDProjection } from './projection';
import { renderThreeD } from './render-threed';
import { dropCollinearPoints, type Point2, pointInRings, polygonArea2D, type Ring } from './rings';
import { threeDSourceItems } from './source-items';
import { eulerMatrix, mat3MulVec3, matrixToEuler, polygonNormal, type Vec3 } from './space';
import { switchThreeDKind, type ThreeDEffect, threeDKindDefaults } from './threed-effect';
import { threeDKind } from './threed-kind';
import { buildThreeDModel } from './threed-model';
import { BEVEL_PROFILES, type ThreeDKind } from './threed-presets';

beforeAll(async () => {
  loadEngineFromDisk();
  registerLiveKind('threeD', threeDKind);
  await import('./threed-artwork');
});

const solid = (color: string) => ({ type: 'solid', color }) as const;
const effectOf = (kind: ThreeDKind, params: Partial<ThreeDEffect> = {}) =>
  normalizeEffect(threeDKindDefaults(kind, params)) as ThreeDEffect;
const square = roundedRectAnchors(0, 0, 40, 40);
const letterO = [ellipseAnchors(0, 0, 50, 70), ellipseAnchors(10, 10, 30, 50)];
const corners = (...places: [number, number][]) => places.map(([x, y]) => makeAnchor(x, y));
/** An I with thin serifs. */
const serifs = corners(
  ...([
    [0, 0],
    [40, 0],
    [40, 3],
    [26, 8],
    [26, 62],
    [40, 67],
    [40, 70],
  ] as [number, number][]),
  ...([
    [0, 70],
    [0, 67],
    [14, 62],
    [14, 8],
    [0, 3],
  ] as [number, number][]),
);
const notched = corners([0, 0], [30, 0], [30, 20], [15.2, 4], [14.8, 4], [0, 20]);
const shapes: Record<string, Anchor[][]> = {
  square: [square],
  'round corners': [roundedRectAnchors(0, 0, 80, 30, 3)],
  O: letterO,
  serifs: [serifs],
  notch: [notched],
  star: [starAnchors(40, 40, 40, 12)],
  bar: [roundedRectAnchors(0, 0, 100, 6)],
};

const meshOf = (outlines: Anchor[][], effect: ThreeDEffect): Mesh => {
  const subpaths = outlines.map(anchors => ({ anchors, closed: true }));
  const item = { paint: solid('#ff0000'), color: '#ff0000', subpaths, isArea: true, opacity: 1, source: 'a' };
  return buildThreeDModel([item], effect)!.entries[0].mesh;
};

/** Six times the volume; positive when faces look outwards. */
const volume = ({ verts, faces }: Mesh): number =>
  faces.reduce((sum, { rings }) => {
    const parts = rings.map(ring => {
      const points = ring.map(i => verts[i]);
      const normal = polygonNormal(points);
      const [x, y, z] = points[0];
      return normal[0] * x + normal[1] * y + normal[2] * z;
    });
    return sum + parts.reduce((a, b) => a + b);
  }, 0);

/** Edges that don't have exactly one face on either side, by place. */
const openEdges = ({ verts, faces }: Mesh): number => {
  const name = (i: number) => verts[i].map(value => (Math.round(value * 1e5) / 1e5 + 0).toFixed(4)).join();
  const edges = new Map<string, number>();
  for (const { rings } of faces)
    for (const ring of rings)
      ring.forEach((corner, i) => {
        const [a, b] = [name(corner), name(ring[(i + 1) % ring.length])];
        const [key, way] = a < b ? [`${a} ${b}`, 1] : [`${b} ${a}`, -1];
        edges.set(key, (edges.get(key) ?? 0) + way);
      });
  return [...edges.values()].filter(Boolean).length;
};

describe('solids are closed and look outwards', () => {
  const cases: [string, ThreeDEffect][] = [
    ['extrude', effectOf('extrude')],
    ...BEVEL_PROFILES.map(({ id }): [string, ThreeDEffect] => [id, effectOf('extrude', { bevel: id })]),
    ['both ends, outwards', effectOf('extrude', { bevel: 'round', bevelBack: true, bevelOut: true })],
    ['wide bevel', effectOf('extrude', { bevel: 'chamfer', bevelWidth: 60, bevelHeight: 200 })],
    ['twisted', effectOf('extrude', { twist: 200, taper: 0.4 })],
    ['revolve', effectOf('revolve', { offset: 5 })],
    ['part of a revolution', effectOf('revolve', { angle: 120, axis: 'right' })],
    ['inflate', effectOf('inflate')],
    ['inflate with a wall', effectOf('inflate', { depth: 10, bothSides: true })],
  ];
  test.each(cases)('%s', (_, effect) => {
    for (const [name, outlines] of Object.entries(shapes)) {
      const mesh = meshOf(outlines, effect);
      expect([name, mesh.closed, openEdges(mesh)]).toEqual([name, true, 0]);
      expect(volume(mesh), name).toBeGreaterThan(0);
    }
  });
});

test('the front of a beveled shape never crosses itself', () => {
  for (const bevelWidth of [1, 4, 9, 40])
    for (const bevelOut of [false, true])
      for (const [name, outlines] of Object.entries(shapes)) {
        const effect = effectOf('extrude', { bevel: 'round', bevelWidth, bevelOut });
        const { verts, faces } = meshOf(outlines, effect);
        const cap = faces.find(({ part }) => part === 'cap')!;
        const rings = cap.rings.map(ring => ring.map(i => [verts[i][0], verts[i][1]] as const));
        expect(isSimpleShape(rings), `${name} ${bevelWidth} ${bevelOut}`).toBe(true);
      }
});

test('a square has six faces, and none at its sides without depth', () => {
  expect(
    meshOf([square], effectOf('extrude'))
      .faces.map(({ part }) => part)
      .sort(),
  ).toEqual(['cap', 'cap', 'side', 'side', 'side', 'side']);
  const flat = meshOf([square], effectOf('extrude', { depth: 0, bevel: 'round' }));
  expect(flat).toMatchObject({ closed: false, faces: [{ part: 'cap', twoSided: true }] });
  expect(meshOf([square], effectOf('extrude', { twist: 100 })).faces).toHaveLength(4 * 13 + 2);
});

test('curves of many points keep their area', () => {
  const quarter = Array.from({ length: 91 }, (_, i) => {
    const angle = (i * Math.PI) / 180;
    return [20 * Math.cos(angle), 20 * Math.sin(angle)] as const;
  });
  const kept = dropCollinearPoints([[0, 0], ...quarter], true, 0.03);
  expect(Math.abs(polygonArea2D(kept))).toBeCloseTo(100 * Math.PI, -0.5);
  expect(kept.length).toBeLessThan(40);
});

test('the edge between an inflated fill and its stroke is as round as they are', () => {
  const item = (color: string, ...outlines: Anchor[][]) => ({
    paint: solid(color),
    color,
    isArea: true,
    opacity: 1,
    source: color,
    subpaths: outlines.map(anchors => ({ anchors, closed: true })),
  });
  const disc = (radius: number) => ellipseAnchors(-radius, -radius, 2 * radius, 2 * radius);
  const items = [item('#ffff00', disc(50)), item('#0000ff', disc(58), disc(42))];
  const effect = effectOf('inflate', { rotX: 0, rotY: 0 });
  const { faces } = renderThreeD(buildThreeDModel(items, effect)!, effect);
  const isFill = (radius: number, angle: number) => {
    const place: Point2 = [radius * Math.cos(angle), radius * Math.sin(angle)];
    return faces.findLast(({ rings }) => pointInRings(rings, ...place))?.source === '#ffff00';
  };
  const edge = Array.from({ length: 60 }, (_, i) => {
    let [inside, outside] = [40, 57];
    while (outside - inside > 0.02) {
      const middle = (inside + outside) / 2;
      if (isFill(middle, i / 9)) inside = middle;
      else outside = middle;
    }
    return inside;
  });
  expect(Math.max(...edge) - Math.min(...edge)).toBeLessThan(0.6);
});

test('thin shapes are inflated, too', () => {
  const height = (outlines: Anchor[][]) =>
    Math.max(...meshOf(outlines, effectOf('inflate', { detail: 'low' })).verts.map(([, , z]) => z));
  expect(height(shapes.bar)).toBeGreaterThan(1.2);
});

test('a large letter is round, and a long word is inflated as finely as a short one', () => {
  const { verts, faces } = meshOf([ellipseAnchors(0, 0, 240, 240)], effectOf('extrude'));
  const [ring] = faces.find(({ part }) => part === 'cap')!.rings;
  for (const [i, corner] of ring.entries()) {
    const [[ax, ay], [bx, by]] = [verts[corner], verts[ring.at(i - 1)!]];
    expect(Math.hypot(ax + bx, ay + by) / 2).toBeGreaterThan(120 - 0.2);
  }
  const pointsOf = (length: number) =>
    meshOf([roundedRectAnchors(0, 0, length, 10)], effectOf('inflate', { detail: 'high' })).verts.length;
  expect(pointsOf(1000) / pointsOf(200)).toBeGreaterThan(4);
});

test('more faces than a call takes arguments are ordered, too', () => {
  const points = [
    [0, 0, 0],
    [1, 0, 0],
    [0, 1, 0],
  ] as const;
  const face = {
    points,
    normals: null,
    holes: [],
    normal: [0, 0, 1],
    entry: 0,
  } as unknown as SpaceFace;
  const seen = threeDProjection(0, 1, [0, 0]);
  expect(orderFaces(Array(150_000).fill(face), seen, 0.01)).toHaveLength(150_000);
});

test('faces are drawn whole, but where each of them lies partly behind another one', () => {
  for (const outlines of Object.values(shapes)) {
    const effect = effectOf('extrude', { bevel: 'round' });
    const subpaths = outlines.map(anchors => ({ anchors, closed: true }));
    const item = {
      paint: solid('#ff0000'),
      color: '#ff0000',
      subpaths,
      isArea: true,
      opacity: 1,
      source: 'a',
    };
    const model = buildThreeDModel([item], effect)!;
    expect(renderThreeD(model, effect).faces.length).toBeLessThan(model.entries[0].mesh.faces.length);
  }
  // Three bars, each of which rises over the next one.
  const bars = [0, 120, 240].map((angle, entry): SpaceFace => {
    const turn = eulerMatrix(0, 0, angle);
    const corners: Vec3[] = [
      [-50, 10, -9],
      [50, 10, 9],
      [50, 20, 9],
      [-50, 20, -9],
    ];
    const points = corners.map(corner => mat3MulVec3(turn, corner));
    return { points, normals: null, holes: [], normal: polygonNormal(points), entry, part: 'side' };
  });
  const order = orderFaces(bars, threeDProjection(0, 50, [0, 0]), 0.01).map(({ entry }) => entry);
  expect(order.length).toBeGreaterThan(3);
});

test('points are found inside of outlines and near them as if all edges were looked at', () => {
  const rings: Ring[] = [shapes.star[0], ellipseAnchors(30, 30, 20, 20), serifs].map(anchors =>
    flattenSubpath(anchors, true, 0.1).map(({ x, y }) => [x, y] as const),
  );
  const bands = new EdgeBands(rings);
  const distance = ([x, y]: Point2) =>
    Math.min(
      ...rings.flatMap(ring =>
        ring.map(([bx, by], i) => {
          const [ax, ay] = ring.at(i - 1)!;
          const along =
            ((x - ax) * (bx - ax) + (y - ay) * (by - ay)) / ((bx - ax) ** 2 + (by - ay) ** 2 || 1);
          const t = Math.min(1, Math.max(0, along));
          return Math.hypot(x - ax - t * (bx - ax), y - ay - t * (by - ay));
        }),
      ),
    );
  for (let x = -15.3; x < 100; x += 7.1)
    for (let y = -15.2; y < 100; y += 6.7) {
      expect(bands.isInside([x, y])).toBe(pointInRings(rings, x, y));
      expect(bands.distance([x, y])).toBeCloseTo(distance([x, y]), 6);
    }
});

test('only outlines with far too many corners get the mesh of a draft', () => {
  const faces = (count: number): number => {
    const jagged = Array.from({ length: count }, (_, i) => {
      const [angle, radius] = [(i * 2 * Math.PI) / count, i % 2 ? 400 : 500];
      return makeAnchor(600 + radius * Math.cos(angle), radius * Math.sin(angle));
    });
    return meshOf([jagged], effectOf('revolve', { detail: 'medium' })).faces.length;
  };
  expect([faces(700), faces(3000)]).toEqual([700 * 48, 3000 * 24]);
});

test('an outline that crosses itself everywhere is inflated without ever finer points', () => {
  const crossing = Array.from({ length: 3000 }, (_, i) => {
    const [angle, radius] = [((i + 40 * Math.sin(i * i)) * Math.PI) / 1500, 140 + 8 * Math.cos(i ** 3)];
    return makeAnchor(radius * Math.cos(angle), radius * Math.sin(angle));
  });
  const count = meshOf([crossing], effectOf('inflate', { detail: 'low' })).verts.length;
  expect(count).toBeGreaterThan(3000);
  expect(count).toBeLessThan(100_000);
});

test('inflated shapes share a limited number of faces, small ones stay round, and seams have none', () => {
  const discs = Array.from({ length: 80 }, (_, i) =>
    createPath(ellipseAnchors(30 * (i % 10), 30 * Math.floor(i / 10), 30, 30), true, { stroke: null }),
  );
  const seams = [createGroup([], { id: 'seams', isSeams: true }), rectPath('line', 0, 0, 300, 1)];
  const effect = effectOf('inflate');
  const doc = drawing([createGroup([], { id: 'trace', effects: [effect] }), seams, ...discs]);
  const { items } = threeDSourceItems(doc, doc.get('trace')!);
  expect(items).toHaveLength(80);
  const { entries } = buildThreeDModel(items, effect, true)!;
  const count = entries.reduce((sum, { mesh }) => sum + mesh.faces.length, 0);
  expect(count).toBeGreaterThan(8000);
  expect(count).toBeLessThan(16_000);
  const dot = { ...items[0], subpaths: [{ anchors: ellipseAnchors(0, 0, 1, 1), closed: true }] };
  for (const detail of ['low', 'high'] as const) {
    const solids = buildThreeDModel([...items.slice(20), dot], effectOf('inflate', { detail }))!.entries;
    expect(solids.at(-1)!.mesh.faces.length).toBeGreaterThan(100);
  }
});

test('undo steps do not keep the faces of earlier rotations', () => {
  const doc = drawing(rectPath('a', 0, 0, 9, 9, { effects: [effectOf('extrude')] }));
  const first = doc.get('a')!;
  const drawn = generateLive(doc, first);
  for (const rotX of [10, 20]) {
    doc.transact('Turn', () => doc.update('a', { effects: [effectOf('extrude', { rotX })] }));
    generateLive(doc, doc.get('a')!);
  }
  expect(generateLive(doc, first)).not.toBe(drawn);
});

test('angles lead to a rotation and back', () => {
  const turned = mat3MulVec3(eulerMatrix(0, 90, 0), [1, 0, 0]).map(value => Math.round(value) + 0);
  expect(turned).toEqual([0, 0, -1] satisfies Vec3);
  const { x, y, z } = matrixToEuler(eulerMatrix(18, -28, 0));
  expect([x, y, z].map(value => +value.toFixed(6) + 0)).toEqual([18, -28, 0]);
});

test('records are made sound, and another kind brings its own defaults', () => {
  const stored = {
    type: 'threeD',
    rotY: 540,
    rotX: -190,
    steps: 7.6,
    color: 'red',
    lightColor: 'x',
    taper: 0,
  };
  expect(normalizeEffect({ ...stored, lightX: 0, lightY: 0, lightZ: 0, material: 'wood' })).toMatchObject({
    kind: 'extrude',
    rotY: -180,
    rotX: 170,
    steps: 8,
    color: '',
    lightColor: '#ffffff',
    taper: 0.01,
    lightZ: 1,
    material: 'satin',
  });
  const kinds: ThreeDKind[] = ['revolve', 'inflate', 'extrude'];
  const clicked = kinds.reduce(switchThreeDKind, effectOf('rotate'));
  expect(clicked).toMatchObject({ kind: 'extrude', depth: 50, material: 'satin', rotY: -35 });
  const chosen = switchThreeDKind(effectOf('extrude', { material: 'chrome' }), 'inflate');
  expect(chosen).toMatchObject({ depth: 0, volume: 0.6, material: 'chrome' });
});

describe('an object', () => {
  const threeD = (kind: ThreeDKind, params: Partial<ThreeDEffect> = {}) => ({
    effects: [effectOf(kind, params)],
  });
  const areas = (...nodes: Parameters<typeof drawing>) => {
    const doc = drawing(...nodes);
    const { items, leftOut } = threeDSourceItems(doc, doc.get(doc.get('layer')!.children![0])!);
    const area = (subpaths: readonly { anchors: Anchor[] }[]) =>
      subpaths.reduce((sum, { anchors }) => sum + polygonArea2D(anchors.map(({ x, y }) => [x, y])), 0);
    return { items: items.map(item => [item.paint, Math.round(Math.abs(area(item.subpaths)))]), leftOut };
  };

  test('gives depth to its strokes, and to no more than it shows', () => {
    const [red, blue] = [solid('#ff0000'), solid('#0000ff')];
    const stroked: Partial<PathNode> = { fill: null, stroke: blue, strokeWidth: 2 };
    expect(areas(rectPath('a', 0, 0, 40, 40, { ...stroked, ...threeD('extrude') })).items).toEqual([
      [blue, 320],
    ]);
    expect(areas(rectPath('a', 0, 0, 40, 40, { ...stroked, fill: red })).items).toEqual([
      [red, 1600],
      [blue, 320],
    ]);
    expect(areas(rectPath('a', 0, 0, 40, 40, { fill: null, stroke: null })).items).toEqual([
      [solid('#b4b4b4'), 1600],
    ]);
    const clip = rectPath('clip', 0, 0, 10, 10, { fill: null });
    const photo = { ...createImage('photo', 10, 10), id: 'photo', name: 'Beach' };
    const framed = [
      createGroup([], { id: 'g', clip: true }),
      rectPath('b', 5, 0, 40, 40, { fill: red }),
      photo,
      clip,
    ];
    expect(areas(framed as [Node])).toEqual({ items: [[red, 50]], leftOut: ['Beach'] });
  });

  test('is drawn as lit faces and expanded into them', () => {
    const shadow = { type: 'dropShadow' };
    const doc = drawing(
      rectPath('a', 0, 0, 40, 40, {
        fill: solid('#ff0000'),
        effects: [effectOf('extrude', { shadow: true }), shadow],
      }),
      rectPath('b', 0, 0, 40, 40),
    );
    const { items } = generateLive(doc, doc.get('a')!);
    // A shadow, and the three sides of a box that are seen.
    expect(items).toHaveLength(4);
    expect(items[0]).toMatchObject({ fill: solid('#000000'), opacity: 0.35 });
    const colors = new Set(items.map(({ fill }) => JSON.stringify(fill)));
    expect(colors.size).toBe(4);
    doc.transact('Expand', () => expandLiveNode(doc, 'a'));
    expect(doc.get('layer')!.children).toEqual(['a', 'b']);
    expect(doc.get('a')).toMatchObject({ type: 'group', effects: [shadow] });
    expect(doc.get('a')!.children).toHaveLength(4);
  });

  test('is written to files as its faces', () => {
    const doc = drawing(rectPath('a', 0, 0, 40, 40, { fill: solid('#ff0000'), ...threeD('extrude') }));
    const view = bakeForSvg(doc);
    expect(view.get('a')).toMatchObject({ type: 'group', effects: [] });
    expect(
      svgDocument(view, { rect: { x: -50, y: -50, w: 150, h: 150 } }).match(/<(path|polygon|rect) /g),
    ).toHaveLength(3);
  });

  test('comes back from a file as it was', () => {
    const node = rectPath('a', 0, 0, 40, 40, threeD('inflate', { bevel: 'ogee', color: '#12abef' }));
    expect(checkRecord('a', structuredClone(node))).toEqual(node);
  });

  test('has the colors of a freeform gradient and of a pattern, which may change', () => {
    const points = ['#0000ff', '#0080ff'].map((color, i) => ({ x: i, y: i, color }));
    const colorOf = (doc: ReturnType<typeof drawing>) => threeDSourceItems(doc, doc.get('a')!).items[0].color;
    const fill = { type: 'freeform', mode: 'points', points } as const;
    expect(colorOf(drawing(rectPath('a', 0, 0, 9, 9, { fill, ...threeD('extrude') })))).toBe('#0040ff');
    const dots = { type: 'pattern', id: 'dots' } as const;
    const doc = drawing(rectPath('a', 0, 0, 9, 9, { fill: dots, ...threeD('extrude') }));
    const colors = ['#ff0000', '#00ff00'].map(color => {
      const art = { roots: ['t'], nodes: [rectPath('t', 0, 0, 2, 2, { fill: solid(color) })] };
      doc.transact('Dots', () => doc.updateRoot({ patterns: [{ id: 'dots', art }] } as never));
      return [
        colorOf(doc),
        generateLive(doc, doc.get('a')!)
          .items.map(({ fill }) => JSON.stringify(fill))
          .join(),
      ];
    });
    expect(colors.map(([color]) => color)).toEqual(['#ff0000', '#00ff00']);
    expect(colors[0][1]).not.toBe(colors[1][1]);
  });

  test('keeps its inks where no light changes them', () => {
    const spot = { type: 'solid', color: '#ff0000', swatchId: 'ink' } as const;
    const doc = drawing(
      rectPath('a', 0, 0, 9, 9, { fill: spot, ...threeD('extrude', { material: 'unlit' }) }),
    );
    for (const { fill } of generateLive(doc, doc.get('a')!).items) expect(fill).toBe(doc.get('a')!.fill);
  });

  test('is shaded with black ink alone if that is its own, unless its light has a color', () => {
    const fill = { type: 'solid', color: '#c8c8c8', cmyk: { c: 0, m: 0, y: 0, k: 30 } } as const;
    const [black, warm] = ['#ffffff', '#ffcc66'].map(lightColor => {
      const doc = drawing(rectPath('a', 0, 0, 9, 9, { fill, ...threeD('extrude', { lightColor }) }));
      // It has been on screen before.
      generateLive(doc, doc.get('a')!);
      doc.transact('Press', () => doc.updateRoot({ colorMode: 'CMYK' }));
      return generateLive(doc, doc.get('a')!).items.map(item => item.fill as SolidPaint);
    });
    for (const { color, cmyk } of black)
      expect(cmyk ?? color).toEqual(cmyk ? { c: 0, m: 0, y: 0, k: cmyk.k } : '#ffffff');
    for (const { cmyk } of warm) expect(cmyk).toBeUndefined();
  });

  test('shows its far side through its near one', () => {
    const fill = { type: 'solid', color: '#ff0000', swatchId: 'ink', opacity: 0.5 } as const;
    const doc = drawing(rectPath('a', 0, 0, 9, 9, { fill, ...threeD('extrude', { material: 'unlit' }) }));
    const { items } = generateLive(doc, doc.get('a')!);
    expect(items).toHaveLength(6);
    for (const face of items)
      expect(face).toMatchObject({ fill: { ...fill, opacity: 1 }, opacity: 0.5, stroke: null });
  });
});

test('a photo to which a style has brought the effect is still shown', () => {
  const effects = [effectOf('extrude')];
  const doc = drawing([
    createGroup([], { id: 'g', effects }),
    createImage('photo', 9, 9, undefined, { id: 'i' }),
  ]);
  const { items, vdoc } = generateLive(doc, doc.get('g'));
  expect(items).toMatchObject([{ type: 'group', children: ['i'], effects: [] }]);
  expect(vdoc?.get('i')?.type).toBe('image');
});
