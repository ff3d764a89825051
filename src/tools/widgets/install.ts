/*
 * Registers the widgets with the app, while their code comes through dynamic imports. Until a
 * module has arrived, the optional calls make painting and hit tests do nothing; its arrival emits
 * 'overlay', so that the widgets can appear without a pointer movement.
 */
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import { canvasWidgets } from '../selection/canvas-widgets';
import { directSelectionPlugins } from '../selection/direct-selection-hooks';

/** Installs the widgets for rounding corners. */
export function installCornerWidgets(app: App): void {
  const widgets = loadOnce(
    () => import('./corner-widgets'),
    () => app.editor?.emit('overlay'),
  );
  const handleAt = (event: Parameters<NonNullable<typeof widgets.value>['cornerHandleAt']>[2]) =>
    app.editor && widgets.value?.cornerHandleAt(app, app.editor, event);
  app.own(
    plug(
      overlayPainters,
      onArtwork((context, editor) => widgets.value?.drawCornerWidgets(app, context, editor)),
    ),
    plug(canvasWidgets, { hit: (_editor, event) => handleAt(event) }),
    plug(directSelectionPlugins, {
      acceptsAlt: true,
      // Repaints only if the hovered widget changes. An unset widgetHover counts as null, so
      // moving over empty canvas repaints nothing; leaving a widget stores null, which ends its
      // highlight.
      hover(tool, event) {
        const { editor } = tool;
        const id = handleAt(event)?.id ?? null;
        if (!editor || (editor.widgetHover ?? null) === id) return id && 'pointer';
        editor.widgetHover = id;
        tool.overlay();
        return id && 'pointer';
      },
      pointerDown: (_tool, event) => handleAt(event)?.begin(event),
      doubleClick(_tool, event) {
        const handle = handleAt(event);
        handle?.doubleClick?.(event);
        return !!handle;
      },
    }),
  );
}

/**
 * Installs the widgets for ellipses (pie) and polygons (number of sides). They are above the corner widgets.
 */
export function installShapeWidgets(app: App): void {
  const widgets = loadOnce(
    () => import('./shape-widgets'),
    () => app.editor?.emit('overlay'),
  );
  // Unlike the corner widgets, these need no Direct Selection plugin: shapeWidgetTarget finds
  // nothing unless the Selection tool is active.
  app.own(
    plug(
      overlayPainters,
      onArtwork((context, editor) => widgets.value?.drawShapeWidgets(app, context, editor)),
    ),
    plug(canvasWidgets, { hit: (editor, event) => widgets.value?.shapeHandleAt(app, editor, event) }),
  );
}
