import { isEqual } from '../../base/equal';
import type { Node, NodePatch, StyleFields } from '../../core/document/node';
import type { Mixed } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { commonValue } from './apply-paint';
import { changeInStep } from './held-step';
import { panelEdits } from './panel-edits';

/** How whole objects are laid over what lies beneath them. */
export type TransparencyPatch = Pick<
  NodePatch,
  'opacity' | 'blendMode' | 'isolate' | 'knockout' | 'knockoutShape'
>;

/** The selected objects, each as a whole: a group is made transparent itself, and not what it holds. */
export function transparencyTargets(editor: Editor): readonly Node[] {
  return editor.memo('transparencyTargets', () =>
    editor.topSelection().flatMap(id => {
      const node = editor.doc.get(id);
      return node && node.type !== 'layer' ? node : [];
    }),
  );
}

/** What can look like something newly drawn; a pale photo or group says nothing of the next drawing. */
const DRAWN = new Set<Node['type']>(['path', 'compound', 'text']);

/** Changes the selected objects as far as each of them can have what is asked for, and the style of new ones. */
export function applyTransparency(
  editor: Editor,
  patch: TransparencyPatch,
  label: string,
  coalesce: string | null = null,
): void {
  panelEdits.made?.(editor, 'transparency', patch, label);
  const { isolate, knockout, knockoutShape, ...style } = patch;
  const targets = transparencyTargets(editor);
  const isForNew = Object.keys(style).length > 0 && targets.every(({ type }) => DRAWN.has(type));
  const patches = new Map<string, NodePatch>();
  for (const node of targets) {
    const own: Record<string, unknown> = { ...patch };
    if (node.type !== 'group') for (const key of ['isolate', 'knockout']) delete own[key];
    if (!isInKnockout(editor, node)) delete own.knockoutShape;
    const values = node as unknown as Record<string, unknown>;
    if (Object.keys(own).some(key => !isEqual(own[key], values[key]))) patches.set(node.id, own as NodePatch);
  }
  const change = () => {
    if (isForNew) editor.setStyle(style as Partial<StyleFields>);
    editor.doc.updateAll(patches);
  };
  if (patches.size) changeInStep(editor.doc, label, coalesce, change);
  else if (isForNew) editor.setStyle(style as Partial<StyleFields>);
}

/** Whether a node stands in a group whose members hide what the group has drawn beneath them. */
export function isInKnockout({ doc }: Editor, { parent }: Node): boolean {
  return !!doc.get(parent ?? '')?.knockout;
}

/** What the selected objects have in common, or the style of new ones where nothing is selected. */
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
