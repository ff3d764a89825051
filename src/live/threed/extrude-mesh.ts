import { type FacePart, type Mesh, MeshBuilder } from './mesh';
import { moveRings } from './moving-rings';
import { type Polyline, type Ring, ringsToPolygons } from './rings';
import type { ThreeDEffect } from './threed-effect';
import { BEVEL_PROFILES, type BevelPoints } from './threed-presets';

/** A cross-section: its depth, how far its outline is inset, and the type of the faces up to the next one. */
interface Station {
  z: number;
  inset: number;
  part: FacePart;
}

/** Builds an extruded solid, centered on the page in depth. */
export function extrudeMesh(polylines: readonly Polyline[], effect: ThreeDEffect, draft: boolean): Mesh {
  const stations = extrusionStations(effect, draft);
  const isFlat = stations.length === 1;
  const builder = new MeshBuilder();
  const addRing = (ring: Ring, { z }: Station): number[] => {
    const share = effect.depth ? 0.5 - z / effect.depth : 0;
    const angle = (effect.twist * share * Math.PI) / 180;
    const [c, s] = [Math.cos(angle), Math.sin(angle)];
    const scale = 1 + (effect.taper - 1) * share;
    return ring.map(([x, y]) => builder.add([scale * (x * c - y * s), scale * (x * s + y * c), z]));
  };
  const rings = polylines.flatMap(({ points, closed }) => (closed ? [points] : []));
  const polygons = ringsToPolygons(rings);
  for (const { outer, holes } of polygons) {
    const sections = sectionsOf([outer, ...holes], stations).map((section, i) =>
      section.map(ring => addRing(ring, stations[i])),
    );
    for (let i = 0; i + 1 < sections.length; i++) {
      for (const [k, ring] of sections[i].entries())
        addBand(builder, ring, sections[i + 1][k], stations[i].part, !effect.cap);
    }
    if (!effect.cap) continue;
    builder.face(sections[0], 'cap', false, isFlat);
    if (!isFlat)
      builder.face(
        sections.at(-1)!.map(ring => ring.toReversed()),
        'cap',
        false,
      );
  }
  for (const { points, closed } of polylines) {
    if (closed) continue;
    const lines = stations.map(station => addRing(points, station));
    for (let i = 0; i + 1 < lines.length; i++)
      for (let k = 0; k + 1 < points.length; k++)
        builder.face(
          [[lines[i][k + 1], lines[i][k], lines[i + 1][k], lines[i + 1][k + 1]]],
          'side',
          true,
          true,
        );
  }
  const closed = effect.cap && !isFlat && polygons.length > 0 && polylines.every(line => line.closed);
  return { verts: builder.verts, faces: builder.faces, closed };
}

/** Adds the faces between two cross-sections of an outline. */
function addBand(
  builder: MeshBuilder,
  front: readonly number[],
  back: readonly number[],
  part: FacePart,
  twoSided: boolean,
): void {
  front.forEach((corner, i) => {
    const next = (i + 1) % front.length;
    builder.face([[front[next], corner, back[i], back[next]]], part, true, twoSided);
  });
}

/**
 * Returns the outlines of each cross-section. Limits the bevel to what the thinnest part of the shape allows.
 */
function sectionsOf(rings: readonly Ring[], stations: readonly Station[]): (readonly Ring[])[] {
  const widest = stations.reduce((most, { inset }) => (Math.abs(inset) > Math.abs(most) ? inset : most), 0);
  if (!widest) return stations.map(() => rings);
  const moving = moveRings(rings, widest);
  return stations.map(({ inset }) => (inset ? moving.at((inset / widest) * moving.reach) : rings));
}

function extrusionStations(effect: ThreeDEffect, draft: boolean): Station[] {
  const { depth, bevelWidth, bevelOut, bevelBack, twist } = effect;
  let profile: BevelPoints | undefined =
    depth > 0 && bevelWidth > 0 && effect.bevelHeight > 0
      ? BEVEL_PROFILES.find(({ id }) => id === effect.bevel)?.points
      : undefined;
  // Drafts show bevels with three points only.
  if (draft && profile && profile.length > 6)
    profile = [profile[0], profile[profile.length >> 1], profile.at(-1)!];
  const height = profile ? Math.min(effect.bevelHeight, bevelBack ? depth / 2 : depth) : 0;
  const bevel = (profile ?? []).map(([u, v]) => ({
    inset: (bevelOut ? u - 1 : u) * bevelWidth,
    down: v * height,
  }));
  const front = depth / 2;
  const stations: Station[] = bevel.map(({ inset, down }) => ({ z: front - down, inset, part: 'bevel' }));
  if (!profile) stations.push({ z: front, inset: 0, part: 'side' });
  if (!depth) return stations.slice(0, 1);

  stations.at(-1)!.part = 'side';
  const inset = profile && bevelOut ? -bevelWidth : 0;
  const [from, to] = [front - height, -front + (bevelBack ? height : 0)];
  const pieces = Math.max(1, Math.min(48, Math.ceil(Math.abs(twist) / (draft ? 20 : 8))));
  // Bevels that take up the whole depth leave no side.
  if (from - to > 1e-9)
    for (let k = 1; k <= pieces; k++)
      stations.push({ z: from + ((to - from) * k) / pieces, inset, part: 'side' });
  if (!profile || !bevelBack) return stations;

  stations.at(-1)!.part = 'bevel';
  for (const point of bevel.slice(0, -1).reverse())
    stations.push({ z: point.down - front, inset: point.inset, part: 'bevel' });
  return stations;
}
