import { applyStyleToNode } from '../../editing/operations/apply-paint';
import {
  adjustColor,
  type ColorBalance,
  grayInk,
  saturateColor,
} from '../../engines/color/palettes/color-changes';
import { invertColor } from '../../engines/paint/color';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { type BlendDirection, blendFillColors } from './blend-fill-colors';
import { type Recoloring, runColorAdjustDialog } from './color-adjust-dialog';
import { keepsSpotInks, recolorSelection, selectedColorTargets } from './recolor-nodes';

export function invertColors(app: App): void {
  recolorSelection(app.editor!, 'Invert Colors', invertColor);
}

export function convertToGrayscale(app: App): void {
  recolorSelection(app.editor!, 'Convert to Grayscale', grayInk);
}

/** Blends the fills of the selected objects between the first and the last one. */
export function blendColors(app: App, label: string, direction: BlendDirection): void {
  const { doc } = app.editor!;
  const colors = blendFillColors(doc, selectedColorTargets(app.editor!), direction);
  if (!colors) {
    app.notify('Select three or more objects with solid fills to blend colors.');
    return;
  }
  doc.transact(label, () => {
    for (const [id, fill] of colors) applyStyleToNode(doc, doc.get(id)!, { fill });
  });
}

interface BalanceForm extends ColorBalance {
  fill: boolean;
  stroke: boolean;
  preview: boolean;
}

const PREVIEW = { key: 'preview', label: 'Preview', type: 'checkbox', value: true } as const;

/** Opens the dialog that adjusts the color channels of the selection. */
export function adjustColorsDialog(app: App): Promise<boolean> {
  const channels = (mode: ColorBalance['mode'], labels: Partial<Record<keyof ColorBalance, string>>) =>
    Object.entries(labels).map(
      ([key, label]): FormField<BalanceForm> => ({
        ...shift(key as keyof ColorBalance, label),
        hidden: values => values.mode !== mode,
      }),
    );
  const title = 'Adjust Colors';
  const fields: FormField<BalanceForm>[] = [
    {
      key: 'mode',
      label: 'Color Mode',
      type: 'select',
      value: 'rgb',
      options: [
        { value: 'rgb', label: 'RGB' },
        { value: 'cmyk', label: 'CMYK' },
        { value: 'grayscale', label: 'Grayscale' },
      ],
    },
    {
      key: 'convert',
      label: 'Convert',
      type: 'checkbox',
      value: false,
      disabled: ({ mode }) => mode !== 'grayscale',
    },
    ...channels('rgb', { r: 'Red', g: 'Green', b: 'Blue' }),
    ...channels('cmyk', { c: 'Cyan', m: 'Magenta', y: 'Yellow', k: 'Black' }),
    ...channels('grayscale', { gray: 'Black' }),
    { type: 'heading', label: 'Adjust Options' },
    { key: 'fill', label: 'Fill', type: 'checkbox', value: true },
    { key: 'stroke', label: 'Stroke', type: 'checkbox', value: true, inline: true },
    PREVIEW,
  ];
  return recolorByForm(app, title, fields, values => ({
    change: (color, inks) => adjustColor(color, values, inks),
    fill: values.fill,
    stroke: values.stroke,
  }));
}

/** Opens the dialog that changes the saturation of the selection. */
export function saturateDialog(app: App): Promise<boolean> {
  return recolorByForm<{ intensity: number; preview: boolean }>(
    app,
    'Saturate',
    [shift('intensity', 'Intensity'), PREVIEW],
    ({ intensity }) => ({ change: color => (intensity ? saturateColor(color, intensity) : color) }),
  );
}

function shift<K extends string>(key: K, label: string) {
  return {
    key,
    label,
    type: 'percent',
    value: 0,
    min: -100,
    max: 100,
    slider: [-100, 100],
    sliderStep: 1,
  } as const;
}

function recolorByForm<V extends { preview: boolean }>(
  app: App,
  title: string,
  fields: FormField<V>[],
  recoloringOf: (values: V) => Recoloring,
): Promise<boolean> {
  const editor = app.editor!;
  const linked = keepsSpotInks(editor.doc);
  return runColorAdjustDialog(editor, title, async show => {
    const values = await app.dialogs.form<V>({
      title,
      fields,
      previewToggle: true,
      onChange: current => show(current.preview ? { ...recoloringOf(current), linked } : null),
    });
    return values && { ...recoloringOf(values), linked };
  });
}
