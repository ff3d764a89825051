import { dataUrlToBytes, imageSize } from '../../../base/image-bytes';
import type { DocumentView } from '../../../core/document/document-view';
import type { ImageNode } from '../../../core/document/node';
import { applyMatrix, invertMatrix } from '../../../core/geometry/matrix';
import type { Point } from '../../../core/geometry/types';
import { commonMime } from '../../common-pictures';
import { transparencyOf } from '../colors';
import type { DxfExportItem } from './collect-items';
import { formatDxfNumber } from './line-writer';
import type { DxfEntityWriter } from './write-entities';

/** An image file that the drawing refers to. */
interface ImageRecord {
  assetId: string;
  name: string;
  /** In pixels. */
  w: number;
  h: number;
  handle: string;
  /** Records that connect each object showing the image with the image's definition. */
  reactors: { handle: string; image: string }[];
}

/** Returns the file name of an image; `number` starts at 1. */
export type ImageName = (assetId: string, number: number, extension: string) => string;

const EXTENSIONS: Readonly<Record<string, string>> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
};

/**
 * Combines outlines into a single one, since an image can only have one. It visits all parts and holes in
 * turn and returns along the same connecting lines, which thus enclose no area.
 */
function singleOutline(outlines: readonly Point[][]): Point[] {
  const starts = outlines.map(([start]) => start);
  return [...outlines.flatMap((outline, i) => [...outline, starts[i]]), ...starts.slice(0, -1).reverse()];
}

/** Writes the images of a drawing, which are stored as separate files. */
export class DxfImages {
  readonly all: ImageRecord[] = [];
  private readonly writer: DxfEntityWriter;
  private readonly view: DocumentView;
  private readonly nameOf: ImageName;

  constructor(writer: DxfEntityWriter, view: DocumentView, nameOf: ImageName) {
    this.writer = writer;
    this.view = view;
    this.nameOf = nameOf;
  }

  private recordOf({ asset: assetId, width, height }: ImageNode): ImageRecord {
    const known = this.all.find(each => each.assetId === assetId);
    if (known) return known;
    const read = dataUrlToBytes(this.view.assets.get(assetId)!.data);
    const size = read && imageSize(read.bytes);
    const extension = EXTENSIONS[(read && commonMime(read.bytes)) ?? ''] ?? 'png';
    const record: ImageRecord = {
      assetId,
      name: this.nameOf(assetId, this.all.length + 1, extension),
      w: size?.width ?? Math.max(1, Math.round(width)),
      h: size?.height ?? Math.max(1, Math.round(height)),
      handle: this.writer.h(),
      reactors: [],
    };
    this.all.push(record);
    return record;
  }

  writeDxfImage({ node, layer, opacity, clip }: Extract<DxfExportItem, { kind: 'image' }>): void {
    const { writer } = this;
    const { width, height, transform } = node;
    const record = this.recordOf(node);
    const { w, h } = record;
    const corner = (x: number, y: number) => writer.at(applyMatrix(transform, x, y));
    const [origin, right, up] = [corner(0, height), corner(width, height), corner(0, 0)];
    const [image, reactor] = [writer.h(), writer.h()];
    record.reactors.push({ handle: reactor, image });
    const outline = clip?.length ? singleOutline(clip) : null;
    writer.pairs(0, 'IMAGE', 5, image, 330, writer.owner, 100, 'AcDbEntity', 8, layer.name);
    if (opacity < 1) writer.pair(440, transparencyOf(opacity));
    writer.pairs(100, 'AcDbRasterImage', 90, 0);
    writer.point(10, origin);
    for (const [code, corner, pixels] of [
      [11, right, w],
      [12, up, h],
    ] as const) {
      // The size of a pixel needs more decimals, since it is multiplied by thousands of pixels.
      const [x, y] = [0, 1].map(axis => formatDxfNumber((corner[axis] - origin[axis]) / pixels, 12));
      writer.pairs(code, x, code + 10, y, code + 20, 0);
    }
    writer.pairs(13, w, 23, h, 340, record.handle, 70, outline ? 15 : 7, 280, outline ? 1 : 0);
    writer.pairs(281, 50, 282, 50, 283, 0, 360, reactor);
    if (!outline) {
      writer.pairs(71, 1, 91, 2, 14, -0.5, 24, -0.5, 14, w - 0.5, 24, h - 0.5);
      return;
    }
    // The outline is in pixels of the image.
    const back = invertMatrix(transform);
    const pixel = ({ x, y }: Point): Point => {
      const place = applyMatrix(back, x, y);
      return { x: (place.x * w) / width - 0.5, y: (place.y * h) / height - 0.5 };
    };
    writer.pairs(71, 2, 91, outline.length);
    for (const { x, y } of outline.map(pixel)) writer.pairs(14, x, 24, y);
  }

  /** Writes the records for images in the section for objects that aren't drawn. */
  writeObjects(dictionary: string, variables: string, root: string): void {
    const { writer } = this;
    writer.pairs(0, 'DICTIONARY', 5, dictionary, 330, root, 100, 'AcDbDictionary', 281, 1);
    for (const [i, { handle }] of this.all.entries()) writer.pairs(3, `IMAGE_${i + 1}`, 350, handle);
    writer.pairs(0, 'RASTERVARIABLES', 5, variables, 330, root, 100, 'AcDbRasterVariables');
    writer.pairs(90, 0, 70, 0, 71, 1, 72, 0);
    for (const { handle, reactors, name, w, h } of this.all) {
      writer.pairs(0, 'IMAGEDEF', 5, handle, 102, '{ACAD_REACTORS');
      for (const reactor of reactors) writer.pair(330, reactor.handle);
      writer.pairs(102, '}', 330, dictionary, 100, 'AcDbRasterImageDef', 90, 0, 1, name);
      writer.pairs(10, w, 20, h, 11, 1, 21, 1, 280, 1, 281, 0);
      for (const reactor of reactors) {
        writer.pairs(0, 'IMAGEDEF_REACTOR', 5, reactor.handle, 330, reactor.image);
        writer.pairs(100, 'AcDbRasterImageDefReactor', 90, 2, 330, reactor.image);
      }
    }
  }
}
