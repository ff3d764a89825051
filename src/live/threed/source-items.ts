import { sameItems } from '../../base/equal';
import { clippingPath } from '../../core/bounds/node-bounds';
import { createCompound } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import type { CompoundNode, Node, PathNode, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { PaintedSubpath } from '../../core/document/styled-outlines';
import { crossesItself } from '../../core/geometry/crossing-outlines';
import type { Subpath } from '../../core/geometry/types';
import { displayName } from '../../core/live/display-name';
import {
  areUnchanged,
  type Dependence,
  dependencesOf,
  generateLive,
  recordsBelow,
} from '../../core/live/generate-live';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { isMasked } from '../../core/live/mask-art';
import {
  claimFor,
  effectSubpaths,
  groupSubpathsByPaint,
  pathEffectState,
} from '../../core/live/path-effects';
import { textOutlineHook } from '../../core/live/styled-subpaths';
import { fillRuleOf } from '../../core/render/node-path';
import { GeomOp, type GeomShape } from '../../engines/geometry/geometry-codec';
import { patternOfPaint } from '../../engines/paint/pattern-definitions';
import { cachedGeometry } from '../../geometry/effects/cached-geometry';
import { outlineStrokeEffect } from '../../geometry/effects/path-effects';
import { patternRepresentativeColor } from '../../paint/patterns/pattern-art';
import { flatCopyOf } from './flat-copy';
import { colorOfPaint } from './lighting';
import { findThreeDEffect } from './threed-effect';
import type { SourceItem } from './threed-model';

/** Paint of solids whose object has neither a fill nor a stroke. */
const UNPAINTED: Paint = { type: 'solid', color: '#b4b4b4' };

function painted(doc: DocumentView, paint: Paint): Pick<SourceItem, 'paint' | 'color'> {
  const isPattern = paint.type === 'pattern';
  const shown = isPattern ? patternRepresentativeColor(patternOfPaint(doc, paint)) : paint;
  return { paint, color: colorOfPaint(shown) };
}

/** The artwork of an object without its 3D effect, as areas that can become solids. */
export interface ThreeDSources {
  /** Sorted from bottom to top. */
  items: SourceItem[];
  /** Names of the objects that have no outlines. */
  leftOut: string[];
  /** Whether text outlines are still loading. */
  isPending: boolean;
}

interface Collected {
  doc: DocumentView;
  state: object;
  below: readonly Node[];
  dependences: readonly Dependence[];
  /** The patterns of the document, which affect the colors of solids. */
  patterns: unknown;
  isInflated: boolean;
  sources: ThreeDSources;
}

const collected = new WeakMap<Node, Collected>();

/** Returns the items of an object. Returns the same record while only the settings of its 3D effect change. */
export function threeDSourceItems(doc: DocumentView, node: Node): ThreeDSources {
  const flat = flatCopyOf(node);
  const known = collected.get(flat);
  const state = pathEffectState();
  const below = recordsBelow(doc, flat);
  const isInflated = findThreeDEffect(node)?.kind === 'inflate';
  if (
    known?.doc === doc &&
    known.state === state &&
    known.patterns === doc.root.patterns &&
    known.isInflated === isInflated &&
    sameItems(known.below, below) &&
    areUnchanged(doc, known.dependences)
  )
    return known.sources;
  const dependences = dependencesOf(doc, flat, below);
  const collector = new SourceCollector(node.source ?? node.id, isInflated);
  collector.visit(doc, flat, [], 1);
  const { patterns } = doc.root;
  collected.set(flat, { doc, state, below, dependences, patterns, isInflated, sources: collector.sources });
  return collector.sources;
}

/** Collects the fills and strokes of an object and its contents as areas, cropped to their clipping paths. */
class SourceCollector {
  readonly sources: ThreeDSources = { items: [], leftOut: [], isPending: false };
  private readonly owner: string;
  private readonly isInflated: boolean;
  private questions = 0;

  constructor(owner: string, isInflated: boolean) {
    this.owner = owner;
    this.isInflated = isInflated;
  }

  visit(doc: DocumentView, node: Node, clips: readonly GeomShape[], above: number): void {
    // Only flat faces have gaps to hide.
    if (node.hidden || (node.isSeams && this.isInflated)) return;
    const opacity = above * (node.opacity ?? 1);
    const kind = liveGeneratorOf(node);
    if (isMasked(node)) this.sources.leftOut.push('<Opacity Mask>');
    if (node.type === 'image' || kind?.exportSelf) this.sources.leftOut.push(displayName(node));
    else if (kind?.key === 'threeD') this.visit(doc, flatCopyOf(node), clips, opacity);
    else if (kind) {
      const { items, vdoc } = generateLive(doc, node);
      for (const item of items) this.visit(vdoc, item, clips, opacity);
    } else if (node.type === 'path' || node.type === 'compound') {
      this.addPainted(doc, node, effectSubpaths(doc, node), clips, opacity);
    } else if (node.type === 'text') this.addText(doc, node, clips, opacity);
    else if (node.type === 'group') {
      const clip = node.clip ? clippingPath(doc, node) : undefined;
      const inner = clip ? [...clips, ...this.clipShape(doc, clip)] : clips;
      for (const id of node.children) {
        const child = doc.get(id);
        if (child) this.visit(doc, child, child === clip ? clips : inner, opacity);
      }
    }
  }

  private clipShape(doc: DocumentView, node: Node): GeomShape[] {
    if (node.type === 'text') {
      const outlines = textOutlineHook.text?.(doc, node);
      if (!outlines) this.sources.isPending = true;
      return outlines ? [{ subpaths: outlines.flatMap(({ subpaths }) => subpaths), filled: true }] : [];
    }
    if (node.type !== 'path' && node.type !== 'compound') return [];
    return [{ subpaths: effectSubpaths(doc, node), filled: true, evenodd: fillRuleOf(node) === 'evenodd' }];
  }

  private addText(doc: DocumentView, text: TextNode, clips: readonly GeomShape[], opacity: number): void {
    const outlines = textOutlineHook.text?.(doc, text);
    if (!outlines) this.sources.isPending = true;
    for (const { style, subpaths, fillRule = 'nonzero' } of outlines ?? []) {
      const look = createCompound([], style, { id: text.id, source: text.source, fillRule });
      this.addPainted(doc, look, subpaths, clips, opacity);
    }
  }

  private addPainted(
    doc: DocumentView,
    node: PathNode | CompoundNode,
    outlines: PaintedSubpath[],
    clips: readonly GeomShape[],
    opacity: number,
  ): void {
    const lines = outlines.filter(({ anchors }) => anchors.length > 1);
    const bounds = { x: 0, y: 0, w: 0, h: 0 };
    const context = { node, doc, bounds, pending: () => {}, claim: claimFor(doc) };
    const areas = outlineStrokeEffect(lines, context);
    const parts = groupSubpathsByPaint(node, areas) ?? [{ style: {}, subpaths: areas }];
    for (const { style, subpaths } of parts) {
      const { fill, stroke } = { ...node, ...style };
      const source = node.source ?? node.id;
      if (fill) {
        const area = { subpaths, filled: true, evenodd: fillRuleOf(node) === 'evenodd' };
        const outline = this.plainOutline(area, clips);
        if (outline.length)
          this.sources.items.push({
            ...painted(doc, fill),
            subpaths: outline,
            isArea: true,
            opacity,
            source,
          });
      } else if (stroke && !node.strokeWidth)
        this.sources.items.push({ ...painted(doc, stroke), subpaths, isArea: false, opacity, source });
      else if (!stroke && node.id === this.owner)
        this.sources.items.push({ ...painted(doc, UNPAINTED), subpaths, isArea: true, opacity, source });
    }
  }

  /** Returns an area as outlines that don't intersect, cropped to all clipping paths. */
  private plainOutline(area: GeomShape, clips: readonly GeomShape[]): readonly Subpath[] {
    const { subpaths } = area as { subpaths: Subpath[] };
    if (!subpaths.length) return [];
    if (!clips.length && subpaths.length === 1 && !crossesItself(subpaths[0].anchors)) return subpaths;
    const owner = `${this.owner} 3D ${this.questions++}`;
    const operation = clips.length ? GeomOp.INTERSECT : GeomOp.UNITE;
    const results = cachedGeometry(operation, [area, ...clips], [], { owner });
    return results?.flatMap(result => result.subpaths) ?? subpaths;
  }
}
