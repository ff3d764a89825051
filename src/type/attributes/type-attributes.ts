import type { TextNode } from '../../core/document/node';
import type { ParaAttrs, ResolvedStyle, RunOverrides, TextPaints } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import { changeInStep } from '../../editing/operations/held-step';
import { tellPanelEdit } from '../../editing/operations/panel-edits';
import { faceInFamily } from '../../engines/type/fonts/catalog';
import { loadStyleFace } from '../../engines/type/fonts/load-fonts';
import {
  changeParaRange,
  type MixedParaAttrs,
  paraAttrsAt,
  paragraphIndexAt,
  paragraphRanges,
  paraStyleOverRange,
  styleParaRange,
  touchedParagraphs,
} from '../../engines/type/layout/paragraphs';
import {
  applyStyleToText,
  changesText,
  type Restyle,
  restyleCharRange,
  restyleText,
  type TextPatch,
} from '../../engines/type/layout/restyle-text';
import { ownSizes, seenSizes } from '../../engines/type/layout/seen-sizes';
import {
  MIXED,
  type MixedStyle,
  NODE_STYLE_KEYS,
  PARA_KEYS,
  RUN_KEYS,
  styleOverRange,
  stylesInRange,
  typedStyle,
  valuesEqual,
} from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { TypeSession } from '../editing/type-session';
import { activeTypeSession, ensureTypeDefaults, selectedStoryHeads } from './type-targets';

/**
 * Reads and changes type attributes for all type controls. They apply to the edited range, or else to the
 * selected texts, or else to the defaults for new type.
 */

declare module '../../shell/app/app' {
  interface AppEvents {
    /** A font family was chosen. Passes its name. */
    'font-applied': string;
  }
}

/** The smallest and largest font size in points. */
export const FONT_SIZE_RANGE = [0.1, 1296] as const;
export const FONT_SIZE_PRESETS: readonly number[] = [6, 7, 8, 9, 10, 11, 12, 14, 18, 21, 24, 36, 48, 60, 72];

/** The name of the undo step. Steps with the same `coalesce` key are merged. */
export interface ChangeOptions {
  label?: string;
  coalesce?: string | null;
}

/**
 * Returns the character attributes, with `MIXED` where they differ. Sizes are those visible on the canvas.
 * Returns null if the edited text no longer exists.
 */
export function getCharAttrs(app: App): MixedStyle | null {
  const session = activeTypeSession(app);
  if (session) {
    const { node, pending } = session;
    if (!node) return null;
    const { start, end } = session.range;
    const style = styleOverRange(node, start, end);
    return seenSizes(node, start === end && pending ? { ...style, ...pending } : style);
  }
  const selected = app.editor && selectedCharAttrs(app.editor);
  if (selected) return selected;
  const { char, fill, stroke, strokeWidth } = ensureTypeDefaults(app);
  return { ...char, fill, stroke, strokeWidth };
}

/**
 * Returns all styles that type controls would change, for controls that depend on several attributes. Sizes
 * are as visible.
 */
export function getCharStyles(app: App): ResolvedStyle[] {
  const stylesOf = (node: TextNode, start: number, end: number, pending?: RunOverrides | null) =>
    stylesInRange(node, start, end).map(style => seenSizes(node, { ...style, ...pending }));
  const session = activeTypeSession(app);
  if (session) {
    const { node, range, pending } = session;
    return node ? stylesOf(node, range.start, range.end, range.start === range.end ? pending : null) : [];
  }
  const heads = app.editor ? selectedStoryHeads(app.editor) : [];
  if (heads.length) return heads.flatMap(head => stylesOf(head, 0, Math.max(1, head.text.length)));
  const { char, fill, stroke, strokeWidth } = ensureTypeDefaults(app);
  return [{ ...char, fill, stroke, strokeWidth }];
}

