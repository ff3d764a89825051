import { roundTo } from '../../base/numbers';
import type { NodePatch } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import type { FormField } from '../../shell/ui/dialog-types';
import { previewForm } from '../../shell/ui/preview-form';
import { type FlareNode, type FlareSettings, flareEndPoint, flareSettings, ringLine } from './flare-record';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The options that were last confirmed, which new flares use. */
    flareOptions: (FlareSettings & { color: string }) | null;
  }
}
declarePreferences({ flareOptions: null });

/** The fields of the dialog. */
interface FlareForm {
  diameter: number;
  opacity: number;
  brightness: number;
  growth: number;
  haloFuzziness: number;
  hasRays: boolean;
  rays: number;
  longest: number;
  rayFuzziness: number;
  hasRings: boolean;
  path: number;
  rings: number;
  largest: number;
  direction: number;
}

/**
 * Opens the options dialog for a flare, or for new flares. Confirmed options also apply to new flares.
 * Returns null if canceled.
 */
export async function openFlareOptions(
  app: App,
  flare: FlareNode | null = null,
): Promise<FlareSettings | null> {
  const stored = app.prefs.get('flareOptions');
  const { color, ...settings } = flareSettings(flare ?? stored);
  const line = flare && ringLine(flare);
  const shown = line ? { ...settings, rings: { ...settings.rings, ...rounded(line) } } : settings;
  const form = {
    title: flare ? 'Flare Options' : 'Flare Tool Options',
    fields: formFields(shown),
    remember: (values: FlareForm) =>
      app.prefs.set('flareOptions', {
        ...readForm(values),
        color: flare ? color : flareSettings(stored).color,
      }),
  };
  const doc = app.editor?.doc;
  if (!flare || !doc) {
    const values = await app.dialogs.form<FlareForm>(form);
    return values ? readForm(values) : null;
  }
  const apply = (values: FlareForm): void => {
    const { rings, ...others } = readForm(values);
    const isSameLine = rings.path === shown.rings.path && rings.direction === shown.rings.direction;
    const end = isSameLine ? {} : flareEndPoint(flare.cx, flare.cy, rings);
    if (doc.get(flare.id)) doc.update(flare.id, { ...others, rings, ...end } as NodePatch);
  };
  const values = await previewForm<FlareForm>(app, doc, { ...form, apply });
  return values && readForm(values);
}

const rounded = ({ path, direction }: { path: number; direction: number }) => ({
  path: roundTo(path, 2),
  direction: roundTo(direction, 2),
});

function formFields({ center, halo, rays, rings }: FlareSettings): FormField<FlareForm>[] {
  const heading = (label: string): FormField<FlareForm> => ({ label, type: 'heading' });
  const percent = (key: keyof FlareForm, label: string, value: number, max = 100): FormField<FlareForm> => ({
    key,
    label,
    type: 'percent',
    value,
    min: 0,
    max,
  });
  // Scaled flares may be larger than the usual maximum.
  const length = (key: keyof FlareForm, label: string, value: number): FormField<FlareForm> => ({
    key,
    label,
    type: 'length',
    value,
    min: 0,
    max: Math.max(10000, value),
  });
  const count = (key: keyof FlareForm, value: number): FormField<FlareForm> => ({
    key,
    label: 'Number',
    type: 'number',
    integer: true,
    value: Math.min(value, 50),
    min: 0,
    max: 50,
  });
  return [
    heading('Center'),
    length('diameter', 'Diameter', center.diameter),
    percent('opacity', 'Opacity', center.opacity),
    percent('brightness', 'Brightness', center.brightness),
    heading('Halo'),
    percent('growth', 'Growth', halo.growth, 300),
    percent('haloFuzziness', 'Fuzziness', halo.fuzziness),
    heading('Rays'),
    { key: 'hasRays', label: 'Draw rays', type: 'checkbox', value: rays.on },
    count('rays', rays.number),
    percent('longest', 'Longest', rays.longest, 1000),
    percent('rayFuzziness', 'Fuzziness', rays.fuzziness),
    heading('Rings'),
    { key: 'hasRings', label: 'Draw rings', type: 'checkbox', value: rings.on },
    length('path', 'Path length', rings.path),
    count('rings', rings.number),
    percent('largest', 'Largest', rings.largest, 250),
    { key: 'direction', label: 'Direction', type: 'angle', value: rings.direction, min: -360, max: 360 },
  ];
}

function readForm(values: FlareForm): FlareSettings {
  return {
    center: { diameter: values.diameter, opacity: values.opacity, brightness: values.brightness },
    halo: { growth: values.growth, fuzziness: values.haloFuzziness },
    rays: {
      on: values.hasRays,
      number: values.rays,
      longest: values.longest,
      fuzziness: values.rayFuzziness,
    },
    rings: {
      on: values.hasRings,
      path: values.path,
      number: values.rings,
      largest: values.largest,
      direction: values.direction,
    },
  };
}
