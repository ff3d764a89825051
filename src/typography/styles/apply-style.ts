import { createText } from '../../core/document/create-node';
import type { RunOverrides, TextStyle } from '../../core/document/text-types';
import { paraAttrsAt, paragraphIndexAt } from '../../engines/type/layout/paragraphs';
import { CHAR_KEYS, NODE_STYLE_KEYS } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import { setCharAttrs, setParaAttrs } from '../../type/attributes/type-attributes';
import { ensureTypeDefaults } from '../../type/attributes/type-targets';
import { applyStylesToText } from './apply-styles-to-text';
import { restyleTargets, type StyleTargets, styleTargets, tellSession } from './style-targets';
import {
  CHAR_STYLE_KEYS,
  documentStyles,
  effectiveCharStyleAttrs,
  findStyle,
  NORMAL,
  PARA_STYLE_KEYS,
  pickKeys,
  resolveCharStyle,
  resolveParaStyle,
  type StyleKind,
  type StyleLists,
} from './text-styles';

/** Returns the style id as stored in text: null for Normal. */
const tagOf = (id: string): string | null => (id === NORMAL ? null : id);

/** Applies a style to the targeted text or to new type. Overrides are kept unless `clear` is set. */
export function applyTextStyle(app: App, kind: StyleKind, id: string, { clear = false } = {}): void {
  const { editor } = app;
  const lists = editor && documentStyles(editor.doc);
  const style = lists && findStyle(lists[kind], id);
  if (!style) return;
  const targets = styleTargets(app);
  const label = `Apply ${style.name}`;
  if (targets.mode === 'defaults') applyToNewType(app, lists, kind, style);
  else if (isCaretTarget(targets, kind)) setCharAttrs(app, caretAttrs(lists, targets, style), { label });
  else {
    const target = () => ({ id: tagOf(style.id), clear });
    editor.doc.transact(label, () => restyleTargets(editor.doc, targets, { kind, target }));
    tellSession(app);
  }
}

/**
 * Assigns a new style to the text that it was created from, without changing its look. Must run inside a
 * transaction.
 */
export function assignNewStyle(app: App, kind: StyleKind, style: TextStyle): void {
  const targets = styleTargets(app);
  if (targets.mode === 'defaults') return;
  const { doc } = app.editor!;
  if (isCaretTarget(targets, kind)) setCharAttrs(app, caretAttrs(documentStyles(doc), targets, style));
  else restyleTargets(doc, targets, { kind, target: () => ({ id: tagOf(style.id), keep: true }) });
}

/** Removes all overrides from the targeted text. */
export function clearStyleOverrides(app: App, kind: StyleKind): void {
  const targets = styleTargets(app);
  if (!app.editor || targets.mode === 'defaults') return;
  const { doc } = app.editor;
  const target = (id: string | null) => ({ id, clear: true });
  doc.transact('Clear Overrides', () => restyleTargets(doc, targets, { kind, target }));
  tellSession(app);
}

type SessionTargets = Extract<StyleTargets, { mode: 'session' }>;

/** Whether a character style only applies to text typed next at the caret. */
export function isCaretTarget(targets: StyleTargets, kind: StyleKind): targets is SessionTargets {
  return targets.mode === 'session' && kind === 'char' && targets.start === targets.end;
}

function caretAttrs(lists: StyleLists, { node, start }: SessionTargets, { id }: TextStyle): RunOverrides {
  const { paraStyle } = paraAttrsAt(node, paragraphIndexAt(node.text, start));
  return { ...effectiveCharStyleAttrs(lists, paraStyle, id), charStyle: tagOf(id) };
}

function applyToNewType(app: App, lists: StyleLists, kind: StyleKind, { id }: TextStyle): void {
  const { char, para } = ensureTypeDefaults(app);
  if (kind === 'char') {
    setCharAttrs(app, { ...effectiveCharStyleAttrs(lists, para.paraStyle, id), charStyle: tagOf(id) });
    return;
  }
  const attrs = resolveParaStyle(lists.para, id);
  setParaAttrs(app, { ...pickKeys(attrs, PARA_STYLE_KEYS), paraStyle: tagOf(id) });
  setCharAttrs(app, {
    ...pickKeys(attrs, CHAR_STYLE_KEYS),
    ...pickKeys(resolveCharStyle(lists.char, char.charStyle), CHAR_KEYS),
  });
}

/** Updates the attributes of new type after its styles have changed. */
export function restyleNewType(app: App, oldLists: StyleLists, newLists: StyleLists): void {
  const defaults = ensureTypeDefaults(app);
  const patch = applyStylesToText(createText('', 0, 0, defaults), { oldLists, newLists });
  for (const key of ['char', 'para', ...NODE_STYLE_KEYS] as const)
    if (patch && key in patch) Object.assign(defaults, { [key]: patch[key as keyof typeof patch] });
}

/** Updates new type without a style after the Normal style has changed. */
export function syncDefaultsWithNormal(app: App, lists: StyleLists, kind: StyleKind): void {
  const defaults = ensureTypeDefaults(app);
  const { char, para } = defaults;
  if (kind === 'char' ? char.charStyle : para.paraStyle) return;
  const attrs = kind === 'char' ? resolveCharStyle(lists.char, NORMAL) : resolveParaStyle(lists.para, NORMAL);
  Object.assign(defaults, pickKeys(attrs, NODE_STYLE_KEYS));
  if (kind === 'para') defaults.para = { ...para, ...pickKeys(attrs, PARA_STYLE_KEYS) };
  if (!char.charStyle) defaults.char = { ...char, ...pickKeys(attrs, CHAR_KEYS) } as typeof char;
}
