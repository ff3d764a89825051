import { isRecord } from '../../base/is-record';
import { clamp } from '../../base/numbers';
import type { Preferences } from '../../core/document/preferences';
import { COLOR_PALETTE_OPTIONS, CONTENT_TYPES, STYLE_OPTIONS } from '../vectors/picture-prompt';

/** The stored settings of the Generate panel. */
export interface GenerativeSettings {
  contentType: string;
  style: string;
  color: string;
  detail: number;
  count: number;
  /** Whether new artwork should match the style of the selection. */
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

/** The content types in the panel's list. Patterns have their own mode. */
export const PANEL_CONTENT_TYPES = CONTENT_TYPES.filter(({ id }) => id !== 'pattern');

/** Validates stored settings. Invalid values are replaced with the defaults. */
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
