import type { DocumentView } from '../document/document-view';
import type { Node, NodePatch } from '../document/node';
import type { Matrix } from '../geometry/types';
import type { TransformOptions } from './transform-options';

/** Returns additional fields that a transform changes on a node, for data that features store there. */
export type TransformHook = (
  node: Node,
  matrix: Matrix,
  options: TransformOptions,
  doc: DocumentView,
) => NodePatch | null | undefined;

export const transformHooks: TransformHook[] = [];

/**
 * Called before a transform, with all fields that it will change, by node id. Allows adjusting links between
 * moving nodes and others that stay.
 */
export type TogetherHook = (doc: DocumentView, patches: Map<string, NodePatch>) => void;

export const transformedTogether = new Set<TogetherHook>();
