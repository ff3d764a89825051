import type { ImageNode } from '../../../core/document/node';
import type { Markup } from '../../export-hooks';
import type { SvgFileWriter } from './svg-writer';

/** Placeholder around the index of an image. Markup never contains this character. */
const MARK = '\u0001';
/** Matches the start of an image element, or the whole element if it contains a title. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: markup holds them nowhere else
const MARKED = /<image([^>\u0001]*)\u0001(\d+)\u0001(?:([^>]*(?<!\/)>[^\u0001]*?)<\/image>)?/g;

/**
 * Keeps image data out of the markup until everything is written. An image that is used once is then inserted
 * in place; one that is used several times is written once, among the definitions.
 */
export class SharedPictures {
  private readonly indices = new Map<Markup, number>();
  private readonly uses: number[] = [];

  /** Returns the start of an image element. */
  begin(writer: SvgFileWriter, { width, height }: Pick<ImageNode, 'width' | 'height'>, data: string): Markup {
    const size = ` width="${writer.n(width)}" height="${writer.n(height)}" preserveAspectRatio="none"`;
    const picture = size + writer.href(data);
    let index = this.indices.get(picture);
    if (index === undefined) {
      index = this.uses.length;
      this.indices.set(picture, index);
      this.uses.push(0);
    }
    this.uses[index]++;
    return `<image${MARK}${index}${MARK}`;
  }

  /** Adds the definitions and returns a function that inserts the images into markup. */
  define(writer: SvgFileWriter): (markup: Markup) => Markup {
    const pictures = [...this.indices.keys()];
    if (!pictures.length) return markup => markup;
    const ids = pictures.map((picture, i) => {
      if (this.uses[i] < 2) return null;
      const id = writer.newId('i');
      writer.defs.push(`${writer.nl(2)}<image id="${id}"${picture}/>`);
      return id;
    });
    return markup =>
      markup.replace(MARKED, (_, added: string, index: string, rest?: string) => {
        const id = ids[Number(index)];
        const end = (name: string) => (rest === undefined ? '' : `${rest}</${name}>`);
        return id
          ? `<use${added} xlink:href="#${id}"${end('use')}`
          : `<image${added}${pictures[Number(index)]}${end('image')}`;
      });
  }
}
