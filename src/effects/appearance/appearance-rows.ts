import { effectiveAppearance } from '../../core/document/appearance';
import type { AppearanceItem, BlendMode, Effect, Node } from '../../core/document/node';
import type { Mixed, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { describeEffect } from '../../core/live/effect-types';
import { MIXED } from '../../engines/paint/paint';
import { BLEND_MODE_LABELS } from '../../shell/ui/paint-swatch';
import {
  appearanceOwners,
  appearanceSelection,
  commonItemValue,
  itemValue,
  selectedObjects,
  stackInfo,
} from './appearance-target';
import { commonLook } from './common-look';

/** A row of the Appearance panel. */
export interface AppearanceRow {
  /** Stable for the same position in the list. */
  readonly id: string;
  readonly kind: 'fill' | 'stroke' | 'contents' | 'effect' | 'opacity' | 'note';
  /** The index of the item in the stack, or null for the whole objects. */
  readonly item: number | null;
  /** The type of paint of that item. */
  readonly paints: 'fill' | 'stroke' | null;
  /** The index in the list of effects. */
  readonly effect: number | null;
  readonly text: string;
  /** Null if the row can't be hidden. */
  readonly hidden: boolean | null;
  /** Whether the effects of an item are listed below it, or null if there is nothing to list. */
  readonly open: boolean | null;
  /** Whether the item has effects or transparency that aren't listed. */
  readonly holdsMore: boolean;
  readonly removable: boolean;
  readonly paint: Paint | Mixed | null;
  /** The weight of a visible stroke. */
  readonly weight: number | Mixed | null;
}

const PLAIN = {
  item: null,
  paints: null,
  effect: null,
  hidden: null,
  open: null,
  holdsMore: false,
  removable: false,
  paint: null,
  weight: null,
};

/**
 * Returns the rows for the selected objects: the stack from top to bottom, followed by effects and opacity of
 * the whole objects. Without a selection, returns those of new artwork. `isOpen` tells which items list their
 * effects.
 */
export function appearanceRows(editor: Editor, isOpen: (item: number) => boolean): AppearanceRow[] {
  return [...stackRows(editor, isOpen), ...objectEffectRows(editor), objectOpacityRow(editor)];
}

function stackRows(editor: Editor, isOpen: (item: number) => boolean): AppearanceRow[] {
  const stack = stackInfo(editor);
  if (stack && !stack.same) return [note('Mixed Appearances')];
  if (stack) {
    return stack.items
      .flatMap((item, index) => {
        const own = itemRow(item, index, key => commonItemValue(editor, index, key));
        if (item.type === 'contents')
          return [[{ ...own, text: contentsName(editor), hidden: !!item.hidden }]];
        const open = isOpen(index);
        const row = {
          ...own,
          hidden: !!item.hidden,
          removable: true,
          open,
          holdsMore: !open && hasMore(item),
        };
        return [open ? [row, ...itemDetails(item, index, item.type)] : [row]];
      })
      .reverse()
      .flat();
  }
  if (appearanceSelection(editor).length) return [];
  const style = { ...editor.style, type: 'path' } as unknown as Node;
  return effectiveAppearance(style)
    .map((item, index) => {
      const row = itemRow(item, index, key => itemValue(style, index, key));
      return { ...row, removable: !!item.base && !!row.paint };
    })
    .reverse();
}

function itemRow(item: AppearanceItem, index: number, read: (key: string) => unknown): AppearanceRow {
  const { type } = item;
  const row = { ...PLAIN, id: `item:${index}`, kind: type, item: index, text: '' };
  if (type === 'contents') return row;
  const paint = read(type) as Paint | Mixed | null;
  const weight = type === 'stroke' && paint ? (read('strokeWidth') as number | Mixed | null) : null;
  return { ...row, paints: type, text: type === 'fill' ? 'Fill' : 'Stroke', paint, weight };
}

/** Returns the rows for an item's effects and transparency. */
function itemDetails(item: AppearanceItem, index: number, paints: 'fill' | 'stroke'): AppearanceRow[] {
  const text = opacityText(item.opacity ?? 1, item.blendMode ?? 'normal');
  return [
    ...(item.effects ?? []).map((effect, at) => ({ ...effectRow(effect, at, index), paints })),
    { ...PLAIN, id: `item:${index}:opacity`, kind: 'opacity', item: index, paints, text },
  ];
}

function hasMore({ effects, opacity = 1, blendMode = 'normal' }: AppearanceItem): boolean {
  return !!effects?.length || opacity !== 1 || blendMode !== 'normal';
}

function contentsName(editor: Editor): string {
  return appearanceOwners(editor)[0]?.type === 'text' ? 'Characters' : 'Contents';
}

function objectEffectRows(editor: Editor): AppearanceRow[] {
  const { effects = editor.style.effects } = commonLook(editor, selectedObjects(editor));
  if (effects === MIXED) return [note('Mixed Effects')];
  return effects.map((effect, at) => effectRow(effect, at, null));
}

function effectRow(effect: Effect, at: number, item: number | null): AppearanceRow {
  return {
    ...PLAIN,
    id: item === null ? `effect:${at}` : `item:${item}:effect:${at}`,
    kind: 'effect',
    item,
    effect: at,
    text: describeEffect(effect),
    hidden: !!effect.hidden,
    removable: true,
  };
}

function objectOpacityRow(editor: Editor): AppearanceRow {
  const { opacity = editor.style.opacity, blendMode = editor.style.blendMode } = commonLook(
    editor,
    selectedObjects(editor),
  );
  return { ...PLAIN, id: 'opacity', kind: 'opacity', text: opacityText(opacity, blendMode) };
}

function opacityText(opacity: number | Mixed, blendMode: BlendMode | Mixed): string {
  const amount = opacity === MIXED ? 'Mixed' : opacity === 1 ? 'Default' : `${Math.round(opacity * 100)}%`;
  const blending = blendMode === 'normal' || blendMode === MIXED ? '' : ` ${BLEND_MODE_LABELS[blendMode]}`;
  return `Opacity: ${amount}${blending}`;
}

function note(text: string): AppearanceRow {
  return { ...PLAIN, id: text, kind: 'note', text };
}
