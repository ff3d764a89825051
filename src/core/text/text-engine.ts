import { artworkModule, onArtworkModule } from '../../base/artwork-modules';
import { resetTextCaches } from '../../engines/type/layout/hooks';
import { clearPathEffectCaches } from '../live/path-effects';

/**
 * Lays out, measures, draws and hit-tests text. Loaded before the first text, like fonts. Access it with
 * `now`.
 */
export const textEngine = artworkModule(() => import('../render/text-artwork'));

onArtworkModule(() => {
  resetTextCaches();
  clearPathEffectCaches();
});
