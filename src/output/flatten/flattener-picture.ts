/*
 * Draws a document into a small canvas, with the artwork that flattening affects in red over a
 * faded gray copy of the rest. `show` stores the scene and picks the canvas size, `fit`, zooming
 * and panning change the view, and they all end in `redraw`, which leads to `draw` in a later
 * frame. Until a scene has been shown there is no view, and zooming, panning and fitting do
 * nothing. The scene is kept by reference, so a redraw shows the document as it is by then.
 */
import { clamp } from '../../base/numbers';
import { sharedBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import { asDrawn } from '../../core/document/edited-in-place';
import type { Node, PathNode, TextNode } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import type { Rect } from '../../core/geometry/types';
import { drawLayers, drawNode } from '../../core/render/draw-node';
import type { DrawOptions } from '../../core/render/draw-options';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { oncePerFrame } from '../../shell/ui/once-per-frame';

/** The contents of the preview. */
export interface FlattenerScene {
  doc: DocumentView;
  /** The area to fit into the view. */
  area: Rect;
  /** The highlighted artwork. Everything else is gray. If null, nothing is highlighted. */
  highlight: { ids: ReadonlySet<string>; rects: readonly Rect[] } | null;
  overprint: boolean;
}

const RED: SolidPaint = { type: 'solid', color: '#ff2a2a' };
const VEIL = 'rgb(255 42 42 / 55%)';
const ZOOM_STEP = 1.5;
const WHEEL_STEP = 1.2;
const PAN_STEP = 20;
/**
 * The sum of both margins, so a fitted area keeps at least 8 pixels free on each side.
 */
const ROOM = 16;

/** A preview that can be panned and zoomed, and marks artwork affected by flattening in red. */
export class FlattenerPicture {
  readonly canvas = buildElement('canvas', {
    role: 'img',
    'aria-label': 'Flattener preview',
    tabindex: '0',
    onkeydown: event => this.onKey(event),
    onwheel: event => this.onWheel(event),
    onpointerdown: event => this.onPress(event),
  });
  /** In CSS pixels, like the offsets of the view. */
  private size = { w: 260, h: 200 };
  /**
   * Maps a document point to the canvas as `x * s + ox` and `y * s + oy`. Null means that the next
   * `show` has to fit the scene.
   */
  private view: { s: number; ox: number; oy: number } | null = null;
  private scene: FlattenerScene | null = null;
  private readonly redraw = oncePerFrame(() => this.draw());

  /** Draws a scene in the next frame. Keeps the zoom and position unless the width has changed. */
  show(scene: FlattenerScene, panelWidth: number): void {
    this.scene = scene;
    // A hidden or unmeasured panel reports 0 and counts as 260, which gives a canvas of 240 by
    // 180.
    const w = Math.max(160, (panelWidth || 260) - 20);
    const resized = w !== this.size.w;
    this.size = { w, h: Math.round(w * 0.75) };
    if (!this.view || resized) this.fit();
    else this.redraw();
  }

  /** Fits the next scene into the view. */
  forgetView(): void {
    // The scene goes too, so that `fit` can't build a view from the old area before the next
    // `show`.
    this.view = this.scene = null;
  }

  fit(): void {
    if (!this.scene) return;
    const { w, h } = this.size;
    const { area } = this.scene;
    // The tighter direction decides. An area of 612 by 792 in a canvas of 240 by 180 allows 224 /
    // 612 = 0.37 and 164 / 792 = 0.21, so `s` is 0.21 and the spare width is split evenly by `ox`.
    const s = Math.min((w - ROOM) / area.w, (h - ROOM) / area.h);
    this.view = { s, ox: (w - area.w * s) / 2 - area.x * s, oy: (h - area.h * s) / 2 - area.y * s };
    this.redraw();
  }

  /**
   * Arrow functions keep `this` when passed on as bare callbacks, as in the key table and the
   * panel's buttons.
   */
  zoomIn = (): void => this.zoomBy(ZOOM_STEP);
  zoomOut = (): void => this.zoomBy(1 / ZOOM_STEP);

  private zoomBy(factor: number, x = this.size.w / 2, y = this.size.h / 2): void {
    if (!this.view) return;
    const { s, ox, oy } = this.view;
    const next = clamp(s * factor, 0.01, 64);
    // Keeps the document point under (x, y) in place. With `s` 1, `ox` 0, `x` 100 and a factor of
    // 1.5, `ox` becomes 100 - 150 = -50, and document point 100 still lands on 150 - 50 = 100.
    // Using the clamped scale here stops the picture from drifting once a zoom limit is reached.
    this.view = { s: next, ox: x - ((x - ox) / s) * next, oy: y - ((y - oy) / s) * next };
    this.redraw();
  }

  private panBy(x: number, y: number): void {
    if (!this.view) return;
    this.view = { ...this.view, ox: this.view.ox + x, oy: this.view.oy + y };
    this.redraw();
  }

  private onKey(event: KeyboardEvent): void {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    const actions: Record<string, () => void> = {
      '+': this.zoomIn,
      '=': this.zoomIn,
      '-': this.zoomOut,
      '0': () => this.fit(),
      // Arrows move the view, so the artwork shifts the opposite way.
      ArrowLeft: () => this.panBy(PAN_STEP, 0),
      ArrowRight: () => this.panBy(-PAN_STEP, 0),
      ArrowUp: () => this.panBy(0, PAN_STEP),
      ArrowDown: () => this.panBy(0, -PAN_STEP),
    };
    // Other keys pass through untouched, which keeps Tab and the shortcuts of the page working.
    if (!Object.hasOwn(actions, event.key)) return;
    actions[event.key]();
    event.preventDefault();
    event.stopPropagation();
  }

  private onWheel(event: WheelEvent): void {
    event.preventDefault();
    // Sideways scrolling has a `deltaY` of 0 and would otherwise count as zooming out.
    if (event.deltaY)
      this.zoomBy(event.deltaY < 0 ? WHEEL_STEP : 1 / WHEEL_STEP, event.offsetX, event.offsetY);
  }

  private onPress(event: PointerEvent): void {
    if (event.button !== 0) return;
    let { clientX, clientY } = event;
    followPointer(this.canvas, event, move => {
      this.panBy(move.clientX - clientX, move.clientY - clientY);
      // Each move pans by the distance since the previous one. Without this update the whole
      // distance from the start would be added again on every move.
      ({ clientX, clientY } = move);
    });
  }

  private draw(): void {
    const { canvas, scene, view, size } = this;
    const ratio = window.devicePixelRatio || 1;
    const [width, height] = [Math.round(size.w * ratio), Math.round(size.h * ratio)];
    canvas.style.width = `${size.w}px`;
    canvas.style.height = `${size.h}px`;
    // Assigning a canvas size clears and reallocates it even if the number is the same.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    const context = canvas.getContext('2d');
    if (!context || !scene || !view) return;
    const { s, ox, oy } = view;
    const { area, highlight, overprint } = scene;
    const doc = asDrawn(scene.doc);
    const intoView = (target: CanvasRenderingContext2D) =>
      target.setTransform(s * ratio, 0, 0, s * ratio, ox * ratio, oy * ratio);
    // The context is scaled by `s`, so a hairline of `1 / s` document units comes out one CSS
    // pixel wide. `viewRect` is the canvas converted back into document units.
    const look: DrawOptions = {
      hairline: 1 / s,
      scale: s * ratio,
      overprint,
      viewRect: { x: -ox / s, y: -oy / s, w: size.w / s, h: size.h / s },
    };

    // The previous drawing left its view transform on the context, and the background has to be
    // filled in device pixels.
    context.resetTransform();
    context.fillStyle = '#9a9a9a';
    context.fillRect(0, 0, width, height);
    intoView(context);
    context.fillStyle = '#ffffff';
    context.fillRect(area.x, area.y, area.w, area.h);
    if (!highlight) {
      drawLayers(context, doc, look);
      return;
    }
    // The artwork is drawn apart first so that fading and graying apply to the finished picture.
    // Fading each object as it is drawn would let the ones beneath show through.
    const artwork = new OffscreenCanvas(width, height);
    // The drawing code is typed for on-screen contexts only. Both kinds behave the same.
    const artworkContext = artwork.getContext('2d') as unknown as CanvasRenderingContext2D;
    intoView(artworkContext);
    drawLayers(artworkContext, doc, look);
    context.save();
    context.resetTransform();
    context.globalAlpha = 0.45;
    context.filter = 'grayscale(1)';
    context.drawImage(artwork, 0, 0);
    // Brings back full opacity, no filter and the view transform, which the marks need because
    // they are in document units.
    context.restore();
    markArtwork(context, doc, highlight, look);
  }
}

/** Redraws paths and texts in red, and puts a red overlay on everything else. */
function markArtwork(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  { ids, rects }: NonNullable<FlattenerScene['highlight']>,
  look: DrawOptions,
): void {
  // A copy, because the bounds of other nodes are added and `rects` belongs to the scene.
  const places = [...rects];
  for (const id of ids) {
    const node = doc.get(id);
    if (node?.type === 'path' || node?.type === 'compound' || node?.type === 'text')
      drawNode(context, doc, inRed(node), look);
    else places.push(...[sharedBounds(doc, node, 'visual')].filter(bounds => !!bounds));
  }
  context.fillStyle = VEIL;
  for (const { x, y, w, h } of places) context.fillRect(x, y, w, h);
}

function inRed(node: Node): Node {
  const { fill, stroke, appearance } = node;
  const isText = node.type === 'text';
  // A copy, so the document keeps its own paints. Opacity, blending, effects and masks are dropped
  // to make the red solid. Text and nodes with an appearance get a fill even if they have none
  // themselves, while a path with just a stroke stays unfilled.
  const red = {
    ...node,
    fill: fill || isText || appearance?.length ? RED : null,
    stroke: stroke ? RED : null,
    opacity: 1,
    blendMode: 'normal',
    effects: [],
    appearance: undefined,
    opacityMask: undefined,
  } as PathNode | TextNode;
  // Colors set on single runs are removed, which leaves the red of the text node.
  if (red.type === 'text') red.runs = red.runs?.map(({ fill: _, stroke: __, ...run }) => run);
  return red;
}
