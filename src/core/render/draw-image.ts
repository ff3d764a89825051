/*
 * Draws one image node by choosing a bitmap, applying the node's transform and stretching the
 * bitmap to the node's size. Strict drawing asks for the decoded image, while other drawing may
 * settle for a preview or a reduced copy.
 */
import type { DocumentView } from '../document/document-view';
import type { ImageNode } from '../document/node';
import { matrixScaleFactor } from '../geometry/matrix';
import { type DecodedImage, decodedImage } from './decoded-images';
import type { DrawOptions } from './draw-options';
import { strokeHairline } from './draw-path';
import { picturePreviews } from './picture-previews';
import { reduceWhenIdle, SMALL_SIDE, smallPicture } from './small-pictures';

/** Draws an image, or a crossed frame in outline mode. Draws nothing until the image is decoded. */
export function drawImageNode(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: ImageNode,
  options: DrawOptions,
): void {
  const { width, height, transform } = node;
  const outlined = options.outline && !options.imagesInOutline;
  const preview = options.strict ? undefined : picturePreviews.get(node.id);
  const isPreviewed = preview?.asset === node.asset;
  // Longest side as shown. A width of 400 with a scale factor of 0.5 and a view scale of 2 gives
  // 400.
  const side = Math.max(width, height) * matrixScaleFactor(transform) * (options.scale ?? 1);
  const find = () =>
    options.strict ? decodedImage(doc, node.asset) : pictureForScreen(doc, node.asset, side);
  const image = outlined ? null : isPreviewed ? preview.image : find();
  // From here on, a missing image means outline mode, which the branch below relies on.
  if (!outlined && !image) return;
  context.save();
  try {
    context.transform(...transform);
    if (!image)
      strokeHairline(context, crossedFrame(width, height), options, matrixScaleFactor(transform) || 1);
    else {
      const dim = Math.min(100, options.dimImages ?? 0);
      // Multiplies the alpha, so fading from outside still counts: a dim of 30 at alpha 0.5 leaves
      // 0.35.
      if (dim > 0) context.globalAlpha *= 1 - dim / 100;
      context.imageSmoothingEnabled = true;
      context.imageSmoothingQuality = 'high';
      context.drawImage(image, 0, 0, width, height);
    }
  } finally {
    context.restore();
  }
}

/**
 * Returns a reduced copy if it is large enough, to avoid decoding the full image. Also returns it until the
 * full image is ready.
 */
function pictureForScreen(doc: DocumentView, assetId: string, side: number): DecodedImage | null {
  const asset = doc.assets.get(assetId);
  const small = asset && smallPicture(asset);
  if (small && side <= SMALL_SIDE) return small;
  const image = decodedImage(doc, assetId);
  // Asks for a reduced copy once the full image is there, and just for sizes that could use it.
  if (asset && image && !small && side <= SMALL_SIDE) reduceWhenIdle(asset, image);
  return image ?? small ?? null;
}

function crossedFrame(width: number, height: number): Path2D {
  const path = new Path2D();
  path.rect(0, 0, width, height);
  path.moveTo(0, 0);
  path.lineTo(width, height);
  path.moveTo(width, 0);
  path.lineTo(0, height);
  return path;
}
