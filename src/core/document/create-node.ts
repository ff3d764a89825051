import type { Anchor, Matrix } from '../geometry/types';
import { newId } from './ids';
import type {
  AppearanceItem,
  CompoundNode,
  GroupNode,
  ImageNode,
  LayerNode,
  Node,
  PathNode,
  StyleFields,
  TextNode,
} from './node';
import { CHAR_DEFAULTS, DEFAULT_STYLE, LAYER_COLORS, STYLE_KEYS, TEXT_PARA_DEFAULTS } from './node-defaults';

/** These functions create nodes that aren't in a document yet. Fields in `extra` override all others. */

export function createLayer(name: string, color = ''): LayerNode {
  return {
    id: newId('l'),
    type: 'layer',
    name,
    color: color || LAYER_COLORS[0],
    children: [],
    hidden: false,
    locked: false,
  };
}

export function createGroup(children: string[] = [], extra: Partial<GroupNode> = {}): GroupNode {
  return {
    id: newId('g'),
    type: 'group',
    name: '',
    children,
    clip: false,
    hidden: false,
    locked: false,
    ...extra,
  };
}

export function createPath(
  anchors: Anchor[],
  closed: boolean,
  style: Partial<StyleFields> = {},
  extra: Partial<PathNode> = {},
): PathNode {
  return {
    id: newId('p'),
    type: 'path',
    name: '',
    anchors,
    closed: !!closed,
    hidden: false,
    locked: false,
    ...DEFAULT_STYLE,
    ...style,
    ...extra,
  };
}

export function createCompound(
  children: string[] = [],
  style: Partial<StyleFields> = {},
  extra: Partial<CompoundNode> = {},
): CompoundNode {
  return {
    id: newId('c'),
    type: 'compound',
    name: '',
    children,
    fillRule: 'nonzero',
    hidden: false,
    locked: false,
    ...DEFAULT_STYLE,
    ...style,
    ...extra,
  };
}

export function createText(text: string, x: number, y: number, extra: Partial<TextNode> = {}): TextNode {
  return {
    id: newId('t'),
    type: 'text',
    name: '',
    kind: 'point',
    text,
    x,
    y,
    width: 0,
    height: 0,
    transform: [1, 0, 0, 1, 0, 0],
    char: { ...CHAR_DEFAULTS },
    para: { ...TEXT_PARA_DEFAULTS },
    hidden: false,
    locked: false,
    ...DEFAULT_STYLE,
    fill: { type: 'solid', color: '#000000' },
    stroke: null,
    ...extra,
  };
}

export function createImage(
  asset: string,
  width: number,
  height: number,
  transform: Matrix = [1, 0, 0, 1, 0, 0],
  extra: Partial<ImageNode> = {},
): ImageNode {
  return {
    id: newId('i'),
    type: 'image',
    name: '',
    asset,
    width,
    height,
    transform,
    opacity: 1,
    blendMode: 'normal',
    effects: [],
    hidden: false,
    locked: false,
    ...extra,
  };
}

/** Returns the node's own style, including its appearance stack and overprint settings. */
export function styleOf(node: Node): Partial<StyleFields> & { appearance?: AppearanceItem[] } {
  const style: Record<string, unknown> = {};
  for (const key of STYLE_KEYS) if (node[key] !== undefined) style[key] = node[key];
  for (const key of ['overprintFill', 'overprintStroke'] as const) if (node[key]) style[key] = true;
  if (node.appearance?.length) style.appearance = node.appearance;
  return style;
}
