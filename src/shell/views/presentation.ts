import { clamp } from '../../base/numbers';
import { asDrawn } from '../../core/document/edited-in-place';
import type { LayerNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { onPathEffectCachesCleared } from '../../core/live/path-effects';
import { imageLoadHook } from '../../core/render/decoded-images';
import { drawLayers } from '../../core/render/draw-node';
import { pictureHook } from '../../core/render/node-pictures';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';
import { oncePerFrame } from '../ui/once-per-frame';
import { iconButton } from '../ui/small-controls';
import './presentation.css';

/** Time until the controls disappear after the last pointer movement, in milliseconds. */
const CONTROLS_TIME = 1800;
/** Minimum distance of a horizontal swipe, in pixels. */
const SWIPE = 40;

export interface Presentation {
  readonly dialog: HTMLDialogElement;
  readonly index: number;
  goTo(index: number): void;
  end(): void;
}

/** Returns the slide that a key leads to, or null for other keys. */
function presentationKeyTarget(key: string, index: number, count: number): number | null {
  switch (key) {
    case 'ArrowRight':
    case 'ArrowDown':
    case 'PageDown':
    case ' ':
    case 'Enter':
      return Math.min(index + 1, count - 1);
    case 'ArrowLeft':
    case 'ArrowUp':
    case 'PageUp':
    case 'Backspace':
      return Math.max(index - 1, 0);
    case 'Home':
      return 0;
    case 'End':
      return count - 1;
    default:
      return null;
  }
}

/** Shows the artboards as slides in full screen. */
export function startPresentation(app: App): Presentation | null {
  const { editor } = app;
  if (!editor?.doc.artboards.length) return null;
  let count = editor.doc.artboards.length;
  let index = editor.activeArtboard;
  let timer = 0;

  const canvas = buildElement('canvas', { role: 'img' });
  const counter = buildElement('div.slide-counter', { 'aria-live': 'polite' });
  const close = iconButton('x', 'End presentation', () => end(), { shortcut: 'Esc', size: 18 });
  const dialog = buildElement(
    'dialog.presentation',
    { 'aria-label': 'Presentation' },
    canvas,
    counter,
    close,
  );

  const draw = (): void => {
    count = editor.doc.artboards.length;
    if (!count) {
      end();
      return;
    }
    index = clamp(index, 0, count - 1);
    drawSlide(canvas, editor, index, dialog);
    const name = editor.doc.artboards[index].name || `Artboard ${index + 1}`;
    canvas.setAttribute('aria-label', `${name}, slide ${index + 1} of ${count}`);
    counter.textContent = `${index + 1} / ${count}`;
  };
  const showControls = (): void => {
    window.clearTimeout(timer);
    dialog.classList.add('with-controls');
    timer = window.setTimeout(() => dialog.classList.remove('with-controls'), CONTROLS_TIME);
  };
  const goTo = (next: number): void => {
    index = next;
    draw();
    showControls();
  };

  const listening = new AbortController();
  const { signal } = listening;
  // Redraw when images finish loading or the document changes, for example by collaborators.
  const drawSoon = oncePerFrame(() => signal.aborted || draw());
  const unfollow = [
    imageLoadHook.on('ready', drawSoon),
    pictureHook.on('done', drawSoon),
    onPathEffectCachesCleared(drawSoon),
    editor.on('doc-change', drawSoon),
  ];
  const end = (): void => {
    if (signal.aborted) return;
    listening.abort();
    for (const stop of unfollow) stop();
    window.clearTimeout(timer);
    if (document.fullscreenElement === dialog) document.exitFullscreen().catch(() => {});
    dialog.close();
    dialog.remove();
    editor.setActiveArtboard(index);
    app.canvasHost.focus();
  };

  let press: { x: number } | null = null;
  dialog.addEventListener('keydown', event => {
    event.stopPropagation();
    const onButton = event.target === close && (event.key === 'Enter' || event.key === ' ');
    const next = onButton ? null : presentationKeyTarget(event.key, index, count);
    if (next === null) return;
    event.preventDefault();
    goTo(next);
  });
  dialog.addEventListener('cancel', event => {
    event.preventDefault();
    end();
  });
  dialog.addEventListener('pointermove', showControls);
  dialog.addEventListener('pointerdown', event => {
    press = close.contains(event.target as Node) ? null : { x: event.clientX };
  });
  dialog.addEventListener('pointerup', event => {
    if (!press) return;
    const distance = event.clientX - press.x;
    press = null;
    goTo(index + (distance > SWIPE ? -1 : 1));
  });
  window.addEventListener('resize', draw, { signal });

  document.body.append(dialog);
  dialog.showModal();
  const watchFullScreen = (): void =>
    document.addEventListener('fullscreenchange', () => document.fullscreenElement || end(), { signal });
  // If the browser refuses full screen, the presentation fills the window.
  dialog.requestFullscreen?.().then(watchFullScreen, () => {});
  goTo(index);
  dialog.focus();

  return {
    dialog,
    get index() {
      return index;
    },
    goTo,
    end,
  };
}

const isSlideLayer = (layer: LayerNode): boolean => !layer.template && !('pattern' in layer && layer.pattern);

/** Draws an artboard on black, as large as possible. */
function drawSlide(canvas: HTMLCanvasElement, { doc }: Editor, index: number, frame: HTMLElement): void {
  const board = doc.artboards[index];
  const width = frame.clientWidth || window.innerWidth;
  const height = frame.clientHeight || window.innerHeight;
  const ratio = Math.min(window.devicePixelRatio || 1, 3);
  canvas.width = Math.round(width * ratio);
  canvas.height = Math.round(height * ratio);
  const scale = Math.min(width / board.w, height / board.h);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#000000';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.setTransform(
    scale * ratio,
    0,
    0,
    scale * ratio,
    ((width - board.w * scale) / 2 - board.x * scale) * ratio,
    ((height - board.h * scale) / 2 - board.y * scale) * ratio,
  );
  context.fillStyle = '#ffffff';
  context.fillRect(board.x, board.y, board.w, board.h);
  context.beginPath();
  context.rect(board.x, board.y, board.w, board.h);
  context.clip();
  const { x, y, w, h } = board;
  drawLayers(context, asDrawn(doc), {
    viewRect: { x, y, w, h },
    hairline: 1 / (scale * ratio),
    scale: scale * ratio,
    layerFilter: isSlideLayer,
  });
}
