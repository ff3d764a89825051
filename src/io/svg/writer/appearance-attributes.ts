import { escapeMarkup } from '../../../base/escape-markup';
import { frameAngleOf } from '../../../core/bounds/frame-angle';
import { APPEARANCE_STROKE_KEYS, hasAppearance, isPathOrCompound } from '../../../core/document/appearance';
import type { Effect, Node } from '../../../core/document/node';
import { applyLiveCorners } from '../../../core/geometry/corners';
import type { Subpath } from '../../../core/geometry/types';
import { hasPathEffectType } from '../../../core/live/path-effect-registry';
import { effectSubpaths, rawSubpaths } from '../../../core/live/path-effects';
import { unbaked } from '../../baked-document';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/**
 * Returns the attributes that let the importer restore an appearance stack. SVG has no such stacks, so each
 * is written as a group with one element for each fill and stroke.
 */
export function appearanceSvgAttrs(writer: SvgFileWriter, node: Node): Markup {
  if (!node.appearanceItem && node.type !== 'group') return '';
  const source = unbaked(node);
  if (source.appearanceItem) return itemAttributes(writer, source);
  if (!hasAppearance(source)) return '';
  const stack = ' data-appearance="stack"';
  const effects = pathEffectsOf(source);
  // If effects of a surrounding group turn its strokes into areas, the stack no longer applies.
  if (effects.some(({ frame, type }) => frame && type === 'outlineStroke')) return '';
  // Effects that bend a whole group depend on its frame, so the object can only keep the resulting outline.
  const isBentByGroup = effects.some(({ frame }) => frame);
  const outlines = isBentByGroup ? effectSubpaths(writer.doc, source) : rawSubpaths(writer.doc, source);
  // Live corners are written as visible curves, like everywhere in SVG.
  const subpaths = outlines.map(({ anchors, closed }) => ({
    anchors: applyLiveCorners(anchors, closed),
    closed,
  }));
  const outline = writer.d(subpaths);
  if (!outline) return stack;
  const notes = effects.length && !isBentByGroup ? json('data-appearance-fx', effects) : '';
  // Effects need the rotation of the object's frame.
  const angle = isBentByGroup ? 0 : frameAngleOf(source);
  const turn = angle ? ` data-appearance-angle="${writer.n(angle)}"` : '';
  return `${stack} data-appearance-d="${outline}"${turn}${notes}`;
}

/**
 * Lets the importer merge a group of two elements, one for the fill and one for the stroke, into one object.
 */
export function objectAttributes(writer: SvgFileWriter, subpaths: readonly Subpath[]): Markup {
  return ` data-appearance="object" data-appearance-d="${writer.d(subpaths)}"`;
}

/** Returns the attributes that mark such an element as the fill or the stroke. */
export function paintAttributes(node: Node, type: 'fill' | 'stroke'): Markup {
  const name = ` data-appearance-item="${type} base"`;
  return type === 'fill' ? name : name + json('data-appearance-spec', strokeValuesOf(node));
}

/** Returns the attributes that identify an item of the stack and hold what SVG attributes can't express. */
function itemAttributes(writer: SvgFileWriter, item: Node): Markup {
  const name = ` data-appearance-item="${escapeMarkup(item.appearanceItem!)}"`;
  const effects = pathEffectsOf(item);
  if (!isPathOrCompound(item) || !(effects.length || hasSpecialStroke(item))) return name;
  // An item has its own effects, followed by those of the whole object.
  const objects = writer.writing.map(({ node }) => unbaked(node));
  const shared = pathEffectsOf(objects.findLast(hasAppearance) ?? item).length;
  const own = effects.slice(0, Math.max(0, effects.length - shared));
  return name + json('data-appearance-spec', { effects: own, ...(item.stroke && strokeValuesOf(item)) });
}

function strokeValuesOf(node: Node): Record<string, unknown> {
  const values = APPEARANCE_STROKE_KEYS.map(key => [key, (node as unknown as Record<string, unknown>)[key]]);
  return Object.fromEntries(values.filter(([, value]) => value != null));
}

function hasSpecialStroke(item: Node): boolean {
  if (!item.stroke) return false;
  const { strokeAlign = 'center', arrowStart, arrowEnd, dashAlign, dash, widthProfile, brush } = item;
  return !!(
    strokeAlign !== 'center' ||
    arrowStart ||
    arrowEnd ||
    widthProfile ||
    brush ||
    (dashAlign && dash?.length)
  );
}

function pathEffectsOf({ effects = [] }: Node): Effect[] {
  return effects.filter(effect => hasPathEffectType(effect.type));
}

function json(name: string, value: unknown): Markup {
  return ` ${name}="${escapeMarkup(JSON.stringify(value))}"`;
}