export function setCharAttrs(app: App, patch: RunOverrides, options: ChangeOptions = {}): void {
  const { label = 'Character', coalesce = null } = options;
  const own = (text: TextNode) => ownSizes(text, patch);
  const session = activeTypeSession(app);
  if (session) {
    if (session.node) changeSession(session, () => own(session.node!), label, coalesce);
    return;
  }
  if (app.editor) tellPanelEdit(app.editor, 'characters', patch, label);
  if (!restyleStories(app.editor, head => applyStyleToText(head, own(head)), label, coalesce))
    changeDefaults(app, patch);
}

/** Returns the changes for a style. Gets its visible sizes and the attributes of its paragraph. */
export type CharChange = (style: ResolvedStyle, para: ParaAttrs) => RunOverrides;

/** Changes each style separately, based on its present values. For example, it enlarges every font size. */
export function changeCharAttrs(app: App, change: CharChange, options: ChangeOptions = {}): void {
  const { label = 'Character', coalesce = null } = options;
  const changeOf =
    (text: TextNode): Restyle =>
    (style, offset) => {
      const para = paraAttrsAt(text, paragraphIndexAt(text.text, offset));
      return ownSizes(text, change(seenSizes(text, style), para));
    };
  const session = activeTypeSession(app);
  if (session) {
    if (session.node) changeSession(session, changeOf(session.node), label, coalesce);
  } else if (!restyleStories(app.editor, head => restyleText(head, changeOf(head)), label, coalesce)) {
    const { char, para, fill, stroke, strokeWidth } = ensureTypeDefaults(app);
    changeDefaults(app, change({ ...char, fill, stroke, strokeWidth }, para));
  }
}

function changeDefaults(app: App, patch: RunOverrides): void {
  const defaults = ensureTypeDefaults(app);
  const isPaint = ([key]: [string, unknown]) => NODE_STYLE_KEYS.includes(key as keyof TextPaints);
  const entries = Object.entries(patch);
  const chars = Object.fromEntries(entries.filter(entry => !isPaint(entry)));
  Object.assign(defaults, Object.fromEntries(entries.filter(isPaint)), {
    char: { ...defaults.char, ...chars },
  });
  void loadStyleFace(defaults.char);
  app.dock?.update();
}

/** Same as `getCharAttrs`, but for paragraphs. */
export function getParaAttrs(app: App): MixedParaAttrs | null {
  const session = activeTypeSession(app);
  if (session) {
    const { node } = session;
    return node && seenSizes(node, paraStyleOverRange(node, ...touchedParagraphs(node, session.range)));
  }
  return (app.editor && selectedParaAttrs(app.editor)) ?? { ...ensureTypeDefaults(app).para };
}

export function setParaAttrs(
  app: App,
  patch: Partial<ParaAttrs>,
  options: ChangeOptions & { first?: Partial<ParaAttrs> } = {},
): void {
  const { first } = options;
  if (app.editor && !activeTypeSession(app) && !first)
    tellPanelEdit(app.editor, 'paragraphs', patch, options.label ?? 'Paragraph');
  /** `first` has additional values for the first paragraph. */
  const restyle: ParagraphRestyle = (node, from, to) => {
    const changed = { ...node, ...styleParaRange(node, from, to, ownSizes(node, patch)) };
    const { para, paras } = first
      ? { ...changed, ...styleParaRange(changed, from, from, ownSizes(node, first)) }
      : changed;
    return { para, paras };
  };
  restyleParagraphs(app, restyle, () => ({ ...patch, ...first }), options);
}

/** Changes each paragraph separately, based on its present values. For example, it increases every indent. */
export function changeParaAttrs(
  app: App,
  change: (attrs: ParaAttrs) => Partial<ParaAttrs>,
  options: ChangeOptions = {},
): void {
  const restyle: ParagraphRestyle = (node, from, to) =>
    changeParaRange(node, from, to, attrs => ownSizes(node, change(seenSizes(node, attrs))));
  restyleParagraphs(app, restyle, change, options);
}

/** Returns a patch that changes the paragraphs `from` to `to` of a text. */
type ParagraphRestyle = (node: TextNode, from: number, to: number) => TextPatch;

