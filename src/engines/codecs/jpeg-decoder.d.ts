/** The decoder that gives the samples of a JPEG as they are stored. */
declare module 'pdfjs-dist/image_decoders/pdf.image_decoders.mjs' {
  export class JpegImage {
    constructor(options?: { decodeTransform?: Int32Array | null; colorTransform?: number });
    readonly width: number;
    readonly height: number;
    readonly numComponents: number;
    parse(data: Uint8Array): void;
    getData(options: {
      width: number;
      height: number;
      isSourcePDF?: boolean;
    }): Uint8ClampedArray<ArrayBuffer>;
  }
}
