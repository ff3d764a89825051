import type { SolidPaint } from '../../core/document/paint-types';
import type { DecorationStyle, ResolvedStyle, RunOverrides } from '../../core/document/text-types';
import { decorationStyle } from '../../engines/type/layout/decorations';
import { MIXED, type MixedStyle } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { FormAccess, FormField } from '../../shell/ui/dialog-types';
import { getCharAttrs } from '../../type/attributes/type-attributes';
import { askWithPreview, characterPreview } from '../commands/attribute-preview';

type DecorationKind = 'underline' | 'strike';

interface DecorationValues {
  on: boolean;
  auto: boolean;
  weight: number;
  offset: number;
  colorMode: 'text' | 'custom';
  color: string;
  dashed: boolean;
  dash: number;
  gap: number;
  preview: boolean;
}

const KINDS = {
  underline: { label: 'Underline', styleKey: 'underlineStyle', side: 'below' },
  strike: { label: 'Strikethrough', styleKey: 'strikeStyle', side: 'above' },
} as const;

/** Asks for the underline or strikethrough options of the targeted text. */
export async function openDecorationOptions(
  app: App,
  kind: DecorationKind,
): Promise<RunOverrides | undefined> {
  const attrs = getCharAttrs(app);
  if (!attrs) return undefined;
  const own = attrs[KINDS[kind].styleKey];
  const record = own === MIXED ? null : own;
  const title = `${KINDS[kind].label} Options`;
  const preview = characterPreview(app, title);
  const patch = (values: DecorationValues) => decorationPatch(kind, values, record);
  return askWithPreview(preview, async () => {
    const values = await app.dialogs.form<DecorationValues>({
      title,
      fields: decorationFields(kind, attrs, record ?? {}),
      previewToggle: true,
      onChange: current => preview.preview(current.preview ? patch(current) : null),
    });
    return values && patch(values);
  });
}

/** Converts dialog values to attributes. An unchanged color keeps its swatch and ink values. */
export function decorationPatch(
  kind: DecorationKind,
  values: DecorationValues,
  before: DecorationStyle | null,
): RunOverrides {
  const { on, auto, weight, offset, colorMode, color, dashed, dash, gap } = values;
  const isPlain = auto && colorMode === 'text' && !dashed;
  const known = before?.color;
  const custom = known?.type === 'solid' && known.color === color ? known : solid(color);
  const style: DecorationStyle | null = isPlain
    ? null
    : {
        weight: auto ? null : Math.max(0.01, weight),
        offset: auto ? null : offset,
        color: colorMode === 'text' ? null : custom,
        dash: dashed ? [Math.max(0.1, dash), Math.max(0.1, gap)] : null,
      };
  return { [kind]: on, [KINDS[kind].styleKey]: style };
}

const solid = (color: string): SolidPaint => ({ type: 'solid', color });

function decorationFields(
  kind: DecorationKind,
  attrs: MixedStyle,
  record: DecorationStyle,
): FormField<DecorationValues>[] {
  const { label, side } = KINDS[kind];
  const { weight, offset, color, dash } = record;
  const automatic = automaticRule(kind, attrs.fontSize === MIXED ? 12 : attrs.fontSize);
  const textColor = attrs.fill !== MIXED && attrs.fill?.type === 'solid' ? attrs.fill.color : '#000000';
  // Changing any option turns the line on.
  const onInput = (_: unknown, form: FormAccess<DecorationValues>) => form.set('on', true);
  const isAuto = ({ auto }: DecorationValues) => auto;
  const isSolid = ({ dashed }: DecorationValues) => !dashed;
  return [
    { key: 'on', label, type: 'checkbox', value: attrs[kind] === true },
    {
      key: 'auto',
      label: 'Automatic Weight and Offset',
      type: 'checkbox',
      value: !((weight ?? 0) > 0) && offset == null,
      onInput,
    },
    {
      key: 'weight',
      label: 'Weight',
      type: 'length',
      min: 0.01,
      max: 1000,
      step: 0.25,
      value: weight && weight > 0 ? weight : automatic.weight,
      disabled: isAuto,
      onInput,
    },
    {
      key: 'offset',
      label: `Offset (${side} the baseline)`,
      type: 'length',
      min: -1000,
      max: 1000,
      step: 0.25,
      value: offset ?? automatic.offset,
      disabled: isAuto,
      onInput,
    },
    {
      key: 'colorMode',
      label: 'Color',
      type: 'select',
      value: color ? 'custom' : 'text',
      options: [
        { value: 'text', label: 'Text Color' },
        { value: 'custom', label: 'Custom Color' },
      ],
      onInput,
    },
    {
      key: 'color',
      label: 'Custom Color',
      type: 'color',
      value: color?.type === 'solid' ? color.color : textColor,
      disabled: ({ colorMode }) => colorMode !== 'custom',
      onInput,
    },
    { key: 'dashed', label: 'Dashed Line', type: 'checkbox', value: (dash?.[0] ?? 0) > 0, onInput },
    {
      key: 'dash',
      label: 'Dash',
      type: 'length',
      min: 0.1,
      max: 1000,
      value: dash?.[0] || 4,
      disabled: isSolid,
      onInput,
    },
    {
      key: 'gap',
      label: 'Gap',
      type: 'length',
      min: 0.1,
      max: 1000,
      value: dash?.[1] || 2,
      disabled: isSolid,
      onInput,
    },
    { key: 'preview', label: 'Preview', type: 'checkbox', value: true },
  ] as FormField<DecorationValues>[];
}

/** Returns the automatic weight and offset, with the offset as the dialog shows it. */
function automaticRule(kind: DecorationKind, fontSize: number): { weight: number; offset: number } {
  const plain = { fontSize, underlineStyle: null, strikeStyle: null } as ResolvedStyle;
  const { thickness, offset } = decorationStyle(plain, fontSize, kind);
  return { weight: thickness, offset: kind === 'underline' ? offset : -offset - thickness };
}
