import type { DocumentView } from '../../core/document/document-view';
import type { Cmyk } from '../../core/document/paint-types';
import type { Preferences } from '../../core/document/preferences';
import { deltaE76, unit, xyzToLab } from '../../engines/color/icc/color-math';
import { RGB_SPACES } from '../../engines/color/icc/color-spaces';
import type { ColorTransform, TransformOptions } from '../../engines/color/icc/color-transform';
import { PRESS_MODELS } from '../../engines/color/icc/press-models';
import { profileById, profileModelOf, resolveProfileId } from '../../engines/color/profiles/profile-registry';
import {
  colorTransform,
  type ProofOptions,
  proofTransform,
} from '../../engines/color/profiles/profile-transforms';
import { colorSettingsOf } from './color-settings';

declare module '../../core/document/node' {
  interface RootRecord {
    /** The id of the document's color profile, or `none` for no color management. */
    colorProfile?: string;
  }
}

/** The only part of the app that is needed here. */
interface Host {
  prefs: Preferences;
}

/** Without a document, the working spaces apply. */
type Doc = Pick<DocumentView, 'root'> | null | undefined;

/** Channels from 0 to 1. */
type Rgb01 = ArrayLike<number>;

/** Returns the chosen RGB profile id, even if that profile is missing. */
function documentRgbSetting(app: Host, doc: Doc): string {
  const own = doc?.root.colorProfile;
  if (own === 'none') return 'monitor';
  return own && (Object.hasOwn(RGB_SPACES, own) || profileById(own)?.kind === 'RGB')
    ? own
    : colorSettingsOf(app).rgb;
}

export function documentCmykSetting(app: Host, doc: Doc): string {
  const own = doc?.root.colorProfile;
  if (own === 'none') return 'basic';
  return own && (Object.hasOwn(PRESS_MODELS, own) || profileById(own)?.kind === 'CMYK')
    ? own
    : colorSettingsOf(app).cmyk;
}

export const documentRgbProfile = (app: Host, doc: Doc): string =>
  resolveProfileId(documentRgbSetting(app, doc), 'RGB');

export const documentCmykProfile = (app: Host, doc: Doc): string =>
  resolveProfileId(documentCmykSetting(app, doc), 'CMYK');

/** Returns the rendering intent and black point compensation from the settings, overridden by `extra`. */
export function transformOptions(app: Host, extra: TransformOptions = {}): TransformOptions {
  const { intent, bpc } = colorSettingsOf(app);
  return { intent, bpc, ...extra };
}

export function documentRgbToCmykTransform(app: Host, doc: Doc): ColorTransform | null {
  return colorTransform(documentRgbProfile(app, doc), documentCmykProfile(app, doc), transformOptions(app));
}

export function documentCmykToRgbTransform(app: Host, doc: Doc): ColorTransform | null {
  return colorTransform(documentCmykProfile(app, doc), documentRgbProfile(app, doc), transformOptions(app));
}

/** Converts an RGB color to CMYK with the document's profiles. */
export function documentRgbToCmyk(app: Host, doc: Doc, rgb: Rgb01): Cmyk {
  const transform = documentRgbToCmykTransform(app, doc);
  const inks = transform?.convert(rgb) ?? [0, 0, 0, 1 - Math.max(unit(rgb[0]), unit(rgb[1]), unit(rgb[2]))];
  const [c, m, y, k] = inks.map(value => value * 100);
  return { c, m, y, k };
}

/** The difference that nobody notices, in ΔE. */
const TOLERANCE = 4;

/** Returns the closest printable color, or null if the difference is within the tolerance. */
export function gamutCorrection(app: Host, doc: Doc, rgb: Rgb01): number[] | null {
  const there = documentRgbToCmykTransform(app, doc);
  const back = documentCmykToRgbTransform(app, doc);
  const look = profileModelOf(documentRgbProfile(app, doc))?.toPcs('relative');
  if (!there || !back || !look) return null;
  const printed = back.convert(there.convert(rgb));
  return deltaE76(xyzToLab(look(rgb)), xyzToLab(look(printed))) > TOLERANCE ? printed : null;
}

/** Returns the conversion that simulates a document's colors on another device. */
export function documentProofTransform(
  app: Host,
  doc: Doc,
  { device, ...options }: ProofOptions & { device: string },
): ColorTransform | null {
  return proofTransform(documentRgbProfile(app, doc), device, options);
}
