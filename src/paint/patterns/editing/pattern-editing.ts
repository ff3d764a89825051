import { rectCenter } from '../../../core/bounds/rects';
import { transformNodes } from '../../../core/bounds/transform-nodes';
import type { Document } from '../../../core/document/document';
import type { Editor } from '../../../core/editor/editor';
import { translateMatrix } from '../../../core/geometry/matrix';
import type { Point } from '../../../core/geometry/types';
import { selectedObjects } from '../../../editing/operations/selected-objects';
import {
  findPattern,
  newPatternId,
  PATTERN_DEFAULTS,
  PATTERN_KEYS,
  type PatternOptions,
  type PatternSwatch,
  patternPaint,
  patternsOf,
  putPattern,
  removePattern,
  updatePattern,
} from '../../../engines/paint/pattern-definitions';
import {
  addSwatch,
  deleteSwatches,
  swatchById,
  swatchesOf,
  updateSwatch,
} from '../../../engines/paint/swatches';
import type { App } from '../../../shell/app/app';
import { finishMaskEditing } from '../../transparency/change-opacity-masks';
import { visibleBounds } from '../pattern-art';
import {
  editWithin,
  PATTERN_EDIT_DEFAULTS,
  PATTERN_EDIT_KEYS,
  type PatternEditLayer,
  type PatternEditState,
  type PatternEditView,
  patternEditLayer,
  patternsInPlace,
} from './edit-layer';
import { mergePatternEditOptions, offsetFrom, patternFromEditLayer } from './edited-tile';

/**
 * Creates a pattern from copies of the selected artwork and opens it for editing. Returns the id of the
 * editing layer.
 */
export function makePattern(app: App, editor: Editor): string | null {
  const { doc } = editor;
  if (patternEditLayer(doc)) return null;
  const selected = selectedObjects(editor).filter(id => doc.get(id)?.type !== 'layer');
  const { layer, copies } = doc.transact('Make Pattern', () => {
    const name = uniquePatternName(doc);
    const { id } = putPattern(doc, { name, art: { roots: [], nodes: [] } });
    const swatchId = addSwatch(doc, { name, paint: patternPaint(id) });
    const made = doc.addLayer(name);
    const free = { hidden: false, locked: false };
    const items = doc.cloneSubtrees(selected).map(({ node, descendants }) => ({
      node: { ...node, ...free } as typeof node,
      descendants,
    }));
    const inserted = doc.insertAll(items, made.id).map(node => node.id);
    const art = visibleBounds(doc, inserted);
    const center = art ? rectCenter(art) : editViewCentre(editor);
    setState(doc, made.id, {
      ...PATTERN_DEFAULTS,
      ...PATTERN_EDIT_DEFAULTS,
      name,
      id,
      swatchId,
      isNew: true,
      ...(art && { width: Math.max(1, art.w), height: Math.max(1, art.h) }),
      cx: center.x,
      cy: center.y,
      offset: { x: 0, y: 0 },
    });
    return { layer: made.id, copies: inserted };
  });
  editor.select(copies);
  app.notify(
    copies.length
      ? 'New pattern added to Swatches. Edits apply when you choose Done.'
      : 'New empty pattern added to Swatches. Draw its art, then choose Done.',
  );
  return layer;
}

/**
 * Opens a pattern for editing, with its tile centered in the view. If a collaborator is already editing it,
 * both share the same layer. Returns the layer's id.
 */
export function editPattern(editor: Editor, patternId: string): string | null {
  const { doc } = editor;
  const pattern = findPattern(doc, patternId);
  if (!pattern || patternEditLayer(doc)) return null;
  const open = patternsInPlace(doc).find(
    ({ id }) => (doc.get(id) as PatternEditLayer).pattern.id === patternId,
  );
  if (open && editor.joinEdit(open.id)) return open.id;
  const center = editViewCentre(editor);
  return doc.transact('Edit Pattern', () => {
    const options = Object.fromEntries(
      PATTERN_KEYS.map(key => [key, pattern[key] ?? PATTERN_DEFAULTS[key]]),
    ) as unknown as PatternOptions;
    const layer = doc.addLayer(pattern.name || 'Pattern');
    const roots = patternArtSubtrees(pattern).map(subtree => doc.importSubtree(subtree, layer.id).id);
    const toMiddle = translateMatrix(center.x - options.width / 2, center.y - options.height / 2);
    transformNodes(doc, roots, toMiddle, { asSeen: true });
    const art = visibleBounds(doc, roots);
    setState(doc, layer.id, {
      ...PATTERN_EDIT_DEFAULTS,
      ...soundView(pattern.preview),
      ...options,
      id: patternId,
      swatchId: swatchOf(doc, patternId)?.id ?? null,
      isNew: false,
      cx: center.x,
      cy: center.y,
      offset: offsetFrom(art, center),
    });
    return layer.id;
  });
}

