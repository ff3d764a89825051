/*
 * Connects typography with a running app. Three installers get the app and set themselves up with
 * it, while the other features are plugged into extension points declared elsewhere: canvas
 * overlays, preference sections, snap points, definition kinds and kept paints. Nothing is plugged
 * in here until the function is called.
 */
import { plug } from '../base/plug';
import { definitionKinds } from '../core/document/definitions';
import { onArtwork, overlayPainters } from '../core/render/canvas-hooks';
import { snapPointProviders } from '../editing/gestures/snap-points';
import { keptPaints } from '../engines/paint/node-paints';
import { preferenceSectionProviders } from '../preferences/section-providers';
import type { App } from '../shell/app/app';
import { installAreaAutoSize } from './commands/area-height';
import { snapToGlyphs } from './layout/glyph-snapping';
import { followLanguagePreferences } from './proofing/hyphenation/language-preferences';
import { hyphenationPrefsSection } from './proofing/hyphenation/preference-section';
import { installSpecialCharacters } from './proofing/punctuation/special-characters';
import { autoSpellOverlay } from './proofing/spelling/spelling-overlay';
import { TEXT_STYLE_KINDS } from './styles/style-clipboard';
import { TEXT_STYLE_PAINTS } from './styles/style-paints';

/** Installs the features that are only needed once there is text. */
export function installTypographyOfTexts(app: App): void {
  installAreaAutoSize(app);
  installSpecialCharacters(app);
  followLanguagePreferences(app);
  // What each `plug` returns is handed to `app.own`. A further extension belongs in this list too,
  // since a `plug` outside it would leave its result with nobody.
  app.own(
    plug(overlayPainters, onArtwork(autoSpellOverlay)),
    plug(preferenceSectionProviders, hyphenationPrefsSection),
    plug(snapPointProviders, snapToGlyphs),
    ...TEXT_STYLE_KINDS.map(kind => plug(definitionKinds, kind)),
    plug(keptPaints, TEXT_STYLE_PAINTS),
  );
}
