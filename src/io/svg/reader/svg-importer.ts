import { timeSlices } from '../../../base/time-slices';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import { roundedRectAnchors } from '../../../core/geometry/shapes';
import type { Rect } from '../../../core/geometry/types';
import { parseSvgText } from '../../../engines/svg/parse-svg';
import { resolveSvgColor } from '../../../engines/svg/svg-color';
import type { ImportLayer, ImportTree } from '../../import-types';
import { spokenIn } from '../spoken-texts';
import { aboutFile } from './about-file';
import { convertChildren, convertElement, convertSafely, isSkipped } from './convert-elements';
import { decorate, isDecorated, isIsolated } from './decorate';
import { isLayer, nameOf } from './element-names';
import { ImportedArtwork } from './imported-artwork';
import { looseSymbols } from './loose-symbols';
import { shownTransform } from './own-box';
import { openRoot, type RootView } from './svg-root';
import { atOnce, type Steps, SvgSource, type WalkContext } from './svg-source';

export interface ImportRunOptions {
  /** Called with the progress from 0 to 1. */
  onProgress?(share: number): void;
  /** How long the page may be blocked at a time, in milliseconds. */
  slice?: number;
}

/** Converts SVG text to layers of new nodes. Use one importer per file. */
export class SvgImporter {
  private readonly art = new ImportedArtwork();
  private readonly source: SvgSource;

  /** Throws if the text contains no SVG. */
  constructor(text: string) {
    const { svg, lenient } = parseSvgText(text);
    if (lenient) this.art.warn('The SVG had markup errors and was read leniently.');
    this.source = new SvgSource(svg, this.art, { convertElement, convertChildren });
  }

  /** Converts the whole file synchronously, without waiting for fonts. */
  run(): ImportTree {
    return atOnce(this.convert());
  }

  /** Converts the file in slices, so that the page stays responsive. */
  async runAsync({ onProgress, slice = 8 }: ImportRunOptions = {}): Promise<ImportTree> {
    const { art, source } = this;
    const total = Math.max(1, source.count);
    const steps = this.convert();
    const pause = timeSlices(slice);
    for (;;) {
      const { done, value } = steps.next();
      if (done) return value;
      if (value) await value;
      const rest = pause();
      if (!rest) continue;
      onProgress?.(Math.min(1, art.count / total));
      await rest;
    }
  }

  private *convert(): Steps<ImportTree> {
    const { art, source } = this;
    const root = openRoot(source);
    const layers = yield* this.convertLayers(root.context);
    const isEmpty = !layers.some(({ ids }) => ids.length);
    if (!isEmpty) layers[0].ids.unshift(...this.paper(root));
    if (!layers.length) layers.push({ name: 'Layer 1', ids: [] });
    const symbols = yield* looseSymbols(source, root.context, isEmpty);
    layers.at(-1)!.ids.push(...symbols.ids);
    // A file with only symbols has no meaningful size of its own.
    const artboard = isEmpty && symbols.ids.length ? symbols.sheet : this.artboard(root, layers);
    const { nodes, assets, warnings, patterns, sublayers } = art;
    return {
      layers,
      nodes,
      assets,
      artboard,
      warnings: [...warnings],
      units: root.unit,
      about: aboutFile(source.svg),
      ...(patterns.size && { patterns: [...patterns.values()] }),
      ...(sublayers.size && { sublayers }),
    };
  }

  /**
   * Returns a rectangle for the background color of the root element, which may be needed to see white
   * artwork.
   */
  private paper({ context, size }: RootView): string[] {
    const { background, 'background-color': plain } = context.style;
    const color = size && resolveSvgColor(plain || background);
    if (!color?.alpha || color.hex === '#ffffff') return [];
    const anchors = roundedRectAnchors(0, 0, size!.width, size!.height);
    const fill = { type: 'solid', color: color.hex } as const;
    const id = this.art.path([{ anchors, closed: true }], 'nonzero', { fill, stroke: null });
    this.art.update(id, { name: 'Background', opacity: color.alpha });
    return [id];
  }

  private *convertLayers(context: WalkContext): Steps<ImportLayer[]> {
    const { art, source } = this;
    const elements = [...source.svg.children];
    const named = namedLayers(source.svg);
    const isOwnLayer = (element: Element) => isLayer(element) || named.has(element);
    if (!elements.some(isOwnLayer)) {
      const ids = yield* convertChildren(source, source.svg, context);
      return ids.length ? [{ name: 'Layer 1', ids: yield* this.decorateRoot(context, ids) }] : [];
    }
    const layers: ImportLayer[] = [];
    const nextName = () => `Layer ${layers.length + 1}`;
    let loose: ImportLayer | null = null;
    for (const element of elements) {
      if (isOwnLayer(element)) {
        loose = null;
        art.enter();
        layers.push(yield* this.convertLayer(element, context, nextName()));
      } else {
        const ids = yield* convertSafely(source, element, context);
        if (ids.length && !loose) layers.push((loose = { name: nextName(), ids: [] }));
        for (const id of ids) loose!.ids.push(id);
      }
      yield;
    }
    return layers;
  }

  private *convertLayer(element: Element, parent: WalkContext, name: string): Steps<ImportLayer> {
    const { art, source } = this;
    const style = source.styleOf(element, parent.style);
    const own = yield* shownTransform(source, element, style, parent);
    const context = { ...parent, style, ctm: own ? multiplyMatrix(parent.ctm, own) : parent.ctm };
    let ids = yield* convertChildren(source, element, context);
    if (ids.length && (isDecorated(style) || isIsolated(style)))
      ids = yield* decorate(source, element, context, [art.group(ids)]);
    const hidden = style.display === 'none';
    return { name: nameOf(element) || name, ids, hidden, own: spokenIn(element) ?? undefined };
  }

  /** Applies clipping, opacity and other decorations of the root element. */
  private *decorateRoot(context: WalkContext, ids: string[]): Steps<string[]> {
    const { art, source } = this;
    if (!isDecorated(context.style)) return ids;
    return yield* decorate(source, source.svg, context, [art.group(ids)]);
  }

  private artboard({ size }: RootView, layers: readonly ImportLayer[]): Rect {
    if (size) return { x: 0, y: 0, w: size.width, h: size.height };
    const bounds = this.art.contentBounds(layers.flatMap(layer => layer.ids));
    if (!bounds?.w || !bounds.h) return { x: 0, y: 0, w: 612, h: 792 };
    const { x, y, w, h } = bounds;
    return x >= 0 && y >= 0
      ? { x: 0, y: 0, w: Math.ceil(x + w), h: Math.ceil(y + h) }
      : { x: Math.floor(x), y: Math.floor(y), w: Math.ceil(w), h: Math.ceil(h) };
  }
}

/**
 * Returns the groups that become layers if no element is marked as one. These are all named groups, provided
 * that at least one has `data-name`, which programs omit if the name equals the id. If the root element
 * itself has a `data-name`, its groups are only layers if nothing else lies beside them.
 */
function namedLayers(svg: Element): ReadonlySet<Element> {
  const shown = [...svg.children].filter(element => !isSkipped(element));
  const groups = shown.filter(({ localName }) => localName === 'g');
  const saying = groups.filter(group => group.hasAttribute('data-name'));
  if (svg.hasAttribute('data-name')) return new Set(saying.length === shown.length ? saying : []);
  return new Set(saying.length ? groups.filter(nameOf) : []);
}
