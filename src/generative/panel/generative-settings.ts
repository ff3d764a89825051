import { isRecord } from '../../base/is-record';
import { clamp } from '../../base/numbers';
import type { Preferences } from '../../core/document/preferences';
import { COLOR_PALETTE_OPTIONS, CONTENT_TYPES, STYLE_OPTIONS } from '../vectors/picture-prompt';

/** What the Generate panel remembers of its controls. */
export interface GenerativeSettings {
  contentType: string;
  style: string;
  color: string;
  detail: number;
  count: number;
  /** New artwork takes over the style of the selection. */
  reference: boolean;
}

export const GENERATIVE_SETTING_DEFAULTS: Readonly<GenerativeSettings> = {
  contentType: 'subject',
  style: 'flat',
  color: 'full',
  detail: 2,
  count: 3,
  reference: false,
};

/** The contents that people choose from; patterns have a mode of their own. */
export const PANEL_CONTENT_TYPES = CONTENT_TYPES.filter(({ id }) => id !== 'pattern');

/** Sound settings out of whatever was stored. */
export function readGenerativeSettings(given: unknown): GenerativeSettings {
  const defaults = GENERATIVE_SETTING_DEFAULTS;
  const stored = isRecord(given) ? given : {};
  const among = (options: readonly { id: string }[], key: 'contentType' | 'style' | 'color') =>
    options.find(({ id }) => id === stored[key])?.id ?? defaults[key];
  const whole = (key: 'detail' | 'count', most: number) => {
    const value = Number(stored[key]);
    return Number.isFinite(value) && value ? clamp(Math.round(value), 1, most) : defaults[key];
  };
  return {
    contentType: among(PANEL_CONTENT_TYPES, 'contentType'),
    style: among(STYLE_OPTIONS, 'style'),
    color: among(COLOR_PALETTE_OPTIONS, 'color'),
    detail: whole('detail', 3),
    count: whole('count', 4),
    reference: !!stored.reference,
  };
}

export function savedGenerativeSettings(prefs: Preferences): GenerativeSettings {
  return readGenerativeSettings(prefs.get('generativeSettings'));
}
