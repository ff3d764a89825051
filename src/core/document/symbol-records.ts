import type { Matrix, Point, Rect } from '../geometry/types';
import { createGroup } from './create-node';
import { newId } from './ids';
import type { GroupNode, Node, NodeBase, StyleFields } from './node';

/**
 * A symbol is artwork that a document stores once and shows any number of times. The definitions are in a
 * container of their own outside the layers. Instances are in the layers and only store which symbol they
 * show, where, and with which changes.
 */
export const SYMBOLS_NODE_ID = 'symbols';

/**
 * The container of all definitions. It lies outside the root, so that code that visits the drawing doesn't
 * reach it.
 */
export interface SymbolsNode extends NodeBase {
  type: 'symbols';
  /** The definitions in the order of the panel, without those that are being edited in the drawing. */
  children: string[];
  /** The symbols that are being edited in the drawing, outermost first. */
  editing: SymbolEditEntry[];
}

export interface SymbolEditEntry {
  id: string;
  /** Its previous index in the container; null for the end. */
  index: number | null;
  /** The instance through which it is edited. */
  via: string | null;
}

/** The settings of a symbol, stored on the group that holds its artwork. */
export interface SymbolDef {
  /** Instances of a dynamic symbol can change the colors of single parts. */
  kind: SymbolKind;
  /**
   * The point, in the symbol's own coordinates, that stays in place when an instance switches to another
   * symbol.
   */
  reg: Point;
  /** The area that stretches when an instance is scaled. Everything around it keeps its size. */
  slice9: Rect | null;
  /** Instances are placed with the art's corner on whole points. */
  pixelAlign: boolean;
  /** Id of the symbol in a built-in library that it was created from. */
  source?: string;
  /** Id of the definition that it was first copied from, in any document. */
  origin?: string;
}

export type SymbolKind = 'dynamic' | 'static';

export type SymbolDefinition = GroupNode & { symbolDef: SymbolDef };

/** Fields that an instance can change on parts of its symbol. */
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
  /** Maps the symbol's coordinates to those of the instance's parent. */
  transform: Matrix;
  /** Changes of single parts, by the ids of nodes in the symbol. */
  overrides?: Readonly<Record<string, PartOverride>>;
  /** Applied to all parts. */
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

/** Whether a group is a symbol set, which the symbol tools edit as a whole. */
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

export function makeSymbolSet(): GroupNode {
  return createGroup([], { live: { kind: 'symbolSet' } });
}
