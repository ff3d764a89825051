import type { StyleAttrs } from '../../../core/document/text-types';
import { DOCUMENT_LANGUAGES } from '../../../engines/type/hyphenation/languages';
import { KERN_MODES } from '../../attribute-choices';
import { FIGURE_OPTIONS, OPENTYPE_TOGGLES } from '../../opentype/opentype-choices';
import type { StyleKind } from '../text-styles';

/** The attributes in the Style Options dialog, by page. */

export type StyleKey = keyof StyleAttrs;
export type StyleValue = StyleAttrs[StyleKey];

interface FieldBase {
  key: StyleKey;
  label: string;
}
export interface NumberStyleField extends FieldBase {
  /** `pt` is a length in points. */
  type: 'pt' | 'number' | 'percent' | 'angle';
  min: number;
  max: number;
  /** Whether "Auto" is allowed, which is stored as null. */
  auto?: boolean;
}
export interface SelectStyleField extends FieldBase {
  type: 'select';
  options: readonly { value: string | boolean; label: string }[];
}
export interface SpecialStyleField extends FieldBase {
  /** `face` sets `fontWeight` and `fontStyle`. */
  type: 'family' | 'face' | 'paint' | 'tabs' | 'list';
}
export type StyleField = NumberStyleField | SelectStyleField | SpecialStyleField;

export interface StyleSection {
  id: string;
  label: string;
  /** Whether the section only applies to paragraph styles. */
  paragraph?: boolean;
  fields: readonly StyleField[];
}

const number = (
  key: StyleKey,
  label: string,
  type: NumberStyleField['type'],
  min: number,
  max: number,
  auto = false,
): NumberStyleField => ({ key, label, type, min, max, auto });

const select = (
  key: StyleKey,
  label: string,
  choices: Readonly<Record<string, string>>,
): SelectStyleField => ({
  key,
  label,
  type: 'select',
  options: Object.entries(choices).map(([value, name]) => ({ value, label: name })),
});

const onOff = (key: StyleKey, label: string): SelectStyleField => ({
  key,
  label,
  type: 'select',
  options: [
    { value: true, label: 'On' },
    { value: false, label: 'Off' },
  ],
});

const STYLE_OPTION_SECTIONS: readonly StyleSection[] = [
  { id: 'general', label: 'General', fields: [] },
  {
    id: 'basic',
    label: 'Basic Character Formats',
    fields: [
      { key: 'fontFamily', label: 'Font Family', type: 'family' },
      { key: 'fontWeight', label: 'Font Style', type: 'face' },
      number('fontSize', 'Size', 'pt', 0.1, 1296),
      number('leading', 'Leading', 'pt', 0, 5000, true),
      { key: 'kernMode', label: 'Automatic Kerning', type: 'select', options: KERN_MODES },
      number('kerning', 'Kerning', 'number', -1000, 10000),
      number('tracking', 'Tracking', 'number', -1000, 10000),
      select('caps', 'Case', { normal: 'Normal', all: 'All Caps', small: 'Small Caps' }),
      select('position', 'Position', { normal: 'Normal', super: 'Superscript', sub: 'Subscript' }),
      onOff('underline', 'Underline'),
      onOff('strike', 'Strikethrough'),
    ],
  },
  {
    id: 'advanced',
    label: 'Advanced Character Formats',
    fields: [
      number('horizontalScale', 'Horizontal Scale', 'percent', 1, 10000),
      number('verticalScale', 'Vertical Scale', 'percent', 1, 10000),
      number('baselineShift', 'Baseline Shift', 'pt', -5000, 5000),
      number('rotation', 'Character Rotation', 'angle', -360, 360),
      onOff('noBreak', 'No Break'),
      onOff('fractionalWidths', 'Fractional Widths'),
      {
        key: 'language',
        label: 'Language',
        type: 'select',
        options: DOCUMENT_LANGUAGES.map(({ code, label }) => ({ value: code, label })),
      },
    ],
  },
  {
    id: 'color',
    label: 'Character Color',
    fields: [
      { key: 'fill', label: 'Fill', type: 'paint' },
      { key: 'stroke', label: 'Stroke', type: 'paint' },
      number('strokeWidth', 'Stroke Weight', 'pt', 0, 1000),
    ],
  },
  {
    id: 'opentype',
    label: 'OpenType Features',
    fields: [
      ...OPENTYPE_TOGGLES.map(({ key, label }) => onOff(key, label)),
      { key: 'figures', label: 'Figure Style', type: 'select', options: FIGURE_OPTIONS },
      select('otPosition', 'Glyph Position', {
        default: 'Default Position',
        sups: 'Superior',
        subs: 'Inferior',
        numr: 'Numerator',
        dnom: 'Denominator',
      }),
    ],
  },
  {
    id: 'indents',
    label: 'Indents and Spacing',
    paragraph: true,
    fields: [
      select('align', 'Alignment', {
        left: 'Left',
        center: 'Center',
        right: 'Right',
        justify: 'Justify, Last Line Left',
        'justify-center': 'Justify, Last Line Center',
        'justify-right': 'Justify, Last Line Right',
        'justify-all': 'Justify All Lines',
      }),
      number('indentLeft', 'Left Indent', 'pt', -5000, 5000),
      number('indentFirst', 'First Line Indent', 'pt', -5000, 5000),
      number('indentRight', 'Right Indent', 'pt', -5000, 5000),
      number('spaceBefore', 'Space Before', 'pt', 0, 5000),
      number('spaceAfter', 'Space After', 'pt', 0, 5000),
      onOff('opticalMargin', 'Optical Margin Alignment'),
    ],
  },
  {
    id: 'composition',
    label: 'Composition and Hyphenation',
    paragraph: true,
    fields: [
      select('composer', 'Composer', { single: 'Single-line', every: 'Every-line' }),
      onOff('hyphenate', 'Hyphenate'),
      onOff('hangingPunctuation', 'Hanging Punctuation'),
    ],
  },
  { id: 'tabs', label: 'Tabs', paragraph: true, fields: [{ key: 'tabs', label: 'Tab Stops', type: 'tabs' }] },
  {
    id: 'lists',
    label: 'Bullets and Numbering',
    paragraph: true,
    fields: [{ key: 'list', label: 'List', type: 'list' }],
  },
];

export const sectionsFor = (kind: StyleKind): StyleSection[] =>
  STYLE_OPTION_SECTIONS.filter(({ paragraph }) => !paragraph || kind === 'para');
