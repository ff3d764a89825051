import { artworkModule } from '../base/artwork-modules';

/** What brushes draw, and the built-in ones, come with the first document that needs them. */
export const brushArtwork = artworkModule(() => import('./brush-artwork'));

export function installBrushes(): void {}
