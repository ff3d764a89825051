import { expect, test } from 'vitest';
import { drawing, type NestedNodes, rectPath } from '../../../../test/fixtures/drawing';
import { createCompound, createGroup, createPath } from '../../../core/document/create-node';
import type { AppearanceItem, Node, PathNode } from '../../../core/document/node';
import { makeAnchor } from '../../../core/geometry/curves';
import { parsePathData } from '../../../engines/svg/path-data';
import { svgDocument } from '../writer/svg-document';
import { rebuildAppearanceStack } from './appearance-stack';

const solid = (color: string) => ({ type: 'solid', color }) as const;
const [red, green, blue] = ['#ff0000', '#00ff00', '#0000ff'].map(solid);

/** Reads the elements of a stack as the importer does, in the simplest form. */
function imported(markup: string): { nodes: Map<string, Node>; id: string | null } {
  const svg = new DOMParser().parseFromString(markup, 'image/svg+xml');
  const stack = svg.querySelector('[data-appearance]')!;
  const nodes = new Map<string, Node>();
  const paint = (element: Element, name: string) => {
    const color = element.getAttribute(name);
    return !color || color === 'none' ? null : solid(color);
  };
  const read = (element: Element): string => {
    const children = [...element.children].map(read);
    const style = { fill: paint(element, 'fill'), stroke: paint(element, 'stroke') };
    const strokeWidth = Number(element.getAttribute('stroke-width') ?? 1);
    const subpaths = parsePathData(element.getAttribute('d') ?? '');
    const [{ anchors, closed } = { anchors: [], closed: false }] = subpaths;
    let node: Node = children.length
      ? createGroup(children)
      : createPath(anchors, closed, { ...style, strokeWidth });
    if (subpaths.length > 1) {
      const members = subpaths.map(subpath => createPath(subpath.anchors, subpath.closed));
      for (const member of members) nodes.set(member.id, member);
      const fillRule = element.getAttribute('fill-rule') === 'evenodd' ? 'evenodd' : 'nonzero';
      node = createCompound(
        members.map(({ id }) => id),
        { ...style, strokeWidth },
        { fillRule },
      );
    }
    nodes.set(node.id, node);
    return node.id;
  };
  const elements = [...stack.children];
  const id = rebuildAppearanceStack(nodes, elements, elements.map(read), { stack, outline: parsePathData });
  return { nodes, id };
}

const exported = (...nodes: (Node | NestedNodes)[]) =>
  svgDocument(drawing(...nodes), { rect: { x: 0, y: 0, w: 99, h: 99 } });

test('an object comes back from an SVG file with its fills and strokes', () => {
  const appearance: AppearanceItem[] = [
    { type: 'fill', base: true },
    { type: 'fill', fill: green, opacity: 0.5, effects: [{ type: 'roundCorners', radius: 3 }] },
    { type: 'stroke', base: true },
    { type: 'stroke', stroke: blue, strokeWidth: 4, strokeAlign: 'inside', dash: [3, 2] },
  ];
  const object = rectPath('a', 10, 10, 40, 40, { fill: red, stroke: green, strokeWidth: 2, appearance });
  const { nodes, id } = imported(exported(object));
  expect([...nodes.keys()]).toEqual([id]);
  const { anchors, ...back } = nodes.get(id!) as PathNode;
  expect(anchors).toEqual(object.anchors);
  expect(back).toMatchObject({ fill: red, stroke: green, strokeWidth: 2, effects: [], closed: true });
  expect(back.appearance).toMatchObject(appearance.map(({ opacity: _, ...item }) => item));
});

test('a line with two strokes comes back with its rounded corners', () => {
  const corner = { r: 10, type: 'round' } as const;
  const bend = [makeAnchor(0, 0), { ...makeAnchor(50, 0), corner }, makeAnchor(50, 50)];
  const appearance: AppearanceItem[] = [
    { type: 'stroke', base: true },
    { type: 'stroke', stroke: blue, strokeWidth: 2 },
  ];
  const { nodes, id } = imported(
    exported(createPath(bend, false, { fill: null, stroke: red }, { appearance })),
  );
  const { anchors } = nodes.get(id!) as PathNode;
  expect(anchors.map(({ x, y }) => [x, y])).toEqual([
    [0, 0],
    [40, 0],
    [50, 10],
    [50, 50],
  ]);
});

test('a stroke that runs through its colors along the line stays as it is drawn', () => {
  const piece = (at: number, color: string) => `<path d="M ${at} 0 H ${at + 9} V 9 Z" fill="${color}"/>`;
  const stack = (color: string) => `<svg xmlns="http://www.w3.org/2000/svg">
    <g data-appearance="stack" data-appearance-d="M 0 4 H 18">
      <g data-appearance-item="stroke base" data-appearance-spec="{}">${piece(0, '#ff0000')}${piece(9, color)}</g>
      <path data-appearance-item="stroke" d="M 0 4 H 18" fill="none" stroke="#0000ff"/></g></svg>`;
  expect(imported(stack('#ff0000')).id).not.toBe(null);
  expect(imported(stack('#00ff00')).id).toBe(null);
});

