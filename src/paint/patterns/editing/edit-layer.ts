import type { Document } from '../../../core/document/document';
import type { DocumentView } from '../../../core/document/document-view';
import { type EditInPlace, editsHere } from '../../../core/document/edited-in-place';
import type { LayerNode } from '../../../core/document/node';
import type { Editor } from '../../../core/editor/editor';
import type { Point } from '../../../core/geometry/types';
import type { PatternOptions } from '../../../engines/paint/pattern-definitions';

/** How a pattern is displayed while it is edited. */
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

/** The state of a pattern that is being edited, stored in its layer. */
export interface PatternEditState extends PatternOptions, PatternEditView {
  /** The edited pattern and the swatch that uses it. */
  id: string;
  swatchId: string | null;
  /** Whether the pattern was created for this edit. If so, canceling deletes it. */
  isNew: boolean;
  /** The center of the tile in document coordinates, used while it doesn't follow the artwork. */
  cx: number;
  cy: number;
  /**
   * The distance from the center of the artwork to that of the tile, used while the tile follows the artwork.
   */
  offset: Point;
}

export type PatternEditLayer = LayerNode & { pattern: PatternEditState };

declare module '../../../core/document/node' {
  interface LayerNode {
    /** Set on a layer that contains the artwork of an edited pattern. */
    pattern?: PatternEditState;
  }
}

declare module '../../../core/editor/editor' {
  interface EditorExtras {
    /** The layer of the pattern that is being edited in this editor. */
    patternLayerId?: string | null;
    /** The layer that was active before pattern editing. It becomes active again afterwards. */
    layerBeforePattern?: string;
  }
}

/** Returns the layers in which patterns are edited. They hide all other layers. */
export function patternsInPlace(doc: DocumentView): readonly EditInPlace[] {
  const { children } = doc.root;
  const isEdited = (id: string) => isEditLayer(doc, id);
  if (!children.some(isEdited)) return NONE;
  const insteadOf = children.filter(id => !isEdited(id));
  return children.filter(isEdited).map(id => ({ id, insteadOf }));
}

const NONE: readonly EditInPlace[] = [];

/** Returns the layer of the pattern that is edited in this window. Collaborators may edit others. */
export function patternEditLayer(doc: DocumentView): PatternEditLayer | null {
  if (!doc.root.children.some(id => isEditLayer(doc, id))) return null;
  const edit = editsHere(doc).find(({ id }) => isEditLayer(doc, id));
  return edit ? (doc.get(edit.id) as PatternEditLayer) : null;
}

/** Returns the innermost object that is edited in place inside the pattern's artwork, such as a symbol. */
export function editWithin(doc: Document, layer: PatternEditLayer): string | undefined {
  return editsHere(doc).findLast(({ id }) => doc.isAncestor(layer.id, id))?.id;
}

function isEditLayer(doc: DocumentView, id: string): boolean {
  const node = doc.get(id);
  return node?.type === 'layer' && !!node.pattern;
}

/**
 * Enters or leaves pattern editing to match the document, for example after undo. Returns whether anything
 * changed.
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
    // A symbol may still be open for editing around the pattern.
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
