import type { DocumentView } from '../../core/document/document-view';
import type { ColorTransform } from '../../engines/color/icc/color-transform';
import { resolveProfileId } from '../../engines/color/profiles/profile-registry';
import { shownTransform } from '../../engines/color/profiles/profile-transforms';
import type { App } from '../../shell/app/app';
import {
  documentCmykProfile,
  documentProofTransform,
  documentRgbProfile,
  transformOptions,
} from '../management/document-profiles';
import { customProofSettings } from './proof-condition';

type Host = Pick<App, 'prefs'>;
type Doc = Pick<DocumentView, 'root'> | null;

/** The conversion of a proof setup. */
export interface SetupTransform {
  /** Identifies the conversion and everything it depends on. */
  key: string;
  /** Null if the conversion can't be created. */
  transform: ColorTransform | null;
  /** The RGB profile in which color values are interpreted. */
  rgb?: string;
  /** The conversion from CMYK to the screen, if the document's own press is proofed. */
  inks?: ColorTransform | null;
}

/** Returns null for setups without profiles, such as grayscale. */
export function proofSetupTransform(app: Host, doc: Doc, setup: string): SetupTransform | null {
  const { intent, bpc } = transformOptions(app);
  const source = documentRgbProfile(app, doc);
  switch (setup) {
    case 'cmyk': {
      const device = documentCmykProfile(app, doc);
      return {
        key: ['proof:cmyk', source, device, intent, bpc].join(':'),
        transform: documentProofTransform(app, doc, { device, intent, bpc }),
        inks: shownTransform(device),
      };
    }
    case 'mac18':
    case 'srgb':
    case 'monitor':
      return {
        key: `proof:rgb:${setup}`,
        transform: documentProofTransform(app, doc, { device: setup, preserve: true }),
        rgb: setup,
      };
    case 'custom': {
      const condition = customProofSettings(app);
      const { paper, black, preserve } = condition;
      const { kind, id } = proofDevice(app, doc, condition.device);
      const isRgb = kind === 'rgb';
      const key = ['proof:custom', source, kind, id, condition.intent, bpc];
      return {
        key: [...key, ...(isRgb ? [preserve] : [paper, black])].join(':'),
        transform: documentProofTransform(app, doc, {
          device: id,
          intent: condition.intent,
          bpc,
          paper,
          black,
          preserve,
        }),
        ...(isRgb && preserve && { rgb: id }),
        ...(id === documentCmykProfile(app, doc) && { inks: shownTransform(id, { paper, black }) }),
      };
    }
    default:
      return null;
  }
}

/** Parses a device such as `cmyk:document` or `rgb:` followed by a profile id. */
function proofDevice(app: Host, doc: Doc, device = 'cmyk:document'): { kind: 'rgb' | 'cmyk'; id: string } {
  const colon = device.indexOf(':');
  const id = colon < 0 ? '' : device.slice(colon + 1);
  if (colon > 0 && device.slice(0, colon) === 'rgb')
    return {
      kind: 'rgb',
      id: id === 'document' ? documentRgbProfile(app, doc) : resolveProfileId(id, 'RGB'),
    };
  const isOwn = !id || id === 'document';
  return { kind: 'cmyk', id: isOwn ? documentCmykProfile(app, doc) : resolveProfileId(id, 'CMYK') };
}
