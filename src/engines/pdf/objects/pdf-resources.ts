import { getOrMake } from '../../../base/get-or-make';
import type { PdfResourceNames } from './pdf-painter';

type ResourceMap = Map<string, number>;

/** The resources of a content stream, with their names. */
export class PdfResources implements PdfResourceNames {
  readonly ext: ResourceMap = new Map();
  readonly pattern: ResourceMap = new Map();
  readonly shading: ResourceMap = new Map();
  readonly xobject: ResourceMap = new Map();
  readonly font: ResourceMap = new Map();
  readonly colorspace: ResourceMap = new Map();
  readonly properties: ResourceMap = new Map();
  private readonly names = new Map<ResourceMap, Map<number, string>>();

  /** `defaults` are color spaces that replace the device color spaces, by name. */
  constructor(defaults: Readonly<Record<string, number>> = {}) {
    for (const [name, object] of Object.entries(defaults)) this.colorspace.set(name, object);
  }

  /** Returns the name of an object, which is created from the prefix on first use. */
  name(map: ResourceMap, prefix: string, object: number): string {
    const names = getOrMake(this.names, map, () => new Map());
    let name = names.get(object);
    if (name === undefined) {
      name = `${prefix}${map.size + 1}`;
      names.set(object, name);
      map.set(name, object);
    }
    return name;
  }

  /** Returns the resource dictionary. */
  dict(): string {
    const maps = {
      ExtGState: this.ext,
      Pattern: this.pattern,
      Shading: this.shading,
      XObject: this.xobject,
      Font: this.font,
      ColorSpace: this.colorspace,
      Properties: this.properties,
    };
    let text = '<< /ProcSet [/PDF /Text /ImageB /ImageC /ImageI]';
    for (const [key, map] of Object.entries(maps)) {
      if (!map.size) continue;
      const entries = [...map].map(([name, object]) => `/${name} ${object} 0 R`);
      text += ` /${key} << ${entries.join(' ')} >>`;
    }
    return `${text} >>`;
  }
}
