import { deepEqual } from '../../base/equal';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { CharAttrs, TextPaints } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import { NODE_STYLE_KEYS } from '../../engines/type/layout/styled-ranges';

/** Style fields to change. `char` applies to text. Null clears a field. */
export type StylePatch = Omit<NodePatch, 'char'> & { char?: Partial<CharAttrs> };

/** The style of an object, a text run or one of several fills and strokes. */
export type Look = Readonly<NodePatch>;

/** Style fields to change, each with a function of its current value. */
export type LookChange = { [K in keyof NodePatch]?: (value: NodePatch[K], look: Look) => NodePatch[K] };

/** Letters have paints, but for example no arrowheads or dashes. */
export const isOfLetters = (key: string): key is 'char' | keyof TextPaints =>
  key === 'char' || NODE_STYLE_KEYS.includes(key as keyof TextPaints);

/** Returns the part of a change that applies to letters. */
export const lettersOf = <T extends StylePatch | LookChange>(change: T): T =>
  Object.fromEntries(Object.entries(change).filter(([key]) => isOfLetters(key))) as T;

/** Returns the patch of a change, without values that stay the same. */
export function changedLook(look: Look, change: LookChange): NodePatch {
  const edits = Object.entries(change) as [keyof NodePatch, (value: unknown, look: Look) => unknown][];
  return Object.fromEntries(
    edits.flatMap(([key, edit]) => {
      const value = edit(look[key] ?? undefined, look);
      return deepEqual(value ?? null, look[key] ?? null) ? [] : [[key, value]];
    }),
  );
}

/** Paints that can be edited on the canvas, one per object. */
export interface EditedPaints {
  nodes: readonly Node[];
  paintOf(node: Node): Paint | null | undefined;
  /** Returns the patch that gives a node another paint. */
  repainted(node: Node, paint: Paint): NodePatch;
}

/**
 * What the paint controls can show and change before the selected objects themselves, from the innermost
 * thing that is being edited outwards.
 */
const INNERMOST_FIRST = [
  'letters',
  'symbolParts',
  'regions',
  'meshes',
  'flares',
  'dimensions',
  'appearanceItem',
] as const;

/** A feature that stores paints elsewhere than in the style fields of the selected objects. */
export interface PaintStyleHook {
  of: (typeof INNERMOST_FIRST)[number];
  /** Applies a patch to what it stores. Returns true if nothing else is to be changed. */
  applyStyle(editor: Editor, patch: StylePatch, label: string, coalesce?: string | null): boolean;
  /** Returns the common value, or undefined if the controls show something else. */
  commonStyle(editor: Editor, key: string): unknown;
  /** Like `applyStyle`, but changes each value on its own. Without it, differing values stay as they are. */
  changeEach?(editor: Editor, change: LookChange, label: string, coalesce: string | null): boolean;
  /** Returns all values, or undefined if the controls show something else. */
  eachValue?(editor: Editor, key: string): readonly unknown[] | undefined;
  /** Returns the paints that the Gradient tool edits. */
  editedPaints?(editor: Editor): EditedPaints | undefined;
}

/** Registered by features. They are asked in the order of `INNERMOST_FIRST`, regardless of registration. */
export const paintStyleHooks: PaintStyleHook[] = [];

/** Asks one feature after the other and returns the first answer that is neither undefined nor false. */
export function askInnermostFirst<T>(ask: (hook: PaintStyleHook) => T): T | undefined {
  for (const place of INNERMOST_FIRST)
    for (const hook of paintStyleHooks) {
      const answer = hook.of === place && ask(hook);
      if (answer !== undefined && answer !== false) return answer;
    }
  return undefined;
}

/** Applies a patch to what features store. Returns true if the selected objects are not to be changed. */
export const applyElsewhere: PaintStyleHook['applyStyle'] = (...patch) =>
  !!askInnermostFirst(hook => hook.applyStyle(...patch));

/**
 * Returns the common value of what a feature stores, or undefined if that of the selected objects applies.
 */
export const commonElsewhere: PaintStyleHook['commonStyle'] = (...asked) =>
  askInnermostFirst(hook => hook.commonStyle(...asked));

/** Returns the other texts that share their paints with a text, such as linked frames. */
export const sharedPaints: { sharing?(doc: DocumentView, text: TextNode): readonly TextNode[] } = {};

/** Returns a node and all others that share their paints with it. */
export const paintedAlike = (doc: DocumentView, node: Node): readonly Node[] =>
  node.type === 'text' ? [node, ...(sharedPaints.sharing?.(doc, node) ?? [])] : [node];

/**
 * Hooks for groups whose visible paints belong to parts that aren't objects, such as Paint Regions. The paint
 * controls treat these groups as single objects. Both hooks return null for other nodes.
 */
export const groupPaints: {
  /** Returns the value that each part has for a style field. */
  values?(doc: DocumentView, node: Node, key: string): readonly unknown[] | null;
  /**
   * Returns the patch that restyles each part by its current look. Parts without a stroke take that of
   * `current` when they get a weight.
   */
  restyled?(
    doc: DocumentView,
    node: Node,
    patchOf: (look: Look) => StylePatch,
    current?: Look,
  ): NodePatch | null;
} = {};
