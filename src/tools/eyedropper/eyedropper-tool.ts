/*
 * Transfers style between objects by clicking. A plain click samples the object under the pointer,
 * makes the result the current style and applies it to the selection; with Alt the current style
 * goes to the clicked object instead. In both directions `pickKeys` drops the groups that the user
 * has excluded in the options. Hooks can add to a sample or take over its application, and
 * everything a click changes happens in one transaction.
 */
import type { Document } from '../../core/document/document';
import type { Node, NodePatch, StyleFields, TextNode } from '../../core/document/node';
import { STYLE_KEYS } from '../../core/document/node-defaults';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { CharAttrs, ResolvedStyle } from '../../core/document/text-types';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { Tool } from '../../editing/gestures/tool';
import { applyStyleToNode } from '../../editing/operations/apply-paint';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import { fittingStyle } from '../../engines/paint/fitting-paint';
import { caretGeometry, charIndexAtPoint } from '../../engines/type/layout/caret';
import { layoutText } from '../../engines/type/layout/layout';
import { seenSizes } from '../../engines/type/layout/seen-sizes';
import { CHAR_KEYS, styleAt } from '../../engines/type/layout/styled-ranges';
import { eyedropperHooks } from './eyedropper-hooks';

/** The groups of attributes that can be excluded. */
const EYEDROPPER_GROUPS = {
  fill: 'Fill',
  stroke: 'Stroke',
  transparency: 'Transparency',
  character: 'Character',
};

type Group = keyof typeof EYEDROPPER_GROUPS;
type StyleKey = keyof StyleFields | 'appearance';

const GROUPS = Object.keys(EYEDROPPER_GROUPS) as Group[];

/** The groups that a key belongs to. Keys that aren't listed belong to the stroke. */
const GROUPS_OF_KEY: Partial<Record<StyleKey, readonly Group[]>> = {
  fill: ['fill'],
  appearance: ['fill', 'stroke'],
  opacity: ['transparency'],
  blendMode: ['transparency'],
};

/**
 * This only tells the compiler about the preference. The call below supplies its default at run
 * time, and both are needed.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Groups are included by default. */
    eyedropperGroups: Partial<Record<Group, boolean>>;
  }
}
declarePreferences({ eyedropperGroups: {} });

/** Copies the appearance of an object to the selection, or with Alt the current style to an object. */
export class EyedropperTool extends Tool {
  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    const hit = editor && hitTestDocument(editor.doc, event.x, event.y, hitTolerance(editor, 3));
    // A click on nothing changes neither the current style nor the selection.
    if (!hit) return;
    const groups = eyedropperGroups(editor.prefs);
    if (event.alt) {
      const style = pickKeys(editor.style as NodePatch, groups);
      this.inStep(doc => {
        // The first hook that returns true ends the search, and the ordinary application is then
        // skipped.
        if (!eyedropperHooks.some(hook => hook.give?.(editor, style, hit, event)))
          applyStyleToNode(doc, hit, style);
      });
      return;
    }
    const style = fittingStyle(pickKeys(hit, groups));
    // Later sources win: the style of the clicked character replaces that of the whole text, and
    // hooks can replace both. A hook that returns null or undefined adds nothing, as
    // `Object.assign` ignores such sources.
    if (hit.type === 'text') Object.assign(style, characterStyle(hit, event, groups));
    for (const hook of eyedropperHooks) Object.assign(style, hook.sample?.(editor, hit, event));
    this.inStep(doc => {
      // This comes before the hooks, so the current style changes even if one of them takes over
      // or nothing is selected.
      editor.setStyle(style as Partial<StyleFields>);
      if (eyedropperHooks.some(hook => hook.apply?.(editor, style, hit))) return;
      // The sampled object may itself be selected. It is left out, so that a text doesn't get the
      // style of one character throughout.
      for (const node of editor.selectedNodes()) if (node.id !== hit.id) applyStyleToNode(doc, node, style);
    });
  }

  override async openOptions(): Promise<void> {
    const { app } = this;
    const groups = eyedropperGroups(app.prefs);
    const values = await app.dialogs.form<Record<Group, boolean>>({
      title: 'Eyedropper Options',
      description: 'Attributes the Eyedropper picks up and applies.',
      fields: GROUPS.map(key => ({
        key,
        label: EYEDROPPER_GROUPS[key],
        type: 'checkbox',
        value: groups.has(key),
      })),
    });
    // There are no values if the dialog is canceled, and the stored groups stay as they were.
    if (values) app.prefs.set('eyedropperGroups', values);
  }

  private inStep(change: (doc: Document) => void): void {
    // Without a document nothing happens. The change is passed on with the document that was
    // checked here.
    const { doc } = this;
    if (doc) this.beginChange(() => doc.transact('Eyedropper', () => change(doc)));
  }
}