test('a brushed stroke has the color of what is painted, not that of the lines in it', () => {
  const spec = JSON.stringify({ brush: { id: 'leaves' }, strokeWidth: 1 }).replaceAll('"', '&quot;');
  const { nodes, id } = imported(`<svg xmlns="http://www.w3.org/2000/svg">
    <g data-appearance="stack" data-appearance-d="M0 0H9V9z">
      <path d="M0 0H9V9z" fill="#00ff00" data-appearance-item="fill base"/>
      <g data-appearance-item="stroke base" data-appearance-spec="${spec}">
        <path d="M0 0H2V2z" fill="#ff0000"/><path d="M0 0L2 2" fill="none" stroke="#0000ff"/>
      </g></g></svg>`);
  expect(nodes.get(id!)).toMatchObject({ fill: green, stroke: red });
});

test('a compound path keeps its fill rule and its own effects', () => {
  const effects = [{ type: 'roundCorners', radius: 2 }];
  const compound = createCompound([], { fill: red, stroke: null, effects }, { fillRule: 'evenodd' });
  const appearance: AppearanceItem[] = [{ type: 'fill', fill: blue }];
  const parts = [rectPath('x', 0, 0, 30, 30), rectPath('y', 10, 10, 10, 10)];
  const { nodes, id } = imported(exported([{ ...compound, appearance }, ...parts]));
  expect(nodes.size).toBe(3);
  expect(nodes.get(id!)).toMatchObject({ type: 'compound', fillRule: 'evenodd', effects, fill: red });
  expect(nodes.get(id!)!.appearance).toMatchObject([{ base: true }, appearance[0], { base: true }]);
});

test('an object that was turned comes back with its turn, by which its effects go', () => {
  const appearance: AppearanceItem[] = [{ type: 'stroke', stroke: blue, strokeWidth: 4 }];
  const { nodes, id } = imported(exported(rectPath('a', 10, 10, 40, 20, { appearance, frameAngle: 30 })));
  expect(nodes.get(id!)!.frameAngle).toBe(30);
});

test('an object has the outline that its fill shows, whatever was noted down', () => {
  const appearance: AppearanceItem[] = [{ type: 'stroke', stroke: blue, strokeWidth: 4 }];
  const svg = exported(rectPath('a', 10, 10, 40, 20, { fill: red, appearance }));
  const { nodes, id } = imported(svg.replace(/(data-appearance-d=")[^"]*/, '$1M0 0H9V9z'));
  expect(nodes.get(id!)).toMatchObject({ anchors: { length: 4 }, appearance: { length: 3 } });
});

test('an object with two strokes keeps the outline that the effects of its group gave it', () => {
  const effects = [{ type: 'roundCorners', radius: 2 }];
  const appearance: AppearanceItem[] = [{ type: 'stroke', stroke: blue, strokeWidth: 8 }];
  const object = rectPath('a', 10, 10, 40, 40, { fill: red, stroke: green, appearance });
  const { nodes, id } = imported(exported([createGroup([], { effects }), object]));
  const back = nodes.get(id!) as PathNode;
  expect([back, ...back.appearance!].flatMap(item => item.effects ?? [])).toEqual([]);
  expect([back.anchors.length, back.appearance!.length]).toEqual([8, 3]);
});

test('copies of one outline become one object, anything else stays a group', () => {
  const file = (...elements: string[]) =>
    `<svg xmlns="http://www.w3.org/2000/svg"><g data-appearance="">${elements.join('')}</g></svg>`;
  const line = (attributes: string, x = '0') => `<path d="M${x} 0H9V9z" ${attributes}/>`;
  const { nodes, id } = imported(file(line('fill="#ff0000"', '0.0004'), line('stroke="#0000ff"')));
  expect(nodes.get(id!)).toMatchObject({ fill: red, stroke: blue, appearance: undefined });
  const twice = imported(file(line('fill="#ff0000"'), line('fill="#00ff00"')));
  expect(twice.nodes.get(twice.id!)!.appearance).toMatchObject([
    { base: true },
    { fill: green },
    { base: true },
  ]);
  expect(imported(file(line('fill="#ff0000"'), line('fill="#00ff00"', '1'))).id).toBeNull();
});

test('what a foreign file claims is checked', () => {
  const spec = JSON.stringify({
    effects: [1, { type: 'unheard' }, { type: 'blur', radius: 'wide' }],
    strokeWidth: 3,
    dash: 5,
    strokeCap: 'wild',
    miterLimit: '7',
    arrowEnd: { shape: 'x', scale: 'big' },
  });
  const text = spec.replaceAll('"', '&quot;');
  const { nodes, id } = imported(
    `<svg xmlns="http://www.w3.org/2000/svg"><g data-appearance="" data-appearance-fx="[2" data-appearance-d="M0 0H9V9z">
      <path d="M0 0H9V9z" stroke="#0000ff" data-appearance-item="stroke" data-appearance-spec="${text}"/></g></svg>`,
  );
  const [, , item] = nodes.get(id!)!.appearance!;
  expect(item).toEqual({
    type: 'stroke',
    stroke: blue,
    strokeWidth: 3,
    effects: [{ type: 'blur', radius: 5 }],
  });
  expect(nodes.get(id!)!.effects).toEqual([]);
});
