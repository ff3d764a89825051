import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { RenderingIntent } from '../../engines/color/icc/profile-model';
import { colorSettingsOf } from '../management/color-settings';

/** The device that the custom proof setup simulates. */
export interface ProofCondition {
  /** `cmyk:` or `rgb:` followed by a profile id, or `cmyk:document` for the document's own profile. */
  device: string;
  /** Whether color values are passed to an RGB device without conversion. */
  preserve: boolean;
  intent: RenderingIntent;
  /** Whether to simulate the color of the paper and the darkness of black ink. */
  paper: boolean;
  black: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Read through `customProofSettings`. */
    proofCustom: Partial<ProofCondition> | null;
  }
}
declarePreferences({ proofCustom: null });

const PROOF_DEFAULTS: Readonly<ProofCondition> = Object.freeze({
  device: 'cmyk:document',
  preserve: true,
  intent: 'relative',
  paper: false,
  black: false,
});

export function customProofSettings(app: { prefs: Preferences }): ProofCondition {
  const { intent } = colorSettingsOf(app);
  return { ...PROOF_DEFAULTS, intent, ...app.prefs.get('proofCustom') };
}
