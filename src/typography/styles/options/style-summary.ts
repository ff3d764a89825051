import type { DocumentView } from '../../../core/document/document-view';
import type { Paint } from '../../../core/document/paint-types';
import type { ListSpec, StyleAttrs, TabStop } from '../../../core/document/text-types';
import { formatLength } from '../../../core/document/units';
import { swatchById } from '../../../engines/paint/swatches';
import { faceStyleName } from '../../../engines/type/fonts/catalog';
import type { StyleKind } from '../text-styles';
import { type StyleField, type StyleValue, sectionsFor } from './style-sections';

/**
 * Formats a value as shown in the dialog, or returns an empty string for none. Swatches are shown by name.
 */
export function styleFieldText(field: StyleField, value: StyleValue, doc?: DocumentView): string {
  if (value === undefined) return '';
  switch (field.type) {
    case 'pt':
      return value === null ? 'Auto' : formatLength(value as number);
    case 'percent':
      return `${value}%`;
    case 'angle':
      return `${value}°`;
    case 'paint':
      return paintText(value as Paint | null, doc);
    case 'select':
      return field.options.find(option => option.value === value)?.label ?? String(value);
    case 'tabs':
      return tabStopsSummary(value as TabStop[] | null);
    case 'list':
      return listSummary(value as ListSpec | null);
    default:
      return String(value);
  }
}

function paintText(paint: Paint | null, doc: DocumentView | undefined): string {
  if (!paint) return 'None';
  if (paint.type !== 'solid') return 'Gradient';
  const swatch = doc && swatchById(doc, paint.swatchId);
  if (!swatch) return paint.color;
  return paint.tint === undefined ? swatch.name : `${swatch.name} ${Math.round(paint.tint * 100)}%`;
}

/** Formats tab stops, as in "center 72 pt (.), left 144 pt". */
export function tabStopsSummary(tabs: readonly TabStop[] | null): string {
  if (!tabs?.length) return 'Default stops';
  return tabs
    .map(({ align = 'left', pos, leader }) => `${align} ${formatLength(pos)}${leader ? ` (${leader})` : ''}`)
    .join(', ');
}

export function listSummary(list: ListSpec | null): string {
  if (!list) return 'None';
  if (list.kind === 'bullet') return `Bullet ${list.bullet ?? '•'}`;
  return `Numbers ${list.format ?? '1'}${list.suffix ?? '.'}`;
}

/**
 * Returns the name of a style's weight and slant, with regular for a missing part. Returns an empty string if
 * both are missing.
 */
export function faceText({ fontWeight, fontStyle }: StyleAttrs): string {
  if (fontWeight === undefined && fontStyle === undefined) return '';
  return faceStyleName(fontWeight ?? 400, fontStyle ?? 'normal');
}

/** Lists the attributes that a style sets itself, by section. */
export function styleSummary(
  kind: StyleKind,
  attrs: StyleAttrs,
  doc: DocumentView,
): { label: string; text: string }[] {
  return sectionsFor(kind).flatMap(({ label, fields }) => {
    const parts = fields.flatMap(field => {
      const text = field.type === 'face' ? faceText(attrs) : styleFieldText(field, attrs[field.key], doc);
      return text ? `${field.label}: ${text}` : [];
    });
    return parts.length ? { label, text: parts.join('; ') } : [];
  });
}
