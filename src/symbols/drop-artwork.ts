import type { GestureTool } from '../editing/gestures/gesture-tool';
import type { App } from '../shell/app/app';
import type { SymbolsPanel } from './panel/symbols-panel';

/** Creates a symbol from artwork that is dragged from the canvas to the Symbols panel. */
export function acceptDroppedArtwork(app: App): void {
  let panel: SymbolsPanel | null = null;
  const options = { capture: true, signal: app.ended };
  const isMoving = () => !!(app.tool as Partial<GestureTool> | null)?.drag?.movesObjects;
  const follow = async ({ clientX, clientY }: PointerEvent): Promise<void> => {
    const docked = app.dock.panels.get('symbols');
    if (!docked?.built || !isMoving()) {
      if (panel) panel.setDropHighlight(false);
      return;
    }
    panel ??= (await docked.loaded()) as SymbolsPanel;
    panel.setDropHighlight(panel.isDropTarget(clientX, clientY) && isMoving());
  };
  const drop = (event: PointerEvent): void => {
    if (!panel) return;
    panel.setDropHighlight(false);
    if (!isMoving() || !panel.isDropTarget(event.clientX, event.clientY)) return;
    app.tool!.cancel();
    void app.commands.run('symbol.new');
  };
  window.addEventListener('pointermove', event => void follow(event), options);
  window.addEventListener('pointerup', drop, options);
}
