import type { DocumentView } from '../document/document-view';
import type { Node, NodePatch } from '../document/node';
import type { Matrix } from '../geometry/types';
import type { TransformOptions } from './transform-options';

/** Answers further fields that a transform changes on a node: what a feature keeps there and wants to follow. */
export type TransformHook = (
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  doc: DocumentView,
) => NodePatch | null | undefined;

export const transformHooks: TransformHook[] = [];

/**
 * Called with the fields that a transform is about to change, by node id: all that moves together is there, and what a node
 * has to do with others that stay can be settled.
 */
export type TogetherHook = (doc: DocumentView, patches: Map<string, NodePatch>) => void;

export const transformedTogether = new Set<TogetherHook>();
