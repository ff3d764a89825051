import type { HyphenationSettings, ParaAttrs } from '../../core/document/text-types';
import { HYPHENATION_DEFAULTS, hyphenationSettings } from '../../engines/type/layout/settings';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { getParaAttrs } from '../../type/attributes/type-attributes';
import { askWithPreview, paragraphPreview } from '../commands/attribute-preview';

interface HyphenationValues extends HyphenationSettings {
  hyphenate: boolean;
  preview: boolean;
}

/** Asks for the hyphenation settings of the targeted paragraphs. Starts with the defaults if they differ. */
export async function openHyphenationDialog(app: App): Promise<Partial<ParaAttrs> | undefined> {
  const attrs = getParaAttrs(app);
  if (!attrs) return undefined;
  const { hyphenate, hyphenation } = attrs;
  const start = hyphenation === MIXED ? HYPHENATION_DEFAULTS : hyphenationSettings({ hyphenation });
  const preview = paragraphPreview(app, 'Hyphenation');
  // If only some paragraphs are hyphenated, that is kept unless the user changes the checkbox.
  const entered = new Set<string>();
  const isMixed = () => hyphenate === MIXED && !entered.has('hyphenate');
  return askWithPreview(preview, async () => {
    const values = await app.dialogs.form<HyphenationValues>({
      title: 'Hyphenation',
      fields: hyphenationFields(hyphenate === true, start),
      previewToggle: true,
      entered,
      onChange: current => preview.preview(current.preview ? hyphenationPatch(current, isMixed()) : null),
    });
    return values && hyphenationPatch(values, isMixed());
  });
}

function hyphenationFields(
  hyphenate: boolean,
  start: Readonly<HyphenationSettings>,
): FormField<HyphenationValues>[] {
  const count = (
    key: 'minWord' | 'minBefore' | 'minAfter' | 'limit',
    label: string,
    min: number,
    max: number,
  ) => ({ key, label, type: 'number', integer: true, value: start[key], min, max }) as const;
  return [
    { key: 'hyphenate', label: 'Hyphenate', type: 'checkbox', value: hyphenate },
    count('minWord', 'Words with at Least (letters)', 2, 25),
    count('minBefore', 'Letters Before a Hyphen', 1, 15),
    count('minAfter', 'Letters After a Hyphen', 1, 15),
    {
      ...count('limit', 'Hyphens in a Row', 0, 25),
      help: 'Most lines in a row that may end with a hyphen; 0 for no limit.',
    },
    {
      key: 'zone',
      label: 'Hyphenation Zone',
      type: 'length',
      value: start.zone,
      min: 0,
      max: 5000,
      help: 'Text that is not justified hyphenates only when a line would otherwise end farther than this from the margin.',
    },
    {
      key: 'capitalized',
      label: 'Hyphenate Capitalized Words',
      type: 'checkbox',
      value: start.capitalized,
    },
    { key: 'preview', label: 'Preview', type: 'checkbox', value: true },
  ];
}

/**
 * Converts dialog values to attributes. For mixed paragraphs, an empty checkbox leaves hyphenation as it is.
 */
export function hyphenationPatch(values: HyphenationValues, isMixed: boolean): Partial<ParaAttrs> {
  const { hyphenate, minWord, minBefore, minAfter, limit, zone, capitalized } = values;
  const hyphenation = { minWord, minBefore, minAfter, limit, zone, capitalized };
  return isMixed && !hyphenate ? { hyphenation } : { hyphenate, hyphenation };
}
