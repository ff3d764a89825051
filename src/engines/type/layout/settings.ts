import type {
  HyphenationSettings,
  JustificationSettings,
  ParaAttrs,
} from '../../../core/document/text-types';
import type { TypeMetrics } from './layout-types';

/** Used unless the document's type options differ. */
export const DEFAULT_TYPE_METRICS: Readonly<TypeMetrics> = Object.freeze({
  superSize: 0.583,
  superPos: 0.333,
  subSize: 0.583,
  subPos: 0.333,
  smallCaps: 0.7,
});

export const JUSTIFICATION_DEFAULTS: Readonly<JustificationSettings> = Object.freeze({
  wordMin: 80,
  wordDesired: 100,
  wordMax: 133,
  letterMin: 0,
  letterDesired: 0,
  letterMax: 0,
  glyphMin: 100,
  glyphDesired: 100,
  glyphMax: 100,
  autoLeading: 120,
  singleWord: 'justify',
});

export const HYPHENATION_DEFAULTS: Readonly<HyphenationSettings> = Object.freeze({
  minWord: 6,
  minBefore: 2,
  minAfter: 2,
  limit: 2,
  zone: 36,
  capitalized: true,
});

export function justificationSettings(attrs: Pick<ParaAttrs, 'justification'>): JustificationSettings {
  return attrs.justification ? { ...JUSTIFICATION_DEFAULTS, ...attrs.justification } : JUSTIFICATION_DEFAULTS;
}

/** Returns the leading for a font size if the text has none of its own. */
export function automaticLeading(attrs: Pick<ParaAttrs, 'justification'>, fontSize: number): number {
  return (fontSize * justificationSettings(attrs).autoLeading) / 100;
}

export function hyphenationSettings(attrs: Pick<ParaAttrs, 'hyphenation'>): HyphenationSettings {
  return attrs.hyphenation ? { ...HYPHENATION_DEFAULTS, ...attrs.hyphenation } : HYPHENATION_DEFAULTS;
}
