import { clamp, isFiniteNumber } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { GroupNode, LiveObject, Node } from '../../core/document/node';
import type { WarpOptions } from '../../engines/distortion/effect-options';
import type { GridPoint, MeshGrid } from '../../engines/mesh/mesh-node';

/** The mesh that distorts the contents. Its points are in document coordinates. */
export interface EnvelopeMesh extends MeshGrid<GridPoint> {
  /**
   * The positions of the column lines on the contents, as fractions of their width. Evenly spaced if missing.
   */
  readonly colStops?: readonly number[];
  /** Like `colStops`, for row lines and the height. */
  readonly rowStops?: readonly number[];
}

export interface EnvelopeOptions {
  /** From 0 (fast and coarse) to 100 (exact). */
  fidelity: number;
  /** Distorts paths with their effects applied, and scales strokes with the area around them. */
  distortAppearance: boolean;
  distortGradients: boolean;
  distortPatterns: boolean;
  /** Smooths the pixels of distorted images. */
  antialias: boolean;
  /** Whether an expanded image gets its shape from a clipping path or from transparent pixels. */
  preserve: 'clip' | 'transparency';
}

export interface EnvelopeRecord extends LiveObject {
  kind: 'envelope';
  mode: 'warp' | 'mesh';
  /** Only if `mode` is `warp`. */
  warp?: WarpOptions;
  /** Only if `mode` is `mesh`. */
  mesh?: EnvelopeMesh;
  /** The mesh was created from a top object. */
  top?: true;
  options: EnvelopeOptions;
  /** The linear part of all transformations since the envelope was created. Missing if there were none. */
  frame?: readonly number[];
  /** The contents can be selected and edited. They are still drawn distorted. */
  editing?: 'contents';
}

/** A group whose children are stored undistorted and drawn distorted. */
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

/** Returns the nearest envelope that is or contains a node. */
export function envelopeOf(doc: DocumentView, id: string): EnvelopeNode | null {
  let node = doc.get(id);
  while (node && node.type !== 'layer' && !isEnvelope(node)) node = doc.get(node.parent ?? '');
  return isEnvelope(node) ? node : null;
}

/** Replaces invalid options with defaults. */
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
