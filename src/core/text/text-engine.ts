import { artworkModule, onArtworkModule } from '../../base/artwork-modules';
import { resetTextCaches } from '../../engines/type/layout/hooks';
import { clearPathEffectCaches } from '../live/path-effects';

/** What sets, measures, draws and finds text. It comes before the first text, as fonts do: ask for it with `now`. */
export const textEngine = artworkModule(() => import('../render/text-artwork'));

onArtworkModule(() => {
  resetTextCaches();
  clearPathEffectCaches();
});
