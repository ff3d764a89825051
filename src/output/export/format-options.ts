import type { FormatOptions } from '../../io/exporters';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { askEntries, formKit } from '../../shell/ui/form-kit';
import { allFormats } from './formats';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The last options of a format, by the key of the format. */
    [options: `io.opts.${string}`]: FormatOptions | undefined;
  }
}

/** Returns the last options of a format on top of its defaults. */
export function usedOptions({ prefs }: App, key: string): FormatOptions {
  return { ...allFormats().get(key)?.defaults, ...prefs.get(`io.opts.${key}`) };
}

/**
 * Asks for the options of a format and stores them. Skips the dialog if the format has no options. Returns
 * undefined if the user cancels.
 */
export async function formatOptionsDialog(app: App, key: string): Promise<FormatOptions | undefined> {
  const format = allFormats().get(key)!;
  const used = usedOptions(app, key);
  if (format.ask) {
    const asked = await format.ask(app, used);
    if (asked) app.prefs.set(`io.opts.${key}`, asked.remembered);
    return asked?.options;
  }
  const form = await format.options?.(app, used, formKit);
  if (!form) return used;
  const options = await askEntries(app, {
    title: `${format.title ?? format.label} Options`,
    body: [buildElement('div.form-rows', form.fields)],
    read: form.read,
  });
  if (options) app.prefs.set(`io.opts.${key}`, options);
  return options;
}
