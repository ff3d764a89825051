/**
 * What the screen shows in place of a placed picture while the new one is still being stored, by the id of its node.
 * Files never see it; it ends by itself where the node has got another picture in the meantime.
 */
export const picturePreviews = new Map<string, { asset: string; image: ImageBitmap }>();
