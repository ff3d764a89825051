/*
 * Registers gradient meshes with the live objects, the exporters and the command that makes meshes
 * from paths. Drawing and SVG writing sit in two separately imported modules, and each callback
 * falls back to an empty result while its module is not there.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { registerLiveKind } from '../../core/live/live-kinds';
import type { MeshNode } from '../../engines/mesh/mesh-node';
import { gradientMeshHook } from '../../geometry/commands/gradient-mesh-hook';
import { nodeTypeWriters } from '../../io/export-hooks';

const artwork = artworkModule(() => import('./mesh-artwork'));
const svg = artworkModule(() => import('./write-mesh-svg'));

/** Registers gradient meshes as live objects. */
export function registerMeshes(): void {
  registerLiveKind('mesh', {
    label: '<Mesh>',
    icon: 'tool-mesh',
    test: ({ type }) => type === 'mesh',
    exportSelf: true,
    // The generated outline only serves bounds and hit testing; the visible colors come from
    // `draw`.
    generate: (_, node) => now(artwork)?.meshHitArtwork(node as MeshNode) ?? { items: [] },
    draw: (...drawn) => now(artwork)?.drawMesh(...drawn),
    expandArtwork: (_, node) => now(artwork)?.meshToPatchPaths(node as MeshNode) ?? { items: [] },
    transformParams(node, matrix) {
      const points = now(artwork)?.transformMeshPoints((node as MeshNode).points, matrix);
      // Null means that no new points could be worked out, so no half-filled parameters are
      // returned.
      return points ? { points } : null;
    },
  });
  registerMeshWriters();
  gradientMeshHook.createMeshFromPath = (doc, id, size) =>
    now(artwork)?.meshFromGradient(doc, id, size) ?? null;
}

function registerMeshWriters(): void {
  // The SVG writer has to answer a string, hence the empty one as fallback.
  nodeTypeWriters.svg.mesh = (...mesh) => now(svg)?.writeMeshSvg(...mesh) ?? '';
  nodeTypeWriters.pdf.mesh = (...mesh) => now(artwork)?.writeMeshPdf(...mesh);
}
