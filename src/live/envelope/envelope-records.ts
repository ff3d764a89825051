import { clamp, isFiniteNumber } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import type { WarpOptions } from '../../engines/distortion/effect-options';
import type { GridPoint, MeshGrid } from '../../engines/mesh/mesh-node';

/** The grid that contents are bent with. Its points are in the document. */
export interface EnvelopeMesh extends MeshGrid<GridPoint> {
  /** Which share of the contents' width each column line runs through, from 0 to 1; evenly spaced when absent. */
  readonly colStops?: readonly number[];
  /** The same of the height, for row lines. */
  readonly rowStops?: readonly number[];
}

export interface EnvelopeOptions {
  /** From 0, faster and coarser, to 100. */
  fidelity: number;
  /** Bends paths after their effects, and has strokes grow and shrink with the area around them. */
  distortAppearance: boolean;
  distortGradients: boolean;
  distortPatterns: boolean;
  /** Smooths the pixels of bent images. */
  antialias: boolean;
  /** What gives a bent image its shape once it is a plain one: a clipping path, or transparent pixels. */
  preserve: 'clip' | 'transparency';
}

export interface EnvelopeRecord extends LiveObject {
  kind: 'envelope';
  mode: 'warp' | 'mesh';
  /** In the mode `warp` only. */
  warp?: WarpOptions;
  /** In the mode `mesh` only. */
  mesh?: EnvelopeMesh;
  /** The mesh has the shape of an object that lay on top. */
  top?: true;
  options: EnvelopeOptions;
  /** The linear part of all transforms since the envelope was made; absent for none. */
  frame?: readonly number[];
  /** The contents can be reached one by one. They are drawn bent nevertheless. */
  editing?: 'contents';
}

/** A group whose children are drawn bent, though they stay as they are. */
export type EnvelopeNode = GroupNode & { live: EnvelopeRecord };

export const ENVELOPE_OPTION_DEFAULTS: Readonly<EnvelopeOptions> = Object.freeze({
  fidelity: 50,
  distortAppearance: true,
  distortGradients: false,
  distortPatterns: false,
  antialias: true,
  preserve: 'clip',
});

export function isEnvelope(node: Node | null | undefined): node is EnvelopeNode {
  return node?.type === 'group' && node.live?.kind === 'envelope';
}

export function isEditingEnvelopeContents(node: Node | null | undefined): boolean {
  return isEnvelope(node) && node.live.editing === 'contents';
}

/** The nearest envelope that a node is or stands in. */
export function envelopeOf(doc: DocumentView, id: string): EnvelopeNode | null {
  let node = doc.get(id);
  while (node && node.type !== 'layer' && !isEnvelope(node)) node = doc.get(node.parent ?? '');
  return isEnvelope(node) ? node : null;
}

/** Sound options, whatever a file or a preference says. */
export function normalizeEnvelopeOptions(
  options: Partial<Record<keyof EnvelopeOptions, unknown>> = {},
): EnvelopeOptions {
  const { fidelity, distortAppearance, antialias } = options;
  return {
    fidelity: isFiniteNumber(fidelity) ? clamp(fidelity, 0, 100) : ENVELOPE_OPTION_DEFAULTS.fidelity,
    distortAppearance: !!(distortAppearance ?? true),
    distortGradients: !!options.distortGradients,
    distortPatterns: !!options.distortPatterns,
    antialias: !!(antialias ?? true),
    preserve: options.preserve === 'transparency' ? 'transparency' : 'clip',
  };
}
