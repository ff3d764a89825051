import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { RenderingIntent } from '../../engines/color/icc/profile-model';
import { colorSettingsOf } from '../management/color-settings';

/** What the custom proof setup simulates. */
export interface ProofCondition {
  /** `cmyk:` or `rgb:` and the id of a profile, or `cmyk:document` for whatever the document is printed with. */
  device: string;
  /** Show the document's numbers as those of an RGB device. */
  preserve: boolean;
  intent: RenderingIntent;
  /** Simulate the colour of the paper, and how dark the press's black is. */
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
