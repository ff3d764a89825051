/**
 * Pictures that the screen shows for image nodes while their new picture is still being stored, by node id.
 * Ignored by exports, and as soon as the node has another asset.
 */
export const picturePreviews = new Map<string, { asset: string; image: ImageBitmap }>();
