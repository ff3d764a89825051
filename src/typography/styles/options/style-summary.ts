import type { Paint } from '../../../core/document/paint-types';
import type { ListSpec, StyleAttrs, TabStop } from '../../../core/document/text-types';
import { formatLength } from '../../../core/document/units';
import { faceStyleName } from '../../../engines/type/fonts/catalog';
import type { StyleKind } from '../text-styles';
import { type StyleField, type StyleValue, sectionsFor } from './style-sections';

/** A value as the dialog shows it; the empty text for none. */
export function styleFieldText(field: StyleField, value: StyleValue): string {
  if (value === undefined) return '';
  switch (field.type) {
    case 'pt':
      return value === null ? 'Auto' : formatLength(value as number);
    case 'percent':
      return `${value}%`;
    case 'angle':
      return `${value}°`;
    case 'paint':
      return paintText(value as Paint | null);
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

function paintText(paint: Paint | null): string {
  if (!paint) return 'None';
  return paint.type === 'solid' ? paint.color : 'Gradient';
}

/** "center 72 pt (.), left 144 pt" */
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

/** The face that a style names, a missing half counting as regular; the empty text for none. */
export function faceText({ fontWeight, fontStyle }: StyleAttrs): string {
  if (fontWeight === undefined && fontStyle === undefined) return '';
  return faceStyleName(fontWeight ?? 400, fontStyle ?? 'normal');
}

/** What a style sets itself, by section. */
export function styleSummary(kind: StyleKind, attrs: StyleAttrs): { label: string; text: string }[] {
  return sectionsFor(kind).flatMap(({ label, fields }) => {
    const parts = fields.flatMap(field => {
      const text = field.type === 'face' ? faceText(attrs) : styleFieldText(field, attrs[field.key]);
      return text ? `${field.label}: ${text}` : [];
    });
    return parts.length ? { label, text: parts.join('; ') } : [];
  });
}
