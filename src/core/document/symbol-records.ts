import type { Matrix, Point, Rect } from '../geometry/types';
import { createGroup } from './create-node';
import { newId } from './ids';
import type { GroupNode, Node, NodeBase, StyleFields } from './node';

/**
 * A symbol is artwork that a document holds once and shows any number of times. The definitions stand in a container
 * of their own outside the layers; in the layers stand instances, which say no more than which symbol they show, where
 * and with which changes.
 */
export const SYMBOLS_NODE_ID = 'symbols';

/** The container of all definitions, which stands outside the root: nothing that walks the drawing meets it. */
export interface SymbolsNode extends NodeBase {
  type: 'symbols';
  /** The definitions as the panel lists them, without those that are being edited in the drawing. */
  children: string[];
  /** The symbols that are being edited in the drawing, the outermost first. */
  editing: SymbolEditEntry[];
}

export interface SymbolEditEntry {
  id: string;
  /** Its place in the container before; null for the end. */
  index: number | null;
  /** The instance through which it is edited. */
  via: string | null;
}

/** What makes a group a definition. */
export interface SymbolDef {
  /** Single parts of a dynamic symbol can have other colours in an instance. */
  kind: SymbolKind;
  /** The point that stays where it is when an instance shows another symbol; in the symbol's own coordinates. */
  reg: Point;
  /** What stretches of a scaled instance, while all around it keeps its size. */
  slice9: Rect | null;
  /** Instances are placed with the art's corner on whole points. */
  pixelAlign: boolean;
  /** The symbol of a built-in library that it was made from. */
  source?: string;
  /** The definition, in whatever document, that it was first copied from. */
  origin?: string;
}

export type SymbolKind = 'dynamic' | 'static';

export type SymbolDefinition = GroupNode & { symbolDef: SymbolDef };

/** What an instance may change on a part of its symbol. */
export const RECOLOR_KEYS = ['fill', 'stroke', 'strokeWidth', 'opacity'] as const;

export type PartOverride = Partial<Pick<StyleFields, (typeof RECOLOR_KEYS)[number]>>;

export interface Tint {
  color: string;
  /** 0 to 1. */
  amount: number;
}

export interface SymbolInstance extends NodeBase {
  type: 'instance';
  symbol: string;
  /** From the symbol's coordinates to those of the instance's parent. */
  transform: Matrix;
  /** Changes of single parts, by the ids of the master art. */
  overrides?: Readonly<Record<string, PartOverride>>;
  /** Laid over all parts. */
  style?: Partial<StyleFields>;
  tint?: Tint;
}

declare module './node' {
  interface NodeKinds {
    symbols: SymbolsNode;
    instance: SymbolInstance;
  }
  interface GroupNode {
    symbolDef?: SymbolDef;
  }
}

export function isSymbolDefinition(node: Node | null | undefined): node is SymbolDefinition {
  return node?.type === 'group' && !!node.symbolDef;
}

export function isInstance(node: Node | null | undefined): node is SymbolInstance {
  return node?.type === 'instance';
}

/** Whether a group is one that the symbolism tools work on as a whole. */
export function isSymbolSet(node: Node | null | undefined): node is GroupNode {
  return node?.type === 'group' && node.live?.kind === 'symbolSet';
}

export function makeInstance(
  symbol: string,
  transform: Readonly<Matrix> = [1, 0, 0, 1, 0, 0],
  extra: Partial<SymbolInstance> = {},
): SymbolInstance {
  return {
    id: newId('s'),
    type: 'instance',
    name: '',
    symbol,
    transform: [...transform] as Matrix,
    opacity: 1,
    blendMode: 'normal',
    effects: [],
    hidden: false,
    locked: false,
    ...extra,
  };
}

export function makeSymbolSet(children: string[] = []): GroupNode {
  return createGroup(children, { live: { kind: 'symbolSet' } });
}