/** Fields that are also copied if they are undefined. */
const TAKEN_AWAY: readonly string[] = ['appearance', 'brush', 'widthProfile'];

/** Returns the included groups. */
function eyedropperGroups(prefs: Preferences): ReadonlySet<Group> {
  const stored = prefs.get('eyedropperGroups');
  // Only an explicit false excludes a group. With `{ stroke: false }` stored, fill, transparency
  // and character remain.
  return new Set(GROUPS.filter(group => stored[group] ?? true));
}

/**
 * Returns the style fields of the groups. Appearance, brush and width profile are included even if undefined,
 * so that the target loses its own.
 */
function pickKeys(from: Node | NodePatch, groups: ReadonlySet<Group>): StylePatch {
  const source = from as Record<string, unknown>;
  // Effects are never copied. A key that is in both lists does no harm, since its two entries are
  // equal and end up as one.
  const keys = [...STYLE_KEYS.filter(key => key !== 'effects'), ...TAKEN_AWAY] as StyleKey[];
  return Object.fromEntries(
    keys
      .filter(key => (GROUPS_OF_KEY[key] ?? ['stroke']).every(group => groups.has(group)))
      .filter(key => source[key] !== undefined || TAKEN_AWAY.includes(key))
      .map(key => [key, source[key]]),
  );
}

/** Returns the style of the character under the pointer. */
function characterStyle(node: TextNode, event: ToolEvent, groups: ReadonlySet<Group>): StylePatch {
  const style = seenSizes(node, styleUnder(node, event));
  const patch: StylePatch = {};
  // Null states that there is no fill, whereas undefined would leave that open to whoever applies
  // the patch.
  if (groups.has('fill')) patch.fill = style.fill ?? null;
  if (groups.has('stroke')) {
    patch.stroke = style.stroke ?? null;
    patch.strokeWidth = style.strokeWidth;
  }
  // Keys without a value stay in the patch as undefined. Only `altGlyph` is left out.
  if (groups.has('character'))
    patch.char = Object.fromEntries(
      CHAR_KEYS.filter(key => key !== 'altGlyph').map(key => [key, style[key]]),
    ) as Partial<CharAttrs>;
  return patch;
}

function styleUnder(node: TextNode, { x, y }: ToolEvent): ResolvedStyle {
  try {
    const layout = layoutText(node);
    // The layout is in the coordinates of the text, so the pointer has to go back through the
    // transform of the node.
    const at = applyMatrix(invertMatrix(node.transform), x, y);
    const caret = charIndexAtPoint(layout, at.x, at.y);
    const { u, line } = caretGeometry(layout, caret);
    // A caret lies between two characters, and the nearest one can be on either side of the
    // pointer. If caret 3 is nearest and the pointer is before it, character 2 was clicked;
    // otherwise it is character 3. Positions are compared along the line, with the mapping of that
    // line if it has one.
    const before = (layout.lines[line]?.fromLocal ?? layout.fromLocal)(at.x, at.y).u < u;
    return styleAt(layout.source, before ? caret - 1 : caret);
  } catch {
    // The style is available even if the text can't be laid out.
    return styleAt(node, 0);
  }
}
