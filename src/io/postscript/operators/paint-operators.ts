import { transformRectBounds } from '../../../core/bounds/rects';
import { createPath } from '../../../core/document/create-node';
import type { Node } from '../../../core/document/node';
import { subpathsBounds } from '../../../core/geometry/curves';
import type { Subpath } from '../../../core/geometry/types';
import type { ShadingFill, WrapEntry } from '../../import-tree/wrap-entries';
import { closeSubpath } from '../../pdf/read/current-path';
import { emitMeshes } from '../../pdf/read/draw-shadings';
import { meshesFromShading } from '../../pdf/read/mesh-shadings';
import { paintOf, strokeStyle } from '../../pdf/read/paint-styles';
import { paintPath } from '../../pdf/read/path-operators';
import { shadingToGradient } from '../../pdf/read/shading-gradients';
import { ANCHOR, PsPath, rectangle } from '../graphics-state';
import type { PostScriptInterpreter } from '../interpreter';
import { numbersIn } from '../matrices';
import { PsArray, type PsOperators, type Rest } from '../objects';
import { psToPdfObject } from '../pdf-values';
import { clipByTexts, paintTexts } from '../show-text';

/**
 * A fill to which a stroke of the same path can be added, since most programs draw them one after the other.
 */
export interface LastFill {
  id: string;
  subpaths: readonly Subpath[];
  wraps: readonly WrapEntry[];
}

interface Painting {
  fills?: boolean;
  strokes?: boolean;
  evenOdd?: boolean;
}

/** The estimated memory of an artwork object, in bytes. */
const NODE = 500;

function paint(ps: PostScriptInterpreter, painting: Painting): Rest {
  const { gs, lastFill } = ps;
  const { texts } = gs.path;
  const all = gs.path.take();
  ps.lastFill = null;
  if (ps.isSilent) return undefined;
  ps.allocate(NODE);
  const subpaths = texts.length
    ? all.filter(subpath => !texts.some(({ parts }) => parts.includes(subpath)))
    : all;
  if (!(painting.strokes && lastFill && joinFill(ps, lastFill, subpaths))) {
    // The artwork needs its own anchors, since the program may continue its path.
    const id = paintPath(ps.painting(), painting.fills ? subpaths.map(closed) : subpaths, painting);
    if (id && painting.fills) ps.lastFill = { id, subpaths, wraps: gs.wraps };
  }
  return texts.length ? paintTexts(ps, texts, !!painting.strokes) : undefined;
}

/** Returns a closed copy of a subpath, since filling closes subpaths implicitly. */
function closed({ anchors, closed: isClosed }: Subpath): Subpath {
  const subpath = { anchors: [...anchors], closed: isClosed };
  closeSubpath(subpath);
  return subpath;
}

/** Adds a stroke to the fill of the same path if nothing was drawn in between. Returns false if it can't. */
function joinFill(ps: PostScriptInterpreter, last: LastFill, subpaths: readonly Subpath[]): boolean {
  const { it, gs } = ps;
  const { nodes } = it.out;
  const node = nodes.get(last.id);
  if (!node || last.wraps !== gs.wraps || !areAlike(last.subpaths, subpaths)) return false;
  const stroke = paintOf(it, gs.stroke, 1, gs);
  if (!stroke) return true;
  const inks = gs.overprintStroke && { overprintStroke: true };
  it.out.add({ ...node, stroke, ...strokeStyle(gs), ...inks } as Node);
  // Open subpaths again that were closed for the fill.
  const lines = subpaths.filter(({ anchors }) => anchors.length > 1);
  for (const [i, id] of (node.children ?? [node.id]).entries())
    it.out.add({ ...nodes.get(id)!, ...lines[i] } as Node);
  return true;
}

function areAlike(some: readonly Subpath[], others: readonly Subpath[]): boolean {
  return (
    some.length === others.length &&
    some.every(({ anchors, closed }, i) => {
      const other = others[i];
      return (
        closed === other.closed &&
        anchors.length === other.anchors.length &&
        anchors.every((a, k) => {
          const b = other.anchors[k];
          return (
            a.x === b.x && a.y === b.y && a.ix === b.ix && a.iy === b.iy && a.ox === b.ox && a.oy === b.oy
          );
        })
      );
    })
  );
}

function clip(ps: PostScriptInterpreter, evenOdd = false): Rest {
  const { gs } = ps;
  ps.charge(gs.wraps.length);
  ps.allocate(ANCHOR * gs.path.subpaths.reduce((sum, { anchors }) => sum + anchors.length, 0));
  if (gs.path.texts.some(({ hasOutlines }) => !hasOutlines)) return clipByTexts(ps);
  gs.clipBy(gs.path.subpaths, evenOdd);
  return undefined;
}

/** Runs `work` with rectangles as the current path, then restores the path. */
function withRectangles(ps: PostScriptInterpreter, work: () => void): void {
  const { gs } = ps;
  const top = ps.pop();
  const values =
    top instanceof PsArray ? numbersIn(top) : [Number(top), ps.num(), ps.num(), ps.num()].reverse();
  const { path } = gs;
  gs.path = new PsPath();
  for (let i = 0; i + 3 < values.length; i += 4) {
    const [x, y, w, h] = values.slice(i, i + 4);
    gs.path.rectangle(gs.ctm, x, y, w, h);
  }
  work();
  gs.path = path;
}

/** Fills the whole clipped area with a shading. */
function fillWithShading(ps: PostScriptInterpreter): void {
  const { it, gs } = ps;
  ps.lastFill = null;
  const shading = psToPdfObject(ps, ps.pop());
  if (ps.isSilent) return;
  it.flushText();
  let meshes: ReturnType<typeof meshesFromShading> = null;
  try {
    meshes = meshesFromShading(it.doc, shading ?? undefined, gs.ctm);
  } catch {
    // Continue with the colors of the shading.
  }
  if (meshes) {
    emitMeshes(it, meshes, gs, gs.wraps);
    return;
  }
  const fill = shadingToGradient(it.doc, shading, gs.ctm, 1, text => ps.warn(text), { colors: it.colors });
  if (!fill) return;
  const clipped = gs.clipPath && subpathsBounds(gs.clipPath);
  const { anchors } = rectangle(clipped ?? transformRectBounds(ps.bbox, ps.base));
  const node: Node & ShadingFill = createPath(anchors, true, { fill, stroke: null });
  node.shadingFill = true;
  it.emit(node, gs);
}

export const PAINT_OPERATORS: PsOperators = {
  fill: ps => paint(ps, { fills: true }),
  eofill: ps => paint(ps, { fills: true, evenOdd: true }),
  stroke: ps => paint(ps, { strokes: true }),
  clip: ps => clip(ps),
  eoclip: ps => clip(ps, true),
  initclip({ gs }) {
    gs.wraps = [];
    gs.clipPath = null;
  },
  clipsave({ gs }) {
    gs.savedClips = [...gs.savedClips, { wraps: gs.wraps, clipPath: gs.clipPath }];
  },
  cliprestore({ gs }) {
    Object.assign(gs, gs.savedClips.at(-1));
    gs.savedClips = gs.savedClips.slice(0, -1);
  },
  rectfill: ps => withRectangles(ps, () => void paint(ps, { fills: true })),
  rectstroke: ps => withRectangles(ps, () => void paint(ps, { strokes: true })),
  rectclip(ps) {
    withRectangles(ps, () => void clip(ps));
    ps.gs.path.take();
  },
  shfill: fillWithShading,
};