function restyleParagraphs(
  app: App,
  restyle: ParagraphRestyle,
  changeDefaults: (attrs: ParaAttrs) => Partial<ParaAttrs>,
  { label = 'Paragraph', coalesce = null }: ChangeOptions,
): void {
  const session = activeTypeSession(app);
  if (session) {
    const { node } = session;
    if (!node) return;
    session.edit(label, restyle(node, ...touchedParagraphs(node, session.range)), coalesce);
    session.changed();
    return;
  }
  const restyleAll = (head: TextNode) => restyle(head, 0, paragraphRanges(head.text).length - 1);
  if (restyleStories(app.editor, restyleAll, label, coalesce)) return;
  const defaults = ensureTypeDefaults(app);
  defaults.para = { ...defaults.para, ...changeDefaults(defaults.para) };
  app.dock?.update();
}

/**
 * Returns the common attributes of the selected texts, or null if there are none. Cached, since every control
 * in a panel needs them.
 */
function selectedCharAttrs(editor: Editor): MixedStyle | null {
  return editor.memo('char-attrs', () => {
    const heads = selectedStoryHeads(editor);
    const styles = heads.map(head => seenSizes(head, styleOverRange(head, 0, Math.max(1, head.text.length))));
    return styles.length ? mergeMixed(styles, RUN_KEYS) : null;
  });
}

function selectedParaAttrs(editor: Editor): MixedParaAttrs | null {
  return editor.memo('para-attrs', () => {
    const heads = selectedStoryHeads(editor);
    const attrs = heads.map(head =>
      seenSizes(head, paraStyleOverRange(head, 0, paragraphRanges(head.text).length - 1)),
    );
    return attrs.length ? mergeMixed(attrs, PARA_KEYS) : null;
  });
}

/** Applies a font family. Keeps weight and style where the new family has them. */
export function applyFontFamily(app: App, family: string): void {
  const inFamily: CharChange = ({ fontWeight, fontStyle }) => {
    const face = faceInFamily(family, { weight: fontWeight, style: fontStyle });
    return { fontFamily: family, fontWeight: face.weight, fontStyle: face.style };
  };
  if (app.editor && !activeTypeSession(app)) tellPanelEdit(app.editor, 'font', { family }, 'Font');
  changeCharAttrs(app, inFamily, { label: 'Font' });
  app.emit('font-applied', family);
}

/**
 * Changes the edited range. Without one, the changes apply to the next typed text, and to an empty text
 * itself.
 */
function changeSession(session: TypeSession, change: Restyle, label: string, coalesce: string | null): void {
  const { node, range } = session;
  if (!node) return;
  if (range.start < range.end) {
    session.edit(label, { runs: restyleCharRange(node, range.start, range.end, change) }, coalesce);
    session.changed();
    return;
  }
  const patch = change({ ...typedStyle(node, range.start), ...session.pending }, range.start);
  if (!node.text) session.edit(label, applyStyleToText(node, patch), coalesce);
  session.setPending({ ...session.pending, ...patch });
}

/** Changes the stories of all selected texts in one undo step. Returns whether any text is selected. */
function restyleStories(
  editor: Editor | null,
  restyle: (head: TextNode) => TextPatch,
  label: string,
  coalesce: string | null,
): boolean {
  const heads = editor ? selectedStoryHeads(editor) : [];
  if (!editor || !heads.length) return false;
  const { doc } = editor;
  const changes = heads
    .map(head => ({ head, patch: restyle(head) }))
    .filter(({ head, patch }) => changesText(head, patch));
  const update = () => {
    for (const { head, patch } of changes) doc.update(head.id, patch);
  };
  if (changes.length) changeInStep(doc, label, coalesce, update);
  return true;
}

/** Merges records. Values that differ become `MIXED`. */
function mergeMixed<T extends object>([first, ...others]: T[], keys: readonly (keyof T)[]): T {
  const combined = { ...first };
  for (const key of keys)
    if (others.some(other => !valuesEqual(other[key], first[key]))) combined[key] = MIXED as T[keyof T];
  return combined;
}
