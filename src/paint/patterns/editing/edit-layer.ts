import type { Document } from '../../../core/document/document';
import type { DocumentView } from '../../../core/document/document-view';
import { type EditInPlace, editsHere } from '../../../core/document/edited-in-place';
import type { LayerNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import type { Point } from '../../../core/geometry/types';
import type { PatternOptions } from '../../../engines/paint/pattern-definitions';

/** How a pattern is shown while it is edited. */
export interface PatternEditView {
  /** Columns x rows. */
  copies: string;
  dimCopies: boolean;
  /** Percent. */
  dim: number;
  showTileEdge: boolean;
  showSwatchBounds: boolean;
}

export const PATTERN_EDIT_DEFAULTS: Readonly<PatternEditView> = Object.freeze({
  copies: '5x5',
  dimCopies: true,
  dim: 70,
  showTileEdge: true,
  showSwatchBounds: false,
});

export const PATTERN_EDIT_KEYS = Object.keys(PATTERN_EDIT_DEFAULTS) as readonly (keyof PatternEditView)[];

/** What the layer in which a pattern is edited says about it. */
export interface PatternEditState extends PatternOptions, PatternEditView {
  /** The pattern that is being edited, and the swatch that shows it. */
  id: string;
  swatchId: string | null;
  /** It was made for this: cancelling deletes it. */
  isNew: boolean;
  /** The middle of the tile in document coordinates, while it doesn't follow the artwork. */
  cx: number;
  cy: number;
  /** From the middle of the artwork to that of the tile, while it does. */
  offset: Point;
}

export type PatternEditLayer = LayerNode & { pattern: PatternEditState };

declare module '../../../core/document/node' {
  interface LayerNode {
    /** The artwork of a pattern stands in this layer, to be edited. */
    pattern?: PatternEditState;
  }
}

declare module '../../../core/editor/editor' {
  interface EditorExtras {
    /** The layer of the pattern that is being edited in this window. */
    patternLayerId?: string | null;
    /** The layer that was worked on before the pattern, to which its end leads back. */
    layerBeforePattern?: string;
  }
}

/** The layers in which patterns are edited. Nothing else is shown meanwhile. */
export function patternsInPlace(doc: DocumentView): readonly EditInPlace[] {
  const { children } = doc.root;
  const isEdited = (id: string) => isEditLayer(doc, id);
  if (!children.some(isEdited)) return NONE;
  const insteadOf = children.filter(id => !isEdited(id));
  return children.filter(isEdited).map(id => ({ id, insteadOf }));
}

const NONE: readonly EditInPlace[] = [];

/** The layer in which a pattern is edited in this window; collaborators have others. */
export function patternEditLayer(doc: DocumentView): PatternEditLayer | null {
  if (!doc.root.children.some(id => isEditLayer(doc, id))) return null;
  const edit = editsHere(doc).find(({ id }) => isEditLayer(doc, id));
  return edit ? (doc.get(edit.id) as PatternEditLayer) : null;
}

/** What is being edited inside the artwork of the pattern, such as a symbol; the innermost. */
export function editWithin(doc: Document, layer: PatternEditLayer): string | undefined {
  return editsHere(doc).findLast(({ id }) => doc.isAncestor(layer.id, id))?.id;
}

function isEditLayer(doc: DocumentView, id: string): boolean {
  const node = doc.get(id);
  return node?.type === 'layer' && !!node.pattern;
}

/**
 * Brings an editor in line with what its document says is being edited: undo, redo and files enter and leave the mode.
 * Answers whether it changed.
 */
export function syncPatternEditing(editor: Editor): boolean {
  const { doc, isolation } = editor;
  const layer = patternEditLayer(doc)?.id ?? null;
  const before = editor.patternLayerId ?? null;
  const isInside = !!layer && !!isolation && (isolation === layer || doc.isAncestor(layer, isolation));
  if (layer === before && (isInside || !layer)) return false;
  editor.patternLayerId = layer;
  if (!before) editor.layerBeforePattern = editor.activeLayerId;
  else if (!layer) returnToLayer(editor);
  if (!isInside && (layer || !isolation || isolation === before || !doc.has(isolation))) {
    // Out of a pattern, the way leads back to a symbol that is being edited as well.
    editor.isolation = layer ?? editsHere(doc).at(-1)?.id ?? null;
    editor.isolationLeaf = null;
    editor.clearSelection();
  }
  editor.emit('isolation');
  editor.invalidate();
  return true;
}

function returnToLayer(editor: Editor): void {
  const { doc, layerBeforePattern: id } = editor;
  if (!id || !doc.has(id)) return;
  editor.activeLayerId = id;
  editor.emit('active-layer');
}
