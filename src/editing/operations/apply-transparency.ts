import { deepEqual } from '../../base/equal';
import type { Node, NodePatch, StyleFields } from '../../core/document/node';
import type { Mixed } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { commonValue } from './apply-paint';
import { changeInStep } from './held-step';
import { tellPanelEdit } from './panel-edits';

/** Properties that determine how an object is composited with the artwork below. */
export type TransparencyPatch = Pick<
  NodePatch,
  'opacity' | 'blendMode' | 'isolate' | 'knockout' | 'knockoutShape'
>;

/**
 * Returns the selected objects. Groups count as one object: transparency applies to the group, not to its
 * contents.
 */
export function transparencyTargets(editor: Editor): readonly Node[] {
  return editor.memo('transparencyTargets', () =>
    editor.topSelection().flatMap(id => {
      const node = editor.doc.get(id);
      return node && node.type !== 'layer' ? node : [];
    }),
  );
}

/** Types whose transparency is also applied to new artwork. That of images and groups is not. */
const DRAWN = new Set<Node['type']>(['path', 'compound', 'text']);

/** Applies the properties that each selected object supports, and updates the style for new artwork. */
export function applyTransparency(
  editor: Editor,
  patch: TransparencyPatch,
  label: string,
  coalesce: string | null = null,
): void {
  tellPanelEdit(editor, 'transparency', patch, label);
  const { isolate, knockout, knockoutShape, ...style } = patch;
  const targets = transparencyTargets(editor);
  const isForNew = Object.keys(style).length > 0 && targets.every(({ type }) => DRAWN.has(type));
  const patches = new Map<string, NodePatch>();
  for (const node of targets) {
    const own: Record<string, unknown> = { ...patch };
    if (node.type !== 'group') for (const key of ['isolate', 'knockout']) delete own[key];
    if (!isInKnockout(editor, node)) delete own.knockoutShape;
    const values = node as unknown as Record<string, unknown>;
    if (Object.keys(own).some(key => !deepEqual(own[key], values[key])))
      patches.set(node.id, own as NodePatch);
  }
  const change = () => {
    if (isForNew) editor.setStyle(style as Partial<StyleFields>);
    editor.doc.updateAll(patches);
  };
  if (patches.size) changeInStep(editor.doc, label, coalesce, change);
  else if (isForNew) editor.setStyle(style as Partial<StyleFields>);
}

/**
 * Returns true if a node's parent is a knockout group, whose members hide the artwork of the group below
 * them.
 */
export function isInKnockout({ doc }: Editor, { parent }: Node): boolean {
  return !!doc.get(parent ?? '')?.knockout;
}

/**
 * Returns the value that the selected objects have in common, or `MIXED`. Without a selection, returns the
 * value for new artwork.
 */
export function commonTransparencyValue<K extends 'opacity' | 'blendMode'>(
  editor: Editor,
  key: K,
  missing: StyleFields[K],
): StyleFields[K] | Mixed {
  const targets = transparencyTargets(editor);
  if (!targets.length) return editor.style[key] ?? missing;
  const value = editor.memo(`transparency:${key}`, () =>
    commonValue(targets.map(node => node[key] ?? missing)),
  );
  return value as StyleFields[K] | Mixed;
}
