import { wrap } from '../../base/plug';
import { profileById, profileEvents, resolveProfileId } from '../../engines/color/profiles/profile-registry';
import { READER_COLOR_DEFAULTS } from '../../engines/color/profiles/reader-color-spaces';
import { colorConverter } from '../../engines/paint/color';
import { pressSwatches } from '../../engines/paint/press-swatches';
import type { App } from '../../shell/app/app';
import { proofEvents } from '../proof/prepared-transforms';
import { ActiveConverter } from './active-converter';
import { colorSettingsOf } from './color-settings';
import { registerEmbeddedProfiles } from './embedded-profiles';
import { ProfileStore } from './profile-store';
import { refreshProofs } from './refresh-proofs';

export { profileDisplayName } from '../../engines/color/profiles/profile-registry';
export { proofFilterBody } from '../proof/proof-filters';
export { drawSoftProof, softProofActive } from '../proof/soft-proof';
export { drawSeparationsPreview } from '../separations/separations-preview';
export { documentCmykProfile } from './document-profiles';
export { registerEmbeddedProfiles } from './embedded-profiles';
export { askBeforePasting, checkOpenedProfile, colorProfileClipboardHook } from './profile-policies';

/** Makes the whole program convert colors with profiles, and loads the user's profiles. */
export function initColorManagement(app: App): void {
  const { toCmyk, toRgb, gamut, forPixels, inkTable, isForPress } = new ActiveConverter(app);
  app.own(wrap(colorConverter, 'toCmyk', () => toCmyk));
  app.own(wrap(colorConverter, 'toRgb', () => toRgb));
  app.own(wrap(colorConverter, 'gamut', () => gamut));
  app.own(wrap(colorConverter, 'forPixels', () => forPixels));
  app.own(wrap(colorConverter, 'isForPress', () => isForPress));
  app.own(wrap(colorConverter, 'inkTable', () => inkTable));

  // Files wait for the engine, so documents that are already open are new. Their gray swatches were created
  // without a profile.
  for (const { doc } of app.editors)
    if (doc.root.colorMode === 'CMYK')
      doc.amendWithoutHistory('root', { swatches: pressSwatches(doc.root.swatches) });

  const informReaders = (): void => {
    const { rgb, intent, bpc } = colorSettingsOf(app);
    Object.assign(READER_COLOR_DEFAULTS, { rgb: resolveProfileId(rgb, 'RGB'), intent, bpc });
  };
  informReaders();
  app.own(app.prefs.on('change', ({ key }) => key === 'colorSettings' && informReaders()));
  app.own(profileEvents.on('loaded', informReaders));

  const refreshSoon = once(() => !app.ended.aborted && refreshProofs(app));
  app.own(
    profileEvents.on('change', refreshSoon),
    profileEvents.on('loaded', refreshSoon),
    proofEvents.on('ready', refreshSoon),
  );
  const registerCarried = (): void => {
    for (const { doc } of app.editors) registerEmbeddedProfiles(doc);
  };
  registerCarried();
  // Profiles deleted by the user are still needed by documents that embed them.
  app.own(
    profileEvents.on('change', id => {
      if (!profileById(id)) registerCarried();
    }),
  );
  app.iccProfiles ??= new ProfileStore(app);
  const { iccProfiles } = app;
  void iccProfiles.load();
  app.on('user', () => void iccProfiles.load(true));
}

/** Combines calls within the same task into one. */
function once(run: () => void): () => void {
  let isWaiting = false;
  return () => {
    if (isWaiting) return;
    isWaiting = true;
    queueMicrotask(() => {
      isWaiting = false;
      run();
    });
  };
}