/** Saves the edited artwork to the pattern and removes the editing layer. */
export async function finishPatternEditing(app: App, editor: Editor): Promise<boolean> {
  const layer = await leaveInner(app, editor);
  if (!layer) return false;
  const { doc } = editor;
  doc.transact('Edit Pattern', () => {
    const { id, name, swatchId } = layer.pattern;
    const preview = Object.fromEntries(PATTERN_EDIT_KEYS.map(key => [key, layer.pattern[key]]));
    const pattern = patternFromEditLayer(doc, layer, { preview });
    if (findPattern(doc, id)) updatePattern(doc, id, pattern);
    else putPattern(doc, pattern);
    if (swatchId && swatchById(doc, swatchId)) updateSwatch(doc, swatchId, { name });
    else if (!swatchOf(doc, id)) addSwatch(doc, { name, paint: patternPaint(id) });
    doc.remove(layer.id);
  });
  return true;
}

/**
 * Discards the edited artwork and leaves the pattern unchanged. Deletes a pattern that was created for this
 * edit.
 */
export async function cancelPatternEditing(app: App, editor: Editor): Promise<boolean> {
  const layer = await leaveInner(app, editor);
  if (!layer) return false;
  const { doc } = editor;
  doc.transact('Cancel Pattern Editing', () => {
    const { id, swatchId, isNew } = layer.pattern;
    doc.remove(layer.id);
    if (!isNew) return;
    if (swatchId) deleteSwatches(doc, [swatchId]);
    removePattern(doc, id);
  });
  return true;
}

/** Saves the edited artwork as another pattern. Editing continues. */
export function savePatternCopy({ doc }: Editor, name = ''): string | null {
  const layer = patternEditLayer(doc);
  if (!layer) return null;
  return doc.transact('Save Pattern Copy', () => {
    const own = name || uniquePatternName(doc, `${layer.pattern.name} copy`);
    const { id } = putPattern(doc, patternFromEditLayer(doc, layer, { id: newPatternId(), name: own }));
    addSwatch(doc, { name: own, paint: patternPaint(id) });
    return id;
  });
}

/** Changes options of the edited pattern. Successive changes of the same options become one undo step. */
export function applyPatternOptions(
  { doc }: Editor,
  patch: Partial<PatternEditState>,
  label = 'Pattern Options',
): void {
  const layer = patternEditLayer(doc);
  if (!layer) return;
  doc.transact(
    label,
    () =>
      doc.update(layer.id, {
        pattern: mergePatternEditOptions(doc, layer, patch),
        ...(patch.name && { name: patch.name }),
      }),
    { coalesce: `pattern-options:${Object.keys(patch).join(',')}` },
  );
}

/** Returns a name that no swatch or pattern has. */
function uniquePatternName(doc: Document, base: string = PATTERN_DEFAULTS.name): string {
  const taken = new Set([...swatchesOf(doc), ...patternsOf(doc)].map(({ name }) => name));
  if (!taken.has(base)) return base;
  let count = 2;
  while (taken.has(`${base} ${count}`)) count++;
  return `${base} ${count}`;
}

/**
 * First finishes the editing of symbols and masks inside the pattern: their changes would be lost together
 * with the layer.
 */
async function leaveInner(app: App, editor: Editor): Promise<PatternEditLayer | null> {
  const { doc } = editor;
  const innermost = () => {
    const layer = patternEditLayer(doc);
    return layer && editWithin(doc, layer);
  };
  for (let inner = innermost(); inner; inner = innermost()) {
    editor.isolation = inner;
    await app.commands.run('object.exitIsolation');
    if (innermost() === inner) return null;
  }
  const layer = patternEditLayer(doc);
  if (layer) finishMaskEditing(editor, layer.id);
  return layer;
}

function setState(doc: Document, id: string, pattern: PatternEditState): void {
  doc.update(id, { pattern });
}

function swatchOf(doc: Document, patternId: string) {
  return swatchesOf(doc).find(({ paint }) => paint?.type === 'pattern' && paint.id === patternId);
}

/** Returns the root objects of a pattern's artwork with their descendants, from bottom to top. */
function patternArtSubtrees({ art }: PatternSwatch) {
  const nodes = new Map(art.nodes.map(node => [node.id, node]));
  return art.roots.flatMap(root => {
    const found = [root];
    for (const id of found) found.push(...(nodes.get(id)?.children ?? []));
    const own = found.flatMap(id => nodes.get(id) ?? []);
    return own.length ? { root, nodes: own } : [];
  });
}

function editViewCentre(editor: Editor): Point {
  const { view } = editor;
  if (view.width > 1) return view.center;
  const board = editor.artboard();
  return board ? rectCenter(board) : { x: 0, y: 0 };
}

/** Returns the valid view options of a pattern. They may come from a file. */
function soundView(stored: Readonly<Record<string, unknown>> = {}): Partial<PatternEditView> {
  return Object.fromEntries(
    PATTERN_EDIT_KEYS.flatMap(key =>
      typeof stored[key] === typeof PATTERN_EDIT_DEFAULTS[key] ? [[key, stored[key]]] : [],
    ),
  );
}
