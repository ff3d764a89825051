import { clamp } from '../../base/numbers';
import type { PathNode } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { isAtBox, selectedEditablePaths } from '../drawing/anchor-editing';
import { fidelityField } from './fidelity';
import { type SmoothedStretch, smoothStretch, touchStretch } from './smooth-stretch';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The fidelity of the Smooth tool, from 0 to 100. */
    smoothFidelity: number;
  }
}
declarePreferences({ smoothFidelity: 50 });

/** Maximum distance between the pointer and a path, in screen pixels. */
const REACH = 12;

/** Smooths the parts of selected paths that the pointer passes over and reduces their anchors. */
export class SmoothTool extends GestureTool {
  override readonly pressesApart = true;
  override readonly drawsFreehand = true;

  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    const tx = editor && this.beginChange(() => editor.doc.begin('Smooth'));
    if (!tx) return;
    const { doc, view } = editor;
    // Always start from the original paths, so that passing a part repeatedly doesn't smooth it further.
    const touched = new Map<PathNode, SmoothedStretch | null>();
    for (const path of selectedEditablePaths(editor)) if (path.anchors.length > 2) touched.set(path, null);
    const move = (event: ToolEvent) => {
      const reach = hitTolerance(editor, reachOf(event, REACH));
      const tolerance = hitTolerance(editor, REACH) * (0.08 + this.fidelity * 0.005);
      for (const [path, before] of touched) {
        let stretch = before;
        for (const sample of passedSamples(event))
          if (isAtBox(doc, path, sample, reach)) stretch = touchStretch(path, stretch, sample, reach);
        if (!stretch || stretch === before) continue;
        touched.set(path, stretch);
        const anchors = smoothStretch(path, stretch, { tolerance, grain: view.unit });
        if (!anchors) continue;
        reshapePath(doc, path, anchors);
        // The anchors have changed, so select whole paths.
        if (editor.anchors.has(path.id)) editor.select([path.id], { add: true });
      }
    };
    move(press);
    this.drag = { move, end: () => tx.commit(), cancel: () => tx.cancel() };
  }

  override async openOptions(): Promise<void> {
    const { dialogs, prefs } = this.app;
    const values = await dialogs.form({
      title: 'Smooth Tool Options',
      fields: [fidelityField(this.fidelity)],
    });
    if (values) prefs.set('smoothFidelity', Number(values.fidelity));
  }

  private get fidelity(): number {
    return clamp(this.app.prefs.get('smoothFidelity'), 0, 100);
  }
}
