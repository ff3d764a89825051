import {
  bytesToDataUrl,
  dataUrlToBytes,
  imageSize,
  type PixelSize,
  sniffMime,
} from '../../../base/image-bytes';
import { isRasterData } from '../../../base/raster-data';
import { createImage } from '../../../core/document/create-node';
import type { Asset } from '../../../core/document/node';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import { decodeSvg, hrefOf, parseSvgText } from '../../../engines/svg/parse-svg';
import { viewBoxTransform } from '../../../engines/svg/view-box';
import { gunzip, isGzip } from '../../../files/format/read-document';
import { boxOutline } from './imported-artwork';
import { openRoot } from './svg-root';
import { Lengths, type Steps, SvgSource, type WalkContext } from './svg-source';

const REMOTE = /^(?:https?:)?\/\/|^blob:/i;
/** Values of `image-rendering` that keep the edges of pixels sharp. */
const UNSMOOTHED = /pixelated|crisp-edges|optimizespeed/i;
/** Approximate length in pixels of the longer side of an enlarged image. */
const LARGE = 2048;
const TYPES: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
};

/** Converts an `image` element. An embedded SVG becomes artwork. */
export function* convertImage(source: SvgSource, element: Element, context: WalkContext): Steps<string[]> {
  const { art } = source;
  const href = hrefOf(element).trim();
  if (!href) return [];
  const embedded = /^data:/i.test(href) ? dataUrlToBytes(href) : null;
  if (embedded) {
    const svg = yield* svgIn(embedded.bytes);
    if (svg) return yield* convertInner(source, svg, element, context);
  }
  let picture = embedded ? embeddedPicture(source, href, embedded) : linkedPicture(source, href);
  const box = picture && imageBox(element, new Lengths(context, context.style), picture.size);
  if (!picture || !box) return [];
  if (embedded && UNSMOOTHED.test(context.style['image-rendering']))
    picture = yield* enlarged(source, href, picture);

  const { size } = picture;
  const { width, height } = size ?? { width: box.w, height: box.h };
  const fit = viewBoxTransform([0, 0, width, height], box.x, box.y, box.w, box.h, aspectOf(element));
  const id = art.add(createImage(picture.asset, width, height, multiplyMatrix(context.ctm, fit)));
  return /^\s*(?!none).*\bslice\b/.test(aspectOf(element))
    ? [art.clip([id], [boxOutline(box, context.ctm)], 'nonzero')]
    : [id];
}

/** An asset id and the size of its image in pixels, if known. */
interface Picture {
  asset: string;
  size: PixelSize | null;
}

function embeddedPicture(
  { art }: SvgSource,
  href: string,
  { mime, bytes }: { mime: string; bytes: Uint8Array },
): Picture | null {
  const type = sniffMime(bytes) ?? mime;
  const data = isRasterData(href) ? href : bytesToDataUrl(bytes, type);
  if (isRasterData(data)) return { asset: art.assetFor(href, { mime: type, data }), size: imageSize(bytes) };
  art.warn('An embedded image could not be decoded.');
  return null;
}

function linkedPicture({ art }: SvgSource, href: string): Picture | null {
  if (REMOTE.test(href)) {
    art.warn('Linked images were kept as links; they may not appear if the server blocks access.');
    const extension = /\.(\w+)(?:[?#].*)?$/.exec(href)?.[1].toLowerCase() ?? '';
    const data = href.startsWith('//') ? `https:${href}` : href;
    const asset: Asset = { mime: TYPES[extension] ?? 'image/png', data, external: true };
    return { asset: art.assetFor(href, asset), size: null };
  }
  art.warn(
    /^data:/i.test(href)
      ? 'An embedded image could not be decoded.'
      : `The linked image "${href.slice(0, 60)}" is not available and was skipped.`,
  );
  return null;
}

/** Enlarges an image whose pixels must stay sharp, since the program always smooths images. */
function* enlarged({ art }: SvgSource, href: string, picture: Picture): Steps<Picture> {
  const { width = 0, height = 0 } = picture.size ?? {};
  const steps = Math.floor(LARGE / Math.max(width, height));
  if (!(steps > 1 && steps < Infinity)) return picture;
  const image = new Image();
  image.src = art.assets.get(picture.asset)!.data;
  let data = '';
  yield image
    .decode()
    .then(() => {
      const canvas = Object.assign(document.createElement('canvas'), {
        width: steps * width,
        height: steps * height,
      });
      const context = canvas.getContext('2d')!;
      context.imageSmoothingEnabled = false;
      context.drawImage(image, 0, 0, canvas.width, canvas.height);
      data = canvas.toDataURL();
    })
    .catch(() => {});
  if (!data) return picture;
  const asset = art.assetFor(`${href} enlarged`, { mime: 'image/png', data });
  return { asset, size: { width: steps * width, height: steps * height } };
}

/** Returns the root of an SVG file, compressed or not; null for other data. */
function* svgIn(bytes: Uint8Array): Steps<Element | null> {
  if (sniffMime(bytes)) return null;
  let plain = isGzip(bytes) ? null : bytes;
  if (!plain)
    yield gunzip(bytes)
      .then(unpacked => (plain = unpacked))
      .catch(() => {});
  const text = plain ? decodeSvg(plain) : '';
  if (!/<svg[\s>]/i.test(text)) return null;
  try {
    return parseSvgText(text).svg;
  } catch {
    return null;
  }
}

/** Converts an SVG inside an `image` element to artwork, since image objects only hold pixels. */
function* convertInner(
  { art, walk }: SvgSource,
  svg: Element,
  element: Element,
  context: WalkContext,
): Steps<string[]> {
  const inner = new SvgSource(svg, art, walk);
  const root = openRoot(inner);
  const { width, height } = root.size ?? { width: inner.width, height: inner.height };
  const box = imageBox(element, new Lengths(context, context.style), { width, height });
  if (!box) return [];
  const fit = viewBoxTransform([0, 0, width, height], box.x, box.y, box.w, box.h, aspectOf(element));
  const ctm = multiplyMatrix(multiplyMatrix(context.ctm, fit), root.context.ctm);
  const ids = yield* walk.convertChildren(inner, svg, { ...root.context, ctm });
  return ids.length ? art.clipToBox([art.group(ids)], box, context.ctm) : [];
}

/** Returns the rectangle of an image in user space. A missing side follows from the aspect ratio. */
function imageBox(element: Element, lengths: Lengths, size: PixelSize | null): Rect | null {
  const read = (name: string) => {
    const text = element.getAttribute(name);
    return text?.trim() === 'auto' ? null : text;
  };
  const [width, height] = [read('width'), read('height')];
  const aspect = size?.width && size.height ? size.width / size.height : 1;
  let [w, h] = [lengths.x(width), lengths.y(height)];
  if (width === null && height === null) [w, h] = size ? [size.width, size.height] : [100, 100];
  else if (width === null) w = h * aspect;
  else if (height === null) h = w / aspect;
  if (!(w > 0 && h > 0)) return null;
  return { x: lengths.x(read('x')), y: lengths.y(read('y')), w, h };
}

function aspectOf(element: Element): string {
  return element.getAttribute('preserveAspectRatio') ?? 'xMidYMid meet';
}
